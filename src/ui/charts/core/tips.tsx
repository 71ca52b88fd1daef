import { type PointerEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type { Placed } from './layout';

export interface Tip {
  places: readonly number[];
  /** Nothing for a place that has nothing to tell. */
  show: (at: number) => ReactNode;
}

interface Pointed {
  at: number;
  chart: SVGSVGElement;
}

/** Tells the figures of the place that a mouse or a finger points at. After a tap they stay until the next one elsewhere. */
export function Tips({ plot, tip, children }: { plot: Placed; tip: Tip; children: ReactNode }) {
  const [pointed, setPointed] = useState<Pointed>();
  const chart = pointed?.chart;
  useEffect(() => {
    if (!chart) return undefined;
    const leave = ({ target }: Event) => target instanceof Node && !chart.contains(target) && setPointed(undefined);
    document.addEventListener('pointerdown', leave);
    return () => document.removeEventListener('pointerdown', leave);
  }, [chart]);

  const point = ({ currentTarget, clientX }: PointerEvent<SVGGElement>) => {
    const svg = currentTarget.ownerSVGElement;
    const x = clientX - (svg?.getBoundingClientRect().left ?? 0);
    const at = nearest(tip.places, (place) => Math.abs(plot.x(place) - x));
    if (svg && at !== undefined) setPointed((known) => (known?.at === at ? known : { at, chart: svg }));
  };
  const told = pointed && tip.show(pointed.at);
  const x = pointed ? plot.x(pointed.at) : 0;
  const width = chart?.clientWidth ?? 0;
  return (
    <g
      onPointerMove={point}
      onPointerDown={point}
      onPointerLeave={({ pointerType }) => pointerType === 'mouse' && setPointed(undefined)}
    >
      <rect
        x={plot.left}
        y={plot.top}
        width={Math.max(0, plot.right - plot.left)}
        height={Math.max(0, plot.bottom - plot.top)}
        fill="transparent"
      />
      {children}
      {told && <line className="chart__pointer" x1={x} x2={x} y1={plot.top} y2={plot.bottom} />}
      {told &&
        chart?.parentElement &&
        createPortal(
          <div className="chart__tips" style={{ flexDirection: x < width / 2 ? 'row' : 'row-reverse' }}>
            <i style={{ flexBasis: Math.min(x, width - x) + 12 }} />
            <TipBox>{told}</TipBox>
          </div>,
          chart.parentElement,
        )}
    </g>
  );
}

/** Moves up as far as it would reach below the window. */
function TipBox({ children }: { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const tip = box.current;
    if (!tip) return;
    tip.style.translate = '';
    const { top, bottom } = tip.getBoundingClientRect();
    const below = Math.min(bottom - window.innerHeight, top) + edge;
    if (below > 0) tip.style.translate = `0 ${-below}px`;
  });
  return (
    <div ref={box} className="chart__tip">
      {children}
    </div>
  );
}

/** What stays free around it, in px. */
const edge = 8;

function nearest(places: readonly number[], distance: (place: number) => number): number | undefined {
  let [best, least]: [number | undefined, number] = [undefined, Number.POSITIVE_INFINITY];
  for (const place of places) {
    const away = distance(place);
    if (away < least) [best, least] = [place, away];
  }
  return best;
}

/** More of them stand side by side. */
const mostBelowEachOther = 12;

/** A heading and its figures. */
export const TipRows = ({ title, rows }: { title: string; rows: readonly (readonly [string, string])[] }) => (
  <>
    <strong>{title}</strong>
    <dl className={rows.length > mostBelowEachOther ? 'chart__tip-columns' : undefined}>
      {rows.map(([name, figure], index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a series is its position, two may have one name
        <div key={index}>
          <dt>{name}</dt>
          <dd>{figure}</dd>
        </div>
      ))}
    </dl>
  </>
);
