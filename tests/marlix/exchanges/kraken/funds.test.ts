/*
 * Checks how the kraken adapter deals with funds: ledger, deposits, withdrawals, addresses,
 * transfers, positions and exports. A case scripts the answer for each path, and body is what the
 * request has to carry; an empty dialogue belongs to a call that fails before it sends. The nonce
 * starts at the harness's now and grows by one with each private request, so a body with now + 1
 * belongs to the second. Cases for addresses and exports share builders, which keep the request
 * and the expected result in step.
 */
import { BadRequest, BadResponse, ExchangeError, InvalidAddress } from '../../../../marlix/base/errors.ts';
import { kraken } from '../../../../marlix/exchanges/kraken/index.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { credentials, markets } from './fixtures.ts';

const nonce = String(now);
const addresses = { result: [{ address: '0xabc', tag: '7' }] };

/**
 * The default of told fits a caller who names the network; it is given apart when none is named
 * and the adapter has to report ERC20 by itself. The Arbitrum case spreads this result and
 * replaces dialogue and body, since there the list of methods is asked for first and takes the
 * first nonce.
 */
const depositAddress = (code: string, network: string | undefined, method: string, told = network) => ({
  // ETH goes out as XETH because the market table gives it that id, while USDT has no other id
  // there and keeps its code.
  call: (exchange: kraken) => exchange.fetchDepositAddress(code, { network }),
  dialogue: { 'POST /0/private/DepositAddresses': addresses },
  body: { nonce, asset: code === 'ETH' ? 'XETH' : code, method },
  returns: { currency: code, network: told, address: '0xabc', tag: '7' },
});

/**
 * Gives archive and error text the same content type, so the adapter has to look at the content to
 * tell them apart.
 */
const exported = (body: unknown) => ({
  'POST /0/private/RetrieveExport': reply({ headers: { 'content-type': 'application/octet-stream' }, body }),
});

