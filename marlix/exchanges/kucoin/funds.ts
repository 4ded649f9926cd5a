/*
 * Reads public and own trades, trading fees, deposits and withdrawals, and sends withdrawals. The
 * fetching methods peel their own options off `params` step by step, choose an endpoint by kind of
 * account and market, and pass the remaining parameters on with the request. What comes back meets
 * in a few parsers, which tell the shapes of raw records apart by the fields they have. Deposits
 * and withdrawals from before `historyEnd` take a path of their own, with times in seconds.
 */
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Int, Market, Str, Trade, TradingFee, Transaction } from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { KucoinOrders } from './orders.ts';

/** Older deposits and withdrawals have endpoints of their own, which count in seconds. */
const historyEnd = Date.UTC(2019, 1, 18);

/**
 * Records under review or waiting still count as pending, so only SUCCESS gives `ok`, while a
 * rejection and a failure both end as `failed`.
 */
const transactionStatuses = {
  SUCCESS: 'ok',
  PROCESSING: 'pending',
  WALLET_PROCESSING: 'pending',
  REVIEW: 'pending',
  WAIT_TRM_MGT: 'pending',
  TRM_MGT_REJECTED: 'failed',
  FAILURE: 'failed',
};

/** Trades and their fees, deposits and withdrawals. */
export class KucoinFunds extends KucoinOrders {
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Public trades need no knowledge of the caller's account, so `uta` is a plain option with the
    // default false here, whereas `fetchMyTrades` awaits `handleUtaAndParams`.
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'fetchTrades', 'uta', false);
    const [type, query] = this.handleMarketTypeAndParams('fetchTrades', market, afterUta);
    // Neither `since` nor `limit` is part of the request; both are handed to the parser with the
    // rows that came back.
    const request = { symbol: market.id, ...query };
    const response = isUta
      ? await this.utaGetMarketTrade({ tradeType: isSpotType(type) ? 'SPOT' : 'FUTURES', ...request })
      : isSpotType(type)
        ? await this.publicGetMarketHistories(request)
        : await this.futuresPublicGetTradeHistory(request);
    return this.parseTrades(this.rowsOf(response), market, since, limit);
  }

  /**
   * Settles the kind of account and market, then leaves the request to one of three methods. Both
   * must be known before paging starts, because the page size depends on them.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, rest] = this.handleOptionAndParams(params, 'fetchMyTrades', 'paginate', false);
    const [isUta, afterUta] = await this.handleUtaAndParams('fetchMyTrades', rest);
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchMyTrades',
      this.marketOrNull(symbol),
      afterUta,
    );
    if (paginates) {
      const pageSize = isUta || isSpotType(type) ? 100 : 1000;
      // Pages are fetched by calling this method again by its name. They get `rest` rather than
      // `query`, so that each call still finds `uta` and the market type, but no longer
      // `paginate`, which would start the paging anew.
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, rest, pageSize);
    }
    // The type has already been taken out of `query`, so it is put back as `marketType`, which
    // `fetchMyUtaTrades` removes again before its request.
    if (isUta) return this.fetchMyUtaTrades(symbol, since, limit, { ...query, marketType: type });
    return isSpotType(type)
      ? this.fetchMySpotTrades(symbol, since, limit, query)
      : this.fetchMyContractTrades(symbol, since, limit, query);
  }

  /**
   * Serves classic, high-frequency and margin trades. The three differ in endpoint, in the name
   * and cap of the page size, and in whether a symbol is required.
   */
  async fetchMySpotTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [hasHf, afterHf] = this.handleHfAndParams(params);
    const [marginMode, rest] = this.handleMarginModeAndParams('fetchMyTrades', afterHf);
    // Margin trades are listed by the high-frequency endpoints alone.
    const isHf = hasHf || marginMode !== undefined;
    if (isHf && market === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchMyTrades() requires a symbol parameter for hf or margin orders`,
      );
    }
    // The size has another name and cap for each kind: a limit of 300 becomes `limit: 100` for
    // high-frequency trades and `pageSize: 300` for classic ones. Without a limit the value stays
    // undefined, since `Math.min` would turn it into NaN.
    const size = isHf
      ? { limit: limit && Math.min(limit, 100) }
      : { pageSize: limit && Math.min(limit, 500) };
    const range = { symbol: market?.id, startAt: since, ...size };
    const [withEnd, query] = this.handleUntilOption('endAt', range, rest);
    // The caller's remaining parameters are spread last, so they win over the values worked out
    // here.
    const request = { ...withEnd, tradeType: this.marginTradeType(marginMode), ...query };
    const response = await this.askForSpotTrades(isHf, marginMode, request);
    return this.parseTrades(this.rowsOf(response), market, this.startOfCaller(params, since), limit);
  }

  /**
   * Margin has to be tested first, because a margin request arrives with `isHf` true as well and
   * would otherwise go to the plain high-frequency endpoint. The option `fetchMyTradesMethod`
   * matters only for classic trades, and a value other than the two known ones throws before
   * anything is sent.
   */
  private askForSpotTrades(isHf: boolean, marginMode: Str, request: Dict): Promise<Dict> {
    if (marginMode !== undefined) return this.privateGetHfMarginFills(request);
    if (isHf) return this.privateGetHfFills(request);
    const method = this.safeString(this.options, 'fetchMyTradesMethod', 'private_get_fills');
    if (method === 'private_get_fills') return this.privateGetFills(request);
    // These are the trades of the last day, whatever the start.
    if (method === 'private_get_limit_fills') return this.privateGetLimitFills(this.omit(request, 'startAt'));
    throw new ExchangeError(`${this.id} fetchMyTradesMethod() invalid method`);
  }

  /**
   * Works without a symbol, unlike high-frequency and margin trades: `market` is then undefined,
   * and the parser looks up the market by the symbol in each row.
   */
  async fetchMyContractTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const range = { symbol: market?.id, startAt: since, pageSize: limit };
    const [request, query] = this.handleUntilOption('endAt', range, params);
    const response = await this.futuresPrivateGetFills({ ...request, ...query });
    return this.parseTrades(this.rowsOf(response), market, since, limit);
  }

  async fetchMyUtaTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [marketType, rest] = this.handleParamString(params, 'marketType');
    // Only spot and margin need a symbol here; contract trades may be asked for across all
    // markets.
    if (market === undefined && isSpotType(marketType)) {
      throw new ArgumentsRequired(
        `${this.id} fetchMyTrades() requires a symbol parameter for uta spot or margin trades`,
      );
    }
    const range = { symbol: market?.id, startAt: since, pageSize: limit && Math.min(limit, 100) };
    const [request, query] = this.handleUntilOption('endAt', range, rest);
    // Without a market the check above has let only contract types through, hence the default
    // true. A `false` from a spot market is kept, because `??` replaces nothing but null and
    // undefined.
    const terms = this.utaTerms(market?.contract ?? true, query, 'fetchMyTrades');
    const response = await this.utaPrivateGetAccountModeOrderExecution({ ...request, ...terms });
    return this.parseTrades(this.rowsOf(response), market, since, limit);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Whoever turns its pages counts them: they are all as long as the first.
    const size = limit ?? this.listRules.fetchOrderTrades!.most;
    // `orderId` travels as an ordinary parameter through `fetchMyTrades` into the request of
    // whichever endpoint is chosen there. An `orderId` in the caller's `params` would replace
    // `id`, as it is spread later.
    return this.fetchMyTrades(symbol, since, size, { orderId: id, ...params });
  }

  /**
   * Own unified trades are recognised by the key `liquidityRole`, whatever its value. For the
   * others the market decides, so a row's symbol has to be resolved before a parser can be chosen.
   */
  override parseTrade(raw: Dict, given?: Market): Trade {
    if ('liquidityRole' in raw) return this.parseMyUtaTrade(raw, given);
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given, '-');
    return market.contract ? this.parseContractTrade(raw, market) : this.parseSpotOrUtaTrade(raw, market);
  }

  parseSpotOrUtaTrade(raw: Dict, market?: Market): Trade {
    // Rows with `dealValue` give `createdAt` in seconds, which `safeTimestamp` brings to
    // milliseconds: 1500000000 becomes 1500000000000. Other rows have milliseconds already and are
    // read as they are. This time counts only if `time` and `ts` give none.
    const createdAt =
      'dealValue' in raw ? this.safeTimestamp(raw, 'createdAt') : this.safeInteger(raw, 'createdAt');
    return this.parseClassicTrade(raw, market, {
      timestamp: this.timeOf(raw, 'time', 'ts') ?? createdAt,
      type: this.safeString(raw, 'type'),
      cost: this.safeString2(raw, 'funds', 'dealValue'),
    });
  }

  /**
   * Differs from the spot parser in its sources: the order type may stand in `orderType`, the cost
   * in `value`, and `createdAt` is never taken for seconds.
   */
  parseContractTrade(raw: Dict, market?: Market): Trade {
    return this.parseClassicTrade(raw, market, {
      timestamp: this.timeOf(raw, 'ts') ?? this.safeInteger(raw, 'createdAt'),
      type: this.safeString2(raw, 'type', 'orderType'),
      cost: this.safeString2(raw, 'funds', 'value'),
    });
  }

  /**
   * Builds the trade for both classic parsers, which settle beforehand the three fields whose
   * sources differ. A type of `match` is dropped, as it does not name a kind of order, and a row
   * without `fee` gets no fee at all instead of one with an undefined cost.
   */
  private parseClassicTrade(
    raw: Dict,
    given: Market | undefined,
    { timestamp, type, cost }: { timestamp: Int; type: Str; cost: Str },
  ): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given, '-');
    const side = this.safeString(raw, 'side');
    const feeCost = this.safeString(raw, 'fee');
    // Used only if the row names no known fee currency. Contracts charge in their settlement
    // currency; on spot BTC/USDT a sell falls back to USDT and a buy to BTC, the currency
    // received.
    const feeCurrency = market.settle ?? (side === 'sell' ? market.quote : market.base);
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'tradeId', 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp,
        symbol: market.symbol,
        type: type === 'match' ? undefined : type,
        takerOrMaker: this.safeString(raw, 'liquidity'),
        side,
        price: this.safeString2(raw, 'price', 'dealPrice'),
        amount: this.safeString2(raw, 'size', 'amount'),
        cost,
        fee:
          feeCost === undefined
            ? undefined
            : {
                cost: feeCost,
                currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) ?? feeCurrency,
                rate: this.safeString(raw, 'feeRate'),
              },
        info: raw,
      },
      market,
    );
  }

  /**
   * Unified rows have one fixed name for each field, so there are no alternatives to try. Order
   * type, role and side are lowered to match the unified spelling.
   */
  parseMyUtaTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given, '-');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tradeId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.timeOf(raw, 'executionTime'),
        symbol: market.symbol,
        type: this.safeStringLower(raw, 'orderType'),
        takerOrMaker: this.safeStringLower(raw, 'liquidityRole'),
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        cost: this.safeString(raw, 'value'),
        fee: {
          cost: this.safeString(raw, 'fee'),
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isUta, query] = await this.handleUtaAndParams('fetchTradingFee', params);
    const request = { symbol: market.id, ...query };
    // The classic spot endpoint takes `symbols` instead of `symbol`, so it gets an object of its
    // own rather than `request`.
    const response = isUta
      ? await this.utaPrivateGetUserFeeRate({ tradeType: market.spot ? 'SPOT' : 'FUTURES', ...request })
      : market.spot
        ? await this.privateGetTradeFees({ symbols: market.id, ...query })
        : await this.futuresPrivateGetTradeFees(request);
    // The fee may come as the first row of a list or as the data itself; the fallback covers the
    // second form.
    const raw = this.rowsOf(response)[0] ?? response.data;
    return {
      info: response,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      taker: this.safeNumber(raw, 'takerFeeRate'),
      percentage: true,
      tierBased: true,
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      { tag: true, network: true },
    );
    const [includesFee, rest] = this.handleOptionAndParams(query, 'withdraw', 'includeFee', false);
    // The amount is cut to the precision of the currency on the chosen network, and the chain is
    // sent in lower case. `feeDeductType` is set only when the fee shall come out of the amount;
    // otherwise it stays undefined.
    const request = {
      currency: currency.id,
      toAddress: address,
      withdrawType: 'ADDRESS',
      memo,
      chain: networkId?.toLowerCase(),
      amount: this.parseToNumeric(this.currencyToPrecision(code, amount, network)),
      feeDeductType: includesFee ? 'INTERNAL' : undefined,
    };
    const { data } = await this.privatePostWithdrawals({ ...request, ...rest });
    // The type is set after the spread because `parseTransaction` infers it from the fields: an
    // answer with neither `createdAt` nor `address` would pass for a deposit. An answer without
    // data is parsed as an empty record, whose missing id is then left to `requireWithdrawalId`.
    return this.requireWithdrawalId({ ...this.parseTransaction(data ?? {}, currency), type: 'withdrawal' });
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * One path for both directions. `methodName` selects the options, the method called for each
   * page and the endpoint, so it has to be the name of the public method.
   */
  private async fetchTransactionsOf(
    methodName: 'fetchDeposits' | 'fetchWithdrawals',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const isDeposit = methodName === 'fetchDeposits';
    const [paginates, rest] = this.handleOptionAndParams(params, methodName, 'paginate', false);
    if (paginates) return this.fetchPaginatedCallDynamic(methodName, code, since, limit, rest, 500);
    const [accountName, afterName] = this.handleOptionAndParams(rest, methodName, 'accountType', 'main');
    // Contract accounts have endpoints of their own, so they branch off before the question of old
    // or new records arises.
    if (this.translate(this.options.accountsByType, accountName) === 'contract') {
      return isDeposit
        ? this.fetchContractDeposits(code, since, limit, afterName)
        : this.fetchContractWithdrawals(code, since, limit, afterName);
    }
    const isOld = since !== undefined && since < historyEnd;
    // With no `until` the value is 0, which never reaches `historyEnd`, so such a request is not
    // split.
    const until = this.safeInteger(afterName, 'until', 0);
    // A range across the boundary is read in two calls, the older part first: one ends at
    // `historyEnd - 1`, the other starts at `historyEnd`, so no millisecond is missed or read
    // twice. Neither call splits again, as the first has its `until` below the boundary and the
    // second is no longer old.
    if (isOld && until >= historyEnd && this.isPartOfHistory(params)) {
      // A part of a whole history has both kinds.
      const older = { ...params, until: historyEnd - 1 };
      return [
        ...(await this.fetchTransactionsOf(methodName, code, since, limit, older)),
        ...(await this.fetchTransactionsOf(methodName, code, historyEnd, limit, params)),
      ];
    }
    // The old endpoints count in seconds, so 1500000000999 is sent as 1500000000, and the factor
    // 0.001 below does the same for the end. `since` itself stays in milliseconds for the filter
    // after parsing.
    const startAt = isOld ? Math.floor(since / 1000) : since;
    const range = { currency: code && this.currencyId(code), pageSize: limit, startAt };
    const [withEnd, query] = this.handleUntilOption('endAt', range, afterName, isOld ? 0.001 : 1);
    const request = { ...withEnd, ...query };
    const response = isOld
      ? await (isDeposit ? this.privateGetHistDeposits(request) : this.privateGetHistWithdrawals(request))
      : await (isDeposit ? this.privateGetDeposits(request) : this.privateGetWithdrawals(request));
    return this.transactionsIn(response, isDeposit ? 'deposit' : 'withdrawal', code, since, limit);
  }

  async fetchContractDeposits(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const request = { currency: code && this.currencyId(code), pageSize: limit, startAt: since };
    const response = await this.futuresPrivateGetDepositList({ ...request, ...params });
    return this.transactionsIn(response, 'deposit', code, since, limit);
  }

  async fetchContractWithdrawals(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const request = { currency: code && this.currencyId(code), pageSize: limit, startAt: since };
    const response = await this.futuresPrivateGetWithdrawalList({ ...request, ...params });
    return this.transactionsIn(response, 'withdrawal', code, since, limit);
  }

  /**
   * The caller knows the direction and hands it on as `type`; from a single row `parseTransaction`
   * can only infer it.
   */
  private transactionsIn(response: Dict, type: string, code: Str, since: Int, limit: Int): Transaction[] {
    const currency = this.currencyOrNull(code);
    return this.parseTransactions(this.rowsOf(response), currency, since, limit, { type });
  }

  override parseTransaction(data: Dict, currency?: Currency): Transaction {
    const raw = this.recordOf(data);
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const amount = this.safeString(raw, 'amount');
    // A missing fee leaves the whole `fee` undefined. Otherwise the rate is the share of the
    // amount: a fee of 0.5 on 100 gives 0.005.
    const feeCost = this.safeString(raw, 'fee');
    // Deposits within the exchange carry the receiver behind the transaction's hash.
    const walletTxId = this.safeString(raw, 'walletTxId');
    // `abc@123` gives the hash `abc` and the receiver `123`. Without an `@` the receiver is empty,
    // and without a `walletTxId` the hash is undefined too. A receiver of fewer than two
    // characters is not taken for an address.
    const [txid, receiver = ''] = walletTxId?.split('@') ?? [];
    const address = this.safeString(raw, 'address', receiver.length > 1 ? receiver : undefined);
    // Records of the old endpoints are known by their lack of `createdAt`. This decides both how
    // the direction is inferred and whether times are read as seconds.
    const isOld = !('createdAt' in raw);
    // Among old records only those with an `address` key count as withdrawals; among newer ones,
    // those without a `walletTxId`.
    const isWithdrawal = isOld ? 'address' in raw : walletTxId === undefined;
    const timeIn = (...keys: string[]) =>
      isOld ? this.safeTimestampN(raw, keys) : this.safeIntegerN(raw, keys);
    const tag = this.safeString(raw, 'memo');
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'withdrawalId'),
      timestamp: timeIn('createdAt', 'createAt'),
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      currency: code,
      amount: this.parseNumber(amount),
      txid,
      type: isWithdrawal ? 'withdrawal' : 'deposit',
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'remark'),
      internal: this.safeBool(raw, 'isInner'),
      fee:
        feeCost === undefined
          ? undefined
          : {
              cost: this.parseNumber(feeCost),
              rate: this.parseNumber(Precise.stringDiv(feeCost, amount)),
              currency: code,
            },
      updated: timeIn('updatedAt'),
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }
}
