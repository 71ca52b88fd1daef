import Chip from '@mui/material/Chip';
import { observer } from 'mobx-react-lite';
import { useSubscriptions } from '../../../frame/subscriptions';
import { nameOf } from '../../../model/surveys/question';
import { questions, questionTypes, surveyInstances } from '../../../model/surveys/records.client';
import { isLow } from '../../../model/surveys/survey';
import { Survey } from '../../../model/surveys/survey.client';
import './player-level-two.css';

/**
 * A player's latest answers, from the two newest surveys that are complete. The screen around it has the server send the
 * player's surveys with their questions.
 */
export const LatestSurveyResults = observer(function LatestSurveyResults({ playerId }: { playerId: string }) {
  const newest = surveyInstances().find({ playerId, complete: true }, { sort: { created: -1 }, limit: 2 });
  const ids = newest.map(({ _id }) => _id);
  useSubscriptions(['getResponsesForSurveyInstances', ids]);
  // A question that both have asked keeps the newer answer.
  const answers = Object.assign({}, ...ids.toReversed().map((id) => Survey.loadAnswersForInstanceArray(id)));
  const hours = questionTypes().findOne({ type: 'sleepLikert' })?.answers ?? [];
  return (
    <div className="latest-results">
      {questions()
        .find({ _id: { $in: Object.keys(answers) } })
        .map(({ _id, type, ...question }) => {
          const { answer } = answers[_id];
          const label = type === 'sleepLikert' && hours.find(({ value }) => value === Number(answer))?.label;
          return (
            <Chip
              key={_id}
              label={`${nameOf(question)}: ${label || answer}`}
              color={isLow({ answer: Number(answer) }) ? 'error' : 'default'}
            />
          );
        })}
    </div>
  );
});
