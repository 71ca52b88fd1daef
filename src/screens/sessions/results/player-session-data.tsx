/*
 * Shows how one player did in one session: tiles with figures above, charts over time below.
 * PlayerSessionData settles which team, session and player are meant, and Results loads the
 * figures and the course separately, so one can appear while the other still loads or has failed.
 * Figures turns the sums into text for the tiles. Course prepares the charts once and switches
 * between four views of them.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { router } from '../../../frame/navigation';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import type { FatigueResultsRecord } from '../../../model/biometrics/fatigue.server';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { Team } from '../../../model/roster/team.client';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { ReportLineGraph } from '../../../ui/charts/report/report-line-graph';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import { TeamPlayerFilterBar } from '../../../ui/player-filters';
import { TilePage } from '../../../ui/tiles';
import { sessionIsGone } from '../session-gone';
import { FatigueChart } from './fatigue-chart';
import './player-session-data.css';
import { lineChartsOf, tickLabelsOf } from './session-course';

interface OfPlayer {
  teamSessionId: string;
  playerId: string;
}

/** One player's results of one session: a screen of its own, or in a dialog over another. */
export const PlayerSessionData = observer(function PlayerSessionData(inputs: Partial<OfPlayer>) {
  const { sessionId, playerId: named } = router.place.parameters;
  // The address goes before the inputs, here and for the player. The inputs count where the
  // address doesn't name one, as can be the case in a dialog over another screen.
  const teamSessionId = sessionId ?? inputs.teamSessionId;
  const playerId = named ?? inputs.playerId;
  // A player has sessions of other teams too, and of those that the player has left.
  const teamId = router.place.query.get('teamId') ?? Team.getCurrentTeamId();
  // No state is held in this component, so it can return early. The hooks sit in Results, which is
  // mounted once all three ids are there.
  if (!teamId || !teamSessionId || !playerId) return <Empty>Please choose a player and a session first.</Empty>;
  // Another session or player gives another key and so a fresh Results. Without it, Course would
  // go on showing the charts that it keeps in its state.
  return (
    <Results key={`${teamSessionId} ${playerId}`} teamId={teamId} teamSessionId={teamSessionId} playerId={playerId} />
  );
});

const Results = observer(function Results({ teamId, ...of }: OfPlayer & { teamId: string }) {
  const { teamSessionId, playerId } = of;
  const subject = `${teamSessionId} ${playerId}`;
  // Loaded apart from the figures, so that a failure here leaves the tiles standing.
  const course = useLoaded(subject, () =>
    PlayerBiometrics.getFatigueResults({ ...of, teamId, numPoints: 20, samplePointEvery: 1, maxPoints: 600 }),
  );
  // A player without packets has no figures, which is an answer too.
  const figures = useLoaded(subject, async () => {
    // The three requests run side by side, and if one of them fails, the figures fail as a whole.
    // Stats that come back undefined become an empty object, which the tiles show as zeros.
    const [session, stats = {}, internalLoad] = await Promise.all([
      TeamSession.getTeamSessionById({ teamId, teamSessionId }),
      PlayerBiometrics.getPlayerStatsForSession({ ...of, teamId, preAdjustPlayerLoad: true }),
      PlayerBiometrics.calculateSessionMuscleLoadForPlayer({ ...of, teamId }),
    ]);
    return { session, stats, internalLoad };
  });
  // Asked after both loads are set up, since hooks must run in the same order on every render.
  // Until the answer is there nothing is said; an answer without a session replaces the whole
  // screen, charts included.
  if (figures.answer && !figures.answer.session) return <Empty>{sessionIsGone}</Empty>;
  return (
    <TilePage className="player-session">
      <LoadedView of={figures} failure="The figures could not be loaded.">
        {({ session, stats, internalLoad }) => <Figures session={session} stats={stats} internalLoad={internalLoad} />}
      </LoadedView>
      <LoadedView of={course} failure="The charts could not be loaded.">
        {(results) => <Course results={results} />}
      </LoadedView>
    </TilePage>
  );
});

/** What is read of a player's sums. Those of packets and those that are kept both have it. */
type Stats = Partial<
  Record<
    | 'traditionalPlayerLoad'
    | 'totalActiveTime'
    | 'totalDistance'
    | 'averageSpeed'
    | 'maxSpeed'
    | `${'high' | 'medium' | 'low'}${'Accelerations' | 'Decelerations'}`
    | `total${'Left' | 'Right'}${'Quad' | 'Hamstring' | 'Glute'}`,
    number | null
  >
>;

interface FiguresInputs {
  session: TeamSessionDoc | null | undefined;
  stats: Stats;
  internalLoad: number | undefined;
}

/**
 * Shared by the two durations in the first tile, so that they look alike.
 */
const clock = { hideSeconds: true, padZeros: true };

