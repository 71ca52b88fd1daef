/*
 * Asks for the figures of a team's sessions between two days and draws them as a row of charts,
 * with a button that saves them as a CSV file. Team, days and player together make the key of the
 * question, so a change of one of them asks again. Days are held as calendar days in the head
 * coach's zone and become moments only when the question is put. The list of players is loaded
 * apart from the sessions and serves the chooser alone.
 */
import Button from '@mui/material/Button';
import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { saveTable } from '../../../frame/data-utils';
import { forTeam } from '../../../frame/for-team';
import { fullNameOf } from '../../../model/people/roster';
import { getExploreData } from '../../../model/results/explore-data.client';
import type { ExploreDataRecord } from '../../../model/results/explore-data.server';
import { Team } from '../../../model/roster/team.client';
import { addDays, dayOf, endOfDay, startOfDay } from '../../../platform/time/zones';
import { keyOfData } from '../../../ui/charts/core/key-of-data';
import { decimalsOf } from '../../../ui/charts/core/series';
import { BiometricBarChartPerEntityGraph } from '../../../ui/charts/report/biometric-bar-chart-per-entity-graph';
import { ReportBarGraph } from '../../../ui/charts/report/report-bar-graph';
import { Card } from '../../../ui/kit/card';
import { LoadedView, useLoaded, useLoadedOf, useWhenLoaded } from '../../../ui/kit/loaded';
import { DateField } from '../../../ui/kit/moment-fields';
import { Empty } from '../../../ui/kit/states';
import { PlayerChooser, type PlayerOptionRecord } from '../../../ui/player-chooser';
import { headCoachZone } from '../../../ui/zones';
import { exportedSeason } from './exported-season';

type PlayerGroup = 'team' | 'specific_individual';

/** Session by session, what the team did, or one of its players. */
export const DynamicBiometricView = forTeam(function DynamicBiometricView({ teamId }) {
  const zone = headCoachZone(teamId);
  // Both days are worked out on the first render only. On 10 March the range starts as 3 to 10
  // March, which is eight calendar days, since the last one counts up to its end.
  const [startDate, setStartDate] = useState(() => addDays(dayOf(new Date(), zone), -7));
  const [endDate, setEndDate] = useState(() => dayOf(new Date(), zone));
  const [playerGroupBy, setPlayerGroup] = useState<PlayerGroup>('team');
  // Holds the chosen player even while the charts don't use it; `playerId` below decides which of
  // the two states counts.
  const [player, setPlayer] = useState<PlayerOptionRecord | null>(null);

  // The chooser gets just an id and a full name for each player. While there is no answer it is
  // given an empty list.
  const players = useLoadedOf({ teamId }, async (of) => {
    const found = await Team.getPlayersInTeam({ ...of, fields: { firstName: 1, lastName: 1, cellPhone: 1 } });
    return found?.map((one) => ({ _id: one._id, fullName: fullNameOf(one) }));
  });
  // Until a player is chosen the charts stay those of the team.
  const playerId = playerGroupBy === 'team' ? undefined : player?._id;
  // The key has to hold whatever the coach can change in the question, or old charts would stay.
  // Without a player the last part joins as empty text. The grouping sent goes by `playerId` and
  // not by the chosen menu entry, so 'specific_individual' is never sent without a player.
  const season = useLoaded([teamId, startDate, endDate, playerId].join(' '), () =>
    getExploreData({
      teamId,
      startDate: startOfDay(startDate, zone),
      endDate: endOfDay(endDate, zone),
      groupBy: '$tag.teamSessionId',
      timeGroup: 'session',
      playerGroupBy: playerId ? 'specific_individual' : 'team',
      playerId,
    }),
  );
  // Takes the answer that the charts are drawn from, so the file has the same days and player. An
  // answer without sessions gives a file with the heading alone.
  const exportSeason = useWhenLoaded(season, () =>
    saveTable('explore_data_results.csv', exportedSeason(season.answer)),
  );

  return (
    <div className="card-column card-column--wide">
      <div className="card card-fields">
        <DateField label="Start Date" value={startDate} change={setStartDate} />
        <DateField label="End Date" value={endDate} change={setEndDate} />
        <TextField select label="Time Grouping" value="session">
          <MenuItem value="session">Sessions</MenuItem>
        </TextField>
        <TextField
          select
          label="Player Grouping"
          value={playerGroupBy}
          onChange={({ target }) => {
            // The field hands over plain text; whatever isn't 'team' counts as one player, which
            // keeps the state within its type.
            const group: PlayerGroup = target.value === 'team' ? 'team' : 'specific_individual';
            setPlayerGroup(group);
            // Going back to the team forgets the player. Otherwise choosing 'Specific Player'
            // again would at once show the earlier one instead of waiting for a choice.
            if (group === 'team') setPlayer(null);
          }}
        >
          <MenuItem value="team">Entire Team</MenuItem>
          <MenuItem value="specific_individual">Specific Player</MenuItem>
        </TextField>
        {playerGroupBy === 'specific_individual' && (
          <PlayerChooser players={players.answer ?? []} chosen={player} onPlayerChosen={setPlayer} />
        )}
        <Button variant="outlined" onClick={exportSeason}>
          Export
        </Button>
      </div>
      <LoadedView of={season} failure="The sessions could not be loaded.">
        {(found) =>
          found.playerLoadGraph.length > 0 ? (
            <Charts key={keyOfData(found)} season={found} />
          ) : (
            <Empty>There are no sessions on these days.</Empty>
          )
        }
      </LoadedView>
    </div>
  );
});

