import { dayLength } from '../../platform/time/spans';
import type { Stretch } from '../packets/stamping.server';
import type { SessionTagRecord, TeamSessionDoc } from './sessions';

/** When a session's packets were measured. A session that nobody stops doesn't take what follows for ever. */
export function spanOf({ startedAt, completedAt }: TeamSessionDoc, now = Date.now()): { from: number; to: number } {
  const from = startedAt?.getTime() ?? 0;
  return { from, to: startedAt ? Math.min(completedAt?.getTime() ?? now, from + dayLength) : 0 };
}

/**
 * A session's time, cut where drills begin and end. Where drills overlap the later one of the list counts. A session that
 * is still running takes no packets of others, but its drills do.
 */
export function stretchesOf(session: TeamSessionDoc, now = Date.now()): Stretch[] {
  const { from, to } = spanOf(session, now);
  const drills = (session.tags ?? []).flatMap((drill) => {
    const span = spanOfDrill(drill, session, now);
    const [start, end] = [Math.max(from, span.from), Math.min(to, span.to)];
    return start < end ? { drill, start, end } : [];
  });
  const cuts = [...new Set([from, to, ...drills.flatMap(({ start, end }) => [start, end])])].sort((a, b) => a - b);
  return cuts.slice(1).flatMap((end, index) => {
    const start = cuts[index] ?? end;
    const during = drills.findLast((drill) => drill.start <= start && drill.end >= end);
    if (!during && !session.completedAt && !session.isActive) return [];
    return {
      from: start,
      to: end,
      drill: during?.drill ?? null,
      takesStamped: Boolean(during ?? session.completedAt),
    };
  });
}

function spanOfDrill({ startedAt, completedAt }: SessionTagRecord, session: TeamSessionDoc, now: number) {
  const from = startedAt?.getTime() ?? 0;
  const end = completedAt ?? session.completedAt;
  // A drill that has been running for a day was forgotten.
  const isOver = !startedAt || (!end && from + dayLength <= now);
  return { from, to: isOver ? 0 : (end?.getTime() ?? now) };
}
