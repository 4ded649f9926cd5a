/*
 * Maps the unified trading interface onto BigONE's spot API, with a few public calls for its
 * perpetual contracts. A typical method loads the markets, turns the symbol into the exchange's
 * id, calls an endpoint operation and hands the answer to a parse method that builds the unified
 * record. Requests get their address, and for private groups their token, in sign; handleErrors
 * and checkResponse turn refusals into exceptions. Looking up a market or currency needs
 * loadMarkets first, because those lookups are synchronous.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type {
  BookLevel,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Network,
  Num,
  OHLCV,
  Order,
  OrderBook,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import {
  api,
  errorCodes,
  features,
  listRules,
  options,
  orderStatuses,
  orderTypes,
  timeframes,
  transactionStatuses,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BigoneApi extends Endpoints<typeof api> {}
/**
 * The body stays empty because the class merges with the interface of the same name: the compiler
 * accepts calls such as publicGetPing on it, though nothing here implements them.
 */
export class BigoneApi extends Exchange {}

/** In one answer. */
const MOST_CANDLES = 500;

/**
 * Used for reading trades; createOrderRequest and parseOrder spell out the same mapping
 * themselves, so a change here does not reach them.
 */
const sides = { BID: 'buy', ASK: 'sell' };
/**
 * Three spellings of one parameter. They are read as alternatives and removed together, so that no
 * second spelling slips into the request.
 */
const triggerNames = ['triggerPrice', 'stopPrice', 'stop_price'];
/**
 * Keyed by the type in capitals, and consulted only when an order has a trigger: LIMIT with a
 * trigger goes out as STOP_LIMIT.
 */
const typesWithTrigger = { LIMIT: 'STOP_LIMIT', MARKET: 'STOP_MARKET' };
/** Of a single order: "cancel", which stands in the place of an id when all are cancelled, has no digit. */
const addressOfOrder = /\/orders\/[^/?]*\d/;

