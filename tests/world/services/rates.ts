import type { Service } from '../service.ts';

/** What a tether costs in other currencies. The other source of this rate is Binance's EURUSDT. */
export const coingecko: Service = {
  public: {
    'GET /api/v3/simple/price': ({ state: { prices }, request: { params } }) => {
      if (params.ids !== 'tether') return {};
      const currencies: string[] = (params.vs_currencies ?? '').split(',');
      const known = currencies.filter((currency) => prices[currency.toUpperCase()]);
      return {
        tether: Object.fromEntries(
          known.map((currency) => [currency, prices.USDT! / prices[currency.toUpperCase()]!]),
        ),
      };
    },
  },
};
