/**
 * Holds the keys, markets and answer envelope shared by the okx tests, whose expected numbers
 * depend on these contract sizes.
 */
export const credentials = { apiKey: 'key', secret: 'secret', password: 'pass phrase' };

const precision = { amount: 0.00001, price: 0.1 };
/**
 * Contracts trade in whole numbers, hence the amount step of 1.
 */
const ofContract = { precision: { amount: 1, price: 0.1 } };

export const markets = [
  { id: 'BTC-USDT', symbol: 'BTC/USDT', precision, info: { uly: '' } },
  {
    id: 'BTC-USDT-SWAP',
    symbol: 'BTC/USDT:USDT',
    contractSize: 0.01,
    ...ofContract,
    info: { uly: 'BTC-USDT', instFamily: 'BTC-USDT' },
  },
  { id: 'BTC-USD-SWAP', symbol: 'BTC/USD:BTC', contractSize: 100, ...ofContract, info: { uly: 'BTC-USD' } },
  {
    id: 'BTC-USD-250328',
    symbol: 'BTC/USD:BTC-250328',
    contractSize: 100,
    ...ofContract,
    info: { uly: 'BTC-USD' },
  },
  {
    id: 'BTC-USD-250328-60000-C',
    symbol: 'BTC/USD:BTC-250328-60000-C',
    contractSize: 0.01,
    ...ofContract,
    info: { uly: 'BTC-USD', instFamily: 'BTC-USD' },
  },
];

/**
 * Each argument becomes one entry of data; without arguments the answer succeeds but is empty.
 */
export const success = (...data: unknown[]) => ({ code: '0', msg: '', data });
