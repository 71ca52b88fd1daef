/*
 * Shows a survey with the cards that players see, but with no way to submit it. The outer
 * component subscribes to the survey and to the question types and finds the survey by the id in
 * the address; the inner one draws it. Both are observers, so a change in the data they read draws
 * them again.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { masterController } from '../../frame/master-controller';
import { router } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { Question } from '../../model/surveys/question.client';
import { QuestionTypes } from '../../model/surveys/question-types.client';
import { Survey } from '../../model/surveys/survey.client';
import type { QuestionDoc, SurveyDoc } from '../../model/surveys/surveys';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import {
  activities,
  LeaveYourCommentsView,
  QuestionCard,
  TodaysActivtiesMultipleChoiceView,
} from './taking/player-survey-view';

/** A survey as a player sees it, with nothing to answer. It follows what is changed in the editor. */
export const SurveyPreview = observer(function SurveyPreview() {
  const { surveyId = '' } = router.place.parameters;
  const ready = useSubscriptions(['getSurveyAndQuestions', surveyId], ['getAllQuestionTypes']);
  const survey = Survey.getSurveyById(surveyId);
  if (survey) return <Preview survey={survey} questions={Question.getQuestionsCursor(survey.questions)} />;
  // Reached only without a survey. Until the subscriptions are ready and the user is known, its
  // absence proves nothing, so the loading indicator shows.
  return ready && masterController.user ? <Empty>This survey doesn't exist.</Empty> : <LoadingIndicator />;
});

/**
 * Stands in for the handlers that the comment box requires.
 */
const nothing = () => {};

const Preview = observer(function Preview({ survey, questions }: { survey: SurveyDoc; questions: QuestionDoc[] }) {
  const isRpe = survey.surveyType === 'rpe';
  // Answer choices belong to the question's type, not to the question, hence the lookup by type.
  // An unknown type gives an empty list. As the question is spread last below, answers of its own
  // would take precedence.
  const scales = new Map(QuestionTypes.getQuestionTypes().map(({ type, answers }) => [type, answers]));
  return (
    <div className="player-survey-view">
      <TodaysActivtiesMultipleChoiceView show={isRpe} options={activities} selection={{}} />
      {questions.map((question) => (
        <QuestionCard key={question._id} question={{ answers: scales.get(question.type) ?? [], ...question }} />
      ))}
      <div className="player-survey-view__end">
        <LeaveYourCommentsView show={!isRpe} expanded={false} comments="" onExpand={nothing} onChange={nothing} />
        <Button variant="contained" size="large" disabled>
          SUBMIT SURVEY
        </Button>
      </div>
    </div>
  );
});
