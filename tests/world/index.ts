/*
 * Builds the page, starts a world and the app on top of it, and prints what a person needs to try
 * them by hand. The build comes first, as the app serves its output.
 */
import { build } from 'vite';
import { exchangeCatalogue } from '../../app/engine/exchangeCatalogue.ts';
import { startApp } from './app.ts';
import { startWorld } from './world.ts';

const port = 4600;

// A page of this project's own services, whatever the user's settings name.
for (const name of ['VITE_MAKER_SERVICE_URL', 'VITE_SYNC_SERVICE_URL', 'VITE_SYNC_ACCESS_KEY']) {
  // Vite prefers variables already in the process to those of its .env files, so they must be set
  // before the build.
  process.env[name] = '';
}
await build({ logLevel: 'warn', build: { outDir: '../dist/world' } });
/**
 * The world takes port 4601, beside the app's 4600.
 */
const world = await startWorld({ port: port + 1 }).catch(giveUp);
const app = await startApp(world, { port, pagesFolder: 'dist/world', dataFolder: 'dist/world-data' }).catch(
  giveUp,
);

const { accounts, card } = world.state;
console.log(`Tallora runs at ${app.url} on a world of stand-ins. Connections to enter there:\n`);
for (const { exchange, key, secret, passphrase } of Object.values(accounts)) {
  const label = exchangeCatalogue.find(({ id }) => id === exchange)?.label;
  console.log(`${label}\n  API key     ${key}\n  API secret  ${secret || '(none)'}`);
  if (passphrase) console.log(`  Passphrase  ${passphrase}`);
}
console.log(`\nCard addresses: ${card.evm} (Base and Arbitrum), ${card.solana} (Solana)

See and change the world (balances, prices, faults; its withdrawals are listed there):
  curl ${world.url}/control
  curl -X PATCH -d "{\\"prices\\": {\\"BTC\\": 70000}}" ${world.url}/control`);

/**
 * Returning `never` keeps `world` and `app` free of undefined after the `catch`.
 */
function giveUp(error: NodeJS.ErrnoException & { port?: number }): never {
  const isTaken = error.code === 'EADDRINUSE';
  console.error(isTaken ? `Port ${error.port} is taken. Is another world running? Stop it first.` : error);
  process.exit(1);
}
