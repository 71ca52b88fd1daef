/*
 * Shows a team's finished sessions in three views: recent ones with a load graph, weekly charts,
 * or all. Sessions loads the list and chooses what to draw, and SessionCards draws the cards and
 * keeps what changes on them: refreshed records, refreshes under way and the player whose dialog
 * is open. Both the list and a single refresh go through getSessionDocuments, so a refreshed
 * record has the same reduced fields as a listed one. The players' rows are fetched by the card
 * itself when a breakdown opens.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useCallback, useState } from 'react';
import { withTeam } from '../../../frame/for-team';
import { useKeptList } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { goTo } from '../../../frame/navigation';
import { Team } from '../../../model/roster/team.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { useGrowing } from '../../../ui/kit/growing';
import { LoadedView } from '../../../ui/kit/loaded';
import { notify } from '../../../ui/notice';
import { TeamPlayerFilterBar } from '../../../ui/player-filters';
import { headCoachZone } from '../../../ui/zones';
import { sessionIsGone } from '../session-gone';
import { RecentLoadGraph, WeeklyCharts } from './load-graphs';
import { MetricLetters } from './metric-row';
import { PlayerResultsDialog, type ShownPlayer } from './player-results-dialog';
import { SessionCard } from './session-card';
import './team-session-list.css';

/**
 * The filter bar reports an index, and this order turns it back into a view.
 */
const views = ['Recent', 'Weekly', 'All'] as const;
type View = (typeof views)[number];

/** A card without its players' rows, which come when somebody opens them. */
const shownFields = { playerData: 0, 'tags.sessionData': 0 } as const;

/** Asks for sessions that are over, the latest first. */
async function getSessionDocuments(asked: {
  teamId: string;
  limit: number;
  includeSessionData: boolean;
  forceUpdate?: boolean;
  teamSessionId?: string;
}) {
  // Without the players' rows and the drills' figures, a card's breakdown has to load the whole
  // session.
  return TeamSession.getTeamSessionWithTeamDoc({
    ...asked,
    filterOutIncomplete: true,
    sort: { startedAt: -1 },
    fields: shownFields,
  });
}

/** The sessions that the team has had, and how they compare. */
export const TeamSessionList = withTeam(function TeamSessionList({ teamId }) {
  // The key starts a new component for another team, so the view goes back to Recent and no card
  // state is carried over.
  return <Sessions key={teamId} teamId={teamId} />;
});

const Sessions = observer(function Sessions({ teamId }: { teamId: string }) {
  const [view, setView] = useState<View>('Recent');
  const isAll = view === 'All';
  // Only isAll is part of the key, so Recent and Weekly share one list of up to seven sessions,
  // and going between them asks for nothing new. All has a list of its own, without the session
  // data.
  const loaded = useKeptList(
    `sessions ${teamId} ${isAll}`,
    () => getSessionDocuments({ teamId, limit: isAll ? -1 : 7, includeSessionData: !isAll }),
    { about: 'sessions' },
  );
  return (
    <>
      <div className="sessions__filters">
        <TeamPlayerFilterBar
          filters={views.map((label) => ({ color: 'NONE', count: 1, label }))}
          selected={views.indexOf(view)}
          onFilterButtonTouchTap={(index) => setView(views[index] ?? 'Recent')}
        />
      </div>
      <LoadedView of={loaded} failure="The sessions could not be loaded.">
        {({ teamSessions, teamDoc }) => {
          // Comes before the choice of view, so a team without sessions gets this instead of empty
          // weekly charts.
          if (teamSessions.length === 0) return <NoSessions teamName={teamDoc?.teamName} />;
          if (view === 'Weekly') {
            return (
              <div className="sessions sessions--weekly">
                <WeeklyCharts teamId={teamId} />
              </div>
            );
          }
          // The key on the cards gives each view its own: refreshed records and an open dialog
          // don't pass from Recent to All.
          return (
            <div className="sessions">
              {view === 'Recent' && <RecentLoadGraph teamId={teamId} />}
              <SessionCards key={view} teamId={teamId} sessions={teamSessions} />
            </div>
          );
        }}
      </LoadedView>
    </>
  );
});

const NoSessions = observer(function NoSessions({ teamName = '' }: { teamName: string | undefined }) {
  // The button for another team is disabled for a coach with fewer than two, who has nowhere to
  // go.
  return (
    <div className="sessions__empty">
      <h2>No Team Sessions Found for Team {teamName} :(</h2>
      <Button
        variant="outlined"
        disabled={Team.getTeamsForCoach({ coachId: masterController.userId }).length < 2}
        onClick={masterController.openPrimaryHeaderDrawer}
      >
        Try selecting another Team
      </Button>
      or
      <Button variant="contained" onClick={() => goTo('ADD_NEW_SESSION_PAST')}>
        Create a new session
      </Button>
    </div>
  );
});

/** Until the list has what a refresh found, its card shows that. */
const newerOf = (listed: TeamSessionDoc, refreshed: TeamSessionDoc | undefined): TeamSessionDoc =>
  refreshed && Number(refreshed.dataCachedOn) > Number(listed.dataCachedOn) ? refreshed : listed;

interface CardsInputs {
  teamId: string;
  sessions: readonly TeamSessionDoc[];
}

const SessionCards = observer(function SessionCards({ teamId, sessions }: CardsInputs) {
  // Refreshed records by session id. newerOf takes one only while its dataCachedOn is later than
  // the listed one's. A missing time becomes NaN, with which no comparison holds, so the listed
  // record stays.
  const [fresh, setFresh] = useState<ReadonlyMap<string, TeamSessionDoc>>(new Map());
  const [refreshing, setRefreshing] = useState<ReadonlySet<string>>(new Set());
  const [player, setPlayer] = useState<ShownPlayer>();
  // Only the shown part of the sessions becomes cards, and end is drawn behind the last of them.
  const { shown, end } = useGrowing(sessions);
  const zone = headCoachZone(teamId);

  /** Has a session's packets stamped and summed anew. */
  const onDataRefresh = useCallback(
    async (teamSessionId: string) => {
      // A copy, since React takes a changed state from a new object. Working from the state before
      // lets refreshes of several cards run side by side without undoing one another.
      setRefreshing((before) => new Set(before).add(teamSessionId));
      try {
        // The session's id narrows the request to one, so the first of the answer is the session
        // or nothing.
        const asked = { teamId, limit: 7, includeSessionData: true, teamSessionId, forceUpdate: true };
        const session = (await getSessionDocuments(asked))?.teamSessions[0];
        // The newer dataCachedOn is part of the key in useWholeSession, so an open breakdown loads
        // its figures again too.
        if (session) setFresh((before) => new Map(before).set(teamSessionId, session));
        else notify(sessionIsGone);
      } catch (error) {
        console.error(error);
        notify('The session could not be refreshed. Please try again.');
      } finally {
        // Runs after success, a missing session and an error alike, so the card doesn't stay
        // marked as refreshing.
        setRefreshing((before) => new Set([...before].filter((id) => id !== teamSessionId)));
      }
    },
    [teamId],
  );
  return (
    <>
      <MetricLetters />
      {shown.map((session) => (
        <SessionCard
          key={session._id}
          session={newerOf(session, fresh.get(session._id))}
          zone={zone}
          isRefreshing={refreshing.has(session._id)}
          onDataRefresh={onDataRefresh}
          openPlayerDetailsDialog={setPlayer}
        />
      ))}
      {end}
      {player && <PlayerResultsDialog {...player} close={() => setPlayer(undefined)} />}
    </>
  );
});
