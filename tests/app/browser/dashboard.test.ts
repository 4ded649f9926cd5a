/*
 * Checks what the dashboard makes of balances and prices: totals, distributions, asset rows,
 * warnings and what survives a failure. Tests set wallets, prices and faults in a simulated world,
 * open the page with some of its accounts and compare the German texts that appear. The expected
 * sums follow from the world's prices, with BTC at 60,000, SOL at 150 and ETH at 3,000 dollars,
 * and 1.16 dollars to the euro. Many tests then change the world and refresh or reload, so their
 * steps depend on the state that the earlier ones left in the page's storage.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { exchanges, services } from '../../world/services/index.ts';
import {
  cardOf,
  connect,
  expectAccessible,
  shareBrowser,
  shown,
  startTallora,
  tab,
  type Tallora,
} from './tallora.ts';

shareBrowser();

/** What moved by itself since the page was opened. */
const layoutShifts = `new Promise((resolve) => {
  const describe = ({ node }) => node?.className || node?.parentNode.className + ': ' + node?.textContent;
  new PerformanceObserver((list) => resolve(list.getEntries().flatMap(({ sources }) => sources.map(describe))))
    .observe({ type: 'layout-shift', buffered: true });
  setTimeout(() => resolve([]), 100);
})`;
/**
 * Reads the rows as they are at this moment, without waiting, so the page must have settled before
 * the call. Line breaks and non-breaking spaces become plain spaces, which lets the expected texts
 * be written normally.
 */
const rowsOf = async (page: Page, title: string | RegExp) =>
  (await cardOf(page, title).getByRole('listitem').allInnerTexts()).map((text) => text.replace(/\s+/g, ' '));

describe.concurrent('a newcomer', { timeout: 90_000 }, () => {
  let tallora: Tallora;
  beforeAll(async () => {
    // One instance serves all exchanges, so its end is tied to afterAll instead of a single test.
    // The concurrent tests do not collide, because each one changes the account of its own
    // exchange.
    tallora = await startTallora(afterAll);
  });

  test.for(Object.keys(exchanges))('connects %s and sees it', async (exchange) => {
    const account = tallora.world.state.accounts[exchange]!;
    account.wallets = { spot: { BTC: 0.5 }, funding: {}, futures: {}, earn: {}, margin: {} };
    const page = await tallora.open([], 390);
    await page.getByRole('heading', { name: 'Noch keine Verbindungen' }).waitFor();
    await tab(page, 'Verbindungen').click();
    await connect(page, account);
    await page.getByText('✓ verbunden').waitFor();
    await tab(page, 'Dashboard').click();
    // Half a BTC is 30,000 dollars, and divided by 1.16 that is 25.862,07 €.
    await shown(page, '25.862,07 €');
    expect(await rowsOf(page, /^Assets/)).toEqual([
      expect.stringMatching(/^BTC 0,5 51\.724,14 € .* 25\.862,07 €/),
    ]);
  });
});

