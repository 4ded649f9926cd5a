const german = new Intl.NumberFormat('de-DE', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** 1234.5 gives "1.234,50". */
export const formatCardAmount = (amount: number): string => german.format(amount);

export const round6 = (amount: number): number => Math.round(amount * 1e6) / 1e6;

/** Bybit refuses amounts with more decimals. */
const withdrawDecimals = 4;

/** Cuts an amount to what can be withdrawn. */
export function floor4(amount: number): number {
  const scale = 10 ** withdrawDecimals;
  // Rounding down alone would make 4.3499 of 4.35, whose product is 43499.99…
  const nearest = Math.round(amount * scale);
  return (nearest / scale <= amount ? nearest : nearest - 1) / scale;
}
