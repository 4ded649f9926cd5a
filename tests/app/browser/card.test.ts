/*
 * Plays a user's way through the tab „Karte“ in a browser, against a simulated world whose state
 * the tests read and change: faults decide how a service answers, card.tokens what lies on the
 * card, and withdrawals records the payments carried out. Tests open the page themselves or
 * through openArmed, act, and compare what the page says with what was sent. Much of the page's
 * memory lies in localStorage, whose entries they write or delete to set a scene. The common
 * thread is that no need is paid for twice, despite lost answers, reloads or a second window.
 */
import type { BrowserContext, Page, Route } from 'playwright-core';
import { describe, test } from 'vitest';
import { unclearAnswers } from '../../world/services/bybit.ts';
import type { Fault, WorldState } from '../../world/state.ts';
import { expectAccessible, expectAnswer, shareBrowser, startTallora, tab, type Tallora } from './tallora.ts';

shareBrowser();

const sendLabel = 'Jetzt aufbuchen — echtes Geld';
/**
 * Shown while the field holds an address that was typed but not yet taken over; arming and the
 * automation are held back meanwhile.
 */
const untaken = 'Die Adresse im Feld gilt noch nicht. Drücke erst „Adressen übernehmen“.';
/**
 * The page puts the newest entry on top, so first() gives the last thing that happened.
 */
const logOf = (page: Page) => page.locator('.log li');

