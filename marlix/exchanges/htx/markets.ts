/*
 * Reads markets, currencies with their networks, accounts, fees, trading limits, server time and
 * service status, and turns the raw answers into unified records. Spot pairs and contracts share
 * one parser, which tells them apart by the contract code before it builds a market. Reading
 * currencies also fills two tables in the options, from chain id to name and from name to chain id
 * for a currency; the network conversions that need them throw until that has happened. A third
 * table in the options remembers the names of dated contracts and is emptied whenever markets are
 * set.
 */
import { ExchangeError, OnMaintenance, OperationFailed } from '../../base/errors.ts';
import type {
  Account,
  Currencies,
  Currency,
  Dict,
  ExchangeStatus,
  Market,
  Markets,
  Str,
  Strings,
  TradingFee,
} from '../../base/records.ts';
import { readTradingLimits, spotMarketTerms } from '../../protocols/htx/spot.ts';
import { HtxCore } from './core.ts';

/** The account that trades for a margin mode. */
const marginAccounts = { cross: 'super-margin', isolated: 'margin' };

/** How the names of dated contracts end in some lists, instead of their date. */
const termsOfFutures = { this_week: 'CW', next_week: 'NW', quarter: 'CQ', next_quarter: 'NQ' };

/**
 * The values are names of endpoint methods, looked up by market type and then by sub type;
 * fetchStatus calls the one it finds on the exchange object itself. Spot has a single page, which
 * fetchStatus names directly.
 */
const statusPages = {
  swap: {
    linear: 'statusPublicSwapLinearGetApiV2SummaryJson',
    inverse: 'statusPublicSwapInverseGetApiV2SummaryJson',
  },
  future: {
    linear: 'statusPublicFutureLinearGetApiV2SummaryJson',
    inverse: 'statusPublicFutureInverseGetApiV2SummaryJson',
  },
} as const;

/** Whether the exchange has no list of markets to give: it refuses it, its address is gone, or nothing is in it. */
function isSwitchedOff(error: unknown): boolean {
  const { message } = error as Error;
  if (error instanceof OnMaintenance) return true;
  // An ExchangeError counts only when its text quotes a refusal such as {"status":"error"}. Other
  // exchange errors give false here, so that fetchMarkets throws them on.
  if (error instanceof ExchangeError) return /"status"\s*:\s*"error"/.test(message);
  // The first half matches a GET that ended in 404, 405 or 410. The second matches the message
  // that fetchMarketsByTypeAndSubType writes, and only if the quoted answer has a "data" field:
  // {"data":[]} is an empty list, while {} is an answer of another kind and stays an error.
  return /^\S+ GET \S+ (404|405|410) |an empty response: .*"data":/.test(message);
}

