import { lacks, supports } from '../../base/capabilities.ts';

/** The flags of the ids that load one side of the futures and nothing else. */
export const futuresOnly = {
  ...supports('swap future createStopMarketOrder'),
  ...lacks(`
    spot margin createMarketBuyOrderWithCost createMarketOrderWithCost createMarketSellOrderWithCost
    fetchOrderTrades`),
  option: undefined,
};
