import { getPercentageColor } from '../colors';
import './kit.css';

/** The whole part of a share in per cent. 0.58 is 58, though 100 times 0.58 is a little less. */
export const wholePercent = (share: number) => Math.trunc(100 * share + Math.sign(share) * 1e-9);

interface Zone {
  from: number;
  to: number;
  color: string;
}

const healthZones: readonly Zone[] = [
  { from: 0, to: 0.4, color: 'var(--red)' },
  { from: 0.4, to: 0.6, color: 'var(--yellow)' },
  { from: 0.6, to: 1, color: 'var(--green)' },
];

interface GaugeInputs {
  /** From 0 to 1; nothing where nothing is known. */
  value: number | undefined;
  label?: string;
  zones?: readonly Zone[];
}

/** Where a value from 0 to 1 stands between low and good. */
export function Gauge({ value, label = 'Health', zones = healthZones }: GaugeInputs) {
  const at = (share: number, radius: number) => {
    const angle = Math.PI * (1 - share);
    return `${48 + radius * Math.cos(angle)} ${47 - radius * Math.sin(angle)}`;
  };
  const shown = value === undefined ? undefined : Math.min(1, Math.max(0, value));
  const said = shown !== undefined && {
    'aria-valuemin': 0,
    'aria-valuemax': 100,
    'aria-valuenow': wholePercent(shown),
  };
  return (
    <svg
      width="96"
      height="48"
      viewBox="0 0 96 48"
      fill="none"
      role={said ? 'meter' : 'img'}
      aria-label={said ? label : `${label}: N/A`}
      {...said}
    >
      {zones.map(({ from, to, color }) => (
        <path
          key={from}
          d={`M${at(from + 0.008, 42)} A42 42 0 0 1 ${at(to - 0.008, 42)}`}
          stroke={color}
          strokeWidth="9"
        />
      ))}
      {shown !== undefined && (
        <>
          <path d={`M${at(shown, 30)} L48 44`} stroke="var(--ink)" strokeWidth="4" strokeLinecap="round" />
          <circle cx="48" cy="43" r="5" fill="var(--ink)" />
        </>
      )}
    </svg>
  );
}

interface RingInputs {
  percentage: number;
  size?: number;
  width?: number;
  color?: string;
  /** In the middle, in place of the percentage. */
  text?: string;
  label?: string;
  /** The height of the figure in pixels. */
  letters?: number;
}

/** A share of a whole as a ring, with its figure in the middle. */
export function Ring({ percentage, size = 73, width = 5, color, text, label, letters }: RingInputs) {
  const radius = (size - width) / 2;
  const round = 2 * Math.PI * radius;
  const figure = text ?? `${Math.round(percentage)}%`;
  const share = Math.min(100, Math.max(0, percentage)) / 100;
  return (
    <svg
      width={size}
      height={size}
      fill="none"
      strokeWidth={width}
      role="img"
      aria-label={label ? `${label}: ${figure}` : figure}
    >
      <circle cx={size / 2} cy={size / 2} r={radius} stroke="var(--track)" />
      {share > 0 && (
        <circle
          cx={size / 2}
          cy={size / 2}
          r={radius}
          stroke={color ?? getPercentageColor(percentage)}
          strokeLinecap="round"
          strokeDasharray={`${share * round} ${round}`}
          transform={`rotate(-90 ${size / 2} ${size / 2})`}
        />
      )}
      <text
        x="50%"
        y="50%"
        dy="0.35em"
        textAnchor="middle"
        fill="var(--ink)"
        style={{ font: 'var(--figure-small)', ...(letters && { fontSize: letters }) }}
      >
        {figure}
      </text>
    </svg>
  );
}

/** How much of a whole is done. The figures beside it say the same in numbers. */
export const Meter = ({ share, color }: { share: number; color?: string }) => (
  <span className="meter">
    <i style={{ width: `${100 * Math.min(1, Math.max(0, share))}%`, background: color }} />
  </span>
);
