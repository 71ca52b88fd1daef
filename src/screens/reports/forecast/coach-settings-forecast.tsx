import { useEffect, useState } from 'react';
import { forTeam } from '../../../frame/for-team';
import { ZoneTimes } from '../../../model/people/time-utils';
import { TeamForecast } from '../../../model/wellness/team-forecast.client';
import { rounded } from '../../../platform/statistics';
import { saidTime } from '../../../platform/time/said-time';
import { BarChart } from '../../../ui/charts/core/bar-chart';
import { colors } from '../../../ui/colors';
import { Card } from '../../../ui/kit/card';
import { NeedsConnection } from '../../../ui/loading-indicator';
import { viewerZone } from '../../../ui/zones';
import { DaySlider } from './day-slider';
import './forecast.css';

/** What can be expected of a day, by the label of its question, and what it weighs in the forecast. */
const kinds = [
  { kind: 'sleep', heading: 'Sleep', reportLabel: 'Sleep (hrs)', weight: 0.15 },
  { kind: 'nutrition', heading: 'Nutrition', reportLabel: 'Nutrition', weight: 0.3 },
  { kind: 'practicedifficulty', heading: 'Practice Difficulty', reportLabel: 'Practice Difficulty', weight: 0.2 },
] as const;

type Expected = Readonly<Record<(typeof kinds)[number]['kind'], number>>;

const days = ['Day 1', 'Day 2', 'Day 3'];

const start: Expected = { sleep: 4, nutrition: 4, practicedifficulty: 4 };

/** How long the sliders of a day rest before the server is asked, in milliseconds. */
const rest = 300;

/** What the next three days let expect of the team. Nothing is kept: each visit begins with the team's recent averages. */
export const CoachSettingsForecast = forTeam(function CoachSettingsForecast({ teamId }) {
  const [usual, setUsual] = useState(start);
  /** What the coach has chosen, day by day: it holds against averages that come later. */
  const [chosen, setChosen] = useState<readonly Partial<Expected>[]>([{}, {}, {}]);
  const [one, two, three] = chosen.map((own) => ({ ...usual, ...own }));

  useEffect(() => {
    for (const { kind, reportLabel } of kinds) {
      TeamForecast.startingPoint({ teamId, reportLabel }).then(
        (average) => average !== undefined && setUsual((before) => ({ ...before, [kind]: rounded(average, 2) })),
        (error) => console.error(error),
      );
    }
  }, [teamId]);

  const zone = viewerZone();
  const forecasts = [useForecast(teamId, one), useForecast(teamId, two), useForecast(teamId, three)];
  const bars = forecasts.map((value, index) => ({
    label: saidTime(ZoneTimes.addDays(new Date(), index + 1, zone), 'ddd', zone),
    value: value ?? 0,
    color: colorOf(value ?? 0),
  }));
  return (
    <div className="card-column card-column--wide forecast">
      <div className="card">
        <BarChart
          name="Forecast score"
          height={180}
          bars={bars}
          cover={[-2, 2]}
          ticks={(range) => range}
          values={{ text: (value) => value.toFixed(1) }}
          figure={(value) => value.toFixed(1)}
        />
        {forecasts.includes(undefined) && <NeedsConnection />}
        {forecasts.every((value) => value === null) && (
          <p>The forecast needs a week of the team’s answers on sleep, nutrition and practice.</p>
        )}
      </div>
      {kinds.map(({ kind, heading }) => (
        <Card key={kind} title={heading}>
          {days.map((label, index) => (
            <DaySlider
              key={label}
              label={label}
              name={heading}
              value={chosen[index]?.[kind] ?? usual[kind]}
              change={(value) => setChosen(chosen.with(index, { ...chosen[index], [kind]: value }))}
            />
          ))}
        </Card>
      ))}
    </div>
  );
});

/** The score that the server expects of such a day: `null` when it has too few answers for that, nothing until it says so. */
function useForecast(teamId: string, expected = start): number | null | undefined {
  const [forecast, setForecast] = useState<number | null>();
  const x = kinds.reduce((total, { kind, weight }) => total + weight * expected[kind], -3);
  useEffect(() => {
    let isNewest = true;
    const ask = async () => {
      const answer = await TeamForecast.sevenDaySimpleForecast({ teamId, x });
      if (isNewest) setForecast(Number.isFinite(answer) ? answer : null);
    };
    const timer = setTimeout(() => {
      ask().catch((error) => {
        console.error(error);
        if (isNewest) setForecast(undefined);
      });
    }, rest);
    return () => {
      isNewest = false;
      clearTimeout(timer);
    };
  }, [teamId, x]);
  return forecast;
}

function colorOf(score: number): string {
  if (score < -1) return colors.red;
  return score < 0 ? colors.yellow : colors.green;
}
