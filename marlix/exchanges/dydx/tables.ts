/*
 * Holds the fixed data that the dYdX classes work from: endpoints, error codes, list limits,
 * chains, default options, timeframes and features. Several values are tied to each other or to
 * constants in the other classes, so a change here seldom stands alone. The limits of lists, for
 * instance, appear both in `listRules` and in `features`, and the chain names and tokens flow from
 * `chains` into `options`.
 */
import { errorTable } from '../../base/errorTable.ts';
import { marketFeatures } from '../../base/features.ts';

/** The one currency: it settles every market, and nothing else can be moved. */
export const COIN = 'USDC';

/**
 * Group, verb and path make up the names of the methods that the classes call: `indexer`, `get`
 * and "orders/{orderId}" give `indexerGetOrdersOrderId`. Renaming a path or its placeholder
 * therefore renames the method and breaks its callers. The numbers are the costs of a call. The
 * broadcasts are marked `movesMoney` because, although they are GET requests, they submit
 * transactions.
 */
export const api = {
  indexer: {
    get: {
      'addresses/{address}': 1,
      'addresses/{address}/parentSubaccountNumber/{number}': 1,
      'addresses/{address}/subaccountNumber/{subaccountNumber}': 1,
      'addresses/{address}/subaccountNumber/{subaccountNumber}/assetPositions': 1,
      'addresses/{address}/subaccountNumber/{subaccountNumber}/orders': 1,
      'addresses/{address}/subaccountNumber/{subaccountNumber}/perpetualPositions': 1,
      'addresses/{address}/subaccounts': 1,
      assetPositions: 1,
      'assetPositions/parentSubaccountNumber': 1,
      'candles/perpetualMarkets/{market}': 1,
      'candles/{ticker}/{resolution}': 1,
      'compliance/screen/{address}': 1,
      fills: 1,
      'fills/parentSubaccount': 1,
      'fills/parentSubaccountNumber': 1,
      fundingPayments: 1,
      'fundingPayments/parentSubaccount': 1,
      height: 0.1,
      'historical-pnl': 1,
      'historical-pnl/parentSubaccount': 1,
      'historical-pnl/parentSubaccountNumber': 1,
      'historicalBlockTradingRewards/{address}': 1,
      'historicalFunding/{market}': 1,
      'historicalFunding/{ticker}': 1,
      'historicalTradingRewardAggregations/{address}': 1,
      'orderbooks/perpetualMarket/{market}': 1,
      orders: 1,
      'orders/parentSubaccountNumber': 1,
      'orders/{orderId}': 1,
      perpetualMarkets: 1,
      'perpetualMarkets/{ticker}': 1,
      'perpetualMarkets/{ticker}/orderbook': 1,
      perpetualMarketSparklines: 1,
      perpetualPositions: 1,
      'perpetualPositions/parentSubaccountNumber': 1,
      screen: 1,
      sparklines: 1,
      time: 1,
      'trades/perpetualMarket/{market}': 1,
      'trades/perpetualMarket/{ticker}': 1,
      transfers: 1,
      'transfers/between': 1,
      'transfers/parentSubaccountNumber': 1,
      'vault/v1/megavault/historicalPnl': 1,
      'vault/v1/megavault/positions': 1,
      'vault/v1/vaults/historicalPnl': 1,
    },
  },
  nodeRpc: {
    get: {
      abci_info: 1,
      block: 1,
      broadcast_tx_async: { cost: 1, movesMoney: true },
      broadcast_tx_sync: { cost: 1, movesMoney: true },
      tx: 1,
    },
  },
  nodeRest: {
    get: { 'cosmos/auth/v1beta1/account_info/{dydxAddress}': 1 },
    post: { 'cosmos/tx/v1beta1/encode': 1, 'cosmos/tx/v1beta1/simulate': 1 },
  },
} as const;

/**
 * Each error class is given its codes as text separated by white space. The codes 3005, 3006, 3007
 * and 3010 are left out of the `InvalidOrder` list because they have classes of their own, as 5001
 * has beside 5000. Keep a code in one class only, so that its meaning stays unambiguous.
 */
export const errorCodes = errorTable({
  BadRequest: '1000 1001 1002',
  InvalidOrder: `
    9 10 11 12 13 14 15 16 17 18 19 20 21 22 23 24 25 26 27 28 29 30 31 32 33 34 35 36 37 39 40 41 42 43 44 45 46 47
    48 49 50 1003 1004 1005 1006 1007 1008 1009 1010 1011 1012 1013 1014 1015 1017 1018 1019 1020 1021 1022 2000 2001
    2002 2003 2004 2005 3000 3001 3002 3003 3004 3008 3009 4000 4001 4002 4003 4004 4005 4006 4007 4008 5000 6000
    6001 6002 9000 9001 9002 9003 10000 10001 11000`,
  InsufficientFunds: '3007',
  OrderNotFound: '3006 3010',
  DuplicateOrderId: '3005',
  RateLimitExceeded: '5001',
});

