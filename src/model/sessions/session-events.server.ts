import { Happening } from '../../platform/happening.server';
import type { TeamSessionDoc } from './sessions';
import type { SessionOfTeam } from './stored-session.server';

/** What happens to sessions, for those who keep something of theirs, such as figures and reports. */

/** Somebody has stopped it. */
export const sessionIsOver = new Happening<SessionOfTeam>();

/** Its times, drills or packets are no longer what they were, or it is gone. More of it mostly follows, but not when `settled`. */
export const sessionChanged = new Happening<SessionOfTeam & { settled?: boolean }>();

/** A new session begins with what the other one has. */
export const sessionCopied = new Happening<{ from: string; to: string }>();

/** It is over, and all its packets have their stamps. With `sendReport` the coach wants to have its report now. */
export const sessionStamped = new Happening<{
  session: TeamSessionDoc;
  coachId: string | null;
  sendReport: boolean;
}>();
