/*
 * Weighs the loading of 3,000 generated markets against JSON.parse of the same text, in processor
 * time. The text is made once; each turn parses it, hands the result to a new Sample through its
 * answer field and then awaits loadMarkets, for which Sample brings its own fetchMarkets and
 * parseMarket. The answer has to be set before loadMarkets is called. The counted turns are summed
 * into one ratio, returned with its upper limit.
 */
import { Exchange } from '../marlix/base/exchange.ts';
import type { Dict, Market } from '../marlix/base/records.ts';
import { processorTime } from './support/processorTime.ts';

const marketCount = 3000;
/** Until the code is compiled; `JSON.parse` always is. */
const warmUpTurns = 50;

/** A list as the exchanges with that many markets send it: numbers as text, and much that nobody reads. */
function marketList(): string {
  const quotes = ['USDT', 'USDC', 'BTC', 'EUR'];
  const list = Array.from({ length: marketCount }, (_, index) => {
    // Four neighbours share a base and differ in their quote: index 5 gives C1 and USDC. So 750
    // bases make 3,000 distinct symbols, which the count in run relies on. The mask below works
    // only while there are exactly four quotes.
    const base = `C${index >> 2}`;
    const quote = quotes[index & 3]!;
    return {
      symbol: `${base}_${quote}`,
      displayName: `${base}/${quote}`,
      baseCoin: base,
      quoteCoin: quote,
      settleCoin: '',
      status: index % 9 ? 'online' : 'offline',
      pricePrecision: String((index % 6) + 2),
      quantityPrecision: String(index % 7),
      quotePrecision: '8',
      minTradeAmount: (1 / (1 + (index % 50))).toFixed(8),
      maxTradeAmount: '900000000000.00000000',
      maxMarketAmount: '1000000.00000000',
      maxTriggerAmount: '900000000000.00000000',
      minTradeUSDT: '1',
      takerFeeRate: '0.002',
      makerFeeRate: '0.002',
      buyLimitPriceRatio: '0.05',
      sellLimitPriceRatio: '0.05',
      orderQuantity: '200',
      areaSymbol: 'no',
      category: '1',
      listTime: String(1532454360000 + index * 86400000),
      offTime: '',
      maintainTime: '',
      permissions: ['SPOT', 'MARGIN'],
      orderTypes: ['LIMIT', 'LIMIT_MAKER', 'MARKET', 'STOP_LOSS_LIMIT', 'TAKE_PROFIT_LIMIT'],
      selfTradePreventionModes: ['EXPIRE_TAKER', 'EXPIRE_MAKER', 'EXPIRE_BOTH'],
    };
  });
  return JSON.stringify({ code: '00000', msg: 'success', requestTime: 1744276707885, data: list });
}

class Sample extends Exchange {
  /**
   * The parsed answer, from which fetchMarkets takes the data list.
   */
  answer: Dict = {};

  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'sample',
      fees: { trading: { tierBased: true, percentage: true, maker: 0.001, taker: 0.002 } },
    });
  }

  override async fetchMarkets(): Promise<Market[]> {
    return this.parseMarkets(this.answer.data);
  }

  override parseMarket(raw: Dict): Market {
    const baseId = this.safeString(raw, 'baseCoin');
    const quoteId = this.safeString(raw, 'quoteCoin');
    const base = this.safeCurrencyCode(baseId);
    const quote = this.safeCurrencyCode(quoteId);
    return this.safeMarketStructure({
      id: this.safeString(raw, 'symbol'),
      symbol: `${base}/${quote}`,
      base,
      quote,
      baseId,
      quoteId,
      type: 'spot',
      spot: true,
      margin: this.inArray('MARGIN', raw.permissions),
      active: this.safeString(raw, 'status') === 'online',
      taker: this.safeNumber(raw, 'takerFeeRate'),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      precision: {
        amount: this.parseNumber(this.parsePrecision(this.safeString(raw, 'quantityPrecision'))),
        price: this.parseNumber(this.parsePrecision(this.safeString(raw, 'pricePrecision'))),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'minTradeAmount'), max: this.safeNumber(raw, 'maxTradeAmount') },
        cost: { min: this.safeNumber(raw, 'minTradeUSDT'), max: undefined },
      },
      created: this.safeInteger(raw, 'listTime'),
      info: raw,
    });
  }
}

export async function run(): Promise<{ name: string; ratio: number; limit: number; atMost: boolean }[]> {
  const text = marketList();
  let parsing = 0;
  let loading = 0;
  // Turns -50 to -1 run the same work uncounted; turns 0 to 59 are summed.
  for (let turn = -warmUpTurns; turn < 60; turn++) {
    // A new instance each turn has no markets from the turn before.
    const exchange = new Sample();
    const start = processorTime();
    exchange.answer = JSON.parse(text);
    const parsed = processorTime();
    await exchange.loadMarkets();
    const loaded = processorTime();
    // Checked after the last reading of the time, so the check costs nothing in the result, and in
    // the warm-up turns too.
    if (exchange.symbols?.length !== marketCount) throw new Error('Not all markets were loaded');
    if (turn < 0) continue;
    parsing += parsed - start;
    loading += loaded - parsed;
  }
  // Parsing ended before loading began, so this is the extra work alone: 10 ms of parsing and 40
  // ms of loading give 4, not 5.
  const ratio = loading / parsing;
  return [{ name: `loadMarkets of ${marketCount} markets, times JSON.parse`, ratio, limit: 6, atMost: true }];
}
