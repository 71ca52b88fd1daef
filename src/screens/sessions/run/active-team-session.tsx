/*
 * Shows one running session: it reads the team and the session from the router and the current
 * team, gets a run for them from useSessionRun, and hands that one run to the facts and the
 * drills, which so share its state. The chosen player is the only state kept here; it decides
 * whether a fatigue chart is loaded and drawn. The figures may be absent, and each part that uses
 * them has something to show until they come.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { router } from '../../../frame/navigation';
import type { FatigueResultsRecord } from '../../../model/biometrics/fatigue.server';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { TimeUtils } from '../../../model/people/time-utils.client';
import type { ActivePlayer, TeamSessionTagDataRecord } from '../../../model/results/session-totals.server';
import { Team } from '../../../model/roster/team.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { phoneShell } from '../../../platform/phone-shell';
import { sum } from '../../../platform/statistics';
import { saidTime } from '../../../platform/time/said-time';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import { useWide } from '../../../ui/kit/tap';
import { headCoachZone } from '../../../ui/zones';
import { figureOf, unitOf } from '../live/live-figures';
import { FatigueChart } from '../results/fatigue-chart';
import type { TickLabels } from '../results/session-course';
import { ActivePlayers, labelsOf } from './active-players';
import { TeamSessionClock } from './clocks';
import './session.css';
import type { SessionRun } from './session-run';
import { TeamSessionTags } from './team-session-tags';
import { useSessionRun } from './use-session-run';
import { WithoutSession } from './without-session';

/** The screen from which a coach runs one session. */
export const ActiveTeamSession = observer(function ActiveTeamSession() {
  const teamId = Team.getCurrentTeamId();
  const { teamSessionId } = router.place.parameters;
  if (!teamId || !teamSessionId) return <Empty>Please choose a team and one of its sessions first.</Empty>;
  // The key holds both ids, so another team or session mounts everything below anew, and a player
  // chosen in one session isn't carried into the next.
  return <ActiveSession key={`${teamId} ${teamSessionId}`} teamId={teamId} teamSessionId={teamSessionId} />;
});

interface OfSession {
  teamId: string;
  teamSessionId: string;
}

const ActiveSession = observer(function ActiveSession({ teamId, teamSessionId }: OfSession) {
  const run = useSessionRun({ teamId, teamSessionId });
  // Holds the record that was tapped rather than a place in the list, so the chart stays open when
  // the figures change or the player drops out of them. Tapping the same player again clears it.
  const [player, setPlayer] = useState<ActivePlayer>();
  const isWide = useWide();
  // Stays below the hooks, since React needs them called in the same order on each draw, with or
  // without a stored session.
  if (!run.stored) return <WithoutSession run={run} />;
  // Without figures the list is empty, which makes ActivePlayers show its hint instead of pills.
  const players = run.figures?.activePlayers ?? [];
  return (
    <div className="session session--page">
      <Facts run={run} session={run.stored} />
      <ActivePlayers
        players={players}
        isChosen={({ _id }) => _id === player?._id}
        choose={(tapped) => setPlayer(tapped._id === player?._id ? undefined : tapped)}
      />
      {player && (
        <PlayerChart
          key={player._id}
          playerId={player._id}
          label={labelsOf(players)(player)}
          teamSessionId={teamSessionId}
        />
      )}
      {!player && isWide && players.length > 0 && (
        <div className="session__chart">
          <Empty>Choose a player to see fatigue and efficiency.</Empty>
        </div>
      )}
      <TeamSessionTags run={run} teamId={teamId} />
    </div>
  );
});

/** Such as "Mar 5th @ 3:04 PM", which the style sheet sets in capitals. */
export const dateText = (date: Date): string => saidTime(date, 'MMM Do @ h:mm A', headCoachZone());

/** Of one player, as the plan is. */
const meanOf = (
  { tags, playerCount }: TeamSessionTagDataRecord,
  name: 'traditionalPlayerLoad' | 'totalDistance',
): number => sum(tags.map((tag) => tag[name])) / playerCount;

const Facts = observer(function Facts({ run, session }: { run: SessionRun; session: TeamSessionDoc }) {
  const { _id, date, notes, plannedDuration, plannedLoad } = session;
  const { figures } = run;
  const isWide = useWide();
  // The keys are the captions, drawn in this order. Planned values fall back to zero, while values
  // that need figures stay undefined without them and are drawn as a dash. The plan is in minutes
  // and the clock takes seconds, so 90 becomes 5400. The actual load is summed over the drills and
  // then shared among the players: drills of 120 and 180 with 10 players give 30.0.
  const facts = {
    'Planned Duration': TimeUtils.displaySecondsAsClock({ seconds: (plannedDuration ?? 0) * 60 }),
    'Planned Load': (plannedLoad ?? 0).toFixed(1),
    'Actual Load': figures && meanOf(figures, 'traditionalPlayerLoad').toFixed(1),
    Distance: figures && `${figureOf('distance', meanOf(figures, 'totalDistance'))} ${unitOf('distance')}`,
  };
  // Used both as the link's address and as the router's target, so both ways lead to the same
  // place.
  const monitor = `/liveteamstats/session/${_id}`;
  return (
    <section className="card session__facts">
      <p>
        <strong>{dateText(date)}</strong>
        <br />
        {notes}{' '}
        <a
          href={monitor}
          // Beside the drills where there is room for a second window.
          {...(isWide && !phoneShell.isPhoneApp
            ? { target: '_blank' }
            : {
                // Taken in a narrow window and always in the phone app. Without preventDefault the
                // browser would follow the href itself and load the page anew, instead of leaving
                // the move to the router.
                onClick: (event) => {
                  event.preventDefault();
                  router.go(monitor);
                },
              })}
        >
          (view live feed)
        </a>
      </p>
      <dl className="facts session__figures">
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value ?? '–'}</dd>
          </div>
        ))}
      </dl>
      <TeamSessionClock startedAt={run.startedAt} completedAt={run.completedAt} />
    </section>
  );
});

interface ChartInputs {
  playerId: string;
  label: string;
  teamSessionId: string;
}

function PlayerChart({ playerId, label, teamSessionId }: ChartInputs) {
  const height = useWide() ? 420 : 240;
  // Only the player is given as what the load depends on. The session may be left out because a
  // change of session mounts this component anew, through the key in ActiveTeamSession.
  const course = useLoaded(playerId, () =>
    PlayerBiometrics.getFatigueResults({ playerId, teamSessionId, numPoints: 100, maxPoints: 300 }),
  );
  return (
    <section className="card session__chart">
      <h2 className="card__title">{label}</h2>
      <LoadedView of={course} failure="The chart could not be loaded.">
        {(results) =>
          results.effNumbers.length > 0 ? (
            <FatigueChart results={results} ticks={drillStarts(results)} height={height} />
          ) : (
            <Empty>This player has no muscle data yet.</Empty>
          )
        }
      </LoadedView>
    </section>
  );
}

/** Each drill is named where it begins. */
function drillStarts({ effNumbers }: FatigueResultsRecord): TickLabels {
  // Points without a label are skipped, so x values 0 "Warm-up", 5 without a label and 12
  // "Sprints" give ticks at 0 and 12. Should two labels share one x, the later one wins, and there
  // is still a single tick.
  const names = new Map(effNumbers.flatMap(({ x, label }) => (label ? [[x, label]] : [])));
  return { xTickValues: [...names.keys()], formatX: (at) => names.get(at) };
}
