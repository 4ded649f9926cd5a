import { lacks } from '../base/capabilities.ts';
import type { Dict } from '../base/records.ts';
import { binanceusDescription } from '../exchanges/binanceus.ts';
import { binance } from './binance/index.ts';
import type { UserAccount } from './binance/userData.ts';

const marketStreams = 'wss://stream.binance.us:9443/ws';

/** The streams of Binance US. It keeps none of the parent's streaming addresses: they must never get its key. */
export class binanceus extends binance {
  override describeData(): Dict {
    const ws = {
      spot: marketStreams,
      margin: marketStreams,
      'ws-api': { spot: 'wss://ws-api.binance.us/ws-api/v3' },
    };
    return { ...super.describeData(), urls: { api: { ws } } };
  }

  override describe(): Dict {
    return this.deepExtend(super.describe(), binanceusDescription, {
      has: lacks(`
        createOrderWithTakeProfitAndStopLossWs createReduceOnlyOrderWs createStopLossOrderWs
        createTakeProfitOrderWs fetchPositionsForSymbolWs fetchPositionsWs fetchPositionWs unWatchPositions
        watchLiquidations watchLiquidationsForSymbols watchMarkPrice watchMarkPrices watchMyLiquidations
        watchMyLiquidationsForSymbols watchPosition watchPositions`),
      options: { hasTickersOfAllSpot: true },
      urls: {
        api: {
          web: 'https://www.{hostname}',
          wapi: 'https://api.{hostname}/wapi/v3',
          v1: 'https://api.{hostname}/api/v1',
          v3: 'https://api.{hostname}/api/v3',
        },
      },
    });
  }

  /** Here the spot account, too, tells its events on the stream of a listen key. */
  protected override async openUserData(account: UserAccount): Promise<string> {
    return account.type === 'spot' ? this.openKeyStream(account) : super.openUserData(account);
  }
}
