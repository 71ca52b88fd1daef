/*
 * Lists a team's players with a button for each open survey, on a device that they share. The
 * container loads groups, players and missed surveys together, keeps the result for times without
 * a network, reloads it at an interval and drops surveys that were already submitted here. It also
 * holds the state of the folds and the search, while the view has no state of its own and only
 * turns the lists into rows. Tapping a survey goes to the screen where it is taken, named by team,
 * player, survey and instance.
 */
import CancelIcon from '@mui/icons-material/Cancel';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import PeopleIcon from '@mui/icons-material/People';
import Button from '@mui/material/Button';
import { useEffect, useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { Kiosk } from '../../frame/kiosk';
import { masterController } from '../../frame/master-controller';
import { goTo } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { fullNameOf, type GroupDoc, type PlayerDoc, withNumberEnd } from '../../model/people/roster';
import type { SurveyInstanceDoc } from '../../model/surveys/surveys';
import type { MissingPlayer as MissingPlayerRecord } from '../../model/wellness/breakdowns';
import { Search } from '../../ui/kit/choices';
import { Fold } from '../../ui/kit/fold';
import { LoadedView, useLoadedOf } from '../../ui/kit/loaded';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { GetPlayerListData, PlayerSearch } from '../roster/player-list/player-list-data';
import { getGroups } from '../wellness/groups/groups-list';
import { GetSurveysMissedData } from '../wellness/missed/surveys-missed';
import { keepKioskData, lastKioskData, surveysOfKiosk } from './kiosk-data';
import { submittedSurveys } from './taking/sending';
import './kiosk.css';

/** One device for the whole team: players find their names and take their open surveys one after the other. */

type MissingPlayer = Required<Pick<MissingPlayerRecord, '_id' | 'inCompleteSurveys' | 'surveyDocs'>>;

async function GetKioskData(team: { userId: string; teamId: string }) {
  // The three loads run side by side, and if one fails, Promise.all rejects and keepKioskData
  // isn't reached. What is kept is therefore a full set, and a failed reload leaves the earlier
  // one in place.
  const [{ teamGroups }, { allPlayerDocs }, { players, others }] = await Promise.all([
    getGroups(team),
    GetPlayerListData(team),
    GetSurveysMissedData(team),
  ]);
  // Both lists are joined, since here it only matters who has open surveys. keepKioskData returns
  // the data it stores, which makes it the result of the load as well.
  return keepKioskData(team, { teamGroups, allPlayerDocs, playersMissingSurveysDocs: [...players, ...others] });
}

/** Milliseconds. The device lies there all day, and surveys keep coming. */
const pause = 120_000;

export const KioskModeContainer = withTeam(function KioskModeContainer() {
  const { userId, teamId } = masterController;
  // lastKioskData gives undefined unless user and team are both the same as when the data was
  // kept, so one team's list isn't handed over for another.
  const kiosk = useLoadedOf({ userId, teamId }, GetKioskData, lastKioskData({ userId, teamId }));
  // The next player's survey opens without a network too.
  useSubscriptions(...surveysOfKiosk(teamId));
  const { reload } = kiosk;
  // With an empty dependency list this runs once, after the screen has mounted.
  useEffect(Kiosk.start, []);
  useEffect(() => {
    // Reloads every two minutes. Clearing the timer when reload changes or the screen goes keeps a
    // single timer running.
    const timer = setInterval(reload, pause);
    return () => clearInterval(timer);
  }, [reload]);

  // By group id; a group without an entry is folded. It lives in this component, so the sections
  // are folded again after a survey has been taken.
  const [expanded, setExpanded] = useState<Readonly<Record<string, boolean>>>({});
  const [isShowingAllPlayersTab, setShowingAll] = useState(false);
  const [playerSearchText, setSearchText] = useState('');

  return (
    <LoadedView of={kiosk} failure="The players could not be loaded.">
      {({ allPlayerDocs, teamGroups, playersMissingSurveysDocs }) => (
        <KioskModeView
          allPlayerDocs={allPlayerDocs}
          teamGroups={teamGroups}
          playersMissingSurveysDocs={stillOpen(playersMissingSurveysDocs, submittedSurveys())}
          expanded={expanded}
          isShowingAllPlayersTab={isShowingAllPlayersTab}
          playerSearchText={playerSearchText}
          searchResults={PlayerSearch({ playerDocs: allPlayerDocs, searchText: playerSearchText }).searchResults}
          onGroupToggle={({ _id }) => setExpanded((before) => ({ ...before, [_id]: !before[_id] }))}
          onAllPlayersListToggle={() => setShowingAll(!isShowingAllPlayersTab)}
          onPlayerSearch={setSearchText}
          goToPlayerTakeSurvey={({ _id: playerId, inCompleteSurveyData: { surveyId, _id } }) =>
            goTo('COACH_SETTINGS_KIOSK_MODE_TAKE_PLAYER_SURVEY', { teamId, playerId, _id: surveyId, _inst: _id })
          }
        />
      )}
    </LoadedView>
  );
});

/**
 * Leaves out instances submitted here, which the loaded list may still contain, and then players
 * with nothing left. A player with two instances of which one is submitted stays with the other; a
 * player whose only one is submitted drops out. The view relies on this: being in the result means
 * having a survey to take. The loaded data itself isn't changed.
 */
const stillOpen = (missing: readonly MissingPlayerRecord[], submitted: ReadonlySet<string>): MissingPlayer[] =>
  missing
    .map(({ _id, surveyDocs = [], inCompleteSurveys = [] }) => ({
      _id,
      surveyDocs,
      inCompleteSurveys: inCompleteSurveys.filter(({ _id }) => !submitted.has(_id)),
    }))
    .filter(({ inCompleteSurveys }) => inCompleteSurveys.length > 0);

interface ViewInputs {
  allPlayerDocs: readonly PlayerDoc[];
  teamGroups: readonly GroupDoc[];
  /** Only players with an open survey. */
  playersMissingSurveysDocs: readonly MissingPlayer[];
  /** Groups by id. */
  expanded: Readonly<Record<string, boolean>>;
  isShowingAllPlayersTab: boolean;
  playerSearchText: string;
  searchResults: readonly PlayerDoc[];
  onGroupToggle: (group: GroupDoc) => void;
  onAllPlayersListToggle: () => void;
  onPlayerSearch: (text: string) => void;
  goToPlayerTakeSurvey: (survey: { _id: string; inCompleteSurveyData: SurveyInstanceDoc }) => void;
}

/**
 * With search results it shows just those rows; with none it shows the folds for all players and
 * for each group. The same player can appear in several folds, and each of these rows offers the
 * same surveys.
 */
export function KioskModeView(inputs: ViewInputs) {
  const { allPlayerDocs, teamGroups, searchResults } = inputs;
  if (allPlayerDocs.length === 0) return <Empty>This team has no players yet.</Empty>;
  // Two lookups by player id, so that rows and headings needn't search the lists for each player.
  // An id without an entry in missing has nothing open.
  const missing = new Map(inputs.playersMissingSurveysDocs.map((player) => [player._id, player]));
  const byId = new Map(allPlayerDocs.map((player) => [player._id, player]));
  const rows = (players: readonly PlayerDoc[]) =>
    players.map((player) => (
      <PlayerRow
        key={player._id}
        player={player}
        missing={missing.get(player._id)}
        take={inputs.goToPlayerTakeSurvey}
      />
    ));
  // A group may name players who are no longer in allPlayerDocs. flatMap with an empty list drops
  // them from the rows, but the count in the heading is the number of ids: two ids of which one is
  // known give (2) and one row.
  return (
    <div className="card-column card-column--wide kiosk">
      <Search placeholder="Search Players" value={inputs.playerSearchText} change={inputs.onPlayerSearch} />
      <div className="card card--flush">
        {searchResults.length > 0 ? (
          rows(searchResults)
        ) : (
          <>
            <Fold
              title={<Heading isOpen={missing.size > 0}>All Players</Heading>}
              count={`(${allPlayerDocs.length})`}
              isOpen={inputs.isShowingAllPlayersTab}
              toggle={inputs.onAllPlayersListToggle}
            >
              {rows(allPlayerDocs)}
            </Fold>
            {teamGroups.map((group) => (
              <Fold
                key={group._id}
                title={<Heading isOpen={group.players.some((id) => missing.has(id))}>{group.groupName}</Heading>}
                count={`(${group.players.length})`}
                isOpen={inputs.expanded[group._id] ?? false}
                toggle={() => inputs.onGroupToggle(group)}
              >
                {rows(group.players.flatMap((id) => byId.get(id) ?? []))}
              </Fold>
            ))}
          </>
        )}
      </div>
    </div>
  );
}

/** Whether there are surveys to take. */
const Mark = ({ isOpen }: { isOpen: boolean }) =>
  isOpen ? <CancelIcon color="error" titleAccess="Open" /> : <CheckCircleIcon color="success" titleAccess="Complete" />;

/**
 * The mark comes first, and its title becomes part of the button's name, as in "Open Night (2)".
 */
const Heading = ({ isOpen, children }: { isOpen: boolean; children: string }) => (
  <>
    <Mark isOpen={isOpen} />
    <PeopleIcon />
    {children}
  </>
);

/**
 * An undefined missing is the sign for a player who is done; it sets the mark and leaves the row
 * without buttons.
 */
interface RowInputs {
  player: PlayerDoc;
  missing: MissingPlayer | undefined;
  take: ViewInputs['goToPlayerTakeSurvey'];
}

const PlayerRow = ({ player, missing, take }: RowInputs) => (
  <Row className="kiosk__player" icon={<Mark isOpen={missing !== undefined} />}>
    <span>{fullNameOf(withNumberEnd(player))}</span>
    {missing?.inCompleteSurveys.map((instance) => {
      // The instance has only the survey's id, so the title comes from the surveyDocs loaded with
      // it. If none matches, the button stays visible but disabled, with no title before the word
      // Survey.
      const survey = missing.surveyDocs.find((one) => one._id === instance.surveyId);
      return (
        <Button
          key={instance._id}
          variant="contained"
          disabled={!survey}
          onClick={() => take({ _id: player._id, inCompleteSurveyData: instance })}
        >
          {`${survey?.title ?? ''} Survey`}
        </Button>
      );
    })}
  </Row>
);
