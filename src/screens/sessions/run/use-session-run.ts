import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { notify } from '../../../ui/notice';
import { type RunInputs, SessionRun } from './session-run';

/** The session of the screen's path, followed while the screen is there. When it is ended here the screen closes. */
export function useSessionRun(inputs: Omit<RunInputs, 'onEndTeamSession'>): SessionRun {
  const [run] = useState(
    () =>
      new SessionRun({
        ...inputs,
        onEndTeamSession() {
          notify('Session has completed');
          router.back();
        },
      }),
  );
  useEffect(() => run.open(), [run]);
  return run;
}
