/*
 * Loads markets and currencies from the exchange and turns each raw record into the shared
 * structures. A market load goes one of two ways, for the classic or for the unified account; both
 * send several requests at once, flatten the answers and parse record by record. The two market
 * parsers share one helper for the terms that spot and contract records have in common and another
 * for what a contract adds. Pieces are merged by spreading, so a later one overrides an earlier
 * one. The classic way also stores the margin pairs in the options, from where its parser reads
 * them.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Market, Network, Num, Str } from '../../base/records.ts';
import { BitgetCore } from './core.ts';

/**
 * Sent as productType on the classic account and, next to SPOT, as category on the unified one.
 * They are also the keys of the settle coins in parseUtaMarket, so a new entry needs one there
 * too.
 */
const productTypes = ['USDT-FUTURES', 'COIN-FUTURES', 'USDC-FUTURES'];
/**
 * The exchange's words for the kind of a contract. A word without an entry leaves the market's
 * type undefined, a case that contractTerms provides for.
 */
const contractTypes = { perpetual: 'swap', delivery: 'future' };

/** Markets and currencies. */
export class BitgetMarkets extends BitgetCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(this.firstOf(await this.publicCommonGetV2PublicTime(params)), 'serverTime');
  }

  override async fetchMarkets(params: Dict = {}) {
    const [isUta, query] = this.handleOptionAndParams(params, 'fetchMarkets', 'uta', false);
    const markets = await (isUta ? this.fetchUtaMarkets(query) : this.fetchDefaultMarkets(query));
    // A contract of a kind that contractTypes does not list has the plain pair as its symbol, as a
    // spot market of the same coins would. The test tells such records by their undefined type.
    return this.withoutSpotLookalikes(markets, ({ type }) => type !== undefined);
  }

  /** The markets of the classic account. */
  async fetchDefaultMarkets(params: Dict = {}): Promise<Market[]> {
    const setting = this.options.fetchMarkets;
    // The option may be the list of types itself or a dictionary that holds it under `types`.
    const types: string[] = Array.isArray(setting)
      ? setting
      : this.safeList(setting, 'types', ['spot', 'swap']);
    // Checked before any request goes out, so a mistyped option fails at once instead of silently
    // loading fewer markets.
    const unknown = types.find((type) => !['spot', 'swap', 'future'].includes(type));
    if (unknown !== undefined) throw new NotSupported(`${this.id} does not support ${unknown} market`);
    const hasSpot = types.includes('spot');
    // Swaps and futures come from the same contract lists, so either type asks for all three
    // products. ['spot'] makes two requests, ['spot', 'swap'] five, and 'swap' alone three, which
    // bring delivery contracts as well.
    const wantedProducts = types.some((type) => type !== 'spot') ? productTypes : [];
    // The answers are told apart by position. The two spot places must stay filled, with undefined
    // if need be, or a contract list would be taken for the pairs.
    const [pairs, marginPairs, ...contracts] = await Promise.all([
      hasSpot ? this.publicSpotGetV2SpotPublicSymbols(params) : undefined,
      hasSpot ? this.publicMarginGetV2MarginCurrencies(params) : undefined,
      ...wantedProducts.map((productType) =>
        this.publicMixGetV2MixMarketContracts({ ...params, productType }),
      ),
    ]);
    const marginIds = this.unique(this.pluck(this.listOf(marginPairs), 'symbol'));
    // Must be set before parseMarkets runs, because parseMarket looks up each symbol in these two
    // options. One list serves both margin modes.
    this.options.crossMarginPairsData = marginIds;
    this.options.isolatedMarginPairsData = marginIds;
    return this.parseMarkets([pairs, ...contracts].flatMap((response) => this.listOf(response)));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    const kind = this.safeText(raw, 'symbolType');
    const marginCoins = this.safeList(raw, 'supportMarginCoins', []);
    // The base coin is tried first. With BTC and USD as the pair and BTC among the margin coins,
    // BTC settles and the contract becomes inverse; with BTC, USDT and only USDT listed, it is
    // linear. If neither coin is listed, the first margin coin is used below.
    const settleId = [raw.baseCoin, raw.quoteCoin].find((coin) => marginCoins.includes(coin));
    const marginModes = {
      cross: this.inArray(id, this.options.crossMarginPairsData),
      isolated: this.inArray(id, this.options.isolatedMarginPairsData),
    };
    // The minimum cost is given in USDT, so it can be a limit only where the quote coin is USDT
    // too.
    const isInUsdt = this.safeCurrencyCode(this.safeString(raw, 'quoteCoin')) === 'USDT';
    // A record without a symbolType is a spot pair and keeps the precision of commonTerms. For a
    // contract, the precision set here replaces it, as contracts describe their steps in two
    // fields each.
    return this.buildMarket({
      ...this.commonTerms(raw),
      ...(kind === undefined
        ? { marginModes, margin: marginModes.cross || marginModes.isolated }
        : {
            ...this.contractTerms(raw, kind, settleId ?? this.safeString(marginCoins, 0)),
            precision: {
              amount: this.contractStep(raw, 'sizeMultiplier', 'volumePlace'),
              price: this.contractStep(raw, 'priceEndStep', 'pricePlace'),
            },
          }),
      limits: {
        leverage: { min: this.safeNumber(raw, 'minLever'), max: this.safeNumber(raw, 'maxLever') },
        amount: {
          min: this.safeNumber2(raw, 'minTradeNum', 'minTradeAmount'),
          max: this.safeNumber(raw, 'maxTradeAmount'),
        },
        cost: { min: isInUsdt ? this.safeNumber(raw, 'minTradeUSDT') : undefined },
      },
    });
  }

  /** The digits of a step are the last of so many places: "5" with one place is 0.5. */
  private contractStep(raw: Dict, stepKey: string, placesKey: string): Num {
    const step = this.safeString(raw, stepKey);
    // Decimals that the step already has are not counted again: "0.5" with one place has none
    // missing and keeps its value, while "5" with one place lacks one and is scaled by 0.1. The
    // lower bound of zero keeps a step with more decimals than places from being scaled up.
    const missingPlaces = this.safeInteger(raw, placesKey, 0) - (step?.split('.')[1]?.length ?? 0);
    return this.parseNumber(Precise.stringMul(step, this.parsePrecision(String(Math.max(0, missingPlaces)))));
  }

  /** The markets of the unified account. */
  async fetchUtaMarkets(params: Dict = {}): Promise<Market[]> {
    // Four requests, one for each category. The category comes after the caller's parameters, so
    // these cannot replace it and make two requests alike.
    const responses = await Promise.all(
      ['SPOT', ...productTypes].map((category) =>
        this.publicUtaGetV3MarketInstruments({ ...params, category }),
      ),
    );
    const instruments = responses.flatMap((response) => this.listOf(response));
    return this.parseMarkets(instruments, (raw) => this.parseUtaMarket(raw));
  }

  parseUtaMarket(raw: Dict): Market {
    const category = this.safeString(raw, 'category', '');
    // Coin-margined contracts settle in their own base coin, so the table is built anew for each
    // record.
    const settleIds = { 'USDT-FUTURES': 'USDT', 'USDC-FUTURES': 'USDC', 'COIN-FUTURES': raw.baseCoin };
    const common = this.commonTerms(raw);
    const { amount, price } = common.precision;
    const kind = this.safeString2(raw, 'type', 'symbolType', '');
    // A multiplier of zero or a missing one falls back to the step from commonTerms. MARGIN
    // records get their margin modes here, and a missing maxCrossedLeverage counts as cross being
    // available; only "0" turns it off.
    return this.buildMarket({
      ...common,
      ...(this.kindOfRecord(raw) !== 'spot' && {
        ...this.contractTerms(raw, kind, this.safeString(settleIds, category)),
        precision: {
          amount: this.safeNumberOmitZero(raw, 'quantityMultiplier') ?? amount,
          price: this.safeNumberOmitZero(raw, 'priceMultiplier') ?? price,
        },
      }),
      ...(category === 'MARGIN' && {
        margin: true,
        marginModes: {
          cross: this.safeString(raw, 'maxCrossedLeverage') !== '0',
          isolated: raw.isIsolatedBaseBorrowable === 'YES' || raw.isIsolatedQuotedBorrowable === 'YES',
        },
      }),
      limits: {
        leverage: { min: this.safeNumber(raw, 'minLeverage'), max: this.safeNumber(raw, 'maxLeverage') },
        amount: { min: this.safeNumber(raw, 'minOrderQty'), max: this.safeNumber(raw, 'maxOrderQty') },
        cost: { min: this.safeNumber(raw, 'minOrderAmount') },
      },
    });
  }

  private commonTerms(raw: Dict) {
    // Without a status the market's activity stays unknown rather than false. Of the known words,
    // "online" and "normal" count as active.
    const status = this.safeString2(raw, 'status', 'symbolStatus');
    return {
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'baseCoin'),
      quoteId: this.safeString(raw, 'quoteCoin'),
      active: status === undefined ? undefined : status === 'online' || status === 'normal',
      taker: this.safeNumber(raw, 'takerFeeRate'),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      precision: {
        amount: this.safeTickSize(raw, 'quantityPrecision'),
        price: this.safeTickSize(raw, 'pricePrecision'),
      },
      created: this.safeInteger(raw, 'launchTime'),
      info: raw,
    };
  }

  private contractTerms(raw: Dict, kind: string, settleId: Str) {
    const type = this.safeString(contractTypes, kind);
    // Settling in the base coin is what makes a contract inverse; any other settle coin makes it
    // linear.
    const isInverse = settleId === raw.baseCoin;
    // An expiry is read for futures alone. If the kind is unknown, swap is set to false and the
    // symbol is the one that the common terms give by themselves.
    return {
      type,
      settleId,
      expiry: type === 'future' ? this.safeInteger(raw, 'deliveryTime') : undefined,
      spot: false,
      contract: true,
      linear: !isInverse,
      inverse: isInverse,
      contractSize: 1,
      marginModes: { cross: true, isolated: true },
      ...(type === undefined && { swap: false, symbol: this.buildMarket(this.commonTerms(raw)).symbol }),
    };
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(this.listOf(await this.publicSpotGetV2SpotPublicCoins(params)));
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'coin');
    const code = this.safeCurrencyCode(id);
    const networks = this.safeRecords(raw, 'chains').map((chain): Network => ({
      info: chain,
      id: this.safeText(chain, 'chain'),
      network: this.networkIdToCode(this.safeString(chain, 'chain'), code)?.toUpperCase(),
      active: undefined,
      deposit: this.safeString(chain, 'rechargeable') === 'true',
      withdraw: this.safeString(chain, 'withdrawable') === 'true',
      fee: this.safeNumber(chain, 'withdrawFee'),
      precision: this.safeTickSize(chain, 'withdrawMinScale'),
      limits: {
        withdraw: { min: this.safeNumber(chain, 'minWithdrawAmount'), max: undefined },
        deposit: { min: this.safeNumber(chain, 'minDepositAmount'), max: undefined },
      },
    }));
    // Each direction needs one open chain, not the same one: deposits open on one network and
    // withdrawals on another still make the currency active. Without chains, all three flags are
    // false.
    const deposit = networks.some((network) => network.deposit);
    const withdraw = networks.some((network) => network.withdraw);
    return this.safeCurrencyStructure({
      info: raw,
      id,
      code,
      type: this.inArray(code, this.options.fiatCurrencies) ? 'fiat' : 'crypto',
      active: deposit && withdraw,
      deposit,
      withdraw,
      networks: this.indexBy(networks, 'network'),
    });
  }
}
