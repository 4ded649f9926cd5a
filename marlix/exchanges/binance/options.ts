/*
 * Holds the default settings and fee rates of the exchange as plain data, with small helpers that
 * expand compact lists into tables when the module loads. The market code reads the product lines,
 * the credentials-related switches and `defaultType` from `options`, and its spot, linear and
 * inverse rates follow the layout of `fees`.
 */
import { TRUNCATE } from '../../base/precision.ts';

/**
 * The trim is needed: the lists below start with a line break, which would otherwise yield an
 * empty first word and so an empty network code.
 */
const words = (text: string): string[] => text.trim().split(/\s+/);

/** Of two codes with one id, the later is what the id reads as, unless `networksById` says otherwise. */
const networks = {
  BTCSEGWIT: 'SEGWITBTC',
  BTCLIGHTNING: 'LIGHTNING',
  ERC20: 'ETH',
  TRC20: 'TRX',
  BEP2: 'BNB',
  BEP20: 'BSC',
  SPL: 'SOL',
  ARBONE: 'ARBITRUM',
  OP: 'OPTIMISM',
  COSMOS: 'ATOM',
  ...Object.fromEntries(
    words(`
      BTC ETH TRX BSC CHZ2 XRP EOS DOGE SOL SONIC AVAXC MATIC BASE SUI OPTIMISM NEAR APT SCROLL KAVA XLM RSK
      SEI TON ADA ALGO RUNE OSMO CELO HBAR ZKSYNCERA KLAY ACA STX XTZ METIS EGLD ASTR CFX SCRT ONT ZEC XMR
      BCH LTC TAO WLD ICP FLR ATOM FIL INJ DASH VET FET TIA KAIA DCR IOTA THETA AR DYDX XEC QTUM ENJ RVN ZIL
      BERA 0G MINA AXL ROSE CKB DGB MOVE XVG SC LINEA WAVES MANTA`).map((code) => [code, code]),
  ),
};

/**
 * Becomes `legalMoney` below, a table with true under each code.
 */
const fiatCodes = words(`
  MXN UGX SEK CHF VND AED DKK KZT HUF PEN PHP USD TRY EUR NGN PLN BRL ZAR KES ARS RUB AUD NOK CZK GBP UAH GHS
  HKD CAD INR JPY NZD`);

/**
 * Both the default of `options.fetchMarkets` and the fallback in linesToLoad, sharing one array.
 * Options are left out and join through `loadAllOptions` or by being named.
 */
export const marketKinds = ['spot', 'linear', 'inverse'];

/**
 * Several names lead to one account in `accountsByType`, so the way back needs a choice of its
 * own: "future", "linear" and "swap" all give UMFUTURE, and `accountsById` turns that into
 * "linear". A new account needs an entry in both. `networksById` settles the same question for
 * networks: TRX reads as TRC20.
 */
export const options = {
  sandboxMode: false,
  fetchMargins: true,
  fetchMarkets: { types: marketKinds },
  loadAllOptions: false,
  fetchCurrencies: true,
  defaultTimeInForce: 'GTC',
  /** With "future" or "delivery", the symbol of a spot market stands for its linear or inverse perpetual. */
  defaultType: 'spot',
  defaultSubType: undefined,
  hasAlreadyAuthenticatedSuccessfully: false,
  warnOnFetchOpenOrdersWithoutSymbol: true,
  currencyToPrecisionRoundingMode: TRUNCATE,
  throwMarginModeAlreadySet: false,
  /** Or "account", or "option". */
  fetchPositions: 'positionRisk',
  recvWindow: 10000,
  timeDifference: 0,
  adjustForTimeDifference: false,
  newOrderRespType: { market: 'FULL', limit: 'FULL' },
  /** Whether a spot market order may be sized by what it costs. */
  quoteOrderQty: true,
  spotFeesEndpoint: 'sapiGetAssetTradeFee',
  /** What generated client order ids begin with. */
  broker: {
    spot: undefined,
    margin: undefined,
    future: undefined,
    delivery: undefined,
    swap: undefined,
    option: undefined,
    inverse: undefined,
  },
  accountsByType: {
    main: 'MAIN',
    spot: 'MAIN',
    funding: 'FUNDING',
    margin: 'MARGIN',
    cross: 'MARGIN',
    future: 'UMFUTURE',
    delivery: 'CMFUTURE',
    linear: 'UMFUTURE',
    swap: 'UMFUTURE',
    inverse: 'CMFUTURE',
    option: 'OPTION',
  },
  accountsById: {
    MAIN: 'spot',
    FUNDING: 'funding',
    MARGIN: 'margin',
    UMFUTURE: 'linear',
    CMFUTURE: 'inverse',
    OPTION: 'option',
  },
  networks,
  networksById: { TRX: 'TRC20', BSC: 'BEP20', ETH: 'ERC20', SOL: 'SOL', OPTIMISM: 'OP' },
  impliedNetworks: { ETH: { ERC20: 'ETH' }, TRX: { TRC20: 'TRX' } },
  legalMoney: Object.fromEntries(fiatCodes.map((code) => [code, true])),
  legalMoneyCurrenciesById: { BUSD: 'USD' },
  defaultWithdrawPrecision: 0.00000001,
  defaultFiatWithdrawPrecision: 0.01,
};

/**
 * Lowest volumes of the tiers, in rising order. They are matched to rates by position alone, so
 * both lists must keep the same length.
 */
const tierVolumes = [0, 250, 2500, 7500, 22500, 50000, 100000, 200000, 400000, 750000];
/**
 * Pairs the rates with the volumes: byTier(0.0002, 0.00016) gives [[0, 0.0002], [250, 0.00016]].
 * An eleventh rate would get undefined as its volume.
 */
const byTier = (...rates: number[]) => rates.map((rate, tier) => [tierVolumes[tier], rate]);

/**
 * The spot rates stand directly under `trading`, those of contracts under their side, and
 * parseMarket relies on this difference. The rates are fractions, so 0.001 is 0.1%; a maker rate
 * below zero is a rebate.
 */
export const fees = {
  trading: { feeSide: 'get', tierBased: false, percentage: true, taker: 0.001, maker: 0.001 },
  linear: {
    trading: {
      feeSide: 'quote',
      tierBased: true,
      percentage: true,
      taker: 0.0005,
      maker: 0.0002,
      tiers: {
        taker: byTier(0.0004, 0.0004, 0.00035, 0.00032, 0.0003, 0.00027, 0.00025, 0.00022, 0.0002, 0.00017),
        maker: byTier(0.0002, 0.00016, 0.00014, 0.00012, 0.0001, 0.00008, 0.00006, 0.00004, 0.00002, 0),
      },
    },
  },
  inverse: {
    trading: {
      feeSide: 'base',
      tierBased: true,
      percentage: true,
      taker: 0.0005,
      maker: 0.0001,
      tiers: {
        taker: byTier(0.0005, 0.00045, 0.0004, 0.0003, 0.00025, 0.00024, 0.00024, 0.00024, 0.00024, 0.00024),
        maker: byTier(
          0.0001,
          0.00008,
          0.00005,
          0.000003,
          0,
          -0.00005,
          -0.00006,
          -0.00007,
          -0.00008,
          -0.00009,
        ),
      },
    },
  },
  option: {},
};
