/*
 * Loads currencies and markets and turns the raw listings into unified records. Spot, linear and
 * inverse markets come from three endpoints but pass through one parser, which tells them apart by
 * the fields of each record and not by the list it came from. The kind found there decides fees,
 * settlement and contract size, so a change in how those fields are read can turn a market into
 * another kind.
 */
import type { Currencies, Currency, Dict, Market, Network } from '../../base/records.ts';
import { BingxCore } from './core.ts';

/** What the exchange lists. The sandbox has linear swaps only. */
export class BingxMarkets extends BingxCore {
  override async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    // The request is a private one. Without credentials or in the sandbox the result is an empty
    // record instead of an error, so loading can go on without currencies.
    if (!this.checkRequiredCredentials(false) || this.options.sandboxMode) return {};
    const response = await this.walletsV1PrivateGetCapitalConfigGetall(params);
    return this.parseCurrencies(response.data);
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    // The currency's code goes along because the unified name of a network is worked out from its
    // id and that code.
    const networks = this.safeRecords(raw, 'networkList').map((entry) => this.parseNetwork(entry, code));
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: 'crypto',
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  private parseNetwork(raw: Dict, code: string): Network {
    const id = this.safeText(raw, 'network');
    // `active` stays undefined because deposits and withdrawals are switched separately in the
    // record.
    return {
      id,
      network: this.networkIdToCode(id, code),
      fee: this.safeNumber(raw, 'withdrawFee'),
      active: undefined,
      deposit: this.safeBool(raw, 'depositEnable'),
      withdraw: this.safeBool(raw, 'withdrawEnable'),
      precision: this.safeTickSize(raw, 'withdrawPrecision'),
      limits: {
        withdraw: { min: this.safeNumber(raw, 'withdrawMin'), max: this.safeNumber(raw, 'withdrawMax') },
        deposit: { min: this.safeNumber(raw, 'depositMin'), max: undefined },
      },
      info: raw,
    };
  }

  override async fetchMarkets(params: Dict = {}): Promise<Market[]> {
    if (this.options.sandboxMode) return this.fetchSwapMarkets(params);
    // The three requests run side by side with the same parameters. If one fails the whole call
    // fails, so a partial list is never returned.
    const lists = await Promise.all([
      this.fetchSpotMarkets(params),
      this.fetchSwapMarkets(params),
      this.fetchInverseSwapMarkets(params),
    ]);
    return lists.flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.spotV1PublicGetCommonSymbols(params);
    return this.parseMarkets(this.safeList(response.data, 'symbols'));
  }

  async fetchSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.swapV2PublicGetQuoteContracts(params);
    return this.parseMarkets(response.data);
  }

  async fetchInverseSwapMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.cswapV1PublicGetMarketContracts(params);
    return this.parseMarkets(response.data);
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // 'BTC-USDT' gives the base BTC and the quote USDT. Without a symbol both stay undefined
    // instead of raising an error.
    const [baseId, quoteId] = id?.split('-') ?? [];
    // What one contract is worth, in the quote currency. Only inverse swaps have it.
    const worth = this.safeNumber(raw, 'minTickSize');
    const isInverse = worth !== undefined;
    // An inverse swap settles in its base. Otherwise `currency` names what a linear swap settles
    // in, and a record without it is a spot market.
    const settleId = isInverse ? baseId : this.safeText(raw, 'currency');
    const isSwap = settleId !== undefined;
    // Each kind shows in its own way that it is open. Linear swaps need both states to read 'true'
    // as text, spot needs status 1 and two real booleans, and inverse swaps need status 1 alone.
    const isOpenSwap = ['apiStateOpen', 'apiStateClose'].every((key) => this.safeString(raw, key) === 'true');
    const isOnline = this.safeString(raw, 'status') === '1';
    const isOpenSpot = isOnline && raw.apiStateSell === true && raw.apiStateBuy === true;
    const { taker, maker, feeSide } = this.fees[isSwap ? 'swap' : 'spot'];
    // A linear contract counts as 1, while an inverse one with a minTickSize of 10 has a size of
    // 10. For spot the contract keys are left out altogether. A step given outright is preferred
    // to one derived from a precision.
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      ...(isSwap && { settleId, contractSize: worth ?? 1, linear: !isInverse, inverse: isInverse }),
      active: isOpenSwap || isOpenSpot || (isInverse && isOnline),
      taker,
      maker,
      feeSide,
      precision: {
        amount: this.safeNumber(raw, 'stepSize') ?? this.safeTickSize(raw, 'quantityPrecision'),
        price: this.safeNumber(raw, 'tickSize') ?? this.safeTickSize(raw, 'pricePrecision'),
      },
      limits: {
        amount: { min: isSwap ? this.safeNumber2(raw, 'minQty', 'tradeMinQuantity') : undefined },
        cost: {
          min: this.safeNumberN(raw, ['minNotional', 'tradeMinUSDT', 'minTradeValue']),
          max: this.safeNumber(raw, 'maxNotional'),
        },
      },
      created: this.safeIntegerOmitZero(raw, 'timeOnline'),
      info: raw,
    });
  }
}
