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
  const zone = headCoachZone(teamId);
  const found = useLoadedOf({ teamId }, async (of) => {
    const startDate = ZoneTimes.addDays(new Date(), 1 - numDays, zone);
    const answer = await TeamStats.calculateRangeOfZScoresForTeam({ ...of, startDate, numDays });
    return answer && Object.entries(answer.scoresByQuestion);
  });
  return (
    <LoadedView of={found} failure="The trends could not be loaded.">
      {(questions) =>
        questions.length > 0 ? (
          <div key={keyOfData(questions)} className="card-column card-column--wide analysis">
            {questions.map(([id, question]) => (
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
