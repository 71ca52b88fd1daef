import { startDrill, stopAllDrills, stopDrill } from '../../../model/sessions/drills';
import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { outbox } from '../../../platform/outbox.client';
import { notify } from '../../../ui/notice';
import { sessionIsGone } from '../session-gone';

/**
 * A coach taps from drill to drill on a field where the network comes and goes. Each tap counts at its own moment, shows at
 * once, and stays on the device until the server has it.
 */

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

interface DrillTap extends OfSession {
  /** `end` stops the session with the drill. */
  does: 'start' | 'stop' | 'end';
  tag: { _id: string; sequence?: number | undefined };
  at: Date;
}

const kind = 'drill-tap';

type Listener = (tags: SessionTagRecord[]) => void;
let last: { teamSessionId: string; hear: Listener } | undefined;

/**
 * Hears what the session's drills are after each tap that the server has taken, before the tap itself is forgotten. So it
 * does until another screen shows a session: the coach may come back to this one.
 */
export function followTaps(teamSessionId: string, hear: Listener): void {
  last = { teamSessionId, hear };
}

outbox.handle<DrillTap>(kind, {
  isPersonal: true,
  async send(tap) {
    const tags = await (tap.does === 'start' ? started(tap) : stopped(tap));
    if (tags && last?.teamSessionId === tap.teamSessionId) last.hear(tags);
    return tags !== undefined;
  },
  async refused({ teamId, teamSessionId }) {
    const session = await TeamSession.getTeamSessionById({ teamId, teamSessionId }).catch(() => undefined);
    notify(session === null ? sessionIsGone : 'The tag could not be changed. Please try again.');
  },
});

const started = ({ teamId, teamSessionId, tag, at }: DrillTap) =>
  TeamSession.startTeamSessionTag({ teamId, teamSessionId, tag: { ...tag, startedAt: at } });

const stopped = ({ teamId, teamSessionId, tag, at, does }: DrillTap) =>
  TeamSession.stopTeamSessionTag({
    teamId,
    teamSessionId,
    tag: { ...tag, completedAt: at },
    completedTeamSessionAt: does === 'end' ? at : null,
  });

export const sendTap = (tap: DrillTap): void => outbox.put(kind, tap);

/** Taps that the server doesn't have yet. Observable. */
export const waitingTaps = (teamSessionId: string): readonly DrillTap[] =>
  outbox
    .waiting<DrillTap>(kind)
    .map(({ content }) => content)
    .filter((tap) => tap.teamSessionId === teamSessionId);

/** What the server will make of a tap. */
export function afterTap(tags: readonly SessionTagRecord[], { does, tag, at }: DrillTap): readonly SessionTagRecord[] {
  if (does === 'start') return startDrill(tags, tag, at) ?? tags;
  const after = stopDrill(tags, tag, at) ?? tags;
  return does === 'end' ? stopAllDrills(after, at) : after;
}