describe.concurrent('the dashboard', { timeout: 90_000 }, () => {
  test('all that is held is added up, in every currency', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bitget, bitpanda } = world.state.accounts;
    // Both numbers of the BTC pair count, so Binance holds 0.6 BTC. With the 0.4 at Bitget this
    // makes exactly one.
    Object.assign(binance!.wallets, { spot: { SOL: 10, BTC: [0.5, 0.1] }, funding: {}, futures: {} });
    Object.assign(binance!.wallets, { earn: { ETH: 2 } });
    Object.assign(bitget!.wallets, {
      spot: { BTC: 0.4, DUST: 3 },
      futures: { USDT: 500 },
      earn: {},
      margin: {},
    });
    Object.assign(bitpanda!.wallets, { spot: { SOL: 40, XRP: 7 } });
    // Three DUST are worth 0.30 dollars: enough to show in the total, but little enough to be
    // hidden as dust. XRP has no price at all, which is a different case.
    world.state.prices.DUST = 0.1;
    const page = await open([binance!, bitget!, bitpanda!]);

    // In dollars: 60,000 for BTC, 7,500 for 50 SOL, 6,000 for 2 ETH, 500 USDT and 0.30 for DUST.
    // That is 74,000.30, or 63.793,36 €.
    await shown(page, '63.793,36 €');
    await page.getByText('↑ +2,32% 24h').waitFor();
    expect(await rowsOf(page, 'Exchange-Verteilung')).toEqual([
      'Binance 37.500,00 € 58,8%',
      'Bitget 21.120,95 € 33,1%',
      'Bitpanda 5.172,41 € 8,1%',
    ]);
    expect(await rowsOf(page, 'Wallet-Verteilung')).toEqual([
      'Spot 58.189,91 € 91,2%',
      'Earn 5.172,41 € 8,1%',
      'Futures 431,03 € 0,7%',
    ]);
    const shares = ['BTC 81,1%', 'SOL 10,1%', 'ETH 8,1%', 'USDT 0,7%', 'DUST 0%'];
    expect(await rowsOf(page, 'Asset-Verteilung')).toEqual(shares);
    await page.getByText('Ohne handelbares Paar auf deinen Börsen: XRP.').waitFor();

    const listed = async () => (await rowsOf(page, /^Assets/)).map((row) => row.split(' ')[0]).join(' ');
    // DUST is filtered out for its small value, while XRP stays although it has none: an unknown
    // value is not a small one. The default order is by value, with the unpriced asset last.
    expect(await listed()).toBe('BTC SOL ETH USDT XRP');
    await page.getByLabel('Sortierung').selectOption('Sortiert: Name');
    await page.getByLabel('Dust verbergen').uncheck();
    expect(await listed()).toBe('BTC DUST ETH SOL USDT XRP');
    await page.getByRole('heading', { name: 'Assets (6)' }).waitFor();
    await expectAccessible(page);

    // The same 74,000.30 dollars throughout, at 0.8 francs to the dollar and 1.35 dollars to the
    // pound.
    for (const [currency, expected] of [
      ['USD', '$ 74.000,30'],
      ['CHF', 'CHF 59.200,24'],
      ['GBP', '54.815,04 £'],
    ] as const) {
      await page.getByRole('button', { name: currency }).click();
      await shown(page, expected);
    }
  });

  test('what earns is counted, and what is borrowed is not', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { bitget, bybit, kraken } = world.state.accounts;
    const nothing = { spot: {}, funding: {}, futures: {}, earn: {}, margin: {} };
    kraken!.wallets = { ...nothing, spot: { BTC: 0.1 }, earn: { BTC: 0.3 } };
    bybit!.wallets = { ...nothing, spot: { USDT: 10_000 } };
    // Of the 10,000 USDT, 4,000 are borrowed, so 6,000 count.
    bybit!.borrowed = { USDT: 4000 };
    bitget!.wallets = { ...nothing, spot: { ETH: 1 } };
    // The balance of a unified account is listed under Futures, even though it was set as spot
    // here.
    bitget!.isUnified = true;
    const page = await open([bitget!, bybit!, kraken!]);

    await shown(page, '28.448,28 €');
    // Futures is 6,000 from Bybit plus 3,000 for the ETH at Bitget, so 9,000 dollars or 7.758,62
    // €. Kraken's BTC is split, 18,000 as Earn and 6,000 as Spot.
    expect(await rowsOf(page, 'Wallet-Verteilung')).toEqual([
      'Earn 15.517,24 € 54,5%',
      'Futures 7.758,62 € 27,3%',
      'Spot 5.172,41 € 18,2%',
    ]);
    expect(await page.getByText('Ohne handelbares Paar').count()).toBe(0);
  });

  test('coins, cash and rests have the value that they have', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { bitget, bybit, kraken } = world.state.accounts;
    const nothing = { spot: {}, funding: {}, futures: {}, earn: {}, margin: {} };
    // Prices this small must not be rounded away: 100 million PEPE are 1,160 dollars, exactly
    // 1.000,00 €, and SHIB is twice that.
    Object.assign(world.state.prices, { PEPE: 0.0000116, SHIB: 0.0000232 });
    bybit!.wallets = { ...nothing, spot: { BTC: 0.1, PEPE: 1e8, SHIB: 1e8 } };
    kraken!.wallets = { ...nothing, spot: { CHF: 5000, GBP: 1000 } };
    // A rest worth a fraction of a cent, which must neither add a row of its own nor change the
    // 0,1 shown for BTC.
    bitget!.wallets = { ...nothing, futures: { BTC: 0.000000004 } };
    const page = await open([bybit!, kraken!, bitget!]);

    // The sum is 17,080 dollars: 6,000 BTC, 1,160 PEPE, 2,320 SHIB, 6,250 for the francs and 1,350
    // for the pounds. Cash is converted like a coin, and at 0.8 it gives the 13.664,00 francs
    // below.
    await shown(page, '14.724,14 €');
    expect((await rowsOf(page, /^Assets/)).map((row) => row.replace(/ (Spot|Futures)$/, ''))).toEqual([
      'CHF FIAT 5.000 1,08 € / Stk 5.387,93 €',
      expect.stringMatching(/^BTC 0,1 51\.724,14 € .* 5\.172,41 €$/),
      expect.stringMatching(/^SHIB 100\.000\.000 .* 2\.000,00 €$/),
      'GBP FIAT 1.000 1,16 € / Stk 1.163,79 €',
      expect.stringMatching(/^PEPE 100\.000\.000 .* 1\.000,00 €$/),
    ]);
    await page.getByRole('button', { name: 'CHF' }).click();
    await shown(page, 'CHF 13.664,00');
  });

  test('the stored portfolio is there before anything answers, and nothing jumps', async ({
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bitget } = world.state.accounts;
    world.state.card.tokens.arbitrum.EURE = 80;
    // XRP brings up the note about assets without a tradable pair. Together with the card balance,
    // it puts on the page those parts that could push others down when they arrive late.
    binance!.wallets.spot.XRP = 7;
    const page = await open([binance!, bitget!], 390);
    await page.evaluate((address) => localStorage.setItem('bleap_evm', address), world.state.card.evm);
    await page.reload();
    // All late parts have to be there once before the next reload, so that they can be drawn from
    // storage then.
    await page.getByText('80,00').waitFor();
    await page.getByText('Ohne handelbares Paar').waitFor();
    await page.getByText('Aktualisiert').waitFor();
    await shown(page, '61.379,31 €');

    // Nothing answers until the route is taken away again.
    await page.route('**/proxy/**', () => {});
    world.state.prices.BTC = 66_000;
    await page.reload();
    await page.getByText('wird aktualisiert…').waitFor();
    // The new BTC price is already set but cannot arrive, so this total can come from storage
    // alone.
    await shown(page, '61.379,31 €');
    await page.unroute('**/proxy/**');
    // The 0.6 BTC held are worth 3,600 dollars more at the new price, which lifts 71,200 to
    // 74,800.
    await shown(page, '64.482,76 €');
    expect(await page.evaluate(layoutShifts)).toEqual([]);
  });

  test('failures are named, and cost only what they concern', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bitget, bitpanda, cryptocom } = world.state.accounts;
    bitget!.wallets = { ...bitget!.wallets, spot: { BTC: 1 }, futures: {}, earn: {}, margin: {} };
    binance!.wallets.spot = { BNB: 4 };
    // The two faults differ in what they cost. Without the ticker, Binance still reports its 4
    // BNB, which then have no price. Without balances, Bitpanda contributes nothing and gets a
    // line of its own.
    world.state.faults.binance = { instead: 500, path: 'ticker' };
    world.state.faults.bitpanda = { instead: 401, path: 'balances' };
    const page = await open([binance!, bitget!, bitpanda!]);

    await page
      .getByText(/^⚠️ Kurse nicht abrufbar — Binance\. Es gelten die letzten bekannten Kurse\.$/)
      .waitFor();
    await page.getByText(/^⚠️ Ohne Kurs und deshalb nicht in der Summe: .*\bBNB\b/).waitFor();
    await page.getByText(/^⚠️ Mein bitpanda: Schlüssel abgelehnt: 401 .*\.$/).waitFor();
    // A price that could not be fetched must not be explained as an asset that has no pair.
    expect(await page.getByText('Ohne handelbares Paar').count()).toBe(0);
    expect(await rowsOf(page, /^Assets/)).toContain('BNB 4 — — Spot');
    await expectAccessible(page);

    // Nothing that could be read is not the same as nothing.
    Object.assign(world.state.faults, { binance: { instead: 500 }, cryptocom: { instead: 'html' } });
    const other = await open([binance!, cryptocom!, bitpanda!]);
    await other.getByText('⚠️ Mein cryptocom: keine lesbare Antwort der Börse.').waitFor();
    await other.getByText('Keine Balances gefunden.').waitFor();
    await other.getByText('Aktualisiert —').waitFor();
    // The total is a dash, not zero, as no account could be read.
    await shown(other, '—');
  });

  test('what cannot be read keeps its last balance and price, and is told in one line', async ({
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { accounts, faults } = world.state;
    const { binance, bybit, kraken } = accounts;
    const nothing = { spot: {}, funding: {}, futures: {}, earn: {}, margin: {} };
    binance!.wallets = { ...nothing, spot: { SOL: 40 } };
    bybit!.wallets = { ...nothing, spot: { USDC: 1160 } };
    kraken!.wallets = { ...nothing, spot: { BTC: 0.1 } };
    const page = await open([binance!, bybit!, kraken!]);
    const refresh = () => page.getByRole('button', { name: 'Jetzt aktualisieren' }).click();
    // These names are part of the warnings, which the patterns below match from beginning to end.
    const names = [binance!, bybit!, kraken!].map(({ exchange }) => `Mein ${exchange}`);
    /** Waits until there is one line for each connection, and one for all prices. */
    const lines = async (moment: string) => {
      const said = `nicht erreichbar — angezeigt wird der Stand ${moment} Uhr\\.`;
      for (const name of names) await page.getByText(new RegExp(`^⚠️ ${name}: ${said}$`)).waitFor();
      await page
        .getByText('⚠️ Kurse nicht abrufbar — Binance, Bybit, Kraken. Es gelten die letzten bekannten Kurse.')
        .waitFor();
      // Three connections and one line for prices make four. An extra warning, such as one for
      // each wallet, would break this.
      expect(await page.getByText('⚠️').count()).toBe(4);
    };
    await shown(page, '11.344,83 €');

    // First case: the browser itself has no network, so not even the app's server can be reached.
    await page.context().setOffline(true);
    await refresh();
    await lines('von \\d\\d:\\d\\d');
    await shown(page, '11.344,83 €');
    await expectAccessible(page);

    // On another day, the server runs, but reaches nobody.
    await page.evaluate(`localStorage.setItem('tl_letzte_bestaende', localStorage
      .getItem('tl_letzte_bestaende').replace(/"fetchedAt":"[^T]*/g, '"fetchedAt":"2026-01-03'))`);
    // The reload needs the server again, so the network returns before the services behind it are
    // made to drop their requests.
    await page.context().setOffline(false);
    for (const name of Object.keys(services)) faults[name] = { instead: 'drop' };
    await page.reload();
    await lines('vom 03\\.01\\.26, \\d\\d:\\d\\d');
    await page.getByText(/^Aktualisiert 03\.01\.26, \d\d:\d\d$/).waitFor();
    await shown(page, '11.344,83 €');
    await tab(page, 'Karte').click();
    await page.getByText('Keine Quelle gefunden.').waitFor();
    await tab(page, 'Verbindungen').click();
    await page.getByRole('button', { name: 'Erneut testen' }).first().click();
    await page.getByText('✗ Fehler').waitFor();
    await tab(page, 'Dashboard').click();

    for (const name of Object.keys(services)) faults[name] = undefined;
    // An emptied account with a closed wallet is empty.
    binance!.wallets = nothing;
    faults.binance = { instead: 401, path: 'funding' };
    await refresh();
    // The 40 SOL are gone, and 1,160 USDC with 0.1 BTC make 7,160 dollars. The refused funding
    // wallet must not bring the old Binance balance back.
    await shown(page, '6.172,41 €');
    expect(await page.getByText('angezeigt wird der Stand').count()).toBe(0);
    await tab(page, 'Verbindungen').click();
    await page.getByText('✓ verbunden').waitFor();
    expect(await page.getByText('✗ Fehler').count()).toBe(0);
  });

  test('a wallet that does not answer keeps its last rows, until it does', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { accounts, faults } = world.state;
    const { binance, bitget } = accounts;
    const nothing = { spot: {}, funding: {}, futures: {}, earn: {}, margin: {} };
    binance!.wallets = { ...nothing, spot: { SOL: 40 }, earn: { USDT: 4500 } };
    bitget!.wallets = { ...nothing, spot: { BTC: 0.1 }, futures: { USDC: 1160, USDT: 580 } };
    const page = await open([binance!, bitget!]);
    const refresh = () => page.getByRole('button', { name: 'Jetzt aktualisieren' }).click();
    await shown(page, '15.724,14 €');

    faults.binance = { instead: 503, path: 'simple-earn' };
    faults.bitget = { instead: 'drop', path: 'mix/account' };
    binance!.wallets.spot.SOL = 80;
    await refresh();
    // SOL doubled and adds 6,000 dollars to the former 18,240. The 4,500 USDT in Earn and the
    // 1,740 dollars in futures still count from the last reading, so fresh and kept rows stand
    // side by side in one account.
    await shown(page, '20.896,55 €');
    const moment = '— angezeigt wird der Stand von \\d\\d:\\d\\d Uhr\\.';
    const earn = page.getByText(new RegExp(`^⚠️ Mein binance: Earn nicht erreichbar ${moment}$`));
    // The wallets are named in either order, so the pattern accepts both.
    const futures = 'Futures USDT-M, Futures USDC-M|Futures USDC-M, Futures USDT-M';
    // This one was empty, and may hold money now.
    const unknown = 'Futures COIN-M nicht erreichbar\\.$';
    await earn.waitFor();
    await page
      .getByText(new RegExp(`^⚠️ Mein bitget: (${futures}) nicht erreichbar ${moment} ${unknown}`))
      .waitFor();
    await expectAccessible(page);
    // The kept rows have to survive a reload and another failed refresh, so a failure must not
    // overwrite the stored balance with a gap.
    await page.reload();
    await refresh();
    await earn.waitFor();
    await shown(page, '20.896,55 €');
    expect((await rowsOf(page, /^Assets/)).map((row) => row.split(' ')[0])).toEqual([
      'SOL',
      'BTC',
      'USDT',
      'USDC',
    ]);

    faults.binance = undefined;
    binance!.wallets.earn = {};
    await refresh();
    // Earn answers again and is empty, so its 4,500 dollars go and 19,740 remain. Bitget's futures
    // still fail and keep their rows, which shows that each wallet is replaced on its own.
    await shown(page, '17.017,24 €');
    expect(await earn.count()).toBe(0);
  });

  test('a refused key keeps its balance until another one shows it', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const htx = world.state.accounts.htx!;
    htx.wallets.spot = { USDC: 1160 };
    const page = await open([htx]);
    await shown(page, '1.000,00 €');

    // The exchange answers a wrong clock like this, too.
    htx.key = 'another-key';
    await page.getByRole('button', { name: 'Jetzt aktualisieren' }).click();
    const refusal = page.getByText(/^⚠️ Mein htx: Schlüssel abgelehnt: .*Incorrect Access key/);
    await refusal.getByText(/ — angezeigt wird der Stand von \d\d:\d\d Uhr\.$/).waitFor();
    await shown(page, '1.000,00 €');

    await tab(page, 'Verbindungen').click();
    // This adds a second connection to the same account, now with the accepted key, while the
    // refused one stays in the list.
    await connect(page, htx);
    await tab(page, 'Dashboard').click();
    // Without a dash, the line no longer says that an old balance is shown. The new connection
    // reports the same 1,160 USDC, and keeping the old rows as well would double the total to
    // 2.000,00 €.
    await page.getByText(/^⚠️ Mein htx: [^—]*$/).waitFor();
    await shown(page, '1.000,00 €');
    expect(await rowsOf(page, /^Assets/)).toEqual([expect.stringMatching(/^USDC 1\.160 /)]);
  });

  test('after a crash, the app comes back with everything', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const page = await open([world.state.accounts.binance!]);
    await page.getByRole('heading', { name: /^Assets/ }).waitFor();
    // Sorting by name compares texts, so this makes the next choice throw while the page is drawn.
    // The change lives in the page's memory, and the reload below removes it.
    await page.evaluate(`String.prototype.localeCompare = () => { throw new Error('Kein Sortieren') }`);
    await page.getByLabel('Sortierung').selectOption('Sortiert: Name');
    const panel = await page.getByRole('alert').innerText();
    expect(panel).toMatch(/^Da ist etwas schiefgegangen\s.*\sKein Sortieren\s/s);
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Neu laden' }).click();
    // The connection and its five assets are back, so the crash cost nothing that was stored.
    await page.getByRole('heading', { name: 'Assets (5)' }).waitFor();
  });
});
