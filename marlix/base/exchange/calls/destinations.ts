import { BadRequest, InvalidAddress, NotSupported } from '../../errors.ts';
import type { Currency, DepositAddress, DepositAddresses, Dict, Str } from '../../records.ts';
import { PaginationLink } from './pagination.ts';

/**
 * The networks that a caller may name although the request has no field for one, because the money takes them
 * anyway: "sole" for the currency's network if it lists no other, or their codes.
 */
type ImpliedNetworks = 'sole' | readonly string[];

/** What the request for a withdrawal can carry. */
interface Sendable {
  /** False where money goes to a bank account, a user or a saved destination: the address is not checked then. */
  address?: boolean;
  tag?: boolean;
  network?: boolean | ImpliedNetworks;
}

interface WithdrawalTerms {
  currency: Currency;
  /** The tag, wherever the caller put it. */
  memo: Str;
  /** The network to be sent, as the caller wrote it. */
  network: Str;
  /** The same as the exchange calls it. */
  networkId: Str;
  /** The parameters that are left. */
  query: Dict;
}

/** Money goes where the caller said: address, tag and network of withdrawals and deposits. */
export class DestinationsLink extends PaginationLink {
  checkAddress(address: Str): string {
    if (typeof address !== 'string') throw new InvalidAddress(`${this.id} address is undefined`);
    const isOneCharacter = new Set(address).size <= 1;
    if (isOneCharacter || address.length < this.minFundingAddressLength || address.includes(' ')) {
      throw new InvalidAddress(
        `${this.id} address is invalid or has less than ${this.minFundingAddressLength} characters: "${address}"`,
      );
    }
    return address;
  }

  /** For withdrawals that always go to the account's own wallet: the caller names that one, or none. */
  checkOwnAddress(address: Str, wallet: Str): void {
    if (!address || plainAddress(address) === plainAddress(wallet)) return;
    throw new InvalidAddress(
      `${this.id} withdraw() can only send to the account's own wallet, not to ${address}`,
    );
  }

  /**
   * The first step of `withdraw`: checks the address, loads the markets, and reads tag and network. It refuses
   * those that cannot be sent, for the coins would leave without them.
   */
  async prepareWithdrawal(
    code: string,
    address: Str,
    tag: Str | Dict,
    params: Dict,
    sends: Sendable = {},
  ): Promise<WithdrawalTerms> {
    const [memo, { tag: secondTag, ...others }] = this.handleWithdrawTagAndParams(tag, params);
    if (sends.address !== false) this.checkAddress(address);
    if (memo !== undefined && !sends.tag) {
      throw new NotSupported(`${this.id} withdraw() cannot send a tag with ${code}`);
    }
    if (this.valueIsDefined(secondTag) && secondTag !== '' && String(secondTag) !== memo) {
      throw new BadRequest(`${this.id} withdraw() got a parameter "tag" that differs from the tag argument`);
    }
    await this.loadMarkets();
    const currency = this.currency(code);
    if (sends.network !== true) {
      const query = this.withoutNetwork('withdraw', currency, others, sends.network || []);
      return { currency, memo, network: undefined, networkId: undefined, query };
    }
    const [network, query] = this.handleNetworkCodeAndParams(others);
    return { currency, memo, network, networkId: this.networkCodeToId(network, currency.code), query };
  }

  /** The parameters for a request that has no field for a network. One that was asked for is refused unless implied. */
  withoutNetwork(methodName: string, currency: Currency, params: Dict, implied: ImpliedNetworks = []): Dict {
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const listed = Object.keys(currency.networks ?? {});
    const accepted = implied !== 'sole' ? implied : listed.length === 1 ? listed : [];
    if (network === undefined || accepted.some((own) => this.isSameNetwork(own, network, currency.code))) {
      return query;
    }
    throw new NotSupported(
      `${this.id} ${methodName}() cannot choose the network ${network} for ${currency.code}`,
    );
  }

  /** Of a currency's addresses the one that says it is on the network; without a network the first. */
  pickDepositAddress(
    addresses: DepositAddress[] | DepositAddresses,
    code: string,
    network?: Str,
  ): DepositAddress {
    const all = this.toArray<DepositAddress>(addresses);
    const address =
      network === undefined
        ? all[0]
        : (all.find((entry) => entry.network === network) ??
          all.find((entry) => this.isSameNetwork(entry.network, network, code)));
    if (address !== undefined) return address;
    const where = network === undefined ? '' : ` on the network ${network}`;
    throw new InvalidAddress(
      `${this.id} fetchDepositAddress() could not find a deposit address for ${code}${where}`,
    );
  }

  /** The answer to a request that named the network: it need not name it again, but must not name another. */
  checkDepositNetwork(address: DepositAddress, network: Str): DepositAddress {
    return address.network ? this.pickDepositAddress([address], address.currency, network) : address;
  }

  /** The same, with the network that was asked for: who hands the address on to `withdraw` names it there. */
  addressOnNetwork(address: DepositAddress, network: Str): DepositAddress {
    return { ...this.checkDepositNetwork(address, network), network: address.network ?? network };
  }
}

/** Hexadecimal addresses are the same in any letter case; others are not. */
const plainAddress = (address: Str): Str =>
  /^(?:0x)?([\da-f]+)$/i.exec(address ?? '')?.[1]?.toLowerCase() ?? address;
