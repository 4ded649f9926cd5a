import { converse } from './conversation.js';

window.converse = converse;
