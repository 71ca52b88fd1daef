/*
 * Draws a card with a line graph for each pair of questions whose answers moved together, or
 * against each other, on the chosen team. The key of the column is made from the data, so a
 * changed answer mounts the graphs afresh instead of updating them in place.
 */
import { forTeam } from '../../../frame/for-team';
import { TeamForecast } from '../../../model/wellness/team-forecast.client';
import { keyOfData } from '../../../ui/charts/core/key-of-data';
import { CorrelationLineGraph } from '../../../ui/charts/report/correlation-line-graph';
import { Card } from '../../../ui/kit/card';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import './analysis.css';

/**
 * The message for an empty result says seven days in words and has to change along with this.
 */
const days = 7;

/** Which questions moved together in the last week, or against each other. */
export const Correlations = forTeam(function Correlations({ teamId }) {
  const found = useLoadedOf({ teamId }, (of) => TeamForecast.teamCorrelations({ ...of, days }));
  return (
    <LoadedView of={found} failure="The correlations could not be loaded.">
      {(pairs) =>
        pairs.length > 0 ? (
          <div key={keyOfData(pairs)} className="card-column card-column--wide analysis">
            {pairs.map((pair) => {
              // Serves both as React's key and as the chart's id, so a pair may occur only once in
              // the answer.
              const id = `graph_${pair.questionIdA}_${pair.questionIdB}`;
              return (
                <Card key={id} title={`${pair.questionALabel} and ${pair.questionBLabel}`}>
                  <CorrelationLineGraph chartId={id} graphData={pair} />
                </Card>
              );
            })}
          </div>
        ) : (
          <Empty>No two answers rose or fell together in the last seven days, or too few surveys were answered.</Empty>
        )
      }
    </LoadedView>
  );
});
