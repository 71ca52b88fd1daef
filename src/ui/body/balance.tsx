import './balance.css';

/** Which side works harder. The marker stands at the share of the right one; without a share, in the middle. */
export function BrovikLeftVsRight({ defaultValue = 0 }: { defaultValue?: number | undefined }) {
  const isKnown = !Number.isNaN(defaultValue);
  const share = isKnown ? Math.min(1, Math.max(0, defaultValue)) : 0.5;
  const right = Math.round(100 * share);
  return (
    <div className="balance">
      <strong>L</strong>
      <div
        className="balance__bar"
        role="img"
        aria-label={isKnown ? `Left ${100 - right}%, right ${right}%` : 'No activity yet'}
      >
        <i className="balance__middle" />
        <i className="balance__marker" style={{ left: `${100 * share}%` }} />
      </div>
      <strong>R</strong>
    </div>
  );
}

export type MuscleMeans = Readonly<Record<`${'quad' | 'glute' | 'ham'}${'Left' | 'Right'}`, number>>;

const groups = [
  { letter: 'Q', name: 'Quads', left: 'quadLeft', right: 'quadRight' },
  { letter: 'G', name: 'Glutes', left: 'gluteLeft', right: 'gluteRight' },
  { letter: 'H', name: 'Hamstrings', left: 'hamLeft', right: 'hamRight' },
] as const;

/** The scale reaches this value also when all muscles rest. */
const leastScale = 80;

/** Both sides of three muscles as bars on one scale, left before right. */
export function BrovikMuscleDistribution({
  muscleObj,
  maxHeight = 200,
}: {
  muscleObj: MuscleMeans;
  maxHeight?: number;
}) {
  const scale = Math.max(leastScale, Math.round(Math.max(...Object.values(muscleObj))));
  return (
    <div className="distribution">
      {groups.map(({ letter, name, ...sides }) => (
        <figure key={letter}>
          <span className="distribution__scale">{scale}</span>
          <div className="distribution__bars" style={{ height: maxHeight }}>
            {[sides.left, sides.right].map((side) => (
              <i key={side} style={{ height: (muscleObj[side] / scale) * maxHeight }} />
            ))}
          </div>
          <figcaption>
            <strong aria-hidden="true">{letter}</strong>
            <small>{name}</small>
            <span>
              {muscleObj[sides.left]} | {muscleObj[sides.right]}
            </span>
          </figcaption>
        </figure>
      ))}
    </div>
  );
}
