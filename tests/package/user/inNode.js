import { converse } from './conversation.js';

const [origin, credentials] = process.argv.slice(2);
console.log(JSON.stringify(await converse(origin, JSON.parse(credentials))));
