import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { whenLettersAreHere } from './labels';
import './charts.css';

/** What a chart has to draw in, in px. */
export interface Room {
  width: number;
  height: number;
  /** The size of its letters, which follows the reader's own. */
  em: number;
}

export interface FrameInputs {
  /** What the chart says, for those who don't see it. */
  summary: string;
  /** In px, or as what is drawn needs it. */
  height: number | ((room: Pick<Room, 'width' | 'em'>) => number);
  /** What it takes where there is room: px or a CSS length. Without it all there is. */
  width?: number | string | undefined;
  id?: string | undefined;
  className?: string | undefined;
  /** It holds what can be tapped. */
  isActive?: boolean;
  children: (room: Room) => ReactNode;
}

/**
 * Gives a chart the room that it really has, and draws it anew when that changes. On paper, which nobody can measure in
 * time, the drawing shrinks as a whole.
 */
export function ChartFrame({ summary, height, width, id, className = '', isActive, children }: FrameInputs) {
  const box = useRef<SVGSVGElement>(null);
  const [room, setRoom] = useState({ width: 0, em: 12 });
  useLayoutEffect(() => {
    const svg = box.current;
    if (!svg) return undefined;
    const measure = () => {
      // A sheet that holds a lot shows all of it smaller, letters too.
      const width = svg.getBoundingClientRect().width / (svg.currentCSSZoom ?? 1);
      const found = { width, em: Number.parseFloat(getComputedStyle(svg).fontSize) };
      setRoom((known) => (known.width === found.width && known.em === found.em ? known : found));
    };
    const observer = new ResizeObserver(measure);
    observer.observe(svg);
    measure();
    whenLettersAreHere(() => setRoom((known) => ({ ...known })));
    return () => observer.disconnect();
  }, []);
  const own = typeof height === 'number' ? height : height(room);
  return (
    <div className="chart-box" style={{ maxWidth: width }}>
      <svg
        ref={box}
        id={id}
        className={`chart ${className}`.trim()}
        height={own}
        viewBox={room.width > 0 ? `0 0 ${room.width} ${own}` : undefined}
        preserveAspectRatio="xMinYMin meet"
        role={isActive ? 'group' : 'img'}
        aria-label={summary}
      >
        {room.width > 0 && children({ ...room, height: own })}
      </svg>
    </div>
  );
}
