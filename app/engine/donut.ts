/** Width and height of the drawing; the ring stands in its middle. */
export const donutSize = 180;
export const donutRadius = 70;
export const donutStrokeWidth = 22;
/** The last one marks the slice that gathers the rest. */
export const donutColors = ['#6366f1', '#06b6d4', '#f59e0b', '#10b981', '#ec4899', '#64748b'];

/** The angle starts at the top and runs clockwise, in degrees. */
export function polarPoint(centerX: number, centerY: number, radius: number, angle: number) {
  const radians = ((angle - 90) * Math.PI) / 180;
  return { x: centerX + radius * Math.cos(radians), y: centerY + radius * Math.sin(radians) };
}

/** The path of an SVG arc. One of 360 degrees ends where it starts and draws nothing. */
export function arcPath(
  centerX: number,
  centerY: number,
  radius: number,
  startAngle: number,
  endAngle: number,
): string {
  const from = polarPoint(centerX, centerY, radius, endAngle);
  const to = polarPoint(centerX, centerY, radius, startAngle);
  const largeArc = endAngle - startAngle > 180 ? 1 : 0;
  return ['M', from.x, from.y, 'A', radius, radius, 0, largeArc, 0, to.x, to.y].join(' ');
}

export interface DonutSlice {
  label: string;
  value: number;
  color: string;
  startAngle: number;
  endAngle: number;
}

const rankedSlices = donutColors.length - 1;

/** One slice for each of the largest assets and one for all others. */
export function donutSlices(assets: Pick<DonutSlice, 'label' | 'value'>[], total: number): DonutSlice[] {
  if (total <= 0) return [];
  const byValue = assets.toSorted((a, b) => b.value - a.value);
  const others = byValue.slice(rankedSlices);
  const rest = others.reduce((sum, { value }) => sum + value, 0);
  const parts = byValue.slice(0, rankedSlices);
  if (rest > 0) parts.push({ label: `Andere (${others.length})`, value: rest });

  let endAngle = 0;
  return parts.map(({ label, value }, index) => {
    const startAngle = endAngle;
    endAngle += (value / total) * 360;
    return { label, value, color: donutColors[index]!, startAngle, endAngle };
  });
}
