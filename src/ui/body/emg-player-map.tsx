import { observer } from 'mobx-react-lite';
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import { Body } from './body';

/** Readings below the first are noise; the second is a muscle at its strongest. */
const least = 5000;
const strongest = 23_500;

export function burstOpacity(word: number | undefined): number {
  const reading = gatewayStream.adjust(word ?? 0);
  return reading > least ? Math.min(1, reading / strongest) : 0;
}

/** Twelve points around a middle. */
const burst = Array.from({ length: 24 }, (_, index) => {
  const [radius, angle] = [index % 2 ? 11 : 19, (index * Math.PI) / 12];
  return `${(radius * Math.cos(angle)).toFixed(1)},${(radius * Math.sin(angle)).toFixed(1)}`;
}).join(' ');

/** A small body whose arms light up while their muscles work. */
export const EmgPlayerMap = observer(function EmgPlayerMap() {
  const arms = [
    { x: 51, name: 'left', opacity: burstOpacity(gatewayStream.getEmg()) },
    { x: 149, name: 'right', opacity: burstOpacity(gatewayStream.getEmg2()) },
  ];
  const said = arms.map(({ name, opacity }) => `${name} ${Math.round(100 * opacity)}%`).join(', ');
  return (
    <svg width="85" height="170" viewBox="0 0 200 452" role="img" aria-label={`Arms: ${said}`}>
      <Body>
        {arms.map(({ x, name, opacity }) => (
          <polygon
            key={name}
            points={burst}
            transform={`translate(${x} 122)`}
            fill="var(--accent-deep)"
            fillOpacity={opacity}
          />
        ))}
      </Body>
    </svg>
  );
});