const Figures = observer(function Figures({ session, stats, internalLoad }: FiguresInputs) {
  const { timezone, date, notes, startedAt } = session ?? {};
  // A session that isn't completed is measured up to now, the moment of this render.
  const end = session?.completedAt ?? new Date();
  // Without a zone or a time the text is empty, so a session that hasn't started shows no hour.
  const at = (dateObj: Date | null | undefined, dateFormatStr: string) =>
    timezone && dateObj ? TimeUtils.getDateStringForTimezone({ timezone, dateObj, dateFormatStr }) : '';
  // The sum is in milliseconds; from here on it is seconds, like the whole duration.
  const active = (stats.totalActiveTime ?? 0) / 1000;
  // Zero for a session without a start, which also keeps the share below from dividing by nothing.
  const whole = startedAt ? Math.trunc((end.getTime() - startedAt.getTime()) / 1000) : 0;
  // 1,800,000 milliseconds of activity are 1800 seconds; in a session of 5400 seconds that makes
  // 33%.
  const share = whole > 0 ? Math.round((100 * active) / whole) : 0;
  // Speeding up and slowing down count together as movements of one kind.
  const movements = (kind: 'high' | 'medium' | 'low') =>
    (stats[`${kind}Accelerations`] ?? 0) + (stats[`${kind}Decelerations`] ?? 0);
  const speed = (value: number | null | undefined) =>
    BiometricsConversion.convertToTeamSpeedWithShortHand({ speed: value ?? 0 });
  const muscle = (group: 'Quad' | 'Hamstring' | 'Glute') =>
    (stats[`totalLeft${group}`] ?? 0) + (stats[`totalRight${group}`] ?? 0);
  // The divisor of the shares. The tile that shows them is drawn just when this is above zero, or
  // they would read "NaN%".
  const muscles = muscle('Quad') + muscle('Hamstring') + muscle('Glute');
  // Each share is rounded by itself, so the three needn't add up to 100: equal muscles give 33%
  // three times.
  const shareOf = (group: 'Quad' | 'Hamstring' | 'Glute') => `${Math.round((100 * muscle(group)) / muscles)}%`;
  return (
    <div className="player-session__block">
      <p className="player-session__title">Session: {timezone && `${at(date, 'MM/DD/YY')} - ${notes ?? ''}`}</p>
      <div className="player-session__tiles">
        <FigureTile
          of={{
            Started: at(startedAt, 'h:mm a'),
            Ended: startedAt && at(end, 'h:mm a'),
            Duration: TimeUtils.displaySecondsAsClock({ seconds: whole, ...clock }),
            'Active Time': `${TimeUtils.displaySecondsAsClock({ seconds: Math.trunc(active), ...clock })} (${share}%)`,
          }}
        />
        <FigureTile
          of={{
            'External Load': stats.traditionalPlayerLoad ?? 0,
            '# High Exp Movements': movements('high'),
            '# Medium Exp Movements': movements('medium'),
            '# Low Exp Movements': movements('low'),
          }}
        />
        <FigureTile
          of={{
            Distance: BiometricsConversion.convertToTeamDistanceWithShortHand({ distance: stats.totalDistance ?? 0 }),
            'Avg Speed': speed(stats.averageSpeed),
            'Max Speed': speed(stats.maxSpeed),
            'Internal Load': Number((internalLoad ?? 0).toFixed(2)),
          }}
        />
        {Boolean(stats.totalLeftQuad) && muscles > 0 && (
          <FigureTile of={{ Quad: shareOf('Quad'), Hamstring: shareOf('Hamstring'), Glute: shareOf('Glute') }} />
        )}
      </div>
    </div>
  );
});

/**
 * The keys are the labels as well as the React keys, and the rows come in the order in which they
 * are written. The wrapper has no box of its own, so each dt and dd is laid out as if it stood
 * directly in the list.
 */
const FigureTile = ({ of }: { of: Readonly<Record<string, ReactNode>> }) => (
  <section className="card">
    <dl className="player-session__figures">
      {Object.entries(of).map(([name, value]) => (
        <div key={name} style={{ display: 'contents' }}>
          <dt>{name}:</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  </section>
);

/**
 * These are the labels of the filter bar and also the keys under which Course looks up its line
 * charts, so a new name has to match in both places. The order decides which view a selected
 * number means.
 */
const views = ['Efficiency', 'Muscle Usage', 'Symmetry', 'Frequency'] as const;

/** How the session went, minute by minute. */
function Course({ results }: { results: FatigueResultsRecord }) {
  const [selected, setSelected] = useState(0);
  // Worked out on the first render and kept, so changing the view doesn't build the charts again.
  // Later results would not be taken over either; that rests on the key that mounts Results anew.
  const [{ charts, ticks }] = useState(() => ({
    charts: lineChartsOf(results),
    ticks: tickLabelsOf(results.effNumbers),
  }));
  const view = views[selected] ?? 'Efficiency';
  // Stands after the state hooks, which have to run even when there is nothing to draw.
  if (results.effNumbers.length === 0) return <Empty>This player has no muscle data from active moments.</Empty>;
  return (
    <>
      <TeamPlayerFilterBar
        filters={views.map((label) => ({ color: 'NONE', count: 1, label }))}
        selected={selected}
        onFilterButtonTouchTap={setSelected}
      />
      <div className="player-session player-session__block">
        {view === 'Efficiency' && (
          <section className="card">
            <FatigueChart
              results={results}
              ticks={ticks}
              height={300}
              y1AxisLabel="Fatigue vs. Efficiency"
              rotateLabels={-20}
            />
          </section>
        )}
        {charts[view]?.map(([id, title, lines]) => (
          <section key={id} className="card">
            <ReportLineGraph
              chartId={id}
              graphData={lines}
              height={300}
              showLegend
              xAxisLabel="Time"
              yAxisLabel={title}
              rotateLabels={-20}
              numTicks={5}
              {...ticks}
            />
          </section>
        ))}
      </div>
    </>
  );
}
