// The margins of cross and isolated positions, worked out from what is told of them: blofin and okx.
import type { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type { Position, Str } from '../../base/records.ts';

interface PositionTerms {
  isCross: boolean;
  notional: Str;
  leverage: Str;
  unrealizedPnl: Str;
  /** The initial margin, which is told of cross positions only. */
  crossMargin: Str;
  /** What has been put into an isolated position. */
  isolatedMargin: Str;
  maintenanceMargin: Str;
}

/** The margins of a position and their shares, where the exchange tells one margin of each mode: okx and blofin. */
export function positionMargins(exchange: Exchange, terms: PositionTerms): Partial<Position> {
  const { isCross, notional, crossMargin, maintenanceMargin } = terms;
  const initialShare = isCross
    ? Precise.stringDiv(crossMargin, notional, 4)
    : Precise.stringDiv('1', terms.leverage);
  const collateral = isCross ? Precise.stringAdd(crossMargin, terms.unrealizedPnl) : terms.isolatedMargin;
  const maintenanceShare = Precise.stringDiv(maintenanceMargin, notional);
  return {
    initialMargin: exchange.parseNumber(isCross ? crossMargin : Precise.stringMul(initialShare, notional)),
    initialMarginPercentage: exchange.parseNumber(initialShare),
    maintenanceMargin: exchange.parseNumber(maintenanceMargin),
    // Rounded half up: a division cuts.
    maintenanceMarginPercentage: exchange.parseNumber(
      Precise.stringDiv(Precise.stringAdd(maintenanceShare, '0.00005'), '1', 4),
    ),
    collateral: exchange.parseNumber(collateral),
    marginRatio: exchange.parseNumber(Precise.stringDiv(maintenanceMargin, collateral, 4)),
  };
}
