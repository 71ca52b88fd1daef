/*
 * Lists the players who still have a survey to answer, for the whole team or for one group. Each
 * container loads through `useKeptListOf`, whose loader reduces the server's answer to the lists
 * that are shown. The team's view folds its players by group and all together, and holds in one
 * state which folds are open; the group's view is a flat list.
 */
import AssignmentIcon from '@mui/icons-material/Assignment';
import GroupIcon from '@mui/icons-material/Group';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { answerOf } from '../../../frame/answers';
import { withTeam } from '../../../frame/for-team';
import { useKeptListOf } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { fullNameOf, type PlayerDoc } from '../../../model/people/roster';
import { GroupScores } from '../../../model/wellness/group-scores.client';
import { TeamScores } from '../../../model/wellness/team-scores.client';
import { toggled } from '../../../ui/kit/choice-list';
import { Fold } from '../../../ui/kit/fold';
import { LoadedView } from '../../../ui/kit/loaded';
import { Row } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import './surveys-missed.css';

/** Players with an open survey of the last day. */

type MissingPlayer = Pick<PlayerDoc, 'firstName' | 'lastName' | 'cellPhone' | 'playerNumber'> & { lastSurvey: string };

/** Kiosk mode asks the same, and offers `others` their surveys too. */
export async function GetSurveysMissedData({ userId, teamId }: { userId: string; teamId: string }) {
  const answer = await answerOf(TeamScores.getPlayersMissingSurveys({ coachId: userId, teamId }));
  return { players: answer.playerDocs, groups: answer.groupDocs, others: answer.otherDocs };
}

/**
 * Gives players only, since a single group has nothing to fold.
 */
export async function GetGroupSurveysMissedData(of: { userId: string; teamId: string; groupId: string }) {
  const answer = await answerOf(GroupScores.getPlayersMissingSurveysForGroup(of));
  return { players: answer.playerDocs };
}

/**
 * "N/A" stands in `lastSurvey` for a player without any answer and gets a sentence of its own. A
 * missing number leaves just the "#".
 */
const PlayerRow = ({ player }: { player: MissingPlayer }) => (
  <Row
    icon={<AssignmentIcon color="disabled" fontSize="large" />}
    note={player.lastSurvey === 'N/A' ? 'No survey responses' : `Last Survey ${player.lastSurvey}`}
  >
    <strong>{`${fullNameOf(player)} - #${player.playerNumber ?? ''}`}</strong>
  </Row>
);

/**
 * One element for all the empty places, which is fine in React as it holds no state.
 */
const nobody = <Empty>Nobody has a survey to answer.</Empty>;

interface ViewInputs {
  players?: readonly MissingPlayer[];
  groups?: readonly { _id: string; groupName: string; players: readonly MissingPlayer[] }[];
}

/**
 * Both lists may be left out and then count as empty. Without groups the fold by group isn't drawn
 * at all.
 */
export function TeamSurveysMissedView({ players = [], groups = [] }: ViewInputs) {
  // Starts empty, so every fold is closed at first.
  const [open, setOpen] = useState<readonly string[]>([]);
  // Gives a fold its state and its switch, to be spread into it. The outer folds use the ids
  // `groups` and `all` in the same list as the ids of the groups, so several can be open at once.
  const fold = (id: string) => ({
    isOpen: open.includes(id),
    toggle: () => setOpen(toggled(open, id)),
  });
  // Groups in which nobody is missing are left out. If that leaves none, the outer fold remains
  // and says so, because it depends on `groups` and not on this list.
  const missing = groups.filter((group) => group.players.length > 0);
  return (
    <div className="card card--flush card--page surveys-missed">
      {groups.length > 0 && (
        <Fold title="Players By Group" {...fold('groups')}>
          <div className="surveys-missed__groups">
            {missing.length === 0 && nobody}
            {missing.map((group) => (
              <Fold
                key={group._id}
                title={
                  <>
                    <GroupIcon /> {group.groupName}
                  </>
                }
                count={`(${group.players.length})`}
                {...fold(group._id)}
              >
                {group.players.map((player, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: players of a group come without ids, and stay in place
                  <PlayerRow key={index} player={player} />
                ))}
              </Fold>
            ))}
          </div>
        </Fold>
      )}
      <Fold title="All Players" count={`(${players.length})`} {...fold('all')}>
        {players.length === 0 && nobody}
        {players.map((player, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps nothing of its own
          <PlayerRow key={index} player={player} />
        ))}
      </Fold>
    </div>
  );
}

const failure = 'The players could not be loaded.';

/**
 * `others` is spread into the view along with the rest, but the view doesn't read it.
 */
export const TeamSurveysMissedContainer = withTeam(function TeamSurveysMissedContainer() {
  const { userId, teamId } = masterController;
  const missed = useKeptListOf('missed', { userId, teamId }, GetSurveysMissedData, { about: 'surveys' });
  return (
    <LoadedView of={missed} failure={failure}>
      {(found) => <TeamSurveysMissedView {...found} />}
    </LoadedView>
  );
});

export const GroupSurveysMissedContainer = observer(function GroupSurveysMissedContainer() {
  const { userId, teamId, groupId } = masterController;
  // Shares the name `missed` with the team's list; the `groupId` among the inputs is what tells
  // the two apart.
  const missed = useKeptListOf('missed', { userId, teamId, groupId }, GetGroupSurveysMissedData, { about: 'surveys' });
  // Here the rows are keyed by the player's id, unlike the team's view, which goes by position.
  return (
    <LoadedView of={missed} failure={failure}>
      {({ players }) =>
        players.length > 0 ? (
          <div className="card card--flush card--page surveys-missed">
            {players.map((player) => (
              <PlayerRow key={player._id} player={player} />
            ))}
          </div>
        ) : (
          nobody
        )
      }
    </LoadedView>
  );
});