// The tests run side by side, so each starts a Tallora and a world of its own and uses the expect
// of its own context, by which Vitest tells concurrent tests apart.
describe.concurrent('card', { timeout: 90_000 }, () => {
  test('a newcomer enters the address, tries it dry and then tops up', async ({ expect, onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { accounts, card, withdrawals } = world.state;
    const page = await open([accounts.bybit!], 390);
    await tab(page, 'Karte').click();
    await page.getByText('Trag zuerst eine Empfangsadresse ein.').waitFor();
    // Its guide pushes down what stands below.
    await page.getByText('Quelle: Bybit').waitFor();

    const address = page.getByLabel('Empfangsadresse');
    // Twenty characters are too few for an address, so taking it over has to end in an alert.
    await address.fill(card.evm.slice(0, 20));
    await page.getByRole('button', { name: 'Adressen übernehmen' }).click();
    await expectAnswer(
      page,
      'Adressen übernehmen',
      'alert',
      'Die Empfangsadresse stimmt nicht. Kopiere sie noch einmal aus der Bleap-App.',
    );
    await address.fill(card.evm);
    const armButton = page.getByRole('button', { name: 'Scharf schalten — echtes Geld' });
    // The corrected address counts only after the button is pressed; until then real payments
    // cannot be armed.
    expect(await armButton.isDisabled()).toBe(true);
    await page.getByText(untaken, { exact: true }).waitFor();
    await page.getByRole('button', { name: 'Adressen übernehmen' }).click();
    await page.getByText('80,00 EUR').waitFor();
    // count() does not wait, so it is asked only after the card's balance has appeared, which
    // shows that the address was taken.
    expect(await page.getByText(untaken).count()).toBe(0);

    // 300 € is exactly the target level. The fee of 0.50 USDC is about 0.43 € at a rate of 1.16,
    // so filling an empty card would take 300.43 € and break this limit.
    await page.getByLabel('Max. je Aufbuchung (€)').fill('300');
    await page
      .getByText(
        'Eine volle Aufbuchung kostet 300,43 € (Sollstand 300 € plus 0,43 € Gebühr). „Max. je Aufbuchung“ steht auf 300 €. Eine leere Karte füllt die App so nicht auf.',
      )
      .waitFor();
    await page.getByRole('button', { name: 'Auf 346 € / 1202 € setzen' }).click();
    const limits = ['Max. je Aufbuchung (€)', 'Max. pro Tag (€)'].map((name) =>
      page.getByLabel(name).inputValue(),
    );
    expect(await Promise.all(limits)).toEqual(['346', '1202']);
    // The target of 300 € less the 80 € on the card leaves 220 €; times 1.16 that is 255.20 USDC,
    // and with the fee of 0.50 the exchange books 255.70.
    const due =
      'Es fehlen 220,00 € — die Börse sendet 255,20 USDC und bucht 255,70 ab (inkl. 0,50 Gebühr). Kurs 1,16 USDC/€ (Binance).';
    await page.getByText(due).waitFor();
    await expectAccessible(page);

    await page.getByRole('button', { name: 'Nur durchrechnen (Trockenlauf)' }).click();
    await page
      .getByText(
        'Die letzte Aufbuchung oder Probe ist keine 30 Min. her — die nächste ist in 30 Min. möglich.',
      )
      .waitFor();
    // A dry run is logged with the full sum and starts the wait of 30 minutes like a real payment,
    // but the exchange must see no withdrawal.
    expect(await logOf(page).innerText()).toMatch(
      /TROCKENLAUF — hätte 255,20 USDC von Bybit über Base an 0x52908400…/,
    );
    expect(withdrawals).toEqual([]);

    // Deleting the history lifts the wait that the dry run began, and the reload makes the page
    // read the storage again. After a real payment, further down, the same deletion must not lift
    // it.
    await page.evaluate(() => localStorage.removeItem('bleap_verlauf'));
    await page.reload();
    await tab(page, 'Karte').click();
    await armButton.click();
    const sendButton = page.getByRole('button', { name: sendLabel });
    const other = await page.context().newPage();
    await other.goto(page.url());
    // The promise never settles, so the other window holds the app's lock until it is closed. The
    // void keeps evaluate from waiting for it.
    await other.evaluate(`void navigator.locks.request('tallora_aufbuchen', () => new Promise(() => {}))`);
    await sendButton.click();
    await page.getByText('In einem anderen Fenster läuft gerade eine Aufbuchung.').waitFor();
    await other.close();
    // The browser lets go of a closed window's lock a little later.
    await page.evaluate(`navigator.locks.request('tallora_aufbuchen', () => {})`);
    await sendButton.click();
    await expect
      .poll(() => logOf(page).first().innerText(), { timeout: 20_000 })
      .toMatch(/255,20 USDC unterwegs/);
    // The press that met the lock must not have left an order behind: there is one withdrawal, and
    // its amount does not include the fee.
    expect(withdrawals).toMatchObject([{ asset: 'USDC', amount: 255.2, network: 'BASE', address: card.evm }]);
    await page
      .getByText('Die App hat die letzte Aufbuchung noch nicht auf der Karte gesehen.', { exact: true })
      .waitFor();
    await expectAccessible(page);

    // A browser that was killed may have lost this entry.
    await page.evaluate(() => localStorage.removeItem('bleap_verlauf'));
    await page.reload();
    await tab(page, 'Karte').click();
    // Starting the automation and refreshing are both occasions to pay again, so the wait has to
    // be known without the deleted history.
    await page.getByRole('button', { name: 'Automatik starten' }).click();
    await page.getByRole('button', { name: 'Stand aktualisieren' }).click();
    await page.getByText('Die letzte Aufbuchung oder Probe ist keine 30 Min. her').waitFor();

    // A dot before three digits separates thousands, as in German, while 1.5 is taken as a decimal
    // number and shown with a comma.
    for (const [typed, counts] of [
      ['1.500', '1500'],
      ['1.5', '1,5'],
    ] as const) {
      await page.getByLabel('Max. pro Tag (€)').fill(typed);
      await page.getByLabel('Max. pro Tag (€)').blur();
      expect(await page.getByLabel('Max. pro Tag (€)').inputValue()).toBe(counts);
    }
    // An emptied limit comes back as 0 when the tab is left and opened again; it neither stays
    // blank nor returns to the earlier 1,5.
    await page.getByLabel('Max. pro Tag (€)').fill('');
    await tab(page, 'Dashboard').click();
    await tab(page, 'Karte').click();
    expect(await page.getByLabel('Max. pro Tag (€)').inputValue()).toBe('0');
  });

  test.for([390, 1280])(
    'the outcome of a top-up stands at its button, which keeps the focus (%i px)',
    async (width, { expect, onTestFinished }) => {
      const { world, open } = await startTallora(onTestFinished);
      const { faults, withdrawals } = world.state;
      const page = await openArmed(open, world.state, width);
      const refusal = { retCode: 131002, retMsg: 'Withdraw address chain or destination tag are not equal' };
      // The refusal takes the place of the withdrawal and nothing is paid, so the count of one
      // further down belongs to the second press alone.
      faults.bybit = { instead: refusal, path: 'withdraw' };
      // At the very edge of the window.
      await page.getByRole('button', { name: sendLabel }).evaluate((button) => button.scrollIntoView(false));
      await page.getByRole('button', { name: sendLabel }).press('Enter');
      await expectAnswer(page, sendLabel, 'alert', 'Bybit kennt diese Auszahlungsadresse nicht.');
      await expectAccessible(page);

      faults.bybit = undefined;
      // Has to be in place before the second press, because the timer of the outcome starts with
      // the outcome; calls of setTimeout made earlier are not caught.
      await page.evaluate(keepTimersOfMinutes(10));
      // The key goes to whatever has the focus, so this sends a second order only if the button
      // kept it after the refusal.
      await page.keyboard.press('Enter');
      await expectAnswer(page, sendLabel, 'status', '255,20 USDC unterwegs');
      expect(await page.getByRole('button', { name: sendLabel }).isDisabled()).toBe(true);
      expect(withdrawals).toHaveLength(1);
      // Runs the held timers now, in place of ten minutes of waiting: the outcome leaves the
      // button, while the log entry stays.
      await page.evaluate(`kept.forEach((callBack) => callBack())`);
      await page.locator('.top-up .outcome').waitFor({ state: 'detached' });
      expect(await logOf(page).first().innerText()).toMatch('255,20 USDC unterwegs');
    },
  );

  test('a refused top-up says what helps', async ({ expect, onTestFinished }) => {
    const { world, open } = await startTallora(onTestFinished);
    const page = await openArmed(open, world.state);
    // All three refusals go through one page without a reload: a refusal begins no wait and leaves
    // the button ready for the next press.
    for (const [retCode, retMsg, advice] of [
      [
        131212,
        'Insufficient balance',
        'Zu wenig auszahlbares Guthaben auf Bybit. Was als Sicherheit dient oder gerade erst eingegangen ist, zahlt Bybit noch nicht aus.',
      ],
      [
        10005,
        'Permission denied, please check your API key permissions.',
        'Aktiviere in Bybit die Berechtigung „Withdraw“ und trag als feste IP die öffentliche IP dieses Rechners ein.',
      ],
      [
        10010,
        "Unmatched IP, please check your API key's bound IP addresses.",
        'Es muss die öffentliche IP dieses Rechners eingetragen sein — darüber laufen alle Aufrufe der App.',
      ],
    ] as const) {
      world.state.faults.bybit = { instead: { retCode, retMsg, result: {} }, path: 'withdraw' };
      await page.getByRole('button', { name: sendLabel }).click();
      // The filter by text waits for the new advice, as the alert of the round before may still
      // stand there.
      await page.getByRole('alert').filter({ hasText: advice }).waitFor();
    }
    expect(world.state.withdrawals).toEqual([]);
  });

  test('a top-up whose answer nobody saw stands in the log as unclear', async ({
    expect,
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const page = await openArmed(open, world.state);
    // The order reaches the exchange, the answer never the page.
    await page.route('**/withdraw/create', (route) => route.fetch());
    await page.getByRole('button', { name: sendLabel }).click();
    await expect.poll(() => world.state.withdrawals, { timeout: 30_000 }).toHaveLength(1);
    // As long as the page waits, nothing is unclear.
    expect(await logOf(page).count()).toBe(0);

    async function logAfterReload() {
      // The reload ends the open request, so the page comes up knowing of an order but of no
      // answer.
      await page.reload();
      await tab(page, 'Karte').click();
      // allInnerTexts does not wait, so the sign that the page has looked at its last top-up has
      // to come first.
      await page.getByText('Die letzte Aufbuchung oder Probe ist keine 30 Min. her').waitFor();
      return logOf(page).allInnerTexts();
    }
    // The log is compared as a whole list: exactly one entry, however often the page is reloaded.
    const unclear = [
      expect.stringMatching(
        /Aufbuchen unklar — .*bis dahin zählt der Betrag als gesendet, höchstens einen Tag lang\.$/,
      ),
    ];
    expect(await logAfterReload()).toEqual(unclear);

    // A browser that is killed loses its last writes.
    await page.evaluate(() => ['bleap_verlauf', 'bleap_log'].forEach((key) => localStorage.removeItem(key)));
    // With both entries gone the page still has to find the order again, and log it once.
    expect(await logAfterReload()).toEqual(unclear);
    // Clearing the log removes the line for good but not the wait, whose text logAfterReload still
    // looks for.
    await page.getByRole('button', { name: 'Verlauf leeren' }).click();
    expect(await logAfterReload()).toEqual([]);
  });

  test('a payment that Bybit makes and calls an error is not made again', async ({
    expect,
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { faults, withdrawals } = world.state;
    const page = await openArmed(open, world.state);
    const retCode = 131201;
    const error = { retCode, retMsg: unclearAnswers[retCode], result: {} };
    // isCarriedOut makes the simulated exchange book the withdrawal although its answer reads as
    // an error. Taking that error for a refusal would free the button for a second payment.
    faults.bybit = { instead: error, isCarriedOut: true, path: 'withdraw' };
    await page.getByRole('button', { name: sendLabel }).click();
    await page.getByText('Die letzte Aufbuchung oder Probe ist keine 30 Min. her').waitFor();
    expect(await logOf(page).allInnerTexts()).toEqual([expect.stringMatching('Aufbuchen unklar')]);
    expect(withdrawals).toHaveLength(1);
  });

  test('a due top-up goes out though the tab opens before the balances are there', async ({
    expect,
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { accounts, card, faults, withdrawals } = world.state;
    // Balances come 1.5 seconds late, so that the tab is open before them. The payment must follow
    // once they arrive, not at the next check ten minutes later.
    faults.bybit = { delayMs: 1500, path: 'wallet-balance' };
    const page = await open([accounts.bybit!]);
    // The function runs in the page and cannot see the test's variables, so the address is handed
    // in. With bleap_trocken at 0 the card is armed, and with bleap_auto at 1 the automation is
    // on.
    await page.evaluate((evm) => {
      const settings = { bleap_evm: evm, bleap_trocken: '0', bleap_auto: '1' };
      for (const [key, text] of Object.entries(settings)) localStorage.setItem(key, text);
    }, card.evm);
    await page.reload();
    await tab(page, 'Karte').click();
    await expect.poll(() => withdrawals, { timeout: 30_000 }).toHaveLength(1);
    const whatItDoes =
      'Beim Öffnen des Tabs „Karte“ wird sofort geprüft und bei Bedarf aufgebucht, danach alle 10 Minuten. Nächste Prüfung in 10 Min. In den anderen Tabs und bei geschlossener App passiert nichts.';
    await page.getByText(whatItDoes).waitFor();
    // One typed character is enough to make the address unconfirmed: the automation pauses, and no
    // next check is announced.
    await page.getByLabel('Empfangsadresse').press('x');
    await page.getByText(`Es wird nichts aufgebucht. ${untaken}`).waitFor();
    expect(await page.getByText(/Nächste Prüfung/).count()).toBe(0);
    // Nobody is kept from disarming.
    await page.getByRole('button', { name: 'Zurück auf Trockenlauf' }).click();
    await page.getByRole('button', { name: 'Automatik stoppen' }).click();
    await page
      .getByText(/prüft die App alle 10 Minuten selbsttätig, solange der Tab „Karte“ ausgewählt/)
      .waitFor();
  });

  // Runs once with a normal answer and once with the answer lost after the order was carried out;
  // both must end in the same waiting.
  test.for<[string, Fault?]>([['clear'], ['lost', { instead: 'lose', path: 'withdraw' }]])(
    'after a payment with a %s answer, the automation pays again only when the card was filled',
    async ([, fault], { expect, onTestFinished }) => {
      const { world, open } = await startTallora(onTestFinished);
      const { accounts, card, faults, withdrawals } = world.state;
      // Enough for nineteen top-ups of 255.70 USDC, so a missing second payment cannot come from
      // an empty account.
      accounts.bybit!.wallets.spot = { USDC: 5000 };
      faults.bybit = fault;
      const page = await open([accounts.bybit!]);
      await page.evaluate((evm) => {
        // Without a cool-down, the next payment could follow at once.
        const settings = {
          bleap_evm: evm,
          bleap_trocken: '0',
          bleap_auto: '1',
          bleap_cfg: '{"sperrfristMin":0}',
        };
        for (const [key, text] of Object.entries(settings)) localStorage.setItem(key, text);
      }, card.evm);
      await page.reload();
      await tab(page, 'Karte').click();
      const waits = page.getByText(
        /^Die App hat die letzte Aufbuchung noch nicht auf der Karte gesehen\. Die Automatik wartet darauf, höchstens bis (heute|morgen) um \d\d:\d\d Uhr\. Ist das Geld schon ausgegeben, buche von Hand auf\.$/,
      );
      await waits.waitFor();
      await logOf(page).first().waitFor();

      const other = await page.context().newPage();
      await other.goto(page.url());
      await page.reload();
      // Both windows show the unchanged 80 € and go quiet before the withdrawals are counted, so a
      // wrong second payment would have had its chance.
      for (const window of [page, other]) {
        await tab(window, 'Karte').click();
        await window.getByText('80,00 EUR').waitFor();
        await window.waitForLoadState('networkidle');
      }
      expect(withdrawals).toHaveLength(1);
      // Only the automation waits; by hand a top-up stays possible.
      expect(await page.getByRole('button', { name: sendLabel }).isEnabled()).toBe(true);

      // The sent USDC arrive on the card and the second window notices. The first loses its notice
      // without a refresh of its own, so what one window saw has to reach the other.
      card.tokens.base.USDC = 255.2;
      await other.getByRole('button', { name: 'Stand aktualisieren' }).click();
      await waits.waitFor({ state: 'detached' });
      // The balance of 0 plays money that was spent: a top-up is due again, and the focus event
      // makes the page check at once.
      card.tokens.base.USDC = 0;
      await page.evaluate(`dispatchEvent(new Event('focus'))`);
      await expect.poll(() => withdrawals, { timeout: 30_000 }).toHaveLength(2);
      await waits.waitFor();

      // The dashboard sees it as well, on a page that has not opened the card's tab yet.
      card.tokens.base.USDC = 255.2;
      await other.reload();
      await other.getByText('255,2 noch umzuwandeln').waitFor();
      await waits.waitFor({ state: 'detached' });
    },
  );

  test('nobody is led to an exchange that the app cannot withdraw from', async ({
    expect,
    onTestFinished,
  }) => {
    const { world, open } = await startTallora(onTestFinished);
    const { accounts, card } = world.state;
    const page = await open([accounts.binance!], 390);
    await page.evaluate((evm) => localStorage.setItem('bleap_evm', evm), card.evm);
    await tab(page, 'Karte').click();
    await page.getByText('Quelle: Binance').waitFor();
    const advice =
      'Aufbuchen kann die App zurzeit nur von Bybit. Gib dem Schlüssel von Binance kein Auszahlungsrecht.';
    await page.getByText(advice).waitFor();
    await page.getByRole('button', { name: 'Scharf schalten — echtes Geld' }).click();
    const need =
      'Keine Quelle gefunden. Der Knopf „Jetzt aufbuchen“ bleibt deshalb gesperrt. Es braucht freie USDC auf einem verbundenen Bybit-Konto. Prüfe im Tab „Verbindungen“, ob es verbunden ist und Guthaben anzeigt.';
    await page.getByText(need).waitFor();
    // Arming is still possible here; what stays shut is sending, because no source can pay.
    expect(await page.getByRole('button', { name: sendLabel }).isDisabled()).toBe(true);
    await expectAccessible(page);
  });

  // Each number seeds chooser, so a schedule can be run again with the same choices, though not
  // with the same timing.
  const schedules = Array.from({ length: 6 }, (_, index) => index + 1);
  test.for(schedules)(
    'is paid for once, whatever happens in two windows (%i)',
    // Six of them at once keep a busy machine busy.
    { timeout: 300_000 },
    async (seed, { expect, onTestFinished }) => {
      const { world, open } = await startTallora(onTestFinished);
      const { accounts, card, faults, withdrawals } = world.state;
      const pick = chooser(seed);
      const first = await open([accounts.bybit!]);
      first.context().setDefaultTimeout(120_000);
      await first.evaluate((evm) => {
        const settings = { bleap_evm: evm, bleap_trocken: '0', bleap_auto: '1', tl_karte_erledigt: '1' };
        for (const [key, text] of Object.entries(settings)) localStorage.setItem(key, text);
      }, card.evm);
      // The second window opens only after the first has written this entry, and so finds it in
      // the storage they share.
      await first.waitForFunction(() => localStorage.getItem('tl_letzte_bestaende'));
      const second = await first.context().newPage();
      // Comes before the second window loads, so that its first reads of the card are held too.
      await keepInStep(first.context());
      await second.goto(first.url());
      const windows = [first, second];
      // The automation works only while „Karte“ is selected, so actions that reload or look at the
      // dashboard end with this.
      const openTabs = () => Promise.all(windows.map((page) => page.evaluate(select('Karte'))));

      const checkAll = () =>
        Promise.all(windows.map((page) => page.evaluate(`dispatchEvent(new Event('focus'))`)));

      // undefined stands for an exchange that works. The faults on withdraw garble, lose or delay
      // the answer to an order; the last one hits another call.
      const bybitFaults: (Fault | undefined)[] = [
        undefined,
        { instead: 'lose', path: 'withdraw' },
        { instead: 'html', path: 'withdraw' },
        { delayMs: 700, path: 'withdraw' },
        { delayMs: 3000, path: 'withdraw' },
        { instead: 500, path: 'instruments' },
      ];
      // checkAll stands twice to be drawn more often. The button's action does nothing while the
      // button is missing or disabled, so it may be drawn at any moment.
      const actions: ((page: Page) => unknown)[] = [
        checkAll,
        checkAll,
        (page) => page.evaluate(`document.querySelector('.top-up button.go:enabled')?.click()`),
        (page) => page.reload().then(openTabs),
        (page) => page.evaluate(select('Dashboard')).then(openTabs),
        () => void (faults.bybit = pick(bybitFaults)),
        () => void (faults['arbitrum-rpc'] = pick([undefined, undefined, { instead: 500 }])),
        (page) => page.evaluate(pick([fillStore, emptyStore])),
      ];
      // A first fault is drawn before the tabs open, since opening them can already send the
      // payment.
      faults.bybit = pick(bybitFaults);
      await openTabs();
      for (let step = 0; step < 14; step += 1) {
        // The action is drawn before the window, even where it ignores the window: a seed means
        // the same schedule only while the order of draws stays fixed.
        await pick(actions)(pick(windows));
        await first.waitForTimeout(pick([0, 50, 300, 900]));
      }

      // Faults and filled storage go and both windows reload, so what the page decides now rests
      // on what it kept through the disturbance.
      Object.assign(faults, { bybit: undefined, 'arbitrum-rpc': undefined });
      await first.evaluate(emptyStore);
      await Promise.all(windows.map((page) => page.reload()));
      await openTabs();
      const isUnderway = () =>
        first.getByText('Die letzte Aufbuchung oder Probe ist keine 30 Min. her').isVisible();
      // Each round makes both windows check again and looks for the wait in the first. A payment
      // that was held back until now may still go out here, so one look would be too early.
      await expect.poll(() => checkAll().then(isUnderway), { timeout: 120_000, interval: 500 }).toBe(true);
      // Nothing was sent only where an answer left that open.
      expect(withdrawals.length).toBeLessThanOrEqual(1);
    },
  );
});

/** The card's tab with a real top-up due. */
async function openArmed(
  open: Tallora['open'],
  { accounts, card }: WorldState,
  width?: number,
): Promise<Page> {
  const page = await open([accounts.bybit!], width);
  // No reload follows, so the address has to be stored before the click that opens the tab.
  await page.evaluate((evm) => localStorage.setItem('bleap_evm', evm), card.evm);
  await tab(page, 'Karte').click();
  await page.getByRole('button', { name: 'Scharf schalten — echtes Geld' }).click();
  // The rate is part of the text on what is due. Once it shows, the sum is worked out and callers
  // can press send at once.
  await page.getByText('Kurs 1,16 USDC/€ (Binance).').waitFor();
  return page;
}

/** Windows that read the card at about the same time get their answers at the very same. */
async function keepInStep(context: BrowserContext): Promise<void> {
  const held: Route[] = [];
  // splice(0) empties the list as it hands it over, so a timer that fires after a release finds
  // nothing and no route is continued twice. A window that has closed or reloaded can make
  // continue fail, which is ignored.
  const release = () => held.splice(0).forEach((route) => void route.continue().catch(() => {}));
  await context.route('**/arbitrum-rpc/**', (route) => {
    held.push(route);
    // A second request frees both: one at 0 ms and one at 120 ms go out together at 120. One that
    // stays alone goes after 200 ms at the latest, so a single window is slowed but never stuck.
    if (held.length > 1) release();
    else setTimeout(release, 200);
  });
}

/** A click in the page itself: the browser's own ones wait for windows in the background. */
const select = (name: string) =>
  `[...document.querySelectorAll('nav button')].find(({ textContent }) => textContent === '${name}')?.click()`;

/** What waits that long comes only when the test calls it. */
const keepTimersOfMinutes = (minutes: number) => `{
  window.kept = [];
  const wait = setTimeout;
  window.setTimeout = (callBack, ms, ...rest) =>
    ms === ${minutes * 60_000} ? kept.push(callBack) : wait(callBack, ms, ...rest);
}`;

/**
 * Gives a repeatable draw: each call multiplies the state, keeps it below the prime 2 ** 31 - 1,
 * and takes its remainder by the list's length as index. The product stays far below 2 ** 53 and
 * so is exact. For seed 1 the first state is 7919 × 48271 = 382258049, which picks index 5 of six
 * items: schedule 1 starts with the failing instruments call.
 */
function chooser(seed: number) {
  let state = seed * 7919;
  return <Item>(items: readonly Item[]): Item => {
    state = (state * 48_271) % 2_147_483_647;
    // The list must not be empty: a remainder by 0 is NaN, and the result would be undefined,
    // which the type hides.
    return items[state % items.length]!;
  };
}

/** As text: the test runner would rewrite the functions. */
const fillStore = `(() => {
  for (let size = 2 ** 22; size >= 1; size /= 2) {
    try {
      localStorage.setItem('filling' + size, 'x'.repeat(size));
    } catch {}
  }
})()`;
/**
 * The sizes must run as in fillStore, from 2 ** 22 down to 1, because the names are built from
 * them. There a size that no longer fits is skipped and half of it tried, until hardly a character
 * of room is left. Removing a name that was never stored does nothing.
 */
const emptyStore = `for (let size = 2 ** 22; size >= 1; size /= 2) localStorage.removeItem('filling' + size)`;
