import { existsSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { createTalloraServer } from './server.ts';
import { readSettings } from './settings.ts';

if (existsSync('settings.env')) process.loadEnvFile('settings.env');
const settings = readSettings(process.env);
const server = createTalloraServer(settings);

server.on('error', (error: NodeJS.ErrnoException) => {
  console.error(
    error.code === 'EADDRINUSE'
      ? `Port ${settings.port} is taken. Stop the other program, or set PORT in settings.env.`
      : error.message,
  );
  process.exit(1);
});
server.listen(settings.port, settings.host, () => {
  const { port } = server.address() as AddressInfo;
  const host = ['127.0.0.1', '0.0.0.0', '::', '::1'].includes(settings.host) ? 'localhost' : settings.host;
  console.log(`Tallora runs at http://${host}:${port}`);
});
