import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useCallback, useEffect, useState } from 'react';
import { useKeptListOf } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { useSubscriptions } from '../../../frame/subscriptions';
import { players } from '../../../model/people/records.client';
import { Group } from '../../../model/roster/group.client';
import { LoadedView } from '../../../ui/kit/loaded';
import { checkOnboardingComplete, completeOnboarding } from '../../onboarding/complete-onboarding';
import { SettingsTooltip } from '../../onboarding/settings-tooltip';
import { stopsToSend } from '../../sessions/run/stop-session';
import { GetTeamSummaryData } from './team-summary-data';
import { HomeWithoutTeam, TeamSummaryView } from './team-summary-view';

/** The coach's home screen. It shows at once what it showed last, and follows the players' answers while it is open. */
export const TeamSummaryContainer = observer(function TeamSummaryContainer() {
  const { userId, teamId, user } = masterController;
  const of = { userId: user && userId, teamId };
  const summary = useKeptListOf('summary', of, GetTeamSummaryData, { about: 'sessions' });
  const summarizedTeamId = summary.answer || summary.failed ? teamId : null;
  // The players' records, which are many, come from now on.
  useEffect(() => masterController.set({ summarizedTeamId }), [summarizedTeamId]);
  useNewAnswers(summarizedTeamId, summary.reload);
  // A session that was stopped without a network ends here when the server hears of it.
  useEffect(() => reaction(stopsToSend, (now, before) => now < before && summary.reload()), [summary.reload]);
  const groups = teamId ? Group.getTotalGroupCountForTeam(teamId) : 0;
  // The own record is complete once the teams are known too.
  if (user && !teamId) return <HomeWithoutTeam />;
  return (
    <LoadedView of={summary} failure="The team summary could not be loaded.">
      {(record) => (
        <>
          <TeamSummaryView summary={{ ...record, teamGroups: { totalCount: groups } }} />
          {teamId && <SettingsHint key={teamId} teamId={teamId} />}
        </>
      )}
    </LoadedView>
  );
});

/** Milliseconds between two looks at the server, however many players answer at once. */
const pause = 3000;

/** Milliseconds by which the clocks of phones and server may differ. */
const clockDifference = 5000;

/** The players' records change with each survey that is answered, once all of them are here; the page hears of it by itself. */
function useNewAnswers(teamId: string | null, reload: () => void): void {
  const complete = useSubscriptions(['getMyPlayers', teamId]);
  const [opened] = useState(Date.now);
  useEffect(() => {
    if (!teamId || !complete) return undefined;
    const times = () =>
      players()
        .find({ teams: teamId })
        .map(({ latestSurveyResponses = {} }) =>
          Object.values(latestSurveyResponses).map(({ updated }) => Number(updated)),
        );
    // An answer may have come after the summary was worked out, and before the records were read.
    const fireImmediately = times()
      .flat()
      .some((time) => time > opened - clockDifference);
    return reaction(() => times().join(';'), reload, { delay: pause, fireImmediately });
  }, [teamId, complete, opened, reload]);
}

/** Shows where the settings are, until a coach of the team has seen it. */
function SettingsHint({ teamId }: { teamId: string }) {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    let here = true;
    checkOnboardingComplete({ teamId })
      // Only an exact no counts: a refused question says nothing.
      .then((complete) => here && setShown(complete === false))
      .catch((error) => console.error(error));
    return () => {
      here = false;
    };
  }, [teamId]);
  const dismiss = useCallback(async () => {
    await completeOnboarding({ teamId }).catch((error) => console.error(error));
    setShown(false);
  }, [teamId]);
  return isShown && <SettingsTooltip onDismiss={dismiss} />;
}
