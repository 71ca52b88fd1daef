import { useEffect, useEffectEvent } from 'react';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { useNow } from '../../../ui/kit/now';

/** Clocks tick in their own components, so that nothing else is drawn every second. */

const secondsFrom = (start: Date, end: Date | number) => Math.trunc((Number(end) - start.getTime()) / 1000);
export const clockText = (seconds: number) => TimeUtils.displaySecondsAsClock({ seconds });

/** How long the session has been running, or ran. */
export function TeamSessionClock({
  startedAt,
  completedAt,
}: {
  startedAt?: Date | undefined;
  completedAt?: Date | undefined;
}) {
  const now = useNow(Boolean(startedAt) && !completedAt);
  return (
    <div className="clock" role="timer" aria-label="Session time">
      {clockText(startedAt ? secondsFrom(startedAt, completedAt ?? now) : 0)}
    </div>
  );
}

interface CountdownInputs {
  startedAt: Date;
  /** Planned minutes. */
  duration: number;
  /** Called once, at the planned end. A drill that is past it already doesn't call. */
  onComplete: () => void;
}

const round = 2 * Math.PI * 35;

/** What is left of a drill, as a ring that empties. Past the planned end it counts on from the start, in red. */
export function Countdown({ startedAt, duration, onComplete }: CountdownInputs) {
  const now = useNow(true);
  const end = startedAt.getTime() + duration * 60_000;
  const complete = useEffectEvent(onComplete);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Timers stand still while a phone sleeps, so the clock is asked again and again.
    const wait = () => {
      const left = end - Date.now();
      timer = setTimeout(() => (Date.now() < end ? wait() : complete()), Math.min(left, 1000));
    };
    if (end >= Date.now()) wait();
    return () => clearTimeout(timer);
  }, [end]);

  const left = Math.ceil((end - now) / 1000);
  const isOver = left <= 0;
  const share = isOver ? 1 : left / (duration * 60);
  const text = clockText(isOver ? secondsFrom(startedAt, now) : left);
  return (
    <svg
      className="countdown"
      viewBox="0 0 80 80"
      fill="none"
      strokeWidth="9"
      role="timer"
      aria-label={isOver ? 'Overtime' : 'Time left'}
    >
      <circle cx="40" cy="40" r="35" stroke="var(--track)" />
      <circle
        cx="40"
        cy="40"
        r="35"
        stroke={isOver ? 'var(--red)' : 'var(--green)'}
        strokeWidth={isOver ? 10 : undefined}
        strokeDasharray={`${share * round} ${round}`}
        transform="rotate(-90 40 40)"
      />
      <text x="40" y="40" dy="0.35em" textAnchor="middle" fill="var(--ink)" fontSize={text.length > 5 ? 15 : 20}>
        {text}
      </text>
    </svg>
  );
}
