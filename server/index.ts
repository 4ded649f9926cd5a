/*
 * Starts the server as a process: loads settings.env when there is one, checks the settings,
 * builds the server and listens. Wrong settings and server errors such as a taken port both end in
 * giveUp, which prints the reason and exits with code 1.
 */
import { existsSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { createTalloraServer } from './server.ts';
import { readSettings, type ServerSettings } from './settings.ts';

if (existsSync('settings.env')) process.loadEnvFile('settings.env');
let settings: ServerSettings;
try {
  settings = readSettings(process.env);
} catch (error) {
  giveUp((error as Error).message);
}
const server = createTalloraServer(settings);

server.on('error', (error: NodeJS.ErrnoException) =>
  giveUp(
    error.code === 'EADDRINUSE'
      ? `Port ${settings.port} is taken. An older Tallora there must be stopped first. For another program, set PORT in settings.env.`
      : error.message,
  ),
);
server.listen(settings.port, settings.host, () => {
  // PORT may be 0, where the system picks a port, so the real one is read back once listening.
  const { port } = server.address() as AddressInfo;
  const host = ['127.0.0.1', '0.0.0.0', '::', '::1'].includes(settings.host) ? 'localhost' : settings.host;
  console.log(`Tallora runs at http://${host}:${port}`);
});

function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}
