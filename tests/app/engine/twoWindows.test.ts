/*
 * Opens three browser windows on one origin and lets each add eight connections at the same time
 * through the engine's store. A Vite server delivers the app's modules, so the store runs in real
 * pages. The test then reads the saved list back from one window and counts its entries.
 */
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { expect, test } from 'vitest';
import { chromiumPath } from '../../../scripts/chromium.mjs';

const blankPage = {
  name: 'blank-page',
  transformIndexHtml: () => '<!doctype html><title>blank</title>',
};

// As text: the test runner would rewrite the import of a function.
const addConnections = (window: string) => `(async () => {
  const { connectionStore } = await import('/engine/connectionStore.ts');
  for (let number = 0; number < 8; number += 1) await connectionStore.add({ id: '${window}' + number });
})()`;

test('windows that add connections at the same time lose none', async () => {
  const pages = await createServer({
    configFile: false,
    root: 'app',
    logLevel: 'error',
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    plugins: [blankPage],
  });
  await pages.listen();
  const browser = await chromium.launch({ executablePath: chromiumPath()!, args: ['--no-sandbox'] });
  try {
    // The pages must come from one context, since separate contexts do not share localStorage.
    const context = await browser.newContext();
    const windows = await Promise.all([1, 2, 3].map(() => context.newPage()));
    await Promise.all(windows.map((window) => window.goto(pages.resolvedUrls!.local[0]!)));
    await Promise.all(windows.map((window, index) => window.evaluate(addConnections(`window ${index}, `))));
    await new Promise((seen) => setTimeout(seen, 100));
    const stored = await windows[0]!.evaluate<string>(`localStorage.getItem('tallora_connections')`);
    // 3 windows times 8 adds make 24 entries; a window that overwrote the list of another would
    // leave fewer.
    expect(JSON.parse(stored)).toHaveLength(24);
  } finally {
    await browser.close();
    await pages.close();
  }
}, 60_000);
