import { useState } from 'react';
import { TimeUtils } from '../../../model/roster/time-utils.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import type { Loaded } from '../../../ui/kit/loaded';
import { save } from '../../../ui/kit/saving';

type Sessions = readonly TeamSessionDoc[];

const shifted = ['date', 'createdAt', 'startedAt', 'completedAt'] as const;

const later = (session: TeamSessionDoc, deltaTime: number): TeamSessionDoc =>
  TimeUtils.adjustTimesForFieldsOfObject({ deltaTime, fields: shifted, obj: session });

/** The sessions on the calendar, and what the coach does to them there. */
export function useCalendarSessions(loaded: Sessions, reload: Loaded<Sessions>['reload']) {
  const [held, setHeld] = useState({ loaded, sessions: loaded });
  if (held.loaded !== loaded) setHeld({ loaded, sessions: loaded });
  const change = (by: (sessions: Sessions) => Sessions) =>
    setHeld((before) => ({ ...before, sessions: by(before.sessions) }));
  const shift = (id: string, deltaTime: number) =>
    change((all) => all.map((session) => (session._id === id ? later(session, deltaTime) : session)));

  return {
    sessions: held.sessions,

    async copy(teamSessionId: string, deltaTime: number, includeTags: boolean): Promise<void> {
      const send = async () => {
        const copy = await TeamSession.changeTeamSessionDate({ teamSessionId, deltaTime, move: false, includeTags });
        if (!copy || typeof copy === 'number') return undefined;
        change((all) => [...all, copy]);
        return copy;
      };
      const isThere = await save(send, () => {}, 'The session could not be copied. Please try again.');
      if (!isThere) reload();
    },

    /** Shows it at its new place at once, and back at the old one when the server doesn't have it there. */
    async move(teamSessionId: string, deltaTime: number): Promise<void> {
      shift(teamSessionId, deltaTime);
      const send = async () =>
        (await TeamSession.changeTeamSessionDate({ teamSessionId, deltaTime, move: true })) ?? undefined;
      const isThere = await save(send, () => {}, 'The session could not be moved. Please try again.');
      if (isThere) return;
      shift(teamSessionId, -deltaTime);
      // When the network broke it may have moved all the same.
      reload();
    },

    remove: (teamSessionId: string) => change((all) => all.filter(({ _id }) => _id !== teamSessionId)),
  };
}
