import { useState } from 'react';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { startOf, type TeamSessionDoc } from '../../../model/sessions/sessions';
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

  /** Another coach may have moved it since it was loaded. What was dropped here is what is shown here. */
  const shown = (teamSessionId: string) => {
    const session = held.sessions.find(({ _id }) => _id === teamSessionId);
    return { teamSessionId, shownStart: session && startOf(session) };
  };

  return {
    sessions: held.sessions,

    async copy(teamSessionId: string, deltaTime: number, includeTags: boolean): Promise<void> {
      const asked = { ...shown(teamSessionId), deltaTime, move: false, includeTags };
      const send = async () => {
        const copy = await TeamSession.changeTeamSessionDate(asked);
        if (!copy || typeof copy === 'number') return undefined;
        change((all) => [...all, copy]);
        return copy;
      };
      const isThere = await save(send, () => {}, 'The session could not be copied. Please try again.');
      if (!isThere) reload();
    },

    /** Shows it at its new place at once, and back at the old one when the server doesn't have it there. */
    async move(teamSessionId: string, deltaTime: number): Promise<void> {
      const asked = { ...shown(teamSessionId), deltaTime, move: true };
      shift(teamSessionId, deltaTime);
      const send = async () => (await TeamSession.changeTeamSessionDate(asked)) ?? undefined;
      const isThere = await save(send, () => {}, 'The session could not be moved. Please try again.');
      if (isThere) return;
      shift(teamSessionId, -deltaTime);
      // When the network broke it may have moved all the same.
      reload();
    },

    remove: (teamSessionId: string) => change((all) => all.filter(({ _id }) => _id !== teamSessionId)),
  };
}
