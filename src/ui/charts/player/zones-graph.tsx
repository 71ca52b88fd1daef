import { memo } from 'react';
import { wholePercent } from '../../kit/figures';
import './zones-graph.css';

interface ZonesInputs {
  /** The share of each zone, from zone 1 on. */
  values?: readonly (number | string)[];
  /** What stands below each share, in the same order. */
  subHeaderValues?: readonly string[];
}

const zoneNames = [5, 4, 3, 2, 1] as const;

/** How time or distance splits into zones, the highest one first. */
export const ZonesGraph = memo(function ZonesGraph({ values = [], subHeaderValues = [] }: ZonesInputs) {
  const texts = values.map((_, zone) => subHeaderValues[zone]).reverse();
  return (
    <ol className="zones-graph">
      {[...values].reverse().map((share, column) => {
        const percent = wholePercent(Number(share) || 0);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a zone is its position
          <li key={column}>
            <div className="zones-graph__head">
              <span>{percent}%</span>
              <span>{texts[column]}</span>
            </div>
            <div className="zones-graph__track">
              <i style={{ height: `${Math.min(100, Math.max(0, percent))}%` }} />
            </div>
            <strong>{zoneNames[column]}</strong>
          </li>
        );
      })}
    </ol>
  );
});
