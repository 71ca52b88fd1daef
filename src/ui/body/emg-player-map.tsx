import { observer } from 'mobx-react-lite';
import { gatewayStream } from '../../model/sensors/gateway-stream.client';
import { Body } from './body';

/** Readings below the first are noise; the second is a muscle at its strongest. */
const least = 5000;
const strongest = 23_500;

function burstOpacity(word: number | undefined): number {
  const reading = gatewayStream.adjust(word ?? 0);
  return reading > least ? Math.min(1, reading / strongest) : 0;
}

/** Twelve points around a middle. */
const burst = Array.from({ length: 24 }, (_, index) => {
  const [radius, angle] = [index % 2 ? 11 : 19, (index * Math.PI) / 12];
  return `${(radius * Math.cos(angle)).toFixed(1)},${(radius * Math.sin(angle)).toFixed(1)}`;
}).join(' ');

interface BurstInputs {
  /** In px. */
  height: number;
  /** Of the first channel, at the left, and of the second. */
  opacities: readonly [number, number];
}

/** A body whose arms light up while their muscles work. */
export function ArmBursts({ height, opacities: [left, right] }: BurstInputs) {
  const arms = [
    { x: 51, name: 'left', opacity: left },
    { x: 149, name: 'right', opacity: right },
  ];
  const said = arms.map(({ name, opacity }) => `${name} ${Math.round(100 * opacity)}%`).join(', ');
  return (
    <svg width={height / 2} height={height} viewBox="0 0 200 452" role="img" aria-label={`Arms: ${said}`}>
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
}

/** A small one that follows the module which this device hears. */
export const EmgPlayerMap = observer(function EmgPlayerMap() {
  return (
    <ArmBursts height={170} opacities={[burstOpacity(gatewayStream.getEmg()), burstOpacity(gatewayStream.getEmg2())]} />
  );
});
