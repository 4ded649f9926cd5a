const german = new Intl.NumberFormat('de-DE', { minimumFractionDigits: 2, maximumFractionDigits: 2 });

/** 1234.5 gives "1.234,50". */
export const formatCardAmount = (amount: number): string => german.format(amount);

/** An amount of the settings, as its field shows it: 1202.5 gives "1202,5". A point would group thousands. */
export const settingText = (amount: number): string => String(amount).replace('.', ',');

/** No number unless it is an amount. An emptied field counts as 0. "1.500" are thousands, "0.500" and "1.5" are not. */
export function amountOfSetting(text: string): number {
  const grouped = /^(?!0\.)\d+(\.\d{3})+(?=,|$)/;
  const ungrouped = text.trim().replace(grouped, (whole) => whole.replaceAll('.', ''));
  return /^\d*[.,]?\d*$/.test(ungrouped) ? Number(ungrouped.replace(',', '.')) : NaN;
}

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
