/*
 * Turns the exchange's answers about status, time, instruments and coins into the shared records
 * the rest of the program works with. Callers reach either the classic endpoints or the unified
 * ones, depending on an `uta` option that is taken out of the parameters before the rest is sent
 * on. On the classic path spot pairs and contracts come from separate requests and have a parser
 * each; the unified path reads both kinds with one parser. All contract rows pass through a shared
 * builder that settles whether they are perpetual, and all markets end in `buildMarket`. Margin
 * and fee details of spot pairs are joined in by symbol from further requests.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, ExchangeStatus, Int, Market, Network, Num, Str } from '../../base/records.ts';
import { isSpotType, KucoinCore } from './core.ts';

/** How the unified interface calls the state of an active market: first version, then pairs and contracts. */
const activeStates = new Set<Str>(['1', 'TradingEnabled', 'Open']);

/** Status, clock, markets and currencies. */
export class KucoinMarkets extends KucoinCore {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'fetchStatus', 'uta', false);
    const [type, query] = this.handleMarketTypeAndParams('fetchStatus', undefined, afterUta);
    let response: Dict;
    if (isUta) {
      // A `tradeType` from the caller wins over the one derived from the market type. It is spread
      // last in the request below, so the upper-case form replaces whatever spelling `query` still
      // holds.
      const tradeType = this.safeStringUpper(query, 'tradeType', isSpotType(type) ? 'SPOT' : 'FUTURES');
      response = await this.utaGetServerStatus({ ...query, tradeType });
    } else {
      response = await (isSpotType(type) ? this.publicGetStatus(query) : this.futuresPublicGetStatus(query));
    }
    // The two kinds of endpoint name the field differently. Anything but exactly `open`, a missing
    // field included, is reported as maintenance.
    const isOpen = this.safeString2(response.data, 'status', 'serverStatus') === 'open';
    return {
      status: isOpen ? 'ok' : 'maintenance',
      updated: undefined,
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    const response = isSpotType(type)
      ? await this.publicGetTimestamp(query)
      : await this.futuresPublicGetTimestamp(query);
    // The time is the value of `data` itself, not a field inside it.
    return this.safeInteger(response, 'data');
  }

  override async fetchMarkets(params: Dict = {}) {
    const [wantsFees, afterFees] = this.handleOptionAndParams(
      params,
      'fetchMarkets',
      'fetchTickersFees',
      true,
    );
    const [isUta, afterUta] = this.handleOptionAndParams(afterFees, 'fetchMarkets', 'uta', false);
    // Leaves before the margin and fee requests, so `types` and the fee option have no effect on
    // the unified path.
    if (isUta) return this.fetchUTAMarkets(afterUta);
    const [wantsMargins = true, query] = this.handleParamBool(afterUta, 'marginables');
    const types: string[] = this.handleOption('fetchMarkets', 'types', [
      'spot',
      'swap',
      'future',
      'contract',
    ]);
    const wantsSpot = types.includes('spot');
    // One request lists all contracts, so naming any one of `swap`, `future` or `contract` brings
    // in the lot; the result isn't narrowed to the named type.
    const wantsContracts = types.some((type) => !isSpotType(type));
    const hasCredentials = this.checkRequiredCredentials(false);
    // The requests run together, and a single failure rejects the whole call. A request that isn't
    // wanted leaves `false` in its place, and reading `.data` from `false` gives undefined instead
    // of throwing. The migration status has no variable of its own, yet it is awaited here, so it
    // has finished loading before the markets are returned.
    const [spot, cross, isolated, tickers, contracts] = await Promise.all([
      wantsSpot && this.publicGetSymbols(query),
      hasCredentials && wantsMargins && this.privateGetMarginSymbols(query),
      hasCredentials && wantsMargins && this.privateGetIsolatedSymbols(query),
      wantsSpot && wantsFees && this.publicGetMarketAllTickers(query),
      wantsContracts ? this.fetchContractMarkets(query) : [],
      hasCredentials && this.loadMigrationStatus(),
    ]);
    const crossMargins = this.indexBy(this.safeList(cross.data, 'items'), 'symbol');
    const isolatedMargins = this.indexBy(this.safeList(isolated, 'data'), 'symbol');
    const feesBySymbol = this.indexBy(this.safeList(tickers.data, 'ticker'), 'symbol');
    const spotMarkets = this.parseMarkets(spot.data, (raw) => {
      // Being listed is what counts: the rows' own contents are not looked at. Both lists need
      // credentials, so without them only `isMarginEnabled` can mark a pair as a margin market.
      const marginModes = { cross: raw.symbol in crossMargins, isolated: raw.symbol in isolatedMargins };
      return this.parseSpotMarket(raw, marginModes, feesBySymbol[raw.symbol]);
    });
    return [...spotMarkets, ...contracts];
  }

  private parseSpotMarket(
    raw: Dict,
    marginModes: { cross: boolean; isolated: boolean },
    ticker?: Dict,
  ): Market {
    // A coin that was renamed keeps its old name in the symbol, and there alone.
    const [baseId, quoteId] = this.safeString(raw, 'symbol', '').split('-');
    // The rate charged is the base rate times the pair's coefficient, for example 0.001 × 0.8 =
    // 0.0008. Multiplying as strings avoids binary rounding errors. The ticker is absent when fees
    // were not asked for.
    const feeRate = (kind: string) =>
      this.parseNumber(
        Precise.stringMul(
          this.safeString(ticker, `${kind}FeeRate`),
          this.safeString(ticker, `${kind}Coefficient`),
        ),
      );
    return this.buildMarket({
      id: raw.symbol,
      baseId,
      quoteId,
      margin: this.safeBool(raw, 'isMarginEnabled', false) || marginModes.cross || marginModes.isolated,
      marginModes,
      active: this.safeBool(raw, 'enableTrading'),
      taker: feeRate('taker'),
      maker: feeRate('maker'),
      precision: {
        amount: this.safeNumber(raw, 'baseIncrement'),
        price: this.safeNumber(raw, 'priceIncrement'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'baseMinSize'), max: this.safeNumber(raw, 'baseMaxSize') },
        cost: { min: this.safeNumber(raw, 'quoteMinSize'), max: this.safeNumber(raw, 'quoteMaxSize') },
      },
      info: raw,
    });
  }

  async fetchContractMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.futuresPublicGetContractsActive(params);
    return this.parseMarkets(this.rowsOf(response), (raw) => this.parseContractMarket(raw));
  }

  private parseContractMarket(raw: Dict): Market {
    const expiry = this.safeInteger(raw, 'expireDate');
    // The funding time decides this, not a missing expiry, because a perpetual contract can have
    // an expiry as well.
    const isPerpetual = this.safeValue(raw, 'nextFundingRateTime') !== undefined;
    const isInverse = this.safeBool(raw, 'isInverse');
    // Stands in as the upper price limit only where the row has no `maxPrice`. It is the price at
    // which the smallest amount reaches the largest cost: 1000 / 0.01 = 100000.
    const highestPrice = Precise.stringDiv(
      this.safeString(raw, 'quoteMaxSize'),
      this.safeString(raw, 'baseMinSize'),
    );
    return this.buildContract(isPerpetual, expiry, {
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: this.safeString(raw, 'quoteCurrency'),
      settleId: this.safeString(raw, 'settleCurrency'),
      linear: !isInverse,
      inverse: isInverse,
      active: this.safeString(raw, 'status') === 'Open',
      taker: this.safeNumber(raw, 'takerFeeRate'),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      contractSize: this.contractSizeIn(raw, 'multiplier'),
      precision: { amount: this.safeNumber(raw, 'lotSize'), price: this.safeNumber(raw, 'tickSize') },
      limits: {
        leverage: { min: 1, max: this.safeNumber(raw, 'maxLeverage') },
        amount: {
          min: this.safeNumber2(raw, 'lotSize', 'baseMinSize'),
          max: this.safeNumber2(raw, 'maxOrderQty', 'baseMaxSize'),
        },
        price: {
          min: this.safeNumber(raw, 'tickSize'),
          max: this.safeNumber(raw, 'maxPrice', this.parseNumber(highestPrice)),
        },
        cost: { min: this.safeNumber(raw, 'quoteMinSize'), max: this.safeNumber(raw, 'quoteMaxSize') },
      },
      created: this.safeInteger(raw, 'firstOpenDate'),
      info: raw,
    });
  }

  async fetchUTAMarkets(params: Dict = {}): Promise<Market[]> {
    // `tradeType` follows `params`, so a caller's own value can't turn both requests into the same
    // one. Spot rows come first in the joined list, and if either request fails, so does the call.
    const lists = await Promise.all(
      ['SPOT', 'FUTURES'].map(async (tradeType) =>
        this.rowsOf(await this.utaGetMarketInstrument({ ...params, tradeType })),
      ),
    );
    return this.parseMarkets(lists.flat());
  }

  /** Reads an instrument of the unified account. */
  override parseMarket(raw: Dict): Market {
    // Holds what spot pairs and contracts have in common. The step prefers `lotSize` while the
    // minimum prefers `minBaseOrderSize`, so a row with 1 and 5 gets steps of 1 but a smallest
    // order of 5.
    const terms = {
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: this.safeString(raw, 'quoteCurrency'),
      margin: this.safeString(raw, 'marginMode') === '1',
      active: activeStates.has(this.safeString(raw, 'tradingStatus')),
      taker: this.safeNumber(raw, 'takerFeeRate'),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      contractSize: this.contractSizeIn(raw, 'unitSize'),
      precision: {
        amount: this.safeNumber2(raw, 'lotSize', 'baseOrderStep'),
        price: this.safeNumber(raw, 'tickSize'),
      },
      limits: {
        leverage: { max: this.safeInteger(raw, 'maxLeverage') },
        amount: {
          min: this.safeNumber2(raw, 'minBaseOrderSize', 'lotSize'),
          max: this.safeNumber(raw, 'maxBaseOrderSize'),
        },
        price: { max: this.safeNumber(raw, 'maxPrice') },
        cost: {
          min: this.safeNumber(raw, 'minQuoteOrderSize'),
          max: this.safeNumber(raw, 'maxQuoteOrderSize'),
        },
      },
      created: this.safeInteger2(raw, 'launchTime', 'tradingStartTime'),
      info: raw,
    };
    const contractType = this.safeString(raw, 'contractType');
    // The type is read as a string, so `'0'`, the perpetual kind, is truthy and goes on to the
    // contract branch. Only a row without a type becomes a spot market.
    if (!contractType) return this.buildMarket(terms);
    const settleId = this.safeString(raw, 'settlementCurrency');
    return this.buildContract(contractType === '0', this.safeInteger(raw, 'expiryTime'), {
      ...terms,
      settleId,
    });
  }

  /** Inverse contracts have a negative one. */
  private contractSizeIn(raw: Dict, key: string): Num {
    // Only the sign is dropped: -1 becomes 1, and 0.001 stays as it is.
    return this.parseNumber(Precise.stringAbs(this.safeString(raw, key)));
  }

  /** A perpetual contract that is to be delisted expires too, but is no dated one. */
  private buildContract(
    isPerpetual: boolean,
    expiry: Int,
    terms: Parameters<this['buildMarket']>[0],
  ): Market {
    // Spreading `false` adds nothing, so a dated contract gets no `type` here. For a perpetual one
    // `swap` comes last and holds even when `expiry` is set.
    return this.buildMarket({ ...terms, expiry, ...(isPerpetual && { type: 'swap' }) });
  }

  override async fetchCurrencies(params: Dict = {}) {
    const [given, query] = this.handleOptionAndParams(params, 'fetchCurrencies', 'uta');
    // No default is given above, so undefined means that nobody chose. An explicit `false` is kept
    // by `??` and saves the account lookup, which is made only with credentials.
    const isUta = given ?? (this.checkRequiredCredentials(false) && (await this.isUTAEnabled()));
    const response = isUta ? await this.utaGetAssetCurrencies(query) : await this.publicGetCurrencies(query);
    const brokenIds: string[] = this.handleOption('fetchCurrencies', 'brokenCurrencies', []);
    return this.parseCurrencies(
      this.rowsOf(response).filter(({ currency }) => !brokenIds.includes(currency)),
    );
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const code = this.safeCurrencyCode(id);
    // The list of chains has a different name depending on the endpoint. A coin without any chain
    // ends up with an empty list, and that alone makes it `fiat` below.
    const chains: Dict[] = this.safeListN(raw, ['chains', 'items', 'list'], []);
    const networks = chains.map((chain) => this.parseNetwork(chain, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'fullName'),
      type: chains.length === 0 ? 'fiat' : 'crypto',
      precision: this.safeTickSize(raw, 'precision'),
      networks: this.indexBy(networks, 'code'),
      info: raw,
    });
  }

  private parseNetwork(chain: Dict, currencyCode: string): Network {
    // Here and below, each pair of keys covers two spellings of the same field, so one parser
    // serves both currency endpoints.
    const id = this.safeString2(chain, 'chainId', 'chain');
    return {
      id,
      code: this.networkIdToCode(id, currencyCode),
      name: this.safeString(chain, 'chainName'),
      active: undefined,
      fee: this.safeNumber2(chain, 'withdrawalMinFee', 'minWithdrawFee'),
      deposit: this.safeBool(chain, 'isDepositEnabled'),
      withdraw: this.safeBool(chain, 'isWithdrawEnabled'),
      precision: this.safeTickSize(chain, 'withdrawPrecision'),
      limits: {
        withdraw: {
          min: this.safeNumber2(chain, 'withdrawalMinSize', 'minWithdrawSize'),
          max: this.safeNumber2(chain, 'maxWithdraw', 'maxWithdrawSize'),
        },
        deposit: {
          min: this.safeNumber2(chain, 'depositMinSize', 'minDepositSize'),
          max: this.safeNumber2(chain, 'maxDeposit', 'maxDepositSize'),
        },
      },
      info: chain,
    };
  }
}
