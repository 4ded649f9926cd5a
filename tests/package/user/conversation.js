import * as marlix from 'marlix';

/** Builds every class, makes a signed call and reads a stream, all at one origin. */
export async function converse(origin, { key, secret }) {
  const { exchanges, pro } = marlix;
  const ids = exchanges.map((id) => new marlix[id]().id);
  const streamingIds = pro.exchanges.map((id) => new pro[id]().id);

  const api = { public: `${origin}/kraken`, private: `${origin}/kraken` };
  const balance = await new marlix.kraken({
    apiKey: key,
    secret,
    enableRateLimit: false,
    urls: { api },
  }).fetchBalance();

  const stream = new pro.onetrading({
    urls: { api: { public: `${origin}/bitpanda/fast`, ws: origin.replace('http', 'ws') } },
  });
  await stream.loadHttpProxyAgent();
  const ticker = await stream.watchTicker('BTC/EUR');
  await stream.close();

  return { ids, streamingIds, bitcoins: balance.total.BTC, price: ticker.last };
}
