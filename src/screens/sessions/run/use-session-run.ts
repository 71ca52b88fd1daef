import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { notify } from '../../../ui/notice';
import { type RunInputs, SessionRun } from './session-run';

const over = 'Session has completed';

/** The session of the screen's path, followed while the screen is there. When it is ended here the screen closes. */
export function useSessionRun(inputs: Omit<RunInputs, 'onEndTeamSession' | 'onEndedElsewhere'>): SessionRun {
  const [run] = useState(
    () =>
      new SessionRun({
        ...inputs,
        onEndTeamSession() {
          notify(over);
          router.back();
        },
        onEndedElsewhere: () => notify(over),
      }),
  );
  useEffect(() => run.open(), [run]);
  return run;
}