testAdapter(kraken, credentials, markets, {
  'a ledger entry has its direction in the sign of its amount': {
    // The range is widened to whole seconds: 5500 starts at 5, and 9500 ends at 10. The time
    // 6.1239 is cut to 6123 milliseconds, not rounded. The amount of -0.5 becomes 0.5 with the
    // direction out.
    call: (exchange) => exchange.fetchLedger('BTC', 5500, undefined, { until: 9500 }),
    dialogue: {
      'POST /0/private/Ledgers': {
        result: {
          ledger: {
            L1: {
              refid: 'R1',
              time: 6.1239,
              type: 'withdrawal',
              asset: 'XXBT',
              amount: '-0.5',
              fee: '0.1',
              balance: '2',
            },
          },
        },
      },
    },
    body: { nonce, asset: 'XXBT', start: '5', end: '10' },
    returns: [
      {
        id: 'L1',
        referenceId: 'R1',
        type: 'transaction',
        direction: 'out',
        amount: 0.5,
        after: 2,
        timestamp: 6123,
        currency: 'BTC',
      },
    ],
  },
  'deposits: the exchange writes the address into "info"': {
    // Unlike the ledger, this request keeps the fraction, so 5500 becomes 5.5. A limit of 500 is
    // sent though the caller gave none, and a missing fee counts as 0.
    call: (exchange) => exchange.fetchDeposits('BTC', 5500),
    dialogue: {
      'POST /0/private/DepositStatus': {
        result: [
          {
            refid: 'D1',
            asset: 'XXBT',
            info: 'bc1',
            time: 6,
            amount: '1',
            status: 'Success',
            network: 'Bitcoin',
          },
        ],
      },
    },
    body: { nonce, limit: '500', asset: 'XXBT', start: '5.5' },
    returns: [{ id: 'D1', type: 'deposit', address: 'bc1', status: 'ok', network: 'BTC', fee: { cost: 0 } }],
  },
  'more deposits than usually come are asked for': {
    call: (exchange) => exchange.fetchDeposits(undefined, undefined, 26),
    dialogue: { 'POST /0/private/DepositStatus': { result: [] } },
    body: { nonce, limit: '26' },
  },
  'withdrawals are followed page by page; one on hold is pending': {
    // The first request asks for a cursor with 'true', the second passes on the one received; an
    // answer without next_cursor ends the loop. For W2 the on-hold mark outweighs the status
    // Success, or the money would seem to have left.
    call: (exchange) => exchange.fetchWithdrawals(undefined, undefined, undefined, { paginate: true }),
    dialogue: {
      'POST /0/private/WithdrawStatus': inTurn(
        reply({
          expects: { body: { nonce, cursor: 'true' } },
          body: {
            result: {
              withdrawals: [
                { refid: 'W2', time: 2, asset: 'XXBT', status: 'Success', 'status-prop': 'on-hold' },
              ],
              next_cursor: 'next',
            },
          },
        }),
        reply({
          expects: { body: { nonce: String(now + 1), cursor: 'next' } },
          body: { result: { withdrawals: [{ refid: 'W1', time: 1, asset: 'XXBT', status: 'Failure' }] } },
        }),
      ),
    },
    returns: [
      { id: 'W2', type: 'withdrawal', status: 'pending' },
      { id: 'W1', status: 'failed' },
    ],
  },
  'an address on the usual network': depositAddress('USDT', undefined, 'Tether USD (ERC20)', 'ERC20'),
  "the usual address of a coin is on the coin's own chain": depositAddress(
    'ETH',
    undefined,
    'Ether (Hex)',
    'ERC20',
  ),
  'an address on a network that the table names': depositAddress('USDT', 'TRX', 'Tether USD (TRC20)'),
  "an address on the coin's own chain": depositAddress('ETH', 'ERC20', 'Ether (Hex)'),
  'an address on a network that the exchange lists': {
    ...depositAddress('ETH', 'Arbitrum', 'Ether - Arbitrum One (Unified)'),
    dialogue: {
      'POST /0/private/DepositMethods': {
        result: [
          { method: 'Ether (Hex)' },
          { method: 'Ether - Arbitrum Nova (Unified)' },
          { method: 'Ether - Arbitrum One (Unified)' },
        ],
      },
      'POST /0/private/DepositAddresses': { result: [{ address: '0xabc', memo: '7' }] },
    },
    body: { nonce: String(now + 1), asset: 'XETH', method: 'Ether - Arbitrum One (Unified)' },
  },
  'never an address of another network': {
    // Wrapped Bitcoin contains the name of the network but is another coin, so a loose match of
    // names would pick a wrong method. No request for an address may follow.
    call: (exchange) => exchange.fetchDepositAddress('ETH', { network: 'BTC' }),
    dialogue: {
      'POST /0/private/DepositMethods': {
        result: [{ method: 'Ether (Hex)' }, { method: 'Wrapped Bitcoin' }],
      },
    },
    throws: new InvalidAddress(
      'kraken fetchDepositAddress() found no deposit method for ETH on the network BTC, the exchange offers (choose with the parameter "method"): Ether (Hex), Wrapped Bitcoin',
    ),
  },
  'a withdrawal goes to a saved destination': {
    // The destination is named by key alone; no address appears in the body.
    call: (exchange) => exchange.withdraw('BTC', 0.1, '', undefined, { key: 'wallet' }),
    dialogue: { 'POST /0/private/Withdraw': { result: { refid: 'W1' } } },
    body: { nonce, asset: 'XXBT', amount: '0.1', key: 'wallet' },
    returns: { id: 'W1', currency: 'BTC' },
  },
  'a withdrawal without one is not sent': {
    // An address does not replace the key: the call is refused before a request goes out.
    call: (exchange) => exchange.withdraw('BTC', 0.1, 'bc1'),
    dialogue: {},
    throws: new ExchangeError(
      "kraken withdraw() requires a 'key' parameter (withdrawal key name, as set up on your account)",
    ),
  },
  'a withdrawal that gets no id does not pass for sent': {
    // A page of HTML holds no refid. Returning normally would make the caller believe that the
    // money is on its way.
    call: (exchange) => exchange.withdraw('BTC', 0.1, '', undefined, { key: 'wallet' }),
    dialogue: { 'POST /0/private/Withdraw': '<html></html>' },
    throws: new BadResponse(),
  },
  'nor does such a transfer': {
    call: (exchange) => exchange.transferOut('BTC', 0.1),
    dialogue: { 'POST /0/private/WalletTransfer': '<html></html>' },
    throws: new BadResponse(),
  },
  'a transfer to the futures wallet': {
    call: (exchange) => exchange.transferOut('BTC', 0.1),
    dialogue: { 'POST /0/private/WalletTransfer': { result: { refid: 'F1' } } },
    body: { nonce, amount: '0.1', from: 'Spot Wallet', to: 'Futures Wallet', asset: 'XXBT' },
    returns: { id: 'F1', amount: 0.1, currency: 'BTC', toAccount: 'Futures Wallet' },
  },
  'a transfer from there is for another adapter': {
    // The swap account maps to the futures wallet, from which this adapter cannot send, so the
    // error names the adapter that can.
    call: (exchange) => exchange.transfer('BTC', 0.1, 'swap', 'spot'),
    dialogue: {},
    throws: new BadRequest(
      'kraken transfer cannot transfer from Futures Wallet to Spot Wallet. Use krakenfutures instead to transfer from the futures account.',
    ),
  },
  'positions of the wanted markets': {
    // The open size is 2.3 − 0.3 = 2, and the percentage is the gain over the margin, 5 / 50 = 10
    // percent. The endpoint is not asked for certain markets, so the ETHUSDT position has to be
    // dropped afterwards.
    call: (exchange) => exchange.fetchPositions(['BTC/USD']),
    dialogue: {
      'POST /0/private/OpenPositions': {
        result: [
          {
            pair: 'XXBTZUSD',
            type: 'sell',
            vol: '2.3',
            vol_closed: '0.3',
            net: '+5',
            margin: '50',
            leverage: '3',
          },
          { pair: 'ETHUSDT', type: 'buy' },
        ],
      },
    },
    body: { nonce, docalcs: 'true', consolidation: 'market' },
    returns: [{ symbol: 'BTC/USD', side: 'short', contracts: 2, unrealizedPnl: 5, percentage: 10 }],
  },
  'an export comes as the archive that it is': {
    // The bytes 0xff and 0xfe are not valid UTF-8 and would be lost if the answer were read as
    // text. Spreading makes a plain array that can be compared.
    call: async (exchange) => [...(await exchange.privatePostRetrieveExport({ id: 'A' }))],
    dialogue: exported(Uint8Array.of(0x50, 0x4b, 3, 4, 0xff, 0xfe)),
    returns: [0x50, 0x4b, 3, 4, 0xff, 0xfe],
  },
  'a refusal in its place is an error': {
    call: (exchange) => exchange.privatePostRetrieveExport({ id: 'A' }),
    dialogue: exported('{"error":["EGeneral:Invalid arguments"]}'),
    throws: new BadRequest('kraken {"error":["EGeneral:Invalid arguments"]}'),
  },
});
