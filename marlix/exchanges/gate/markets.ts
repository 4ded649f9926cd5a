/*
 * Builds the list of markets and the list of currencies from the raw records of the exchange.
 * fetchMarkets runs one loader for each wanted type, all at once, and joins their results. Each
 * loader fetches records by pair, settlement currency or underlying and passes them to a parser,
 * which fills in a market through buildMarket. Options that have expired are no longer fetched but
 * rebuilt from their name alone.
 */
import { BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Market, MinMax, Network, Str } from '../../base/records.ts';
import { GateCore, optionName } from './core.ts';

/** The longest page of perpetuals. */
const MOST_CONTRACTS = 1000;

/** The exchange gives neither currencies nor networks a step of their own. */
const CURRENCY_STEP = 0.0001;

/** Spot pairs, perpetual and dated contracts, options; and currencies. */
export class GateMarkets extends GateCore {
  override async fetchMarkets(params: Dict = {}) {
    // Runs before the loaders and is awaited, but only if credentials are set, so public use needs
    // no keys.
    if (this.checkRequiredCredentials(false)) await this.loadUnifiedStatus();
    // The loaders are wrapped in functions so that no request goes out for a type that is not
    // wanted.
    const loaders: { [type: string]: () => Promise<Market[]> } = {
      spot: () => this.fetchSpotMarkets(params),
      swap: () => this.fetchSwapMarkets(params),
      future: () => this.fetchFutureMarkets(params),
      option: () => this.fetchOptionMarkets(params),
    };
    const types: string[] = this.safeList(this.options.fetchMarkets, 'types', Object.keys(loaders));
    // Unknown types in the options are passed over silently. Object.hasOwn also keeps inherited
    // names such as toString from counting as a loader.
    const wanted = types.filter((type) => Object.hasOwn(loaders, type));
    // The result follows the order of the types, not the order in which answers arrive. If one
    // loader fails, the whole call fails.
    return (await Promise.all(wanted.map((type) => loaders[type]!()))).flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    // The margin pairs are an extra: when that request is refused, spot markets are still built,
    // only without leverage.
    const [marginPairs, pairs] = await Promise.all([
      this.unlessRefused(this.publicMarginGetUniCurrencyPairs(params)),
      this.publicSpotGetCurrencyPairs(params),
    ]);
    const marginPairsById = this.indexBy<Dict>(marginPairs ?? [], 'currency_pair');
    // The spot record is spread last, so its values win wherever both records have the same key.
    return this.parseMarkets(pairs, (pair) =>
      this.parseSpotMarket({ ...this.safeDict(marginPairsById, pair.id), ...pair }),
    );
  }

  parseSpotMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'id', '');
    const [baseId, quoteId] = id.split('_');
    const leverage = this.safeNumber(raw, 'leverage');
    // Leverage can only stem from the margin record merged in before, so its presence marks the
    // pair as open to margin trading.
    const isMargin = leverage !== undefined;
    const amountStep = this.safeTickSize(raw, 'amount_precision');
    // Several values have a fallback: the maker fee is the general fee if it has no rate of its
    // own, the least amount is one step, and the highest leverage is 1. A highest cost is set for
    // margin pairs only.
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      margin: isMargin,
      active: this.safeString(raw, 'trade_status') === 'tradable',
      taker: this.safeFraction(raw, 'fee'),
      maker: this.safeFraction(raw, 'maker_fee_rate') ?? this.safeFraction(raw, 'fee'),
      precision: { amount: amountStep, price: this.safeTickSize(raw, 'precision') },
      limits: {
        leverage: { min: 1, max: leverage ?? 1 },
        amount: { min: this.safeNumber(raw, 'min_base_amount', amountStep) },
        cost: {
          min: this.safeNumber(raw, 'min_quote_amount'),
          max: isMargin ? this.safeNumber(raw, 'max_quote_amount') : undefined,
        },
      },
      created: this.omitZero(this.safeTimestamp(raw, 'buy_start')),
      info: raw,
    });
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    // In sandbox mode only the perpetuals settled in USDT are requested, whatever the options say.
    const settleIds = this.options.sandboxMode
      ? ['usdt']
      : this.getSettlementCurrencies('swap', 'fetchMarkets');
    const markets: Market[] = [];
    for (const settle of settleIds) {
      const contracts = await this.fetchPerpetuals({ ...params, settle });
      markets.push(...this.parseMarkets(contracts, (contract) => this.parseContractMarket(contract, settle)));
    }
    return markets;
  }

  /** All that are settled in a currency. Unless asked for more, the exchange gives 100. */
  protected async fetchPerpetuals(request: Dict): Promise<Dict[]> {
    // Pages are gathered until one is not full. With 1700 contracts the first page brings 1000,
    // the second starts at offset 1000, brings 700 and ends the loop. With exactly 1000, the
    // second page is empty and ends it.
    const contracts: Dict[] = [];
    for (;;) {
      const place = contracts.length > 0 && { offset: contracts.length };
      // The offset comes last, so from the second page on it replaces one given by the caller. On
      // the first page place is false, and spreading that adds nothing.
      const ofPage = { limit: MOST_CONTRACTS, ...request, ...place };
      const page = this.recordsOf(await this.publicFuturesGetSettleContracts(ofPage));
      // The list may shift between two requests, and a contract can then show up twice; filtering
      // by name keeps it from being added again.
      const known = new Set(contracts.map(({ name }) => name));
      const added = page.filter(({ name }) => !known.has(name));
      contracts.push(...added);
      // The second condition prevents an endless loop if full pages keep bringing nothing new.
      if (page.length < MOST_CONTRACTS || added.length === 0) return contracts;
    }
  }

  async fetchFutureMarkets(params: Dict = {}): Promise<Market[]> {
    // No dated contracts are requested in sandbox mode.
    if (this.options.sandboxMode) return [];
    const markets: Market[] = [];
    for (const settle of this.getSettlementCurrencies('future', 'fetchMarkets')) {
      const contracts = await this.publicDeliveryGetSettleContracts({ ...params, settle });
      markets.push(...this.parseMarkets(contracts, (contract) => this.parseContractMarket(contract, settle)));
    }
    return markets;
  }

  parseContractMarket(contract: Dict, settleId: string): Market {
    const id = this.safeString(contract, 'name', '');
    // The third part of the id tells dated contracts from perpetuals. BTC_USDT has none, so no
    // expiry is set, even if the record should contain an expire_time.
    const [baseId, quoteId, date] = id.split('_');
    // The fees are fixed values and not read from the contract. Amounts count whole contracts,
    // hence the step of 1, and a multiplier that is missing or 0 makes the contract size 1.
    const market = this.buildMarket({
      id,
      baseId,
      quoteId,
      settleId,
      expiry: date ? this.safeTimestamp(contract, 'expire_time') : undefined,
      active: this.safeString(contract, 'status') !== 'delisted',
      taker: 0.0005,
      maker: 0.0002,
      contractSize: this.safeNumberOmitZero(contract, 'quanto_multiplier', 1),
      precision: { amount: 1, price: this.safeNumber(contract, 'order_price_round') },
      limits: {
        leverage: {
          min: this.safeNumber(contract, 'leverage_min'),
          max: this.safeNumber(contract, 'leverage_max'),
        },
        ...this.contractLimits(contract),
      },
      created: this.safeTimestamp(contract, 'create_time'),
      info: contract,
    });
    // Set afterwards, because linear is only known once buildMarket has run. Every contract is
    // thus one or the other.
    market.inverse = !market.linear;
    return market;
  }

  async fetchOptionUnderlyings(params: Dict = {}): Promise<string[]> {
    const underlyings = this.recordsOf(await this.publicOptionsGetUnderlyings(params));
    // An empty list in place of a missing name makes flatMap drop that record, so the result holds
    // names only.
    return underlyings.flatMap((underlying) => this.safeText(underlying, 'name') ?? []);
  }

  async fetchOptionMarkets(params: Dict = {}): Promise<Market[]> {
    const markets: Market[] = [];
    for (const underlying of await this.fetchOptionUnderlyings()) {
      // The underlying comes after the parameters, so one given by the caller cannot replace that
      // of the loop, to which the parsed markets are tied.
      const contracts = await this.publicOptionsGetContracts({ ...params, underlying });
      markets.push(
        ...this.parseMarkets(contracts, (contract) => this.parseOptionMarket(contract, underlying)),
      );
    }
    return markets;
  }

  parseOptionMarket(contract: Dict, underlying: string): Market {
    const [baseId, quoteId] = underlying.split('_');
    const expiry = this.safeTimestamp(contract, 'expiration_time', 0);
    // Kept as text, because a number would lose trailing zeros. A strike written as 60.0 becomes
    // the number 60, and the replacement near the end puts 60.0 back between the expiry and the
    // letter of the symbol.
    const strike = this.safeString(contract, 'strike_price');
    const isCall = this.safeBool(contract, 'is_call', false);
    // Options are settled in the quote currency, which the underlying supplies: BTC_USDT gives
    // USDT for both.
    const market = this.buildMarket({
      id: this.safeString(contract, 'name'),
      baseId,
      quoteId,
      settleId: quoteId,
      expiry,
      strike: this.parseNumber(strike),
      optionType: isCall ? 'call' : 'put',
      active: true,
      taker: 0.0003,
      maker: 0.0003,
      contractSize: this.safeNumberOmitZero(contract, 'multiplier', 1),
      precision: { amount: 1, price: this.safeNumber(contract, 'order_price_round') },
      limits: this.contractLimits(contract),
      created: this.omitZero(this.safeTimestamp(contract, 'create_time')),
      info: contract,
    });
    // With the strike price as the exchange writes it.
    market.symbol &&= market.symbol.replace(/[^-]+(?=-[CP]$)/, strike!);
    return market;
  }

  /** Orders may only be so far from the mark price. */
  private contractLimits(contract: Dict): { amount: MinMax; price: MinMax } {
    const deviation = this.safeString(contract, 'order_price_deviate');
    const markPrice = this.safeString(contract, 'mark_price');
    // With a deviation of 0.5 and a mark price of 100, the factors 0.5 and 1.5 give limits of 50
    // and 150. They rest on the mark price at the time of loading and do not move with it
    // afterwards.
    const atDeviation = (factor: Str) => this.parseNumber(Precise.stringMul(factor, markPrice));
    return {
      amount: {
        min: this.safeNumber(contract, 'order_size_min'),
        max: this.safeNumber(contract, 'order_size_max'),
      },
      price: {
        min: atDeviation(Precise.stringSub('1', deviation)),
        max: atDeviation(Precise.stringAdd('1', deviation)),
      },
    };
  }

  override createExpiredOptionMarket(symbolOrId: string): Market {
    // A name that does not match gives an empty list, so all parts are undefined and the check of
    // the date alone is enough to refuse it.
    const [, base, date, strike, letter] = optionName.exec(symbolOrId) ?? [];
    if (date === undefined) throw new BadSymbol(`${this.id} does not have market symbol ${symbolOrId}`);
    // The date has a two-digit year in the symbol and a four-digit one in the id, hence the 20
    // before it. Quote and settlement are taken to be USDT, and the price step stays unknown
    // because there is no record to read it from.
    return this.buildExpiredOption(date, strike, letter, {
      id: `${base}_USDT-20${date}-${strike}-${letter}`,
      symbol: `${base}/USDT:USDT-${date}-${strike}-${letter}`,
      base,
      baseId: base,
      quoteId: 'USDT',
      settleId: 'USDT',
      precision: { amount: 1, price: undefined },
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    // The test system has no such list.
    if (this.urls.apiBackup !== undefined) return {};
    return this.parseCurrencies(await this.publicSpotGetCurrencies(params));
  }

  /**
   * The flags of the exchange say what is switched off, so each is negated. A flag that is missing
   * therefore counts as switched on.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'currency', '');
    const code = this.safeCurrencyCode(id);
    const networks = this.safeList(raw, 'chains', []).map((chain) => this.parseNetwork(chain, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: this.isLeveragedCurrency(id) ? 'leveraged' : 'crypto',
      active: !this.safeBool(raw, 'delisted'),
      deposit: !this.safeBool(raw, 'deposit_disabled'),
      withdraw: !this.safeBool(raw, 'withdraw_disabled'),
      precision: CURRENCY_STEP,
      networks: this.indexBy<Network>(networks, 'network'),
      info: raw,
    });
  }

  /**
   * The code of the currency is passed along to find the name of the network, under which
   * parseCurrency then files the result. The limits are left empty here.
   */
  private parseNetwork(chain: Dict, code: string): Network {
    const id = this.safeString(chain, 'name');
    return {
      id,
      network: this.networkIdToCode(id, code),
      deposit: !this.safeBool(chain, 'deposit_disabled'),
      withdraw: !this.safeBool(chain, 'withdraw_disabled'),
      precision: CURRENCY_STEP,
      limits: { deposit: {}, withdraw: {} },
      info: chain,
    };
  }
}
