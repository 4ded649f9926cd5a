import { Precise } from '../../precise.ts';
import type { Market, Num, Str } from '../../records.ts';
import { CatalogueLink } from './catalogue.ts';

type Terms<Whole> = { [Name in keyof Whole]?: Whole[Name] | undefined };

export interface MarketTerms extends Terms<Market> {
  baseId: Str;
  quoteId: Str;
  /** Contracts are settled in something. */
  settleId?: Str;
  /** Makes a dated future of a contract, unless its `type` is given as "swap". */
  expiry?: Num;
  strike?: Num;
  /** "call" or "put" */
  optionType?: Str;
}

/** Makes market records of what exchanges tell about them. */
export class MarketTermsLink extends CatalogueLink {
  /**
   * A full record: codes, symbol, type and flags follow from the ids and terms, unless they are given too. Where a
   * part of the symbol is missing it has none, and `parseMarkets` leaves it out.
   */
  buildMarket(terms: MarketTerms): Market {
    const { baseId, quoteId, settleId, expiry, strike, optionType } = terms;
    const base = terms.base ?? this.safeCurrencyCode(baseId);
    const quote = terms.quote ?? this.safeCurrencyCode(quoteId);
    const settle = terms.settle ?? this.safeCurrencyCode(settleId);
    const contractType = optionType ? 'option' : expiry ? 'future' : 'swap';
    const type = terms.type ?? (settle === undefined ? 'spot' : contractType);
    const isContract = ['swap', 'future', 'option'].includes(type);
    // An instance may keep its numbers as text, with all the zeros that the exchange wrote.
    const strikeText = Precise.stringAdd(this.numberToString(strike), '0');
    const ofContract = [
      isContract && `:${settle}`,
      isContract && type !== 'swap' && expiry && `-${this.yymmdd(expiry)}`,
      type === 'option' && `-${strikeText}-${optionType === 'call' ? 'C' : 'P'}`,
    ];
    const isNamed = base && quote && (settle || !isContract) && (strike !== undefined || type !== 'option');
    return this.safeMarketStructure({
      symbol: isNamed ? `${base}/${quote}${ofContract.filter(Boolean).join('')}` : undefined,
      base,
      quote,
      settle,
      type,
      spot: !isContract,
      margin: false,
      swap: type === 'swap',
      future: type === 'future',
      option: type === 'option',
      contract: isContract,
      ...(isContract && { linear: settle === quote, inverse: settle === base }),
      expiryDatetime: this.iso8601(expiry),
      ...terms,
    });
  }

  /** A market of a kind that we do not know has the symbol of a spot market, and must not take the place of one. */
  withoutSpotLookalikes(markets: Market[], isOfKnownKind: (market: Market) => boolean): Market[] {
    const taken = new Set(markets.filter(isOfKnownKind).map(({ symbol }) => symbol));
    return markets.filter((market) => isOfKnownKind(market) || !taken.has(market.symbol));
  }
}
