/*
 * Turns the general exchange class into one for spot trading alone, on hosts of its own. Nearly
 * all of the difference is data: a table of endpoints with their costs, and a description with
 * capabilities, addresses, fees and options, which `describe` lays over the parent's. The
 * interface that shares the class's name makes the table's endpoints known to the type checker as
 * methods. The two remaining overrides deal with histories: one refuses lists of fiat payments,
 * the other fixes the account under which history is read.
 */
import { lacks, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { NotSupported } from '../base/errors.ts';
import type { Dict } from '../base/records.ts';
import { dayTickers, spotBook } from './binance/endpoints.ts';
import { binance } from './binance/index.ts';
import type { Account } from './binance/routing.ts';

/** Laid over the parent's table: further endpoints, and other costs. */
const api = {
  public: {
    get: {
      ping: 1,
      time: 1,
      exchangeInfo: 10,
      trades: 1,
      historicalTrades: 5,
      aggTrades: 1,
      depth: spotBook,
      klines: 1,
      'ticker/price': { cost: 1, noSymbol: 2 },
      avgPrice: 1,
      'ticker/bookTicker': { cost: 1, noSymbol: 2 },
      'ticker/24hr': dayTickers(1),
      ticker: { cost: 2, noSymbol: 100 },
    },
  },
  private: {
    get: {
      account: 10,
      'rateLimit/order': 20,
      order: 2,
      openOrders: { cost: 3, noSymbol: 40 },
      myTrades: 10,
      myPreventedMatches: 10,
      allOrders: 10,
      orderList: 2,
      allOrderList: 10,
      openOrderList: 3,
    },
    post: {
      order: 1,
      'order/test': 1,
      'order/cancelReplace': 1,
      'order/oco': 1,
    },
    delete: {
      order: 1,
      openOrders: 1,
      orderList: 1,
    },
  },
  sapi: {
    get: {
      'system/status': 1,
      'asset/assetDistributionHistory': 1,
      'asset/query/trading-fee': 1,
      'asset/query/trading-volume': 1,
      'sub-account/spotSummary': 1,
      'sub-account/status': 1,
      'otc/coinPairs': 1,
      'otc/orders/{orderId}': 1,
      'otc/orders': 1,
      'ocbs/orders': 1,
      'capital/config/getall': 1,
      'capital/withdraw/history': 1,
      'fiatpayment/query/withdraw/history': 1,
      'capital/deposit/address': 1,
      'capital/deposit/hisrec': 1,
      'fiatpayment/query/deposit/history': 1,
      'capital/sub-account/deposit/address': 1,
      'capital/sub-account/deposit/history': 1,
      'asset/query/dust-logs': 1,
      'asset/query/dust-assets': 1,
      'marketing/referral/reward/history': 1,
      'staking/asset': 1,
      'staking/stakingBalance': 1,
      'staking/history': 1,
      'staking/stakingRewardsHistory': 1,
      'custodian/balance': 1,
      'custodian/supportedAssetList': 1,
      'custodian/walletTransferHistory': 1,
      'custodian/custodianTransferHistory': 1,
      'custodian/openOrders': 1,
      'custodian/order': 1,
      'custodian/orderHistory': 1,
      'custodian/tradeHistory': 1,
      'custodian/settlementSetting': 1,
      'custodian/settlementHistory': 1,
      'cl/transferHistory': 1,
      'apipartner/checkEligibility': 1,
      'apipartner/rebateHistory': 1,
    },
    post: {
      'otc/quotes': 1,
      'otc/orders': 1,
      'fiatpayment/withdraw/apply': 1,
      'capital/withdraw/apply': 1,
      'asset/dust': 10,
      'staking/stake': 1,
      'staking/unstake': 1,
      'custodian/walletTransfer': 1,
      'custodian/custodianTransfer': 1,
      'custodian/undoTransfer': 1,
      'custodian/order': 1,
      'custodian/ocoOrder': 1,
      'cl/transfer': 1,
    },
    delete: {
      'custodian/cancelOrder': 1,
      'custodian/cancelOrdersBySymbol': 1,
      'custodian/cancelOcoOrder': 1,
    },
  },
  sapiV2: {
    get: {
      'cl/account': 10,
      'cl/alertHistory': 1,
    },
  },
  sapiV3: {
    get: {
      accountStatus: 1,
      apiTradingStatus: 1,
      'sub-account/list': 1,
      'sub-account/transfer/history': 1,
      'sub-account/assets': 1,
    },
    post: {
      'sub-account/transfer': 1,
    },
  },
} as const;

/**
 * The keys are written out as undefined and not left out, because a merge would keep the parent's
 * entry for a key that it does not meet. Swaps and futures share this one object.
 */
const noContracts = { linear: undefined, inverse: undefined };

/**
 * In `has` the later spreads win, so a name listed under `lacks` is off even if `supports` should
 * set it. The fees are fractions: at 0.001 an order worth 500 costs 0.5, as maker and as taker
 * alike. `spotFeesEndpoint` is the name of a generated method and has to agree with the table
 * above: group `sapi`, verb `get` and path `asset/query/trading-fee` make
 * `sapiGetAssetQueryTradingFee`. If that path is renamed, this text has to follow, since a plain
 * string in the options is not checked against the table.
 */
export const binanceusDescription = {
  id: 'binanceus',
  name: 'Binance US',
  countries: ['US'],
  hostname: 'binance.us',
  certified: false,
  has: {
    ...supports('spot'),
    ...lacks('createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost'),
    ...lacks(`
      margin swap future option addMargin borrowCrossMargin borrowIsolatedMargin borrowMargin cancelOrders
      closeAllPositions closePosition createOrders createReduceOnlyOrder createStopLossOrder
      createTakeProfitOrder editOrders fetchADLRank fetchAllGreeks fetchBorrowInterest fetchBorrowRate
      fetchBorrowRateHistories fetchBorrowRateHistory fetchBorrowRates fetchBorrowRatesPerSymbol
      fetchCrossBorrowRate fetchCrossBorrowRates fetchFundingHistory fetchFundingInterval
      fetchFundingIntervals fetchFundingRate fetchFundingRateHistory fetchFundingRates fetchGreeks
      fetchIndexOHLCV fetchIsolatedBorrowRate fetchIsolatedBorrowRates fetchIsolatedPositions fetchLedger
      fetchLedgerEntry fetchLeverage fetchLeverages fetchLeverageTiers fetchLongShortRatio
      fetchLongShortRatioHistory fetchMarginAdjustmentHistory fetchMarginMode fetchMarginModes
      fetchMarketLeverageTiers fetchMarkOHLCV fetchMarkPrice fetchMarkPrices fetchMySettlementHistory
      fetchOpenInterest fetchOpenInterestHistory fetchOpenInterests fetchOpenOrder fetchOption
      fetchOptionChain fetchPosition fetchPositionADLRank fetchPositionHistory fetchPositionMode
      fetchPositions fetchPositionsADLRank fetchPositionsForSymbol fetchPositionsHistory fetchPositionsRisk
      fetchPremiumIndexOHLCV fetchSettlementHistory fetchUnderlyingAssets fetchVolatilityHistory
      reduceMargin repayCrossMargin repayIsolatedMargin setLeverage setMargin setMarginMode setPositionMode`),
  },
  urls: {
    api: {
      public: 'https://api.{hostname}/api/v3',
      private: 'https://api.{hostname}/api/v3',
      sapi: 'https://api.{hostname}/sapi/v1',
      sapiV2: 'https://api.{hostname}/sapi/v2',
      sapiV3: 'https://api.{hostname}/sapi/v3',
    },
    /** The other groups stay the parent's, and get no request that carries the key. */
    foreignDomain: 'binance.com',
    // That of the parent is another company's.
    demo: undefined,
    www: 'https://www.binance.us',
    doc: 'https://docs.binance.us',
    fees: 'https://www.binance.us/fees',
  },
  api,
  fees: { trading: { tierBased: true, percentage: true, taker: 0.001, maker: 0.001 } },
  options: {
    fetchMarkets: { types: ['spot'] },
    defaultType: 'spot',
    fetchMargins: false,
    quoteOrderQty: false,
    spotFeesEndpoint: 'sapiGetAssetQueryTradingFee',
    fetchCurrencies: false,
  },
  features: { spot: { createOrder: { marketBuyByCost: false } }, swap: noContracts, future: noContracts },
};

/**
 * TypeScript merges an interface with a class of the same name, so the endpoint methods can be
 * called on the class without being declared one by one. This adds types and no code at run time.
 * The table is `as const` so that its paths stay literal types, from which such names can be
 * derived.
 */
export interface binanceus extends Endpoints<typeof api> {}

/** Binance US: a separate exchange with accounts and hosts of its own, and spot markets only. */
export class binanceus extends binance {
  override describe(): Dict {
    // The merge goes key by key, with this description second. An endpoint that the parent has and
    // the table here does not name therefore remains, and one that both name takes the cost given
    // here: `openOrders` counts 3 with a symbol and 40 without.
    return this.deepExtend(super.describe(), binanceusDescription);
  }

  /** Its lists of such payments have other addresses, and records of their own. */
  protected override async loadFiatOrders(operation: string): Promise<never> {
    // The promise is always rejected, which its type `never` tells callers. `operation` puts the
    // method that the user called into the message, and the two methods it recommends come from
    // the `fiatpayment` paths of the table above, so they have to change along with those.
    throw new NotSupported(
      `${this.id} ${operation}() does not support payments of fiat money: use sapiGetFiatpaymentQueryDepositHistory or sapiGetFiatpaymentQueryWithdrawHistory`,
    );
  }

  /** Of its lists, no more is known than of those of the other exchange's margin accounts. */
  protected override historyAccount(): Account {
    // This is a constant: neither a market nor an option is consulted, so a changed `defaultType`
    // does not move it. It does not mean that margin trading is available, for `margin` is among
    // the capabilities listed as lacking.
    return 'margin';
  }
}