/** BigONE: spot trading; of its perpetual contracts only markets, tickers and order books. The login is a signed token. */
export class bigone extends BigoneApi {
  override describe(): Dict {
    // The order types offered are the keys of orderTypes, so an entry added to that table for
    // reading is also declared as accepted here. The {hostname} in the addresses stays open until
    // sign fills it in, which lets one setting move all the groups.
    return this.deepExtend(super.describe(), {
      id: 'bigone',
      name: 'BigONE',
      countries: ['CN'],
      version: 'v3',
      rateLimit: 20,
      hostname: 'big.one',
      orderRules: { types: Object.keys(orderTypes) },
      listRules,
      has: {
        ...supports(`
          spot swap cancelAllOrders cancelOrder createOrder createPostOnlyOrder createStopLimitOrder
          createStopMarketOrder createStopOrder fetchBalance fetchClosedOrders fetchCurrencies
          fetchDepositAddress fetchDeposits fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTime fetchTrades fetchWithdrawals transfer
          withdraw`),
        ...lacks(`
          margin option createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost
          fetchDepositAddresses fetchFundingRate fetchTradingFee`),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://api.{hostname}/api/v3',
          private: 'https://api.{hostname}/api/v3/viewer',
          contractPublic: 'https://api.{hostname}/api/contract/v2',
          contractPrivate: 'https://api.{hostname}/api/contract/v2',
          webExchange: 'https://{hostname}/api/',
        },
        www: 'https://big.one',
        doc: 'https://open.big.one/docs/api.html',
      },
      api,
      fees: { trading: { maker: 0.001, taker: 0.001 } },
      commonCurrencies: {
        CRE: 'Cybereits',
        FXT: 'FXTTOKEN',
        FREE: 'FreeRossDAO',
        MBN: 'Mobilian Coin',
        ONE: 'BigONE Token',
      },
      options,
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override async fetchTime(params: Dict = {}) {
    const response = await this.publicGetPing(params);
    // The factor divides by a million, from nanoseconds to milliseconds: 1700000000000000000
    // becomes 1700000000000.
    return this.safeIntegerProduct(response.data, 'Timestamp', 0.000001);
  }

  /** Reads the list of the website; where that fails, there are none and the markets tell them. */
  override async fetchCurrencies(params: Dict = {}) {
    // The first argument is also the key of an entry in the options table, which holds the
    // settings for reading this endpoint.
    const response = await this.fetchWebEndpoint('fetchCurrencies', 'webExchangeGetV3Assets', true);
    return this.parseCurrencies(this.safeList(response, 'data'));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    // The unified currency code is passed along because the unified name of a gateway can depend
    // on the currency it carries.
    const networks = this.safeRecords(raw, 'binding_gateways').map((gateway) =>
      this.parseNetwork(gateway, code),
    );
    // Matters only for a currency that is neither fiat nor has a gateway. The order of the tests
    // below is fiat first, then crypto as soon as there is one gateway, and this value last.
    const kindWithoutChain = this.isLeveragedCurrency(id ?? '') ? 'leveraged' : 'other';
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: raw.is_fiat === true ? 'fiat' : networks.length > 0 ? 'crypto' : kindWithoutChain,
      precision: this.safeTickSize(raw, 'withdrawal_scale') ?? this.safeTickSize(raw, 'scale'),
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string): Network {
    // The gateway name is the exchange's own id of a network, the kind of value that withdraw
    // sends back as gateway_name. The unified code made from it becomes the key in the currency's
    // networks, so two gateways with one code would leave a single entry.
    const id = this.safeText(raw, 'gateway_name');
    return {
      id,
      network: this.networkIdToCode(id, code),
      deposit: this.safeBool(raw, 'is_deposit_enabled'),
      withdraw: this.safeBool(raw, 'is_withdrawal_enabled'),
      fee: this.safeNumber(raw, 'withdrawal_fee'),
      precision: this.safeTickSize(raw, 'withdrawal_scale') ?? this.safeTickSize(raw, 'scale'),
      limits: {
        deposit: { min: this.safeNumber(raw, 'min_deposit_amount') },
        withdraw: { min: this.safeNumber(raw, 'min_withdrawal_amount') },
      },
      info: raw,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both lists are asked for at the same time and with the same parameters. If either request
    // fails the whole call fails, so a caller does not get spot markets without the contracts.
    const [pairs, contracts] = await Promise.all([
      this.publicGetAssetPairs(params),
      this.contractPublicGetSymbols(params),
    ]);
    // The two answers differ in shape: the pairs are wrapped in a data field, the contracts are
    // the list itself. Their field names differ as well, hence the separate parser for the second.
    return [
      ...this.parseMarkets(pairs.data),
      ...this.parseMarkets(contracts, (raw) => this.parseSwapMarket(raw)),
    ];
  }

  override parseMarket(raw: Dict): Market {
    // The name, not the id field, becomes the market's id, because requests and answers refer to a
    // pair by asset_pair_name; the other id is only kept as uuid. No field for the state of
    // trading is read, so a listed pair counts as active. The scales are numbers of decimals: a
    // quote_scale of 2 means a price step of 0.01.
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      uuid: this.safeText(raw, 'id'),
      baseId: this.safeString(raw.base_asset, 'symbol'),
      quoteId: this.safeString(raw.quote_asset, 'symbol'),
      active: true,
      precision: {
        amount: this.safeTickSize(raw, 'base_scale'),
        price: this.safeTickSize(raw, 'quote_scale'),
      },
      limits: {
        cost: { min: this.safeNumber(raw, 'min_quote_value'), max: this.safeNumber(raw, 'max_quote_value') },
      },
      info: raw,
    });
  }

  private parseSwapMarket(raw: Dict): Market {
    // A missing flag counts as false, which makes the contract linear. The linear and inverse
    // fields below are both derived from this one value, so they cannot agree with each other.
    const isInverse = this.safeBool(raw, 'isInverse', false);
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId: this.safeString(raw, 'quoteCurrency'),
      settleId: this.safeString(raw, 'settleCurrency'),
      type: 'swap',
      active: this.safeBool(raw, 'enable'),
      linear: !isInverse,
      inverse: isInverse,
      contractSize: this.safeNumber(raw, 'multiplier'),
      precision: {
        amount: this.safeTickSize(raw, 'valuePrecision'),
        price: this.safeTickSize(raw, 'pricePrecision'),
      },
      limits: {
        price: { min: this.safeNumber(raw, 'priceMin'), max: this.safeNumber(raw, 'priceMax') },
        cost: { min: this.safeNumber(raw, 'initialMargin') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchTicker', market, params);
    // The endpoint table has no ticker for a single contract, so this case goes to the base class.
    // It receives the untouched params rather than query, so a type given there can be read again.
    if (type !== 'spot') return super.fetchTicker(symbol, params);
    const response = await this.publicGetAssetPairsAssetPairNameTicker({
      asset_pair_name: market.id,
      ...query,
    });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The type is settled once for the whole call, from the symbols, the parameters or the
    // default, and one endpoint is then asked. Symbols of spot and swap therefore do not belong in
    // one call.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(symbols),
      params,
    );
    // This request carries no names, unlike the spot one; the symbols are applied when the answer
    // is parsed.
    if (type !== 'spot') return this.parseTickers(await this.contractPublicGetInstruments(query), symbols);
    // Without symbols there are no ids to join, and pair_names stays undefined instead of becoming
    // an empty text.
    const response = await this.publicGetAssetPairsTickers({
      pair_names: this.marketIds(symbols)?.join(','),
      ...query,
    });
    return this.parseTickers(response.data, symbols);
  }

  override parseTicker(raw: Dict, given?: Market) {
    // The field asset_pair_name tells a spot ticker from a contract's. Its presence picks the id
    // to look up and the market type to look it up in, which matters when no market was given, as
    // in fetchTickers.
    const pair = this.safeText(raw, 'asset_pair_name');
    const market = this.safeMarket(
      pair ?? this.safeString(raw, 'symbol'),
      given,
      '-',
      pair ? 'spot' : 'swap',
    );
    // Where two field names stand together, the first is the spot answer's and the second the
    // contract answer's. A contract's volume is not taken as it stands: volumesOfContracts works
    // out the amount in the base currency from volume and turnover, with the market's help.
    const ticker = {
      symbol: market.symbol,
      high: this.safeString2(raw, 'high', 'last24hMaxPrice'),
      low: this.safeString2(raw, 'low', 'last24hMinPrice'),
      bid: this.safeString(raw.bid, 'price'),
      bidVolume: this.safeString(raw.bid, 'quantity'),
      ask: this.safeString(raw.ask, 'price'),
      askVolume: this.safeString(raw.ask, 'quantity'),
      open: this.safeString(raw, 'open'),
      last: this.safeString2(raw, 'close', 'latestPrice'),
      change: this.safeString(raw, 'daily_change'),
      baseVolume: market.contract
        ? this.volumesOfContracts(
            this.safeString(raw, 'volume24h'),
            this.safeString(raw, 'turnover24h'),
            market,
          ).baseVolume
        : this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'volume24hInUsd'),
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.contract) {
      // The limit is not part of this request; the whole snapshot is read and shortened
      // afterwards.
      const response = await this.contractPublicGetDepthSymbolSnapshot({ symbol: market.id, ...params });
      return this.parseContractOrderBook(response, market.symbol, limit);
    }
    const response = await this.publicGetAssetPairsAssetPairNameDepth({
      asset_pair_name: market.id,
      limit,
      ...params,
    });
    // Spot levels are records with the fields price and quantity, so both names must be passed. No
    // timestamp is read from the answer, hence the undefined.
    return this.parseOrderBook(response.data, market.symbol, undefined, 'bids', 'asks', 'price', 'quantity');
  }

  parseContractOrderBook(raw: Dict, symbol: string, limit?: Int): OrderBook {
    const levels = { bids: this.parseContractBidsAsks(raw.bids), asks: this.parseContractBidsAsks(raw.asks) };
    // The book is parsed before it is cut. JavaScript lists whole-number keys of a dictionary
    // ahead of the others, whatever their order in the answer, so the first raw entries need not
    // be the best prices.
    const book = this.parseOrderBook(levels, symbol);
    return this.cutOrderBook(book, limit);
  }

  /** A side of a contract's book is a dictionary from price to amount. */
  parseContractBidsAsks(levels: Dict | undefined): BookLevel[] {
    // The entries come out as pairs, so {"100.5": 3} turns into one level with the price 100.5 and
    // the amount 3.
    return this.parseOrderBookBidsAsks(this.entriesOf(levels));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Refused before any request, since a contract's id does not name an asset pair and the path
    // below needs one.
    if (market.contract)
      throw new NotSupported(`${this.id} fetchTrades () can only fetch trades for spot markets`);
    // The limit is not sent. It takes effect, together with since, when the answer is parsed.
    const response = await this.publicGetAssetPairsAssetPairNameTrades({
      asset_pair_name: market.id,
      ...params,
    });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** Public trades tell only the taker's side, own ones ours as well. */
  override parseTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'asset_pair_name'), given, '-');
    const side = this.safeText(raw, 'side');
    const takerSide = this.safeText(raw, 'taker_side');
    const [makerFee, takerFee] = [this.safeText(raw, 'maker_fee'), this.safeText(raw, 'taker_fee')];
    // Tells which order id is ours. With a taker fee alone, the taker's order is; in other cases
    // the maker's id is tried first and the taker's second.
    const isTakerOnly = takerFee !== undefined && makerFee === undefined;
    // Public trades lack our own side, so both sides together mark a trade as ours. Role and fee
    // currencies are worked out for such trades alone.
    const isOwn = side !== undefined && takerSide !== undefined;
    // For a trade with ourselves the side is SELF_TRADING, which equals neither side, so this
    // comparison would say maker. That is why the role is left out for it below.
    const role = side === takerSide ? 'taker' : 'maker';
    // Each party pays its fee in what it receives.
    const currencies = { BID: [market.quote, market.base], ASK: [market.base, market.quote] };
    // The pair is ordered maker, then taker. In BTC/USDT with the taker side BID, the taker
    // receives BTC and pays its fee in BTC, while the maker receives USDT and pays in USDT. For a
    // public trade both currencies stay undefined.
    const [makerCurrency, takerCurrency] = isOwn ? this.safeList(currencies, takerSide, []) : [];
    // Both possible fees are listed here, and those without a cost are filtered out below. A trade
    // that reports both a maker and a taker fee keeps two entries in different currencies.
    const fees = [
      { cost: makerFee, currency: makerCurrency },
      { cost: takerFee, currency: takerCurrency },
    ];
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        // The id of the other party's order may stand beside ours.
        order: this.safeStringN(raw, isTakerOnly ? ['taker_order_id'] : ['maker_order_id', 'taker_order_id']),
        timestamp: this.parse8601(this.safeString2(raw, 'created_at', 'inserted_at')),
        symbol: market.symbol,
        type: 'limit',
        side: this.translate(sides, side ?? takerSide),
        takerOrMaker: isOwn && side !== 'SELF_TRADING' ? role : undefined,
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fees: fees.filter(({ cost }) => cost !== undefined),
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.contract)
      throw new NotSupported(`${this.id} fetchOHLCV () can only fetch ohlcvs for spot markets`);
    // Pages are laid out forward from a start, so without since a single request is made. A page
    // holds 499 candles, one below the maximum, because each request with a start asks for one
    // candle more than it wants.
    if (since !== undefined && this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_CANDLES - 1,
      );
    }
    const [until, query] = this.handleParamInteger(params, 'until');
    const isFromStart = since !== undefined;
    // An explicit limit wins. With both a start and an end but no limit, as many as possible are
    // wanted, since the range is what bounds the answer; in all other cases 100.
    const wanted = limit ?? (isFromStart && until !== undefined ? MOST_CANDLES : 100);
    // Leaves room for the extra candle: 499 wanted plus one is the maximum of 500.
    const count = isFromStart ? Math.min(wanted, MOST_CANDLES - 1) : wanted;
    // The endpoint takes an end and no start, so the start is turned into an end. With a since of
    // T, the timeframe 1m and a limit of 10, this is T plus 600000 milliseconds, the opening of
    // the eleventh candle.
    const reach = isFromStart ? since + count * this.parseTimeframe(timeframe) * 1000 : Infinity;
    // The earlier of the two ends counts. One millisecond is added to until so that a candle
    // opening exactly then still falls before the end. Infinity stands for no end, and must not
    // reach iso8601 below.
    const end = Math.min(reach, (until ?? Infinity) + 1);
    const hasEnd = end !== Infinity;
    const response = await this.publicGetAssetPairsAssetPairNameCandles({
      asset_pair_name: market.id,
      period: this.translate(this.timeframes, timeframe),
      // The exchange may count the end, too.
      limit: hasEnd ? Math.min(count + 1, MOST_CANDLES) : count,
      time: hasEnd ? this.iso8601(end) : undefined,
      ...query,
    });
    // Trims what the extra candle brought in. In the example of 10 from T, eleven are requested:
    // one that opens before T falls to since, one that opens at the end falls to the count.
    // Without a start no count is applied.
    return this.parseOHLCVs(response.data, market, timeframe, since, isFromStart ? count : undefined);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // Readers go by position: time in milliseconds, open, high, low, close, volume. The order must
    // not change.
    return [
      this.parse8601(raw.time),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    const [type, query] = this.handleParamString(params, 'type');
    // These names exist in the options' table of accounts, where transfer uses them, but no
    // balance of contracts is read here. They are refused by name before the general check of the
    // account type.
    if (type === 'swap' || type === 'future') {
      throw new NotSupported(`${this.id} fetchBalance() does not support the type ${type}`);
    }
    this.checkAccountType('fetchBalance', type, 'funding', 'fund');
    await this.loadMarkets();
    // Both names mean the same account. With no type given, the spot accounts are read.
    const isFunding = type === 'funding' || type === 'fund';
    return this.parseBalance(
      await (isFunding ? this.privateGetFundAccounts(query) : this.privateGetAccounts(query)),
    );
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      // What is free is not given but follows from the other two: a balance of 10 with 4 locked
      // leaves 6.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset_symbol')), {
        total: this.safeString(raw, 'balance'),
        used: this.safeString(raw, 'locked_balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Must come before the request is built: createOrderRequest is synchronous and looks up the
    // market and its precision.
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrders(request);
    // The answer has to yield an order id to count as a placed order; the same check guards
    // cancelOrder.
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  /** Always refused: a purchase is sized in coins, whatever the options say. */
  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.spotMarket('createOrder', symbol);
    const ownType = type.toUpperCase();
    // Covers LIMIT as well as STOP_LIMIT, so both need a price, and the request for any other type
    // carries none.
    const hasPrice = ownType.endsWith('LIMIT');
    if (hasPrice) this.checkRequiredArgument('createOrder', price, 'price');
    const option = 'createMarketBuyOrderRequiresPrice';
    // The option says that the amount of a market buy is in the base currency, which is the
    // default. Turning it off means that the amount is a cost, and that is refused just below. For
    // sells and for orders with a price the option has no effect.
    const [isInBase, others] = this.handleOptionAndParams(params, 'createOrder', option, true);
    if (!isInBase && !hasPrice && side === 'buy') {
      throw new NotSupported(
        `${this.id} createOrder() does not support a cost as the amount of a market buy`,
      );
    }
    // From here on the parameters pass down a chain: each step takes out the ones it understands
    // and hands on the rest. Using an earlier set in a later step would send a parameter twice,
    // once translated and once raw.
    const [condition, afterCondition] = this.conditionAndParams(symbol, side, others);
    const [duration, { clientOrderId, ...rest }] = this.durationAndParams(type, afterCondition);
    const query = this.refuseUnreadParameters('createOrder', rest);
    // The remaining parameters are spread last, so a field given in the exchange's own naming
    // overrides the one worked out here. Without a trigger the condition is undefined, and
    // spreading it adds nothing.
    return {
      asset_pair_name: market.id,
      side: side === 'buy' ? 'BID' : 'ASK',
      type: condition ? this.translate(typesWithTrigger, ownType) : ownType,
      amount: this.amountToPrecision(symbol, amount),
      price: hasPrice ? this.priceToPrecision(symbol, price) : undefined,
      ...condition,
      ...duration,
      client_order_id: clientOrderId,
      ...query,
    };
  }

  /** The fields that make an order wait, if it has a trigger: a buy for the rise, unless a direction is given. */
  private conditionAndParams(symbol: string, side: OrderSide, params: Dict): [Dict | undefined, Dict] {
    // Rounded to the market's price step like an ordinary price. With no trigger given the result
    // is undefined, and the order is an ordinary one.
    const trigger = this.priceToPrecision(symbol, this.safeStringN(params, triggerNames));
    if (trigger === undefined) return [undefined, this.omit(params, triggerNames)];
    const isFree = !params.triggerDirection;
    const [direction, rest] = this.handleTriggerDirectionAndParams(params, undefined, isFree);
    // A sell thus waits for a fall by default. To sell at 110 while the price is 100, the
    // direction "ascending" must be given, because the default condition, LTE 110, would already
    // be met.
    const isAscending = direction === undefined ? side === 'buy' : direction === 'ascending';
    const condition = { stop_price: trigger, operator: isAscending ? 'GTE' : 'LTE' };
    return [condition, this.omit(rest, 'triggerDirection', triggerNames)];
  }

  /** Only orders of the type "limit" can be post-only, or immediate. */
  private durationAndParams(type: OrderType, params: Dict): [Dict, Dict] {
    // Post-only can be asked for by the exchange's own field or in the unified way; both are
    // brought together in the next step. There post_only is also taken out of the rest, which
    // would otherwise override the value set here when the request is put together.
    const isOwnPostOnly = params.post_only === true;
    const [isPostOnly, { post_only, ...rest }] = this.handlePostOnly(
      type === 'market',
      isOwnPostOnly,
      params,
    );
    // The step above is told only whether the order is a market order, so the remaining types,
    // such as a stop order named directly, are caught here.
    if (type !== 'limit' && isPostOnly) {
      throw new NotSupported(`${this.id} createOrder() does not support postOnly with ${type} orders`);
    }
    const isImmediate = type === 'limit' && this.safeStringUpper(rest, 'timeInForce') === 'IOC';
    // False becomes undefined, so a flag that is not wanted is left out of the JSON body rather
    // than sent as false.
    const duration = { immediate_or_cancel: isImmediate || undefined, post_only: isPostOnly || undefined };
    // IOC has been translated and is dropped. Another timeInForce left in the rest stays there and
    // comes to refuseUnreadParameters in createOrderRequest.
    return [duration, isImmediate ? this.omit(rest, 'timeInForce') : rest];
  }

  /** The private endpoints know the spot account only. */
  private spotMarket(methodName: string, symbol: Str): Market {
    // Also makes the symbol mandatory for the methods that call this unconditionally, such as
    // fetchOrders and cancelAllOrders.
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    const market = this.market(symbol);
    if (market.spot) return market;
    throw new NotSupported(`${this.id} ${methodName}() supports spot orders only`);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The id is enough for the exchange, so the symbol is optional; if one is given it must be a
    // spot market. Without it parseOrder finds the market from the answer.
    const market = symbol ? this.spotMarket('cancelOrder', symbol) : undefined;
    const response = await this.privatePostOrdersIdCancel({ id, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'cancelOrder');
  }

  /** Orders that could not be cancelled come back with the status "failed". */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.spotMarket('cancelAllOrders', symbol);
    const response = await this.privatePostOrdersCancel({ asset_pair_name: market.id, ...params });
    // The answer holds two lists of bare ids. Each id becomes an order with nothing but the id and
    // a status, so callers cannot expect amounts or prices here.
    const ordersOf = (key: string, status: string) =>
      this.parseEach(this.safeList(response.data, key), (id) => this.safeOrder({ id, status, info: id }));
    return [...ordersOf('cancelled', 'canceled'), ...ordersOf('failed', 'failed')];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = symbol ? this.spotMarket('fetchOrder', symbol) : undefined;
    const response = await this.privateGetOrdersId({ id, ...params });
    // An unknown id can also end earlier, in handleErrors, which recognises the address of a
    // single order.
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.spotMarket('fetchOrders', symbol);
    // ALL is a default that params may replace, and fetchOpenOrders and fetchClosedOrders rely on
    // this to pass their own state. The time since is not sent; it applies when the answer is
    // parsed.
    const request = { asset_pair_name: market.id, state: 'ALL', limit };
    const response = await this.privateGetOrders({ ...request, ...params });
    return this.parseOrders(this.safeList(response, 'data'), market, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The state stands before the caller's parameters, so a state given by the caller wins over
    // this one.
    return this.fetchOrders(symbol, since, limit, { state: 'PENDING', ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { state: 'CLOSED', ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.spotMarket('fetchMyTrades', symbol);
    const response = await this.privateGetTrades({ asset_pair_name: market.id, limit, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  parseType(type: Str): Str {
    // Stop orders lose their prefix here: STOP_LIMIT reads as limit, and the trigger price is what
    // still sets it apart.
    return this.translate(orderTypes, type);
  }

  parseOrderStatus(state: Str): Str {
    // A state that is not in the table gives undefined instead of passing the exchange's word on.
    return this.safeString(orderStatuses, state ?? '');
  }

  override parseOrder(raw: Dict, given?: Market): Order {
    const market = this.safeMarket(this.safeString(raw, 'asset_pair_name'), given, '-');
    // A stop_price of zero counts as no trigger and is left out. Any side but BID reads as a sell,
    // and IOC is the one time in force that an answer can show; in other cases the field stays
    // undefined.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        symbol: market.symbol,
        timestamp: this.parse8601(raw.created_at),
        lastTradeTimestamp: this.parse8601(raw.updated_at),
        type: this.parseType(this.safeString(raw, 'type')),
        side: raw.side === 'BID' ? 'buy' : 'sell',
        timeInForce: raw.immediate_or_cancel === true ? 'IOC' : undefined,
        postOnly: this.safeBool(raw, 'post_only'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.omitZero(this.safeText(raw, 'stop_price')),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'filled_amount'),
        average: this.safeString(raw, 'avg_deal_price'),
        status: this.parseOrderStatus(this.safeString(raw, 'state')),
        info: raw,
      },
      market,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const response = await this.privateGetAssetsAssetSymbolAddress({ asset_symbol: currency.id, ...query });
    const entries = this.safeRecords(response, 'data');
    // Checked before a chain is selected, since an empty list offers nothing to choose from.
    if (entries.length === 0)
      throw new ExchangeError(`${this.id} fetchDepositAddress() returned empty address response`);
    // One answer can hold addresses on several chains. Keyed by chain, the network asked for is
    // picked from those actually returned, and the address and its memo are then read from the
    // same entry.
    const byChain = this.indexBy(entries, 'chain');
    const chain = this.selectNetworkIdFromRawNetworks(currency.code, network, byChain);
    return {
      info: response,
      currency: currency.code,
      network: this.networkIdToCode(chain, currency.code),
      address: this.checkAddress(this.safeText(byChain[chain], 'value')),
      tag: this.safeText(byChain[chain], 'memo'),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without a code asset_symbol stays undefined and the request names no currency.
    const response = await this.privateGetDeposits({ asset_symbol: currency?.id, limit, ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetWithdrawals({ asset_symbol: currency?.id, limit, ...params });
    // The type is given outright, so it does not depend on the customer_id by which
    // parseTransaction tells a withdrawal from a deposit.
    return this.parseTransactions(response.data, currency, since, limit, { type: 'withdrawal' });
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    // Settles currency, memo and network in one step; query is what remains of the parameters and
    // is spread last into the request.
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    const response = await this.privatePostWithdrawals({
      symbol: currency.id,
      target_address: address,
      amount: this.currencyToPrecision(code, amount),
      memo,
      gateway_name: networkId,
      ...query,
    });
    const withdrawal = this.parseTransaction(this.recordOf(response.data), currency);
    // The type is set here for the same reason as in fetchWithdrawals: the answer to a new
    // withdrawal need not carry the field that parseTransaction goes by.
    return { ...this.requireWithdrawalId(withdrawal), type: 'withdrawal' };
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // Deposits and withdrawals share this parser, and the presence of customer_id tells them
    // apart. The time of the last change is updated_at or, where that is missing, completed_at.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txid'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset_symbol'), currency),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      timestamp: this.parse8601(raw.inserted_at),
      updated: this.parse8601(this.safeString2(raw, 'updated_at', 'completed_at')),
      addressTo: this.safeString(raw, 'target_address'),
      tag: this.safeString(raw, 'memo'),
      type: raw.customer_id === undefined ? 'deposit' : 'withdrawal',
      internal: this.safeBool(raw, 'is_internal'),
    });
  }

  /** The parameter `guid` is the id of the transfer; without it a new one is made. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Taken out of the parameters so that the same value can go into the request and, further
    // down, into the result as its id.
    const { guid = this.uuid(), ...query } = params;
    const response = await this.privatePostTransfer({
      symbol: currency.id,
      amount: this.currencyToPrecision(code, amount),
      from: this.translate(this.options.accountsByType, fromAccount),
      to: this.translate(this.options.accountsByType, toAccount),
      guid,
      ...query,
    });
    const transfer = this.parseTransfer(response, currency);
    // The transfer must be confirmed by the code in the answer before a result is built; a status
    // other than ok does not count as proof.
    this.requireProof('transfer', transfer.status === 'ok');
    // The parsed answer has no more than a status, so id, amount and accounts come from the
    // request.
    return this.fillFromRequest('transfer', transfer, { id: guid, amount, fromAccount, toAccount });
  }

  override parseTransfer(response: Dict, currency?: Currency): Transfer {
    // Stricter than checkResponse: an answer without a code counts as failed here, whereas there
    // it passes as a success.
    return { info: response, status: this.safeString(response, 'code') === '0' ? 'ok' : 'failed' };
  }

  /** Nanoseconds, a little behind the clock. */
  override nonce(): number {
    // The correction is in milliseconds and is added, so the configured -100 takes 100000000
    // nanoseconds off. The product is beyond the range of exact integers, which is why sign
    // divides it again.
    return (
      this.microseconds() * 1000 +
      this.safeInteger(this.options, 'exchangeMillisecondsCorrection', 0) * 1_000_000
    );
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // Parameters named in the path are filled in there and do not appear in fields; only the
    // others go on to the query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.implodeHostname(this.urls.api[group])}/${filledPath}`;
    const headers: Dict = { 'User-Agent': `marlix/${this.id}-${this.version}` };
    if (group === 'private' || group === 'contractPrivate') {
      this.checkRequiredCredentials();
      // A number cannot hold nanoseconds exactly, so the count is kept in microseconds.
      const nonce = `${this.nextNonce(Math.round(this.nonce() / 1000))}000`;
      // The nonce is a text: about 1.7e15 microseconds still fit a number exactly, and the three
      // zeros appended to them give nanoseconds without any rounding.
      const claims = { type: 'OpenAPIV2', sub: this.apiKey, nonce };
      headers.Authorization = `Bearer ${this.jwt(claims, this.secret!, this.sha256)}`;
    }
    // A GET carries its fields in the query; POST and PUT requests fall through to the JSON body
    // at the end.
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers };
    if (method === 'DELETE') return { url, method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  override handleErrors(
    httpCode: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
    response: any,
  ) {
    // Of everything else that is missing, this code means the market.
    const isMissing = this.safeText(response, 'code') === '10013';
    // The address /orders/123/cancel matches, while /orders/cancel and /orders?state=ALL do not.
    // For those two the code goes on to the general handling, where errorCodes lists it as
    // BadSymbol. The test must therefore come before the call of the base class.
    if (isMissing && addressOfOrder.test(url)) throw new OrderNotFound(`${this.id} ${body}`);
    return super.handleErrors(httpCode, reason, url, method, headers, body, response);
  }

  override checkResponse(response: Dict, message: string) {
    // A missing code counts as success, because answers such as the list of contracts are not
    // wrapped in a record with a code.
    const code = this.safeText(response, 'code') ?? '0';
    const text = this.safeString(response, 'message');
    // The message is looked up before the code, so an entry in errorCodes for a certain text can
    // say more than the code it came with.
    if (code !== '0') this.throwMatchedException(message, { exact: [text, code], broad: text });
  }
}
