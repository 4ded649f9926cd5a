/*
 * Turns the exchange's raw answers about its status, clock, instruments and currencies into the
 * library's common records. Markets are asked for by instrument type, in parallel, and the raw
 * instruments go through parseMarket, which works out currencies, kind and limits before
 * buildMarket gets them. Currency rows come one per chain, so they are grouped by currency first
 * and parseCurrency then makes one record of a group. What to ask for, and the fees a market
 * starts from, is read from the instance's options and fees.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, ExchangeStatus, Market } from '../../base/records.ts';
import { OkxCore } from './core.ts';

/** Instruments and currencies; and whether the exchange is up. */
export class OkxMarkets extends OkxCore {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetSystemStatus(params);
    const events = this.dataOf(response);
    // An event under way wins over the rest; without one the last of the list is judged. An empty
    // list leaves undefined, which counts as 'ok'.
    const event = events.find(({ state }) => state === 'ongoing') ?? events.at(-1);
    // An event whose state is missing or not among these three counts as maintenance, so an
    // unknown state errs towards "down".
    const isOver = ['scheduled', 'completed', 'canceled'].includes(event?.state);
    return {
      updated: undefined,
      status: event === undefined || isOver ? 'ok' : 'maintenance',
      eta: this.safeInteger(event, 'end'),
      url: this.textOf(event, 'href'),
      info: response,
    };
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(this.firstOf(await this.publicGetPublicTime(params)), 'ts');
  }

  override async fetchMarkets(params: Dict = {}) {
    const { fetchMarkets } = this.options;
    // The option may be the list of types itself or an object that holds it under 'types'.
    const types: string[] = Array.isArray(fetchMarkets)
      ? fetchMarkets
      : this.safeList(fetchMarkets, 'types', ['spot', 'future', 'swap', 'option']);
    // The types are asked for at once, and one failed request fails the whole call, so a partial
    // list of markets is not returned.
    return (await Promise.all(types.map((type) => this.fetchMarketsByType(type, params)))).flat();
  }

  async fetchMarketsByType(type: string, params: Dict = {}): Promise<Market[]> {
    const request = { instType: this.convertToInstrumentType(type) };
    if (request.instType === 'OPTION') {
      // The exchange lists options by underlying only.
      const underlyings = [this.safeValue(this.options, 'defaultUnderlying', ['BTC-USD', 'ETH-USD'])].flat();
      const responses = await Promise.all(
        underlyings.map((uly) =>
          this.publicGetPublicInstruments({ ...request, ...this.underlyingOf(params, { uly }), ...params }),
        ),
      );
      return this.parseMarkets(responses.flatMap((response) => this.dataOf(response)));
    }
    const response = await this.publicGetPublicInstruments({ ...request, ...params });
    // Test families are left out only in sandbox mode; elsewhere the name of a family does not
    // matter.
    const isTest = (raw: Dict) =>
      this.isSandboxModeEnabled && this.safeString(raw, 'instFamily', '').startsWith('TEST');
    return this.parseMarkets(
      this.dataOf(response).filter((raw) => this.textOf(raw, 'instId') && !isTest(raw)),
    );
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'instId', '');
    // 'FUTURES' becomes 'future', while 'SWAP' only changes its case to 'swap'.
    const type = this.safeStringLower(raw, 'instType')?.replace('futures', 'future');
    const isSpot = type === 'spot';
    const isOption = type === 'option';
    const isDated = isOption || type === 'future';
    const isContract = isDated || type === 'swap';
    const listedBaseId = this.textOf(raw, 'baseCcy');
    const listedQuoteId = this.textOf(raw, 'quoteCcy');
    // A spot id such as 'BTC-USDT' splits into 'BTC' and 'USDT'; a contract takes the halves of
    // its underlying instead. Without an underlying both stay undefined.
    const [firstId, secondId] = (isSpot ? id : this.textOf(raw, 'uly'))?.split('-') ?? [];
    // Spot prefers the listed currencies and falls back on the id. Contracts go the other way
    // round, with the underlying first.
    const baseId = isSpot ? (listedBaseId ?? firstId) : (firstId ?? listedBaseId);
    const quoteId = isSpot ? (listedQuoteId ?? secondId) : (secondId ?? listedQuoteId);
    const settleId = this.textOf(raw, 'settleCcy');
    // Without all its currencies a market would take the symbol of another.
    const isNameless = !baseId || !quoteId || (isContract && !settleId);
    const ctType = this.textOf(raw, 'ctType');
    const size = this.textOf(raw, 'ctVal');
    // Only options use it: a ctVal of '1' with a ctMult of '0.01' makes a contract size of 0.01. A
    // missing one leaves ctVal unchanged.
    const multiplier = this.textOf(raw, 'ctMult') ?? '1';
    // Never below 1: a 'lever' of 0 gives 1, which also keeps a spot market from counting as one
    // with margin, while 10 allows it.
    const maxLeverage = Math.max(1, this.safeNumber(raw, 'lever', 1));
    // The fees of the type come first, so that the fields below win over them. A type without fees
    // of its own takes the general trading fees.
    return this.buildMarket({
      ...this.safeDict(this.fees, type!, this.fees.trading),
      id,
      instIdCode: this.safeInteger(raw, 'instIdCode'),
      ...(isNameless && { symbol: id }),
      baseId,
      quoteId,
      settleId,
      type: type!,
      // The currency that settles a contract does not always tell.
      ...(ctType && { linear: ctType === 'linear', inverse: ctType === 'inverse' }),
      margin: isSpot && maxLeverage > 1,
      active: this.safeString(raw, 'state') === 'live',
      contractSize: this.parseNumber(isOption ? Precise.stringMul(size, multiplier) : size),
      // Other markets have a time here once they are to be delisted.
      expiry: isDated ? this.safeInteger(raw, 'expTime') : undefined,
      strike: isOption ? this.safeNumber(raw, 'stk') : undefined,
      optionType: isOption ? (this.safeString(raw, 'optType') === 'P' ? 'put' : 'call') : undefined,
      created: this.safeInteger2(raw, 'contTdSwTime', 'listTime'),
      precision: { amount: this.safeNumber(raw, 'lotSz'), price: this.safeNumber(raw, 'tickSz') },
      limits: {
        leverage: { min: 1, max: maxLeverage },
        amount: { min: this.safeNumber(raw, 'minSz') },
        cost: { max: isContract ? undefined : this.safeNumber(raw, 'maxMktSz') },
      },
      info: raw,
    });
  }

  /** The exchange tells its currencies only to users. */
  override async fetchCurrencies(params: Dict = {}) {
    // A missing key or the sandbox gives an empty result here, so nothing private is requested.
    if (this.options.sandboxMode || !this.checkRequiredCredentials(false)) return {};
    const response = await this.privateGetAssetCurrencies(params);
    return this.parseCurrencies(this.groupBy(this.dataOf(response), 'ccy'));
  }

  /** Takes the list of a currency's chains. */
  override parseCurrency(chains: Dict): Currency {
    // The first row speaks for the whole group: the rows share their 'ccy', and the name is read
    // from it too.
    const id = this.safeString(chains[0], 'ccy');
    const code = this.safeCurrencyCode(id);
    const networks = this.toArray<Dict>(chains).map((chain) => ({
      id: this.safeString(chain, 'chain'),
      network: this.networkOfChain(this.textOf(chain, 'chain'), code),
      active: undefined,
      deposit: this.safeBool(chain, 'canDep'),
      withdraw: this.safeBool(chain, 'canWd'),
      fee: this.safeNumber(chain, 'fee'),
      precision: this.safeTickSize(chain, 'wdTickSz'),
      limits: {
        withdraw: { min: this.safeNumber(chain, 'minWd'), max: this.safeNumber(chain, 'maxWd') },
      },
      info: chain,
    }));
    // One row without a chain id is enough to make the currency 'fiat'.
    return this.safeCurrencyStructure({
      id: id!,
      code,
      name: this.safeString(chains[0], 'name'),
      type: networks.every((network) => network.id) ? 'crypto' : 'fiat',
      networks: this.indexBy(networks, 'network'),
      info: chains,
    });
  }
}
