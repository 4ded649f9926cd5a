/*
 * Drives the connections tab in a real browser against a simulated world of exchanges whose
 * accounts each test can change while the page is open. A test changes an account, acts as a user
 * would, and waits for the German text that answers it. Connections are followed through
 * everything that holds them: the form, browser storage, the sync between two browsers, a second
 * window, a backup file and a phone's secure store. Each test starts its own instance and passes
 * its own onTestFinished, so changing world.state does not disturb the tests that run beside it.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { phoneBridge } from './phoneBridge.ts';
import {
  cardOf,
  connect,
  connectionOf,
  expectAccessible,
  expectAnswer,
  shareBrowser,
  shown,
  startTallora,
  tab,
} from './tallora.ts';

shareBrowser();

const password = 'Mulde Fichte Dienstag 4';
const refused = 'Schlüssel abgelehnt. Prüfe Key, Secret, Passphrase, Leserecht, IP, Ablauf und Uhrzeit.';
/**
 * Playwright matches a name as a substring and ignores case unless exact is set, so the full label
 * has to be given.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * The heading carries a changing count, as in "Verbindungen (3)", so the card is found by how its
 * title begins.
 */
const listed = (page: Page) => cardOf(page, /^Verbindungen/).getByRole('listitem');

describe.concurrent('the connections', { timeout: 90_000 }, () => {
  test('the form asks for what is missing, and keeps what could not be stored', async ({
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const page = await open();
    await tab(page, 'Verbindungen').click();
    for (const note of [
      'Dafür braucht der Schlüssel von Bybit das Recht Withdraw — ',
      'IP-Beschränkung auf die öffentliche IP dieses Rechners',
      'Ein Schlüssel genügt für beides. Ein Konto, das mit zwei Schlüsseln verbunden ist, zählt doppelt.',
    ]) {
      await page.getByText(note).waitFor();
    }
    const label = page.getByLabel('Bezeichnung');
    // The label follows the chosen exchange until the user types one. After "Sparschwein",
    // switching to Bitget must not overwrite it.
    await page.getByLabel('Exchange').selectOption('KuCoin');
    expect(await label.inputValue()).toBe('KuCoin');
    await label.fill('Sparschwein');
    await page.getByLabel('Exchange').selectOption('Bitget');
    expect(await label.inputValue()).toBe('Sparschwein');

    // The label is filled by now, so it is the empty key and secret that bring up this message.
    // The passphrase is asked for in a second step, once both are there, because not every
    // exchange needs one.
    await press(page, 'Verbindung speichern + testen');
    await page.getByText('Bezeichnung, API-Key und Secret sind Pflicht.').waitFor();
    const { key, secret, passphrase } = world.state.accounts.bitget!;
    await page.getByLabel('API-Key').fill(key);
    await page.getByRole('textbox', { name: 'API-Secret' }).fill(secret);
    await page.keyboard.press('Enter');
    await page.getByText('Bitget benötigt zusätzlich die API-Passphrase.').waitFor();
    // Browsers offer to save what stands in a form.
    expect(await page.locator('form').count()).toBe(0);
    await page.getByPlaceholder('Bei der Bitget-API-Erstellung vergebene Passphrase').fill(passphrase!);

    // The failure is planted on the prototype, so it hits each later write to localStorage from
    // this page. It comes after the fields are filled, and the typed key must still be there when
    // saving fails.
    await page.evaluate(`Storage.prototype.setItem = () => { throw new Error('Der Speicher ist voll.') }`);
    await press(page, 'Verbindung speichern + testen');
    await page.getByText('Der Speicher ist voll.').waitFor();
    expect(await page.getByLabel('API-Key').inputValue()).toBe(key);
    await expectAccessible(page);
  });

  test('a refused key is kept, and works once the exchange accepts it', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bybit } = world.state.accounts;
    const page = await open([], 390);
    await tab(page, 'Verbindungen').click();
    // The spread makes a copy, so the simulated exchange still expects the old secret and refuses
    // this one.
    await connect(page, { ...binance!, secret: 'the-new-secret' });
    await expectAnswer(
      page,
      'Verbindung speichern + testen',
      'alert',
      `der Test ist fehlgeschlagen: ${refused}`,
    );
    await listed(page).getByText(` — ${refused} Spot: `).waitFor();
    await expectAccessible(page);

    // Now the account itself changes and the stored secret becomes the right one. The retest has
    // to succeed without anything being typed again, which shows that the refused connection was
    // kept whole.
    binance!.secret = 'the-new-secret';
    await press(page, 'Erneut testen');
    await listed(page).getByText('✓ verbunden').waitFor();

    // Beside what Bybit says stands what helps.
    await connect(page, { ...bybit!, key: 'a-european-key' });
    await listed(page)
      .getByText(/"API key is invalid\..* Konten der europäischen Seite brauchen .* im README\.$/)
      .waitFor();
    // Playwright dismisses a dialog that nobody listens for, and the removal would then be
    // cancelled. The listener therefore has to be there before the click.
    page.once('dialog', (dialog) => void dialog.accept());
    await listed(page).getByText('Entfernen').last().click();
    // Binance stays at index 0, so the disappearance of index 1 proves that the Bybit entry is
    // gone.
    await listed(page).nth(1).waitFor({ state: 'detached' });

    // The spaces around the name are deliberate: the suggestion must arrive trimmed, as
    // "Bitstamp".
    await page.getByLabel('Börse nicht dabei?').fill(' Bitstamp ');
    await press(page, 'Vorschlagen');
    await page.getByText('Danke! Dein Vorschlag ist bei uns eingegangen').waitFor();
    expect(world.state.suggestions).toMatchObject([{ exchange: 'Bitstamp' }]);
  });

  test('two browsers share one list', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bitget, bitpanda } = world.state.accounts;
    const desktop = await open([binance!]);
    await press(desktop, 'Anmelden oder Konto anlegen');
    // Two limits apply. With 4 characters, "kurz" falls below the minimum of 6 and is rejected
    // while typing. "zu kurz" has 7 and passes that, but on submitting, 5 more are asked for,
    // which makes 12 for a password under which nothing is stored yet.
    await desktop.getByLabel('Passwort').fill('kurz');
    await desktop.getByText('Das Passwort braucht mindestens 6 Zeichen.').waitFor();
    await press(desktop, 'Eingabe anzeigen oder verbergen');
    expect(await desktop.getByLabel('Passwort').getAttribute('type')).toBe('text');
    await desktop.getByLabel('Passwort').fill('zu kurz');
    await desktop.keyboard.press('Enter');
    await desktop.getByText('Noch 5 Zeichen. Länge schützt hier mehr als Sonderzeichen').waitFor();
    await desktop.getByLabel('Passwort').fill(password);
    await desktop.keyboard.press('Enter');
    await desktop
      .getByText(
        'Angemeldet — dieser Stand ist jetzt gesichert. Unter diesem Passwort lag noch nichts. Hast du schon einen Stand, dann deaktiviere den Sync unter „Verbindungen“ und nimm dessen Passwort.',
      )
      .waitFor();

    const phone = await open([], 390);
    await tab(phone, 'Verbindungen').click();
    await phone.getByRole('textbox', { name: 'Sync-Passwort' }).fill(password);
    await phone.keyboard.press('Enter');
    // The button is gone, so its message has the focus.
    await phone.locator('p:focus', { hasText: 'Verbindungen vom anderen Gerät übernommen.' }).waitFor();
    await connect(phone, bitget!);
    // The connection taken over from the desktop comes first, and the phone's own is added behind
    // it.
    expect(await listed(phone).allInnerTexts()).toEqual([
      expect.stringContaining('Mein binance'),
      expect.stringContaining('Bitget'),
    ]);

    // The desktop learns of the phone's connection when it shares its own.
    await tab(desktop, 'Verbindungen').click();
    await connect(desktop, bitpanda!);
    // Three are Binance from the start, Bitget from the phone and the Bitpanda just added.
    await desktop.getByRole('heading', { name: 'Verbindungen (3)' }).waitFor();
    // The wait starts before the click, or a quick response could be missed. The phone must not
    // sync until this upload is through, as it would otherwise fetch the list from before the
    // removal.
    const upload = desktop.waitForResponse(
      (response) => response.url().endsWith('tallora-sync') && response.request().method() === 'POST',
    );
    let question = '';
    desktop.once('dialog', (dialog) => {
      question = dialog.message();
      void dialog.accept();
    });
    await listed(desktop).filter({ hasText: 'Mein binance' }).getByText('Entfernen').click();
    await upload;
    expect(question).toBe(
      'Verbindung wirklich entfernen? Auf anderen angemeldeten Geräten verschwindet sie erst, wenn die App dort neu geladen wird.',
    );

    // The route is in place before the reload, so the sync at the start already fails. The
    // trailing star also covers a query string.
    await phone.route('**/tallora-sync*', (route) => route.fulfill({ status: 500 }));
    await phone.reload();
    await tab(phone, 'Verbindungen').click();
    const warning = phone.getByText(
      'Der letzte Sync ist fehlgeschlagen. Neue Änderungen liegen nur in diesem Browser, bis „Jetzt synchronisieren“ gelingt.',
    );
    await warning.waitFor();
    await expectAccessible(phone);
    await phone.unroute('**/tallora-sync*');
    await press(phone, 'Jetzt synchronisieren');
    await phone.getByText('Aktualisiert — neuerer Stand vom anderen Gerät übernommen.').waitFor();
    expect(await warning.count()).toBe(0);
    // The desktop removed Binance and added Bitpanda, so Bitget and Bitpanda remain here.
    expect(await listed(phone).count()).toBe(2);
  });

  test('a second window keeps up, and the card opens without the server', async ({ onTestFinished }) => {
    const { world, url, open } = await startTallora(onTestFinished);
    const { binance, bitget } = world.state.accounts;
    const page = await open([binance!, bitget!]);
    // A page of the same context shares localStorage with the first one, unlike a second call of
    // open, which stands for another browser.
    const other = await page.context().newPage();
    await other.goto(url);
    for (const window of [page, other]) await tab(window, 'Verbindungen').click();
    other.once('dialog', (dialog) => void dialog.accept());
    await other.getByRole('button', { name: 'Entfernen' }).first().click();
    // This window is neither reloaded nor clicked, so it has to notice by itself what the other
    // one removed.
    await page.getByRole('heading', { name: 'Verbindungen (1)' }).waitFor();

    // Whatever the page still loads in the background has to arrive before the network goes. The
    // card tab is opened for the first time while offline and can use nothing but that.
    await page.waitForLoadState('networkidle');
    await page.context().setOffline(true);
    await tab(page, 'Karte').click();
    await page.getByText('Trag zuerst eine Empfangsadresse ein.').waitFor();
    expect(await listed(other).count()).toBe(1);
  });

  test('a backup goes out and comes back', async ({ onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { binance, bitget } = world.state.accounts;
    const page = await open([binance!, bitget!]);
    await page.evaluate((evm) => localStorage.setItem('bleap_evm', evm), world.state.card.evm);
    await tab(page, 'Verbindungen').click();
    await page.getByLabel('Passwort für die Datei').fill('geheim');
    // Both start together, because the download event could fire before a wait that begins after
    // the click.
    const [download] = await Promise.all([
      page.waitForEvent('download'),
      press(page, 'Sicherung herunterladen'),
    ]);
    expect(download.suggestedFilename()).toBe(
      `tallora-sicherung-${new Date().toISOString().slice(0, 10)}.json`,
    );
    await page.getByText('Datei erstellt (2 Verbindungen). Bewahre sie sicher auf.').waitFor();
    const file = await download.path();
    expect(readFileSync(file, 'utf8')).not.toContain(binance!.secret);

    const other = await open();
    await tab(other, 'Verbindungen').click();
    // With no connections there is nothing to back up.
    expect(await other.getByRole('button', { name: 'Sicherung herunterladen' }).isDisabled()).toBe(true);
    const restored = '2 Verbindungen wiederhergestellt.';
    // The order matters, since all attempts run on the same page and build on each other. The
    // third restores into an empty browser and needs no remark about the card. The fourth finds a
    // different address and must say that it was replaced. The fifth finds the same address in
    // lower case, which does not count as a difference. Neighbouring attempts expect different
    // messages, so one left over from the attempt before cannot end the wait.
    const attempts: [typed: string, message: string, storedCard?: string][] = [
      ['', 'Bitte zuerst das Passwort der Datei eingeben.'],
      ['falsch', 'Falsches Passwort — die Datei ließ sich nicht entschlüsseln.'],
      ['geheim', restored],
      [
        'geheim',
        `${restored} Die Kartenadresse ist jetzt die aus der Datei. Prüfe sie im Tab „Karte“.`,
        '0x8617E340B3D01FA5F11F306F4090FD50E238070D',
      ],
      ['geheim', restored, world.state.card.evm.toLowerCase()],
    ];
    for (const [typed, message, storedCard] of attempts) {
      if (storedCard) await other.evaluate((evm) => localStorage.setItem('bleap_evm', evm), storedCard);
      await other.getByLabel('Passwort für die Datei').fill(typed);
      const chooser = other.waitForEvent('filechooser');
      await press(other, 'Sicherung einlesen');
      await (await chooser).setFiles(file);
      // An exact match is needed because the short success message is also the beginning of the
      // longer one.
      await other.getByText(message, { exact: true }).waitFor();
    }
    // The file was read successfully three times, and still each connection exists once.
    expect(await listed(other).count()).toBe(2);
  });

  test('the phone keeps connections in its secure store, and refreshes when the user returns', async ({
    onTestFinished,
  }) => {
    const { world, url, open } = await startTallora(onTestFinished);
    const binance = world.state.accounts.binance!;
    // One BTC costs 60,000 dollars here and a euro 1.16 dollars, which gives 51.724,14 €. Two give
    // twice that further down.
    binance.wallets = { spot: { BTC: 1 }, funding: {}, futures: {}, earn: {}, margin: {} };
    const page = await open([], 390);
    // An init script runs from the next navigation on, so the bridge and its stored connection
    // take effect with the goto below.
    await page.addInitScript(phoneBridge(JSON.stringify([connectionOf(binance)])));
    // The phone takes the page from its own files, without the server's policy.
    await page.route(`${url}/`, async (route) => {
      await route.fulfill({ body: await (await fetch(url)).text(), contentType: 'text/html' });
    });
    // On the phone, the page asks the exchange's own address. The request is passed on to the
    // simulated Binance, and the header lets the page read an answer from another origin.
    await page.route('https://*.binance.com/**', async (route) => {
      const { pathname, search } = new URL(route.request().url());
      const response = await route.fetch({ url: `${world.url}/binance${pathname}${search}` });
      await route.fulfill({ response, headers: { 'access-control-allow-origin': '*' } });
    });
    await page.goto(url);
    await shown(page, '51.724,14 €');
    // The balance above came from a connection in the secure store, and browser storage must not
    // hold a copy of it.
    expect(await page.evaluate(`localStorage.getItem('tallora_connections')`)).toBe('[]');

    binance.wallets.spot.BTC = 2;
    // More than once: right after the start, the page may just be renewing its listener.
    await page.evaluate(`void setInterval(() => returnToApp(), 500)`);
    await shown(page, '103.448,28 €');
  });
});
