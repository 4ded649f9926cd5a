// The streams of venues on the Orderly network: modetrade and woofipro.
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Position } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { withTopicStreams, type Dialect } from '../woo/streams.ts';
import type { OrderlyVenue } from './index.ts';

const dialect: Dialect = {
  algoReports: 'algoexecutionreport',
  bestPrices: 'ticker/bbos',
  TimeframeError: NotSupported,
};

const addressesAt = (prefix: string) => ({
  ws: {
    public: `wss://${prefix}ws-evm.orderly.org/ws/stream`,
    private: `wss://${prefix}ws-private-evm.orderly.org/v2/ws/private/stream`,
  },
});

/** What {@link withOrderlyStreams} adds to the operations of a venue. */
export interface OrderlyStreams extends OrderlyVenue {
  authenticate(params?: Dict): Promise<unknown>;
  parseWsPosition(raw: Dict, market?: Market): Position;
}

/** The streams of a venue on the Orderly network. None can be ended, and best prices take the place of tickers. */
export function withOrderlyStreams<Venue extends typeof OrderlyVenue>(
  RestAdapter: Venue,
): new (...settings: ConstructorParameters<Venue>) => InstanceType<Venue> & OrderlyStreams {
  class Streams extends withTopicStreams<typeof OrderlyVenue>(RestAdapter, dialect) {
    override describe(): Dict {
      return this.deepExtend(super.describe(), {
        urls: { api: addressesAt(''), test: addressesAt('testnet-') },
        streaming: { keepAlive: 10_000 },
        // The public address ends in the `accountId`; this stands in for it.
        options: { publicStreamId: 'Vt7rKmBq2LxNw9HsJd4FcYp6GzRa8UeXh3WnTb5Q' },
      });
    }

    /** Every frame is a whole book. */
    override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
      return this.watchBooks('orderbook', symbol, limit, ([feed]) =>
        this.watchPublic([{ ...feed!, snapshot: 'always' }], `${feed!.market.id}@orderbook`, params),
      );
    }

    protected override streamUrl(access: 'public' | 'private'): string {
      return `${this.urls.api.ws[access]}/${this.accountId || this.options.publicStreamId}`;
    }

    protected override loginTerms(timestamp: string): Dict {
      return { orderly_key: this.apiKey, sign: this.orderlySignature(timestamp) };
    }

    protected override ownTermsOfReport(raw: Dict): Dict {
      const amount = this.safeString(raw, 'quantity');
      const filled = this.safeString(raw, 'totalExecutedQuantity');
      return { filled, remaining: Precise.stringGt(filled, amount) ? amount : undefined };
    }

    protected override positionMark() {
      return 'marginMode' as const;
    }

    /** A market has one position per margin mode, whichever its side. */
    override handlePositions(client: StreamClient, { data }: Dict) {
      const positions = this.safeRecords(data, 'positions').map((raw) => this.parseWsPosition(raw));
      this.keepPositions(client, 'positions', positions, { isOneWay: true });
    }

    parseWsPosition(raw: Dict, market?: Market): Position {
      const [side = 'short', size] = this.positionSideAndSize(this.safeString(raw, 'positionQty'));
      const markPrice = this.safeString(raw, 'markPrice');
      return this.safePosition({
        info: raw,
        symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
        timestamp: this.safeInteger(raw, 'timestamp'),
        side: size && side,
        contracts: this.parseNumber(size),
        notional: this.parseNumber(Precise.stringMul(size, markPrice)),
        entryPrice: this.safeNumber(raw, 'averageOpenPrice'),
        markPrice: this.parseNumber(markPrice),
        liquidationPrice: this.safeNumber(raw, 'estLiqPrice'),
        unrealizedPnl: this.safeNumber(raw, 'unsettledPnl'),
        marginMode: this.safeStringLower(raw, 'marginMode', 'cross'),
      });
    }
  }
  return Streams as never;
}
