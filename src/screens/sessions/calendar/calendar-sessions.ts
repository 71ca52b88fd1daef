import { useState } from 'react';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { startOf, type TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import type { Loaded } from '../../../ui/kit/loaded';
import { save } from '../../../ui/kit/saving';
import { sessionIsGone } from '../session-gone';

type Sessions = readonly TeamSessionDoc[];

const shifted = ['date', 'createdAt', 'startedAt', 'completedAt'] as const;

const later = (session: TeamSessionDoc, deltaTime: number): TeamSessionDoc =>
  TimeUtils.adjustTimesForFieldsOfObject({ deltaTime, fields: shifted, obj: session });

/** Where somebody has dropped a session. Another coach may have moved it meanwhile: what was dropped is what was shown then. */
export interface Drop {
  teamSessionId: string;
  shownStart: Date;
  deltaTime: number;
}

/** Answers 0 for a session that is gone, and nothing when the server has refused. */
async function send(asked: Drop & { move: boolean; includeTags?: boolean }) {
  const answer = await TeamSession.changeTeamSessionDate(asked);
  return answer === null ? 0 : answer;
}

/** The sessions on the calendar, and what the coach does to them there. */
export function useCalendarSessions(loaded: Sessions, reload: Loaded<Sessions>['reload']) {
  const [held, setHeld] = useState({ loaded, sessions: loaded });
  if (held.loaded !== loaded) setHeld({ loaded, sessions: loaded });
  const change = (by: (sessions: Sessions) => Sessions) =>
    setHeld((before) => ({ ...before, sessions: by(before.sessions) }));
  const putAt = (id: string, start: Date) =>
    change((all) =>
      all.map((session) => (session._id === id ? later(session, Number(start) - Number(startOf(session))) : session)),
    );

  return {
    sessions: held.sessions,

    async copy(drop: Drop, includeTags: boolean): Promise<void> {
      const add = async () => {
        const copy = await send({ ...drop, move: false, includeTags });
        if (typeof copy === 'object') change((all) => [...all.filter(({ _id }) => _id !== copy._id), copy]);
        return copy;
      };
      const isThere = await save(add, () => {}, 'The session could not be copied. Please try again.', sessionIsGone);
      if (!isThere) reload();
    },

    /** Shows it at its new place at once, and back at the old one when the server doesn't have it there. */
    async move(drop: Drop): Promise<void> {
      const { teamSessionId, shownStart, deltaTime } = drop;
      putAt(teamSessionId, new Date(shownStart.getTime() + deltaTime));
      const isThere = await save(
        () => send({ ...drop, move: true }),
        () => {},
        'The session could not be moved. Please try again.',
        sessionIsGone,
      );
      if (isThere) return;
      putAt(teamSessionId, shownStart);
      // When the network broke it may have moved all the same.
      reload();
    },

    remove: (teamSessionId: string) => change((all) => all.filter(({ _id }) => _id !== teamSessionId)),
  };
}