/** With a start, too, the exchange begins with the newest records; lists of orders know no times at all. */
const orders = { most: 500, picks: 'since until' };
const turns = { page: 'page' };
/**
 * Shared by the five lists of movements. Their methods send the indexer no limit of the caller's
 * and trim the result only afterwards.
 */
const movements = { least: Infinity, most: Infinity, turns };
/**
 * The keys are method names, and the numbers recur elsewhere: 1000 candles in `candleTerms` and
 * `features`, 100 funding rates in `fundingTerms`, and 500 orders in `listed`.
 */
export const listRules = {
  fetchTrades: { most: 1000, picks: 'since', turns },
  fetchOHLCV: { most: 1000 },
  fetchFundingRateHistory: { days: Infinity, page: 100, endsOnly: true },
  fetchOrders: orders,
  fetchOpenOrders: orders,
  fetchClosedOrders: orders,
  fetchDeposits: movements,
  fetchDepositsWithdrawals: movements,
  fetchLedger: movements,
  fetchTransfers: movements,
  fetchWithdrawals: movements,
};

/**
 * The name, id and token of a chain belong together. `options` starts with those of `main`, so a
 * switch to `test` has to replace all three, the token inside `feeDenom` included.
 */
export const chains = {
  main: { chainName: 'dydx-mainnet-1', chainId: 1, token: 'adydx' },
  test: { chainName: 'dydx-testnet-4', chainId: 11155111, token: 'adv4tnt' },
};

/**
 * Defaults that the methods read through `this.options`. Prices and the multiplier are strings,
 * which keeps them exact decimals. `USDC_DECIMALS` has the same value as `COIN_DECIMALS`, by which
 * transfers are scaled. Changing `namespace` would alter each id that `createOrderIdFromParts`
 * makes, and placed orders could no longer be looked up by the ids returned for them.
 */
export const options = {
  mnemonic: undefined,
  chainName: chains.main.chainName,
  chainId: chains.main.chainId,
  sandboxMode: false,
  defaultFeeDenom: 'uusdc',
  defaultFeeMultiplier: '1.6',
  feeDenom: {
    USDC_DENOM: 'ibc/8E27BA2D5493AF5636760E354E46004562C46AB7EC0CC4C1CA14E9E20E2545B5',
    USDC_GAS_DENOM: 'uusdc',
    USDC_DECIMALS: 6,
    USDC_GAS_PRICE: '0.025',
    CHAINTOKEN_DENOM: chains.main.token,
    CHAINTOKEN_DECIMALS: 18,
    CHAINTOKEN_GAS_PRICE: '25000000000',
  },
  /** The indexer makes its order ids in this UUID namespace. */
  namespace: '0f9da948-a6fb-4c45-9edc-4685c3f3317d',
  /** Named in every order as the one who brought it; an empty text names nobody. */
  routerAddress: 'dydx165sfn2k3vucvq7gklauy2r3agyjw4c3m60ascn',
};

/**
 * The keys are what callers pass as `timeframe`; the values go to the indexer as `resolution`.
 */
export const timeframes = {
  '1m': '1MIN',
  '5m': '5MINS',
  '15m': '15MINS',
  '30m': '30MINS',
  '1h': '1HOUR',
  '4h': '4HOURS',
  '1d': '1DAY',
};

/**
 * Common to the three lists of orders. Its limit of 500 matches `most` in the rules for those
 * lists above.
 */
const listed = { limit: 500, trigger: true, trailing: true };

/**
 * The perpetuals are linear swaps, so only `swap.linear` has features, taken from `default` by way
 * of `forSwap`. Undefined marks the kinds of market that don't exist here: inverse swaps and all
 * futures.
 */
export const features = {
  default: marketFeatures({
    sandbox: true,
    createOrder: {
      triggerPrice: true,
      triggerDirection: true,
      stopLossPrice: true,
      takeProfitPrice: true,
      triggerPriceType: { last: true, mark: true, index: false },
      timeInForce: { IOC: true, PO: true },
    },
    fetchOrder: { trigger: true },
    fetchOpenOrders: listed,
    fetchOrders: { ...listed, untilDays: 100000 },
    fetchClosedOrders: { ...listed, untilDays: 100000 },
    fetchOHLCV: { limit: 1000 },
  }),
  forSwap: { extends: 'default', createOrder: { hedged: true } },
  swap: { linear: { extends: 'forSwap' }, inverse: undefined },
  future: { linear: undefined, inverse: undefined },
};
