import { useId } from 'react';
import { isLow } from '../../../model/surveys/survey';
import { saidDay } from '../../../platform/time/said-time';
import type { Day } from '../../../platform/time/zones';
import { colors } from '../../colors';
import { ChartFrame } from '../core/chart-frame';
import { Bars, Line } from '../core/marks';
import { Plot } from '../core/plot';
import { summaryOf } from '../core/series';
import './player-charts.css';

type DayAnswer = readonly [startOfDay: number, answer: number | null];

export interface ChronicAcuteRecord {
  /** One answer a completed survey, oldest first. */
  responseArray: readonly DayAnswer[];
  /** The team's day of each of them. */
  days: readonly Day[];
  /** The average of the 21 days before each day. */
  chronicResults: readonly DayAnswer[];
}

const topAnswer = 5;

const percentOf = (answer: number | null | undefined) => Math.round((100 * (answer ?? 0)) / topAnswer);

/** A player's answers to one question in the last seven days, against what is usual. */
export function SevenDayChart({ answers }: { answers: ChronicAcuteRecord | undefined }) {
  const id = useId();
  const { responseArray = [], days: dates = [], chronicResults = [] } = answers ?? {};
  const usual = new Map(chronicResults);
  // Who answered twice on a day has two bars with its date.
  const days = responseArray.map(([day, answer], at) => ({
    at,
    text: saidDay(dates[at] as Day, 'MM/DD'),
    value: percentOf(answer),
    color: isLow({ answer: answer ?? 0 }) ? colors.red : colors.blue,
    usual: percentOf(usual.get(day)) || undefined,
  }));
  return (
    <div className="seven-day">
      <h3>7-Day Breakdown vs. Chronic</h3>
      {days.length > 0 && (
        <ChartFrame
          id={`sevendaybarwithchronic_${id}`}
          className="barchartadj"
          height={150}
          summary={`${summaryOf(
            'Answers in per cent',
            days.map(({ text, value }) => ({ label: text, value })),
          )}. Usual: ${days.at(-1)?.usual ?? 'not known'}`}
        >
          {(room) => (
            <Plot
              room={room}
              values={{ range: [0, 100], ticks: [20, 50, 100] }}
              positions={{ places: days.map(({ at }) => at), labels: days }}
              figures={[{ labels: days.flatMap(({ at, value }) => (value ? { at, text: String(value) } : [])) }]}
            >
              {(plot) => (
                <>
                  <Bars plot={plot} bars={days} />
                  <Line plot={plot} points={days.map((day) => ({ at: day.at, value: day.usual }))} color="var(--ink)" />
                </>
              )}
            </Plot>
          )}
        </ChartFrame>
      )}
    </div>
  );
}
