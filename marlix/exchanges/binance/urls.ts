/**
 * Holds the base address of each endpoint group for live, test and demo trading, along with links
 * for people. One function builds the groups that all three share from a spot, a linear and an
 * inverse host. On the testnet both futures sides use one host, and only the path tells them
 * apart.
 */
const FUTURES_TESTNET = 'testnet.binancefuture.com';

/** The groups that the sandbox and demo trading have too. */
const tradingGroups = (spotHost: string, linearHost: string, inverseHost: string) => ({
  public: `https://${spotHost}/api/v3`,
  private: `https://${spotHost}/api/v3`,
  v1: `https://${spotHost}/api/v1`,
  fapiPublic: `https://${linearHost}/fapi/v1`,
  fapiPublicV2: `https://${linearHost}/fapi/v2`,
  fapiPublicV3: `https://${linearHost}/fapi/v3`,
  fapiPrivate: `https://${linearHost}/fapi/v1`,
  fapiPrivateV2: `https://${linearHost}/fapi/v2`,
  fapiPrivateV3: `https://${linearHost}/fapi/v3`,
  dapiPublic: `https://${inverseHost}/dapi/v1`,
  dapiPrivate: `https://${inverseHost}/dapi/v1`,
  dapiPrivateV2: `https://${inverseHost}/dapi/v2`,
});

/**
 * A group written directly under `api` exists for live trading alone, while one added to
 * `tradingGroups` appears in `test` and `demo` as well. The version is part of each address, hence
 * a group of its own for each version.
 */
export const urls = {
  api: {
    ...tradingGroups('api.binance.com', 'fapi.binance.com', 'dapi.binance.com'),
    sapi: 'https://api.binance.com/sapi/v1',
    sapiV2: 'https://api.binance.com/sapi/v2',
    sapiV3: 'https://api.binance.com/sapi/v3',
    sapiV4: 'https://api.binance.com/sapi/v4',
    fapiData: 'https://fapi.binance.com/futures/data',
    dapiData: 'https://dapi.binance.com/futures/data',
    eapiPublic: 'https://eapi.binance.com/eapi/v1',
    eapiPrivate: 'https://eapi.binance.com/eapi/v1',
    papi: 'https://papi.binance.com/papi/v1',
    papiV2: 'https://papi.binance.com/papi/v2',
  },
  test: tradingGroups('testnet.binance.vision', FUTURES_TESTNET, FUTURES_TESTNET),
  demo: tradingGroups('demo-api.binance.com', 'demo-fapi.binance.com', 'demo-dapi.binance.com'),
  futuresTestnetHost: FUTURES_TESTNET,
  futuresTestnetNotice: 'https://developers.binance.com/docs/derivatives/change-log',
  demoHelp: 'https://www.binance.com/en/support/faq',
  www: 'https://www.binance.com',
  doc: 'https://developers.binance.com',
  fees: 'https://www.binance.com/en/fee/schedule',
};
