/*
 * Draws the portfolio's assets as a ring with a legend. The engine's donutSlices turns the values
 * into slices with colours and angles, and both the arcs and the legend are built from that one
 * list, so their colours and order match.
 */
import {
  arcPath,
  type DonutSlice,
  donutRadius,
  donutSize,
  donutSlices,
  donutStrokeWidth,
} from '../../engine/donut.ts';
import { formatShare } from '../../engine/formats.ts';
import type { ValuedAsset } from '../../engine/valuation.ts';
import { tint } from '../tint.ts';

interface Props {
  assets: ValuedAsset[];
  /** The whole portfolio's, debts included. */
  total: number;
}

export function AllocationDonut({ assets, total }: Props) {
  // A debt has a negative value and cannot be an arc; it still lowers the total that is passed in.
  const owned = assets.filter(({ value }) => value > 0).map(({ asset, value }) => ({ label: asset, value }));
  const slices = donutSlices(owned, total);
  return (
    <section className="card">
      <h2>Asset-Verteilung</h2>
      <div className="donut">
        <svg
          width={donutSize}
          height={donutSize}
          viewBox={`0 0 ${donutSize} ${donutSize}`}
          aria-hidden="true"
        >
          {slices.map((slice) => (
            <Arc key={slice.label} {...slice} />
          ))}
        </svg>
        <ul className="legend">
          {slices.map(({ label, value, color }) => (
            <li key={label} style={tint(color)}>
              <span className="dot" />
              <span>{label}</span>
              <span className="figure">{formatShare((value / total) * 100)}</span>
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

/**
 * A slice too thin to draw keeps its line in the legend, which does not depend on the arc.
 */
function Arc({ color, startAngle, endAngle }: DonutSlice) {
  // Browsers draw an arc whose ends nearly meet as a blot.
  if (endAngle - startAngle < 0.1) return null;
  const stroke = { fill: 'none', stroke: color, strokeWidth: donutStrokeWidth };
  const center = donutSize / 2;
  // An arc whose start and end are the same point is not drawn at all in SVG, so a single asset
  // that fills all 360 degrees needs a circle.
  if (endAngle - startAngle >= 360) return <circle cx={center} cy={center} r={donutRadius} {...stroke} />;
  return <path d={arcPath(center, center, donutRadius, startAngle, endAngle)} {...stroke} />;
}
