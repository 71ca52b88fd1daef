import type { ReactNode } from 'react';
import { goTo, router } from '../../../frame/navigation';
import { isOn, type OtherSession, otherSessionThere, type TeamSessionDoc } from '../../../model/sessions/sessions';
import { Failure } from '../../../platform/failure';
import { documents } from '../../../platform/server.client';
import { saidTime } from '../../../platform/time/said-time';
import { dayOf } from '../../../platform/time/zones';
import { fromText } from '../../../platform/values';
import { closeNotice } from '../../../ui/notice';
import { useQuestion } from '../../../ui/question';
import { viewerZone } from '../../../ui/zones';
import { stopSession } from './stop-session';

/** Whatever begins a session takes the data of its hours. Where another session has them, the coach is asked first. */

/**
 * Stores a start. With `alone` the server refuses it while another session has the hours. Answers `null` where the coach has
 * then decided otherwise.
 */
type Start = <T>(teamId: string, begin: (alone: boolean) => Promise<T>, about?: About) => Promise<T | null>;

interface About {
  /** The other session, where the page knows of it already. */
  known?: OtherSession | undefined;
  /** When the new one began, if that isn't now. It may begin before it is asked about. */
  readonly from?: Date | undefined;
}

/** Another session that runs, as far as the page knows: the server tells it of each start. */
export const otherRunning = (teamId: string, teamSessionId: string): OtherSession | undefined =>
  documents<TeamSessionDoc>('teamSessions')
    .find({ teamId, _id: { $ne: teamSessionId } }, { sort: { startedAt: -1 } })
    .find(isOn);

const stopIt = 'Stop It and Start This One';
const anyway = 'Create Anyway';

/** A session that is over takes nothing but its hours: what runs can go on beside it. The dialog belongs into the screen. */
export function useLoneStart({ isOver = false } = {}): [start: Start, dialog: ReactNode] {
  const [ask, dialog] = useQuestion();

  /** How to go on: try once more, or whatever else is there. */
  const settle = async (teamId: string, other: OtherSession, from?: Date): Promise<'again' | 'anyway' | null> => {
    closeNotice();
    const teamSessionId = other._id;
    const runs = isOn(other);
    const [lookAtIt, goOn] = [runs ? 'Go There' : 'Open It', runs && !isOver ? stopIt : anyway];
    const undone = `The session was not ${isOver ? 'created' : 'started'}.`;
    const choice = await ask({ ...toldOf(other), choices: [lookAtIt, goOn], undone });
    if (choice === lookAtIt && runs) router.go(`/liveteamstats/session/${teamSessionId}`);
    else if (choice === lookAtIt) goTo('TEAM_SESSION_EDIT_WITH_TAGS', { teamSessionId });
    if (choice !== goOn) return null;
    if (goOn === anyway) return 'anyway';
    // No minute belongs to both. One that has begun since is stopped now.
    const isBefore = from && other.startedAt && other.startedAt < from;
    await stopSession({ teamId, teamSessionId, ...(isBefore && { endDate: from }) });
    return 'again';
  };

  const start: Start = async (teamId, begin, about = {}) => {
    let other = about.known;
    for (;;) {
      const next = other && (await settle(teamId, other, about.from));
      if (next === null) return null;
      try {
        return await begin(next !== 'anyway');
      } catch (error) {
        other = otherIn(error);
        if (!other) throw error;
      }
    }
  };
  return [start, dialog];
}

const otherIn = (error: unknown): OtherSession | undefined =>
  error instanceof Failure && error.error === otherSessionThere && error.details
    ? (fromText(error.details) as OtherSession)
    : undefined;

/** Such as 'The practice “Set pieces”'. */
function nameOf({ type, notes }: OtherSession): string {
  const [line = ''] = (notes ?? '').trim().split('\n');
  const short = line.length > 60 ? `${line.slice(0, 60).replace(/\s+\S*$/, '')}…` : line;
  return `The ${type || 'session'}${short && ` “${short}”`}`;
}

export function toldOf(other: OtherSession): { title: string; text: string } {
  const zone = viewerZone();
  const [from, to] = [other.startedAt ?? new Date(), other.completedAt];
  const isToday = dayOf(from, zone) === dayOf(new Date(), zone);
  const start = saidTime(from, isToday ? 'h:mm a' : 'MMM D @ h:mm a', zone);
  if (!to) {
    return {
      title: 'Another session is running',
      text: `${nameOf(other)} has been running since ${start}. Two sessions at once would share their data.`,
    };
  }
  return {
    title: 'There is already a session at this time',
    text: `${nameOf(other)} was from ${start} to ${saidTime(to, 'h:mm a', zone)}. The data of these hours would go over to the new session.`,
  };
}
