/*
 * Builds the React app from app into dist/app, loading settings.env into the environment first if
 * it exists.
 */
import { existsSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

if (existsSync('settings.env')) process.loadEnvFile('settings.env');

export default defineConfig({
  root: 'app',
  plugins: [react()],
  build: { outDir: '../dist/app', emptyOutDir: true, sourcemap: false },
});
