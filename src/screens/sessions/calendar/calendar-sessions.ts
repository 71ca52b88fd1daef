import { useState } from 'react';
import { TimeUtils } from '../../../model/roster/time-utils.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { reasonOf } from '../../../platform/failure';
import { server } from '../../../platform/server.client';
import { notify } from '../../../ui/notice';

const shifted = ['date', 'createdAt', 'startedAt', 'completedAt'] as const;

const later = (session: TeamSessionDoc, deltaTime: number): TeamSessionDoc =>
  TimeUtils.adjustTimesForFieldsOfObject({ deltaTime, fields: shifted, obj: session });

interface Change {
  teamSessionId: string;
  deltaTime: number;
  move: boolean;
  includeTags?: boolean;
}

/** Answers the copy, or how many sessions were moved. */
const changeTeamSessionDate = (change: Change): Promise<unknown> => server().call('changeTeamSessionDate', change);

/** The sessions on the calendar, and what the coach does to them there. */
export function useCalendarSessions(loaded: readonly TeamSessionDoc[]) {
  const [sessions, setSessions] = useState(loaded);
  const shift = (id: string, deltaTime: number) =>
    setSessions((all) => all.map((session) => (session._id === id ? later(session, deltaTime) : session)));

  return {
    sessions,

    async copy(teamSessionId: string, deltaTime: number, includeTags: boolean): Promise<void> {
      const failure = 'The session could not be copied. Please try again.';
      try {
        const copy = await changeTeamSessionDate({ teamSessionId, deltaTime, move: false, includeTags });
        if (isSession(copy)) setSessions((all) => [...all, copy]);
        else notify(failure);
      } catch (error) {
        console.error(error);
        notify(reasonOf(error, failure));
      }
    },

    /** Shows it at its new place at once. It goes back when the server doesn't have it there. */
    async move(teamSessionId: string, deltaTime: number): Promise<void> {
      const failure = 'The session could not be moved. Please try again.';
      shift(teamSessionId, deltaTime);
      const putBack = (reason: string) => {
        shift(teamSessionId, -deltaTime);
        notify(reason);
      };
      try {
        const answer = await changeTeamSessionDate({ teamSessionId, deltaTime, move: true });
        if (!answer) putBack(failure);
      } catch (error) {
        console.error(error);
        putBack(reasonOf(error, failure));
      }
    },

    remove: (teamSessionId: string) => setSessions((all) => all.filter(({ _id }) => _id !== teamSessionId)),
  };
}

const isSession = (answer: unknown): answer is TeamSessionDoc =>
  typeof answer === 'object' && answer !== null && '_id' in answer;
