import { register } from 'node:module';

register('./listImports.js', import.meta.url);
await import('marlix/exchanges/kraken');
