/*
 * Draws one graph of z-scores for each survey question, covering a week that ends today. The
 * server's answer brings the scores by question together with the time zone in which the graphs
 * are to read their days. A changed answer gives the column another key and so mounts the graphs
 * afresh.
 */
import { answerOf } from '../../../frame/answers';
import { forTeam } from '../../../frame/for-team';
import { ZoneTimes } from '../../../model/people/time-utils';
import { TeamStats } from '../../../model/wellness/team-stats.client';
import { keyOfData } from '../../../ui/charts/core/key-of-data';
import { ZScoreGraph } from '../../../ui/charts/report/z-score-graph';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import { headCoachZone } from '../../../ui/zones';
import './analysis.css';

const numDays = 7;

/** How unusual each of the last seven days was, question by question. */
export const Trends = forTeam(function Trends({ teamId }) {
  const found = useLoadedOf({ teamId }, async (of) => {
    // Today is one of the seven days, so the start lies six days back: on the 10th the range
    // begins with the 4th. The days are counted in the zone of the team's head coach, not in that
    // of the device.
    const startDate = ZoneTimes.addDays(new Date(), 1 - numDays, headCoachZone(teamId));
    return answerOf(TeamStats.calculateRangeOfZScoresForTeam({ ...of, startDate, numDays }));
  });
  return (
    <LoadedView of={found} failure="The trends could not be loaded.">
      {({ scoresByQuestion, zone }) =>
        Object.keys(scoresByQuestion).length > 0 ? (
          <div key={keyOfData(scoresByQuestion)} className="card-column card-column--wide analysis">
            {Object.entries(scoresByQuestion).map(([id, question]) => (
              <div key={id} className="card">
                <ZScoreGraph
                  chartId={`graph_${id}`}
                  graphData={question}
                  chartWidth={640}
                  chartHeight={150}
                  zone={zone}
                />
              </div>
            ))}
          </div>
        ) : (
          <Empty>Nobody on this team has answered a survey in the last four weeks.</Empty>
        )
      }
    </LoadedView>
  );
});