/** Markets, currencies with their networks, accounts, time and status. */
export class HtxMarkets extends HtxCore {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const [type, query] = this.handleMarketTypeAndParams('fetchStatus', undefined, params);
    // This option is off by default. Without it the table of pages below is replaced by an empty
    // one too, so every type but spot gets an undefined status and no request is made.
    const hasContracts = this.handleOption('fetchStatus', 'enableForContracts', false);
    if (type === 'contract' && hasContracts) {
      const response = await this.contractPublicGetHeartbeat();
      const status = this.safeString(response, 'status');
      // A missing heartbeat status stays undefined; it is not taken for maintenance.
      return {
        status: status && (status === 'ok' ? 'ok' : 'maintenance'),
        updated: this.safeInteger(response, 'ts'),
        eta: undefined,
        url: undefined,
        info: response,
      };
    }
    const subType = this.safeString(query, 'subType', this.options.defaultSubType);
    const pages: Dict = hasContracts ? statusPages : {};
    const page = type === 'spot' ? 'statusPublicSpotGetApiV2SummaryJson' : pages[type]?.[subType];
    // Nothing is known of a market that has no page.
    if (page === undefined) {
      return { status: undefined, updated: undefined, eta: undefined, url: undefined, info: {} };
    }
    const response = await (this as Dict)[page]();
    // Only the indicator "none" means that nothing is reported; whatever else stands there counts
    // as maintenance.
    return {
      status: this.safeString(response.status, 'indicator') === 'none' ? 'ok' : 'maintenance',
      updated: this.parse8601(this.safeString(response.page, 'updated_at')),
      eta: undefined,
      url: this.safeText(response.page, 'url'),
      info: response,
    };
  }

  override async fetchTime(params: Dict = {}) {
    const [type] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    const isContract = type === 'future' || type === 'swap';
    const response = isContract
      ? await this.contractPublicGetApiV1Timestamp(params)
      : await this.spotPublicGetV1CommonTimestamp(params);
    // One reader serves both answers: the time is taken from data, or from ts where data holds
    // none.
    return this.safeInteger2(response, 'data', 'ts');
  }

  override async fetchMarkets(params: Dict = {}) {
    const [types, query] = this.handleOptionAndParams(params, 'fetchMarkets', 'types', {});
    // Linear needs one list because its request asks for swaps and dated contracts together, while
    // the inverse kinds come from two endpoints.
    const lists: { [type: string]: [string, string?][] } = {
      spot: [['spot']],
      linear: [['swap', 'linear']],
      inverse: [
        ['swap', 'inverse'],
        ['future', 'inverse'],
      ],
    };
    // Only a literal true selects a list, and unknown names are passed over. With spot and inverse
    // set to true and linear to false, three requests follow: spot, inverse swaps and inverse
    // futures.
    const wanted = Object.keys(types).flatMap((type) => (types[type] === true ? (lists[type] ?? []) : []));
    const refused: unknown[] = [];
    // The requests run side by side. Each one handles its own refusal, because a single rejected
    // promise would make Promise.all reject and lose the lists that did arrive.
    const loads = wanted.map(async ([type, subType]) => {
      try {
        return await this.fetchMarketsByTypeAndSubType(type, subType, query);
      } catch (error) {
        // The exchange switches lists of contracts off. What else it trades must stay within reach.
        if (type === 'spot' || !isSwitchedOff(error)) throw error;
        refused.push(error);
        return [];
      }
    });
    const markets = (await Promise.all(loads)).flat();
    // An empty result would hide that nothing could be read. If only linear was asked for and it
    // is switched off, the caller gets that error; if another list brought markets, the refusal is
    // dropped.
    if (markets.length === 0 && refused.length > 0) throw refused[0];
    return markets;
  }

  /** From now on, the names of dated contracts may mean others. */
  override setMarkets(markets: Market[] | Markets, currencies?: Currencies): Markets {
    // The table also keeps names for which no contract was found, so one that arrives with the new
    // markets would stay hidden if the old entries survived.
    this.options.futureMarketIdsForSymbols = {};
    return super.setMarkets(markets, currencies);
  }

  /**
   * Reads one list. A combination that no branch knows makes no request, keeps the empty response
   * and so ends in the error at the bottom.
   */
  async fetchMarketsByTypeAndSubType(type: Str, subType?: Str, params: Dict = {}): Promise<Market[]> {
    let response: Dict = {};
    if (type === 'spot') {
      response = await this.spotPublicGetV1CommonSymbols(params);
    } else if (subType === 'linear') {
      // The caller's parameters come last and can narrow this to one kind of contract.
      const request = { business_type: 'all', ...params };
      response = await this.contractPublicGetLinearSwapApiV1SwapContractInfo(request);
    } else if (subType === 'inverse' && type === 'future') {
      response = await this.contractPublicGetApiV1ContractContractInfo(params);
    } else if (subType === 'inverse' && type === 'swap') {
      response = await this.contractPublicGetSwapApiV1SwapContractInfo(params);
    }
    const rawMarkets = this.safeList(response, 'data', []);
    if (rawMarkets.length > 0) return this.parseMarkets(rawMarkets);
    // An empty list is an error here, not a result. isSwitchedOff reads this very wording and the
    // JSON behind it, so the two have to change together.
    throw new OperationFailed(`${this.id} fetchMarkets() returned an empty response: ${this.json(response)}`);
  }

  override parseMarket(raw: Dict): Market {
    // Both ratios default to 1, which means no margin. A pair with a ratio of 5 and no super ratio
    // gets margin true, max 5 and superMax 1.
    const leverage = this.safeNumber(raw, 'leverage-ratio', 1);
    const superLeverage = this.safeNumber(raw, 'super-margin-leverage-ratio', 1);
    const terms = this.safeString(raw, 'contract_code')
      ? this.contractTerms(raw)
      : spotMarketTerms(this, raw);
    // "20240315" becomes "2024-03-15T00:00:00Z"; text that is not eight characters long passes
    // through unchanged.
    const created = this.safeString(raw, 'create_date')?.replace(/^(....)(..)(..)$/, '$1-$2-$3T00:00:00Z');
    // The leverage is added to a copy of the limits in the terms, so the minimum amount or cost
    // found there is kept.
    return this.buildMarket({
      ...terms,
      lowercaseId: terms.id.toLowerCase(),
      margin: leverage > 1 || superLeverage > 1,
      limits: { ...terms.limits, leverage: { min: 1, max: leverage, superMax: superLeverage } as Dict },
      created: this.parse8601(created),
      info: raw,
    });
  }

  private contractTerms(raw: Dict) {
    const id = this.safeString(raw, 'contract_code')!;
    // The mere presence of business_type marks a linear contract; its value is not looked at.
    const isLinear = this.safeString(raw, 'business_type') !== undefined;
    // Swaps may carry an empty delivery date, which has to count as none; hence the test for a
    // filled string and not for undefined.
    const isFuture = Boolean(this.safeString(raw, 'delivery_date'));
    const baseId = this.safeStringLower(raw, 'symbol')!;
    // "BTC-USDT"; the contract codes of inverse futures do not name the quote currency.
    const pair = isFuture ? this.safeString(raw, 'pair') : id;
    // "BTC-USDT" gives "usdt". An inverse swap gets its quote from its own id in the same way, and
    // an inverse future takes the constant.
    const quoteId = isFuture && !isLinear ? 'USD' : pair?.split('-')[1]?.toLowerCase();
    const contractSize = this.safeNumber(raw, 'contract_size');
    // A linear contract settles in the quote currency and is limited by amount, at least one
    // contract. An inverse one settles in the base currency and is limited by cost: with a
    // contract size of 100, the least cost is 100.
    return {
      id,
      baseId,
      quoteId,
      settleId: isLinear ? quoteId : baseId,
      linear: isLinear,
      inverse: !isLinear,
      expiry: isFuture ? this.safeInteger(raw, 'delivery_time') : undefined,
      active: this.safeInteger(raw, 'contract_status') === 1,
      maker: 0.0002,
      taker: 0.0005,
      contractSize,
      precision: { price: this.safeNumber(raw, 'price_tick'), amount: 1 },
      limits: isLinear ? { amount: { min: 1 } } : { cost: { min: contractSize } },
    };
  }

  /** The unified symbol of a dated contract that is named by its term: "BTC-USDT-CQ" or "BTC_CQ". */
  tryGetSymbolFromFutureMarkets(symbolOrAlias: string): string {
    // A key of the loaded markets is a unified symbol already and needs neither search nor cache.
    if (this.safeDict(this.markets, symbolOrAlias) !== undefined) return symbolOrAlias;
    this.options.futureMarketIdsForSymbols ??= {};
    const known = this.options.futureMarketIdsForSymbols;
    // A miss is stored as well, with the name standing for itself, so the search through all
    // markets runs once for a name until the markets are set again.
    known[symbolOrAlias] ??=
      this.toArray<Market>(this.markets).find(
        (market) => market.future && this.aliasOf(market) === symbolOrAlias,
      )?.symbol ?? symbolOrAlias;
    return known[symbolOrAlias];
  }

  private aliasOf({ base, quote, linear, info }: Market): Str {
    // A contract_type of "quarter" gives "CQ". Types outside the table, and a missing one, give
    // undefined, which equals no name that is searched for.
    const term = this.safeString(termsOfFutures, this.safeString(info, 'contract_type', ''));
    return term && (linear ? `${base}-${quote}-${term}` : `${base}_${term}`);
  }

  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.spotPublicGetV2ReferenceCurrencies(params);
    // The old tables go only after the request has succeeded, so a failed call leaves them usable.
    // They are built anew while the currencies are parsed, which drops chains that are no longer
    // listed.
    delete this.options.networkChainIdsByNames;
    delete this.options.networkNamesByChainIds;
    return this.parseCurrencies(this.safeList(response, 'data', []));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency');
    const code = this.safeCurrencyCode(id);
    const chains: Dict[] = this.safeList(raw, 'chains', []);
    // This has to come before the networks are mapped: networkIdToCode reads the table that is
    // filled here, and throws if it does not exist yet.
    this.learnChains(code, chains);
    const networks = chains.map((chain) => {
      const chainId = this.safeString(chain, 'chain');
      const network = this.networkIdToCode(chainId, code);
      return {
        info: chain,
        id: chainId,
        network,
        active: undefined,
        deposit: this.safeString(chain, 'depositStatus') === 'allowed',
        withdraw: this.safeString(chain, 'withdrawStatus') === 'allowed',
        fee: this.safeNumber(chain, 'transactFeeWithdraw'),
        precision: this.safeTickSize(chain, 'withdrawPrecision'),
        limits: {
          deposit: { min: this.safeNumber(chain, 'minDepositAmt'), max: undefined },
          withdraw: {
            min: this.safeNumber(chain, 'minWithdrawAmt'),
            max: this.safeNumber(chain, 'maxWithdrawAmt'),
          },
        },
      };
    });
    return this.safeCurrencyStructure({
      id,
      code,
      type: this.safeString(raw, 'assetType') === '1' ? 'crypto' : 'fiat',
      active: this.safeString(raw, 'instStatus') === 'normal',
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /** The exchange has a chain id for every currency on a chain; the chain's name is the same for all of them. */
  private learnChains(code: string, chains: Dict[]): void {
    // This table is shared by all currencies, since a chain id already tells its currency; the one
    // for the way back is kept by currency code.
    const names = (this.options.networkNamesByChainIds ??= {});
    const chainIds: Dict = {};
    for (const chain of chains) {
      const id = this.safeString(chain, 'chain', '');
      // A chain with neither a base chain nor a display name goes by its own id. For USDT, an id
      // "usdterc20" with the base chain "ETH" is stored as "usdterc20" to "ETH", and under USDT as
      // "ETH" to "usdterc20".
      const name = this.safeString2(chain, 'baseChain', 'displayName', id);
      names[id] = name;
      chainIds[name] = id;
    }
    (this.options.networkChainIdsByNames ??= {})[code] = chainIds;
  }

  override networkIdToCode(chainId: Str, currencyCode?: Str): string {
    // No id means no network, and this is answered before the tables are touched, so it works
    // without loaded currencies.
    if (!chainId) return undefined!;
    const names = this.knownChains('networkIdToCode', 'networkNamesByChainIds');
    return super.networkIdToCode(this.translate(names, chainId), currencyCode);
  }

  override networkCodeToId(networkCode: Str, currencyCode?: Str): string {
    // Chain ids belong to a currency, so without one only the general name of the network can be
    // given.
    if (!networkCode || !currencyCode) return super.networkCodeToId(networkCode);
    const chainIds = this.knownChains('networkCodeToId', 'networkChainIdsByNames')[currencyCode];
    const name = super.networkCodeToId(networkCode, currencyCode);
    // The caller's code is tried as a chain name first, then the exchange's name for it. A
    // currency or chain that is not in the table falls back on that name.
    return this.safeString2(chainIds, networkCode, name, name);
  }

  private knownChains(methodName: string, option: string): Dict {
    const chains = this.options[option];
    if (chains !== undefined) return chains;
    throw new ExchangeError(`${this.id} ${methodName}() - markets need to be loaded at first`);
  }

  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.spotPrivateGetV1AccountAccounts(params);
    return this.parseAccounts(this.safeList(response, 'data', []));
  }

  /**
   * The type goes through accountsById, so that "futures" is stored as "future" and "linear-swap"
   * as "swap", the words that fetchAccountIdByType compares with.
   */
  override parseAccount(raw: Dict): Account {
    const type = this.safeString(raw, 'type');
    return {
      info: raw,
      id: this.safeString(raw, 'id'),
      type: this.translate(this.options.accountsById, type),
      code: undefined,
    };
  }

  /** The id of the account for a type and margin mode; only for spot any account will do. */
  async fetchAccountIdByType(
    type: string,
    marginMode?: Str,
    symbol?: Str,
    params: Dict = {},
  ): Promise<string> {
    const accounts = await this.loadAccounts();
    // An id from the caller wins over type and margin mode, and is not compared with the loaded
    // accounts.
    const given = this.safeString2(params, 'accountId', 'account-id');
    if (given !== undefined) return given;
    // Spot with cross margin looks for "super-margin", with isolated margin for "margin", and
    // without a mode for "spot". For other types the margin mode has no effect.
    const wanted = type === 'spot' ? this.safeString(marginAccounts, marginMode ?? '', type) : type;
    // There can be several isolated margin accounts, told apart by the market id in their subtype.
    // Without a symbol none matches, and the call ends in the error below.
    const marketId = wanted === 'margin' ? this.marketOrNull(symbol)?.id : undefined;
    const account = accounts.find((candidate) =>
      wanted === 'margin'
        ? marketId !== undefined && this.safeString(candidate.info, 'subtype') === marketId
        : candidate.type === wanted,
    );
    // Only plain spot may fall back on the first account. An order on margin must not slip into an
    // account without it, so a missing margin account is an error.
    const id = account?.id ?? (wanted === 'spot' ? accounts[0]?.id : undefined);
    if (id !== undefined) return id;
    throw new ExchangeError(`${this.id} could not find a ${wanted} account${symbol ? ` for ${symbol}` : ''}`);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbols: market.id, ...params };
    const response = await this.spotPrivateGetV2ReferenceTransactFeeRate(request);
    // An empty answer still gives a record for the market, with undefined rates.
    return this.parseTradingFee(this.safeList(response, 'data', [])[0] ?? {}, market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'actualMakerRate'),
      taker: this.safeNumber(raw, 'actualTakerRate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  override async fetchTradingLimits(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const limits: { [symbol: string]: Dict } = {};
    // The exchange has such limits for spot markets only.
    for (const symbol of symbols ?? this.symbols!.filter((known) => this.market(known).spot)) {
      limits[symbol] = await this.fetchTradingLimitsById(this.marketId(symbol), params);
    }
    return limits;
  }

  async fetchTradingLimitsById(marketId: string, params: Dict = {}): Promise<Dict> {
    const response = await this.spotPublicGetV1CommonExchange({ symbol: marketId, ...params });
    return this.parseTradingLimits(this.safeDict(response, 'data', {}));
  }

  parseTradingLimits(raw: Dict, symbol?: Str): Dict {
    return readTradingLimits(this, raw);
  }
}
