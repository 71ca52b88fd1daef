/*
 * Builds the overflow menu of a session's card from the shared report and export actions, with
 * editing put second and refreshing last.
 */
import { goTo } from '../../../frame/navigation';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { OverflowMenu } from '../../../ui/overflow-menu';
import { exportActions, perform, reportActions, type SessionAction } from '../session-actions';

interface OptionsInputs {
  teamSession: TeamSessionDoc;
  onRefresh: () => void;
}

/** What a coach can do with a session of the list. */
export function TeamSessionCardOptions({ teamSession, onRefresh }: OptionsInputs) {
  const { _id: teamSessionId, completedAt } = teamSession;
  // The first of the joined actions is taken apart so that editing can follow it.
  const [viewReport, ...others] = [...reportActions, ...exportActions].map(
    (action: SessionAction) => [action.text, () => void perform(action, teamSession)] as const,
  );
  const edit = () => goTo(completedAt ? 'TEAM_SESSION_EDIT_WITH_TAGS' : 'TEAM_SESSION_EDIT', { teamSessionId });
  const entries = [...(viewReport ? [viewReport] : []), ['Edit Session', edit] as const, ...others];
  // The texts serve as keys, so two entries with the same text would become one.
  return <OverflowMenu items={{ ...Object.fromEntries(entries), 'Refresh Data': onRefresh }} />;
}