/** The charts, their ids and the decimals of their figures: those of distances hang on the team's unit. */
const charts = [
  ['Load', 'playerLoadGraph', 'load-output-graph', 0],
  ['Distance', 'playerDistanceGraph', 'distance-output-graph', undefined],
  ['% Active Time', 'percentActiveTimeGraph', 'percent-active-time-output-graph', 0],
  ['Total Active Time', 'totalActiveTimeGraph', 'total-active-time-output-graph', 2],
  ['Load / Minute', 'loadPerMinuteGraph', 'load-per-minute-output-graph', 2],
  ['Internal Load', 'muscleLoad', 'muscle-load-output-graph', 2],
  ['Internal Load / Minute', 'muscleLoadPerMinute', 'external-load-per-minute-graph', 2],
  ['External vs Internal Load', 'externalLoadToInternalLoad', 'external-vs-internal-load-graph', 2],
] as const;

/**
 * Draws one card for each graph that the answer has. Decimals set in the list win, also when they
 * are 0, because `??` passes over undefined alone; so distances take theirs from their own values.
 * The muscle zones come as several series in one stacked chart and are therefore drawn apart from
 * the list.
 */
const Charts = ({ season }: { season: ExploreDataRecord }) => (
  <>
    {charts.map(([label, name, chartId, decimals]) => {
      // A graph is a list of series, and these charts draw its first. A missing graph or an empty
      // list gives undefined, and its card is left out.
      const series = season[name]?.[0];
      return (
        series && (
          <Card key={chartId} title={label}>
            <ReportBarGraph
              chartId={chartId}
              graphData={series}
              height={260}
              yAxisLabel={label}
              showYAxis={false}
              isTime
              disableAutoColor={name !== 'playerLoadGraph'}
              rotateLabels={-50}
              showAllTicks
              showLabelsInBars
              labelInBarsDecimals={decimals ?? decimalsOf(series.values)}
            />
          </Card>
        )
      );
    })}
    {season.muscleZones.length > 0 && (
      <Card title="Muscle Zones">
        <BiometricBarChartPerEntityGraph
          chartId="stackedMuscleLoad"
          biometricsPerEntity={[]}
          formatedGraphData={season.muscleZones}
          isStackedChart
          isStacked
          height={260}
          yAxisLabel="Minutes"
          rotateLabels={-50}
          showLabelsInBars
        />
      </Card>
    )}
  </>
);
