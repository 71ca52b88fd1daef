/*
 * Shows one group on three cards: its breakdown by colour, its mental and physical scores, and its
 * completed surveys. `GetGroupSummaryData` fetches all three together, and the container picks
 * what to show from the answer: an invitation to add players, a notice that there is no such
 * group, or the cards. Each card leads on to a screen of the same group.
 */
import { observer } from 'mobx-react-lite';
import { masterController } from '../../../frame/master-controller';
import { goTo } from '../../../frame/navigation';
import type { GroupBreakdownRecord, SurveyCompletionRecord } from '../../../model/wellness/breakdowns';
import { GroupScores } from '../../../model/wellness/group-scores.client';
import { Card } from '../../../ui/kit/card';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { NoGroup } from '../../roster/missing';
import { MentalVsPhysicalCard, NoPlayersCard, SurveyCompletionCard } from '../team-summary/wellness-cards';
import { ColorCountsView } from './color-counts';

interface OfGroup {
  userId: string;
  groupId: string;
  teamId: string;
}

/** Everything that one look at a group shows. A group that is gone has nothing. */
export async function GetGroupSummaryData(of: OfGroup) {
  // The requests run side by side, and one failure fails the whole: the screen never shows some
  // cards without the others.
  const [groupBreakdown, mentalVsPhysical, surveyCompletion] = await Promise.all([
    GroupScores.getGroupBreakdownData(of),
    GroupScores.getGroupMentalVsPhysicalData(of),
    GroupScores.getGroupMissedSurveysData(of),
  ]);
  return { groupBreakdown, mentalVsPhysical, surveyCompletion };
}

/** A group at a glance. Each card leads to the screen that explains it. */
export const GroupSummaryContainer = observer(function GroupSummaryContainer() {
  // Read inside the observer, so that choosing another group renders again and loads with the new
  // ids.
  const { userId, teamId, groupId } = masterController;
  const summary = useLoadedOf({ userId, teamId, groupId }, GetGroupSummaryData);
  return (
    <LoadedView of={summary} failure="The group could not be loaded.">
      {({ groupBreakdown, mentalVsPhysical, surveyCompletion }) => {
        // Comes before the check for a missing group, so that a count of zero leads to adding a
        // player. A missing completion record isn't zero and goes on to the next check.
        if (surveyCompletion?.totalPlayerCount === 0) {
          return (
            <div className="home">
              <NoPlayersCard onTouchTap={() => goTo('ADD_PLAYER')} />
            </div>
          );
        }
        if (!groupBreakdown || !surveyCompletion) return <NoGroup />;
        // Returns a handler and doesn't navigate itself, so it can be called while rendering.
        const go = (key: 'GROUP_PLAYER_LIST' | 'GROUP_AVERAGE_SCORES' | 'GROUP_SURVEYS_MISSED') => () =>
          goTo(key, { groupId });
        return (
          <div className="home">
            <GroupBreakdownCard breakdown={groupBreakdown} onTouchTap={go('GROUP_PLAYER_LIST')} />
            <MentalVsPhysicalCard {...mentalVsPhysical} onTouchTap={go('GROUP_AVERAGE_SCORES')} />
            <GroupSurveyCompletionCard
              {...surveyCompletion}
              groupName={groupBreakdown.groupDoc.groupName}
              onTouchTap={go('GROUP_SURVEYS_MISSED')}
            />
          </div>
        );
      }}
    </LoadedView>
  );
});

const GroupBreakdownCard = (inputs: { breakdown: GroupBreakdownRecord; onTouchTap: () => void }) => {
  const { groupDoc } = inputs.breakdown;
  return (
    <Card
      className="home__breakdown"
      title={`${groupDoc.groupName} Breakdown`}
      note={`(${groupDoc.players.length} total players)`}
      onTouchTap={inputs.onTouchTap}
    >
      <ColorCountsView {...inputs.breakdown} />
    </Card>
  );
};

/**
 * Everything but the name passes through unchanged, `onTouchTap` included. An empty name becomes
 * "Untitled Group".
 */
const GroupSurveyCompletionCard = ({
  groupName,
  ...completion
}: SurveyCompletionRecord & { groupName: string; onTouchTap: () => void }) => (
  <SurveyCompletionCard
    {...completion}
    title={
      <>
        Number of {groupName || 'Untitled Group'}
        <br />
        with Completed Surveys
      </>
    }
  />
);
