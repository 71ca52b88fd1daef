import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { switchTeam } from '../../frame/coach-session';
import { masterController } from '../../frame/master-controller';
import { router } from '../../frame/navigation';
import { Team } from '../../model/roster/team.client';
import { TeamSession } from '../../model/sessions/team-session.client';
import { LoadedView, useLoaded } from '../../ui/kit/loaded';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { sessionIsGone } from './session-gone';

/** Which other team of the coach has the session; `null` for none. */
async function otherTeamWith(teamSessionId: string): Promise<string | null> {
  const { userId, teamId: current } = masterController;
  const others = Team.getTeamsForCoach({ coachId: userId }).filter(({ _id }) => _id !== current);
  const found = await Promise.all(
    others.map(({ _id: teamId }) => TeamSession.getTeamSessionById({ teamId, teamSessionId })),
  );
  return found.find(Boolean)?.teamId ?? null;
}

/**
 * Stands in the place of the path's session when the current team doesn't have it. A bookmark or a step back can name one of
 * another team than the coach looked at last: that team then becomes the current one, and its screen loads.
 */
export const SessionIsGone = observer(function SessionIsGone() {
  const { teamSessionId } = router.place.parameters;
  // After a reload the coach's teams take a moment to arrive.
  const other = useLoaded(masterController.user && teamSessionId, () => otherTeamWith(teamSessionId ?? ''));
  const { answer: teamId } = other;
  useEffect(() => {
    if (teamId) switchTeam(teamId);
  }, [teamId]);
  return (
    <LoadedView of={other} failure="The session could not be loaded.">
      {(found) => (found ? <LoadingIndicator /> : <Empty>{sessionIsGone}</Empty>)}
    </LoadedView>
  );
});
