import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { account } from '../../../platform/server.client';
import { notify } from '../../../ui/notice';
import { type RunInputs, SessionRun } from './session-run';

export const sessionIsOver = 'Session has completed';

/** Whose session was on show last. On a field without a network a coach who comes back to it goes on with its drills. */
let last: { of: string; run: SessionRun } | undefined;

/** The session of the screen's path, followed while the screen is there. When it is ended here the screen closes. */
export function useSessionRun(inputs: Omit<RunInputs, 'onEndTeamSession' | 'onEndedElsewhere'>): SessionRun {
  const [run] = useState(() => {
    const opened = new SessionRun({
      ...inputs,
      onEndTeamSession() {
        last = undefined;
        notify(sessionIsOver);
        router.back();
      },
      onEndedElsewhere: () => notify(sessionIsOver),
    });
    const of = `${account.userId} ${inputs.teamId} ${inputs.teamSessionId}`;
    if (last?.of === of) opened.goOnFrom(last.run);
    last = { of, run: opened };
    return opened;
  });
  useEffect(() => run.open(), [run]);
  return run;
}
