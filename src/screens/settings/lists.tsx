/*
 * Shows a team's coaches, groups, surveys and the way surveys reach its players. Each list takes
 * the same path: it subscribes to the team's records, reads them from the model for the signed-in
 * account, and draws one row for each. The subscription tells only whether the records have
 * arrived; the rows come from the model. List decides between rows, a hint that there are none and
 * the loading sign, and SurveyDelivery makes the same choice for its table.
 */
import Button from '@mui/material/Button';
import type { ReactNode } from 'react';
import { withTeam } from '../../frame/for-team';
import { goTo } from '../../frame/navigation';
import { NoGroups } from '../../frame/no-groups';
import { useSubscriptions } from '../../frame/subscriptions';
import { OtherCoaches } from '../../model/coaches/other-coaches.client';
import { coachNameOf, listedNameOf, type PlayerDoc } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { Survey } from '../../model/surveys/survey.client';
import { nationalDigits } from '../../platform/phone-number';
import { account } from '../../platform/server.client';
import { saidTime } from '../../platform/time/said-time';
import { PlainTable } from '../../ui/kit/plain-table';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { headCoachZone } from '../../ui/zones';
import './lists.css';

/** The lists behind the entries of the settings. They follow what other devices change. */

interface ListInputs {
  /**
   * Matters only while there are no children: it tells a list that is empty from one that hasn't
   * arrived.
   */
  ready: boolean;
  /** Stands there without any entry. */
  none: ReactNode;
  children: ReactNode[];
}

const List = ({ ready, none, children }: ListInputs) => {
  // Rows come before readiness, so records already at hand are shown while the subscription is
  // still loading. The hint for an empty list waits for ready, or it would flash up at each first
  // load.
  if (children.length > 0) return <div className="card card--flush card--page">{children}</div>;
  return ready ? none : <LoadingIndicator />;
};

export const OtherCoachesList = withTeam(function OtherCoachesList({ teamId }) {
  const ready = useSubscriptions(['getOtherCoachesForTeam', teamId]);
  // May give nothing at all, which the fallback to an empty array below treats like a team without
  // other coaches.
  const ocDocs = OtherCoaches.getOtherCoaches({ adminCoachId: account.userId, teamId });
  return (
    <List
      ready={ready}
      none={
        <Empty action={<Button onClick={() => goTo('COACH_SETTINGS_ADDITIONAL_COACHES_ADD')}>Add New Coach</Button>}>
          No other coach has access to this team yet.
        </Empty>
      }
    >
      {(ocDocs ?? []).map((coach) => (
        <Row key={coach._id} onTouchTap={() => goTo('COACH_SETTINGS_ADDITIONAL_COACHES_EDIT', { coachId: coach._id })}>
          {coachNameOf(coach)}
        </Row>
      ))}
    </List>
  );
});

export const CoachSettingsGroups = withTeam(function CoachSettingsGroups({ teamId }) {
  // The subscription covers the team, while the query below also narrows by the signed-in account.
  // The count beside each name is the length of the group's own list of players.
  const ready = useSubscriptions(['getMyGroups', teamId]);
  const myGroups = Group.getMyGroups(account.userId, teamId);
  return (
    <List ready={ready} none={<NoGroups />}>
      {myGroups.map(({ _id, groupName, players }) => (
        <Row
          key={_id}
          side={<span className="settings-list__count">{players.length}</span>}
          onTouchTap={() => goTo('COACH_SETTINGS_GROUPS_EDIT', { groupId: _id })}
        >
          {groupName}
        </Row>
      ))}
    </List>
  );
});

/** One survey or question of a list. */
export const SurveyListItem = ({ questionTitle, onTouchTap }: { questionTitle: string; onTouchTap: () => void }) => (
  <Row onTouchTap={onTouchTap}>{questionTitle}</Row>
);

export const CoachSettingsSurveys = withTeam(function CoachSettingsSurveys({ teamId }) {
  const ready = useSubscriptions(['getMySurveys', teamId]);
  // Must come before the second subscription, which takes its ids from here. The ids are empty at
  // first and grow as surveys arrive, so that subscription is asked for again with the new list.
  const mySurveys = Survey.getSurveysForUser(account.userId, teamId);
  // The editor needs the questions: they are on their way when a survey is tapped.
  useSubscriptions(['getSurveysAndQuestions', mySurveys.map(({ _id }) => _id), teamId]);
  return (
    <List ready={ready} none={<Empty>This team has no surveys.</Empty>}>
      {mySurveys.map(({ _id, title }) => (
        <SurveyListItem
          key={_id}
          questionTitle={title}
          onTouchTap={() => goTo('COACH_SETTINGS_SURVEYS_EDIT', { surveyId: _id })}
        />
      ))}
    </List>
  );
});

/** The day of the latest survey that the player has completed, whichever it was. */
function lastSurvey({ latestSurveyResponses = {} }: PlayerDoc): string {
  // A response without a completed survey yields an empty array, which flatMap drops, so only real
  // times in milliseconds remain. A player without any responses starts from an empty object and
  // ends with no times.
  const times = Object.values(latestSurveyResponses).flatMap(
    ({ lastCompleteSurveyInstance }) => lastCompleteSurveyInstance?.getTime() ?? [],
  );
  // The check on length is needed because Math.max of nothing is -Infinity, which makes an invalid
  // date. The zone of the head coach decides the day: completions on March 3 and March 5, 2026 in
  // that zone give "03/05/26".
  return times.length > 0 ? saidTime(new Date(Math.max(...times)), 'MM/DD/YY', headCoachZone()) : '';
}

/** How surveys reach each player, and when the last one came back. */
export const SurveyDelivery = withTeam(function SurveyDelivery({ teamId }) {
  const ready = useSubscriptions(['getMyPlayers', teamId]);
  const myPlayers = Player.getMyPlayers(account.userId, teamId);
  // Works like List, with the same three outcomes, but a table takes its rows as data and not as
  // children.
  if (myPlayers.length === 0) {
    const add = <Button onClick={() => goTo('ADD_PLAYER')}>Add New Player</Button>;
    return ready ? <Empty action={add}>This team has no players yet.</Empty> : <LoadingIndicator />;
  }
  // The method is "App" for a player with push, even if there is a phone number too. Otherwise it
  // is "Text" if the number has national digits, and an empty cell if it has none.
  return (
    <div className="card card--flush card--page">
      <PlainTable
        columns={['Name', 'Method', 'Last Completion']}
        rows={myPlayers.map((player) => ({
          id: player._id,
          cells: [
            listedNameOf(player),
            player.push ? <strong key="app">App</strong> : nationalDigits(player.cellPhone ?? '') && 'Text',
            lastSurvey(player),
          ],
        }))}
      />
    </div>
  );
});
