import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import axe from 'axe-core';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect } from 'vitest';
import { chromiumPath } from '../../../scripts/chromium.mjs';
import { startApp } from '../../world/app.ts';
import type { Account } from '../../world/state.ts';
import { startWorld, type World } from '../../world/world.ts';

let browser: Browser;
const pagesFolder = mkdtempSync(join(tmpdir(), 'tallora-page-'));

/** Builds the page and starts the browser, once for all tests of a file. */
export function shareBrowser(): void {
  beforeAll(async () => {
    // The page as users get it, whatever the test runner and the user's own settings say.
    process.env.NODE_ENV = 'production';
    for (const name of [
      'VITE_SYNC',
      'VITE_SYNC_SERVICE_URL',
      'VITE_SYNC_ACCESS_KEY',
      'VITE_MAKER_SERVICE_URL',
      'VITE_RELAY_OUTGOING_ADDRESS',
    ]) {
      process.env[name] = '';
    }
    process.env.VITE_CARD_TAB = 'on';
    const [launched] = await Promise.all([
      chromium.launch({ executablePath: chromiumPath() }),
      build({ logLevel: 'error', build: { outDir: pagesFolder } }),
    ]);
    browser = launched;
  }, 120_000);
  afterAll(async () => {
    await browser?.close();
    rmSync(pagesFolder, { recursive: true });
  });
}

export interface Tallora {
  world: World;
  url: string;
  /** A page in a browser of its own, with these accounts connected already. */
  open: (accounts?: Account[], width?: number) => Promise<Page>;
}

/** The app on a world of its own, until the test ends. */
export async function startTallora(atEnd: (end: () => Promise<void>) => void): Promise<Tallora> {
  const world = await startWorld();
  const app = await startApp(world, { pagesFolder });
  const contexts: BrowserContext[] = [];
  atEnd(async () => {
    await Promise.all(contexts.map(closeContext));
    app.close();
    world.close();
  });
  return {
    world,
    url: app.url,
    async open(accounts = [], width = 1280) {
      const context = await browser.newContext({ viewport: { width, height: 800 }, reducedMotion: 'reduce' });
      contexts.push(context);
      context.setDefaultTimeout(40_000);
      await context.addInitScript(hurry);
      const page = await context.newPage();
      await page.addInitScript(
        (stored) => {
          if (!localStorage.getItem('tallora_connections'))
            localStorage.setItem('tallora_connections', stored);
        },
        JSON.stringify(accounts.map(connectionOf)),
      );
      await page.goto(app.url);
      return page;
    },
  };
}

async function closeContext(context: BrowserContext): Promise<void> {
  // Requests that a test was still answering itself must not fail it now.
  const routed = [context, ...context.pages()];
  await Promise.all(routed.map((owner) => owner.unrouteAll({ behavior: 'ignoreErrors' })));
  await context.close();
}

/**
 * Adapters wait for seconds to keep to their exchanges' limits: their time runs 20 times faster. From 10 seconds on, they
 * wait for an answer, which takes a busy machine a while. React has taken its clock by then, and keeps the usual one.
 */
const hurry = `addEventListener('DOMContentLoaded', () => {
  const [wait, clock] = [setTimeout, performance];
  const hurried = (ms) => Math.max(ms / 20, ms < 10_000 ? 0 : 10_000);
  window.setTimeout = (callBack, ms, ...rest) => wait(callBack, hurried(ms), ...rest);
  Object.defineProperty(window, 'performance', { value: { now: () => clock.now() * 20 } });
})`;

export const connectionOf = ({ exchange, key, secret, passphrase }: Account) => ({
  id: `c-${exchange}`,
  exchange,
  label: `Mein ${exchange}`,
  apiKey: key,
  apiSecret: secret || 'none',
  passphrase,
  createdAt: '2026-01-01T00:00:00.000Z',
});

export const tab = (page: Page, name: string) => page.getByRole('navigation').getByRole('button', { name });

/** Fills in the form for a new connection and waits until it is listed. */
export async function connect(page: Page, account: Account): Promise<void> {
  const rows = page.getByRole('button', { name: 'Erneut testen' });
  const before = await rows.count();
  await page.getByLabel('Exchange').selectOption(account.exchange);
  await page.getByLabel('API-Key').fill(account.key);
  await page.getByRole('textbox', { name: 'API-Secret' }).fill(account.secret);
  if (account.passphrase) {
    await page.getByRole('textbox', { name: 'API-Passphrase' }).fill(account.passphrase);
  }
  await page.getByRole('button', { name: 'Verbindung speichern + testen' }).click();
  await rows.nth(before).waitFor();
}

export async function expectAccessible(page: Page): Promise<void> {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate<axe.AxeResults>('axe.run()');
  expect(violations.map(({ id, nodes }) => ({ id, elements: nodes.map(({ html }) => html) }))).toEqual([]);
}

/** Waits until the message is announced and wholly in the window, with the pressed button, which still has the focus. */
export async function expectAnswer(
  page: Page,
  buttonName: string,
  role: 'alert' | 'status',
  text: string,
): Promise<void> {
  const message = page.getByRole(role).filter({ hasText: text });
  const button = page.getByRole('button', { name: buttonName });
  await message.waitFor();
  for (const element of [message, button]) {
    const isInView = () =>
      element.evaluate((node) => {
        const { top, bottom } = node.getBoundingClientRect();
        return top >= document.querySelector('header')!.offsetHeight && bottom <= innerHeight;
      });
    await expect.poll(isInView, { timeout: 5000 }).toBe(true);
  }
  expect(await button.evaluate((node) => node === document.activeElement)).toBe(true);
}

/** The card with this heading. */
export const cardOf = (page: Page, title: string | RegExp) =>
  page.locator('section', { has: page.getByRole('heading', { name: title }) });

/** Waits until the portfolio's total is this. */
export const shown = (page: Page, total: string) => page.locator('.total', { hasText: total }).waitFor();
