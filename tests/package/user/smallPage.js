import { kraken } from 'marlix';

document.title = new kraken().name;
