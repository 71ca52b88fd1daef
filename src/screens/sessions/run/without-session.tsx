import { observer } from 'mobx-react-lite';
import { Empty, Failed } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { sessionIsGone } from '../session-gone';
import type { SessionRun } from './session-run';

/** What stands in the place of a session that isn't here yet, or no longer. */
export const WithoutSession = observer(function WithoutSession({ run }: { run: SessionRun }) {
  if (run.isGone) return <Empty>{sessionIsGone}</Empty>;
  return run.failed ? <Failed retry={run.look}>The session could not be loaded.</Failed> : <LoadingIndicator />;
});
