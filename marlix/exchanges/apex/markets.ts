/*
 * Builds the currencies and the markets from one endpoint, whose response holds a section for spot
 * and one for contracts. The chains are listed apart from the assets, so `fetchCurrencies` leaves
 * them in `options` for as long as the parsing lasts and `parseCurrency` picks out those that
 * carry its token. Markets need no such help, as each contract record is complete in itself.
 */
import type { Currency, Dict, Market, Network } from '../../base/records.ts';
import { ApexCore } from './core.ts';

const CHAINS_OPTION = '_temp_currencies_chains';

/** Currencies with their chains, and the perpetuals. */
export class ApexMarkets extends ApexCore {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetV3Symbols(params);
    const config = this.safeDict(response.data, 'spotConfig', {});
    // Must be set before the parsing, because `parseCurrency` receives one asset and has no other
    // way to the chains.
    this.options[CHAINS_OPTION] = this.safeRecords(config.multiChain, 'chains');
    // No `await` lies between setting and deleting the list, so two fetches at once cannot take
    // each other's chains. The deletion also happens when parsing throws, which keeps an old list
    // from later calls.
    try {
      return this.parseCurrencies(config.assets);
    } finally {
      delete this.options[CHAINS_OPTION];
    }
  }

  /** Has networks only while `fetchCurrencies` holds the list of chains for it. */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'token');
    const code = this.safeCurrencyCode(id);
    // Joins by token id: a token carried by two chains gives two networks. With no chain found,
    // deposit and withdrawal are set to false below, since there is no network to derive them
    // from.
    const networks = this.safeRecords(this.options, CHAINS_OPTION).flatMap((chain) =>
      this.safeRecords(chain, 'tokens')
        .filter((token) => this.safeString(token, 'token') === id)
        .map((token) => this.parseNetwork(chain, token, code)),
    );
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'displayName'),
      type: 'crypto',
      ...(networks.length === 0 && { deposit: false, withdraw: false }),
      networks: this.indexBy(networks, 'network'),
      limits: { amount: { min: undefined, max: undefined } },
      info: raw,
    });
  }

  /**
   * Combines two levels: the chain decides on deposits and their minimum, the token on
   * withdrawals, their minimum and their fee. A chain without `stopDeposit` counts as open for
   * deposits.
   */
  private parseNetwork(chain: Dict, token: Dict, code: string): Network {
    const id = this.safeText(chain, 'chainId');
    return {
      id,
      network: this.networkIdToCode(id, code),
      active: undefined,
      deposit: !this.safeBool(chain, 'stopDeposit'),
      withdraw: this.safeBool(token, 'withdrawEnable'),
      fee: this.safeNumber(token, 'minFee'),
      precision: this.safeTickSize(token, 'decimals'),
      limits: {
        withdraw: { min: this.safeNumber(token, 'minWithdraw'), max: undefined },
        deposit: { min: this.safeNumber(chain, 'minDeposit'), max: undefined },
      },
      info: chain,
    };
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetV3Symbols(params);
    return this.parseMarkets(
      this.safeList(this.safeDict(response.data, 'contractConfig'), 'perpetualContract'),
    );
  }

  /**
   * Base BTC and settlement USDT give the symbol 'BTC/USDT:USDT'; if either is missing, the symbol
   * is left undefined.
   */
  override parseMarket(raw: Dict): Market {
    const baseId = this.safeText(raw, 'baseTokenId');
    const settleId = this.safeText(raw, 'settleAssetId');
    // Pairs the two record keys of a limit; a key that is missing leaves its end open.
    const range = (min: string, max: string) => ({
      min: this.safeNumber(raw, min),
      max: this.safeNumber(raw, max),
    });
    // `id` and `id2` are both kept because the endpoints differ in which they take. `quote` is
    // given outright, since `quoteId` cannot be turned into a currency. With a contract size of 1,
    // amounts count in the base currency. The fees are those of `describe`, not of the record.
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      id2: this.safeString(raw, 'crossSymbolName'),
      symbol: baseId && settleId && `${baseId}/${settleId}:${this.safeCurrencyCode(settleId)}`,
      baseId,
      // No currency: the number of the pair on zkLink, which orders sign.
      quoteId: this.safeString(raw, 'l2PairId'),
      quote: settleId,
      settleId,
      margin: undefined,
      linear: true,
      inverse: false,
      contractSize: 1,
      active: this.safeBool(raw, 'enableTrade'),
      taker: this.safeNumber(this.fees.swap, 'taker'),
      maker: this.safeNumber(this.fees.swap, 'maker'),
      precision: { amount: this.safeNumber(raw, 'stepSize'), price: this.safeNumber(raw, 'tickSize') },
      limits: {
        leverage: range('displayMinLeverage', 'displayMaxLeverage'),
        amount: range('minOrderSize', 'maxOrderSize'),
      },
      info: raw,
    });
  }
}
