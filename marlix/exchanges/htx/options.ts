/** Networks that the exchange calls by their code. */
const sameNames = `
  BTC XMR LTC XRP XLM CRO GLMR MATIC BTT CUBE IOST NEO KLAY EOS THETA NAS NULS QTUM FTM CELO DOGE
  DOGECHAIN NEAR STEP BITCI ADA ETC LUK MINEPLEX DASH ZEC IOTA NEON3 XEM HC LSK DCR BTG STEEM BTS ICX
  WAVES CMT BTM VET XZC ACT SMT BCD WICC ELF ZIL ELA BCX SBTC BIFI CTXC WAN POLYX PAI WTC DGB XVG AAC AE
  SEELE BCV GRS ARDR NANO ZEN RBTC BSV GAS XTZ LAMB CVNT1 DOCK SC KMD ETN TOP IRIS UGAS TT NEWTON VSYS FSN
  BHD ONE EM CKB EOSS HIVE RVN DOT KSM BAND OEP4 NBS FIS AR HBAR FIL MASS KAVA XYM ENJ CRUST ICP CSPR FLOW
  IOTX LAT APT XCH MINA XPRT AKT ARS ASTR AZERO BLD BRISE CORE DESO DFI EGLD ERG ETHW EVMOS FIO FLR
  FINSCHIA KMA KYVE MEV MOVR NODL OAS OSMO PAYCOIN POKT PYG REI SCRT SDN SEI SGB SUI SYS TENET TON UNQ UYU
  WEMIX XDC XPLA`;

/**
 * Unified codes stand on the left, the exchange's names on the right. The list above is split at
 * white space, so "BTC XMR" adds BTC: 'BTC' and XMR: 'XMR'. MATIC is the name of both POLYGON and
 * MATIC, and its place at the end makes MATIC win on the way back.
 */
const networks = {
  TRC20: 'TRX',
  ERC20: 'ETH',
  SOL: 'SOLANA',
  HRC20: 'HECO',
  BEP20: 'BSC',
  CRONOS: 'CRO',
  POLYGON: 'MATIC',
  CARDANO: 'ADA',
  WAX: 'WAX1',
  XEC: 'ECASH',
  CCA: 'ACA',
  AOTI: 'COTI',
  ETHF: 'ETHFAIR',
  SXP: 'SOLAR',
  // Later codes win where the exchange's name is read back: "CRO" is CRO, not CRONOS.
  ...Object.fromEntries(Array.from(sameNames.matchAll(/\S+/g), ([code]) => [code, code])),
};

/** An order type alone and behind either side. */
const withSides = (...types: string[]) =>
  Object.fromEntries(types.flatMap((type) => ['', 'buy-', 'sell-'].map((side) => [side + type, true])));

/**
 * Defaults that the other classes read by name. The account tables run in opposite directions:
 * accountsByType turns "spot" into "pro", typesByAccount turns it back, and accountsById
 * translates the types in the account list. fetchOrdersByStatesMethod decides which endpoint lists
 * spot orders, and its value here makes a symbol compulsory. withSides('ioc') would give "ioc",
 * "buy-ioc" and "sell-ioc".
 */
export const options = {
  fetchMarkets: { types: { spot: true, linear: true, inverse: true } },
  timeDifference: 0,
  adjustForTimeDifference: false,
  fetchOHLCV: { useHistoricalEndpointForSpot: true },
  withdraw: { includeFee: false },
  defaultType: 'spot',
  defaultSubType: 'linear',
  defaultNetwork: 'ERC20',
  defaultNetworks: { ETH: 'ERC20', BTC: 'BTC', USDT: 'TRC20' },
  networks,
  networksById: { MATIC: 'MATIC' },
  fetchOrdersByStatesMethod: 'spot_private_get_v1_order_orders',
  createMarketBuyOrderRequiresPrice: true,
  broker: { id: 'CD84884dce' },
  accountsByType: { spot: 'pro', funding: 'pro', future: 'futures' },
  accountsById: {
    spot: 'spot',
    margin: 'margin',
    otc: 'otc',
    point: 'point',
    'super-margin': 'super-margin',
    investment: 'investment',
    borrow: 'borrow',
    'grid-trading': 'grid-trading',
    'deposit-earning': 'deposit-earning',
    'otc-options': 'otc-options',
    'linear-swap': 'swap',
    swap: 'swap',
    futures: 'future',
  },
  typesByAccount: { pro: 'spot', futures: 'future' },
  marketHelperProps: ['networkNamesByChainIds', 'networkChainIdsByNames'],
  language: 'en-US',
  include_OS_certificates: false,
  spot: {
    stopOrderTypes: withSides('stop-limit', 'stop-limit-fok'),
    limitOrderTypes: withSides('limit', 'ioc', 'limit-maker', 'stop-limit', 'limit-fok', 'stop-limit-fok'),
  },
};
