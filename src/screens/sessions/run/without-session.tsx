import { observer } from 'mobx-react-lite';
import { Failed } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { SessionIsGone } from '../missing-session';
import type { SessionRun } from './session-run';

/** What stands in the place of a session that isn't here yet, or no longer. */
export const WithoutSession = observer(function WithoutSession({ run }: { run: SessionRun }) {
  if (run.isGone) return <SessionIsGone />;
  return run.failed ? <Failed retry={run.look}>The session could not be loaded.</Failed> : <LoadingIndicator />;
});
