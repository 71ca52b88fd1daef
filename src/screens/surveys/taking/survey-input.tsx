/*
 * Shows a survey as one list of questions and passes each tap straight to the outbox. It keeps no
 * answers of its own: the marks come from the records, which this observer follows. Nothing is
 * resumed from the device, and neither activities nor comments are asked for.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { router } from '../../../frame/navigation';
import { PlayerRemoved } from '../../../frame/not-set-up';
import { useSubscriptions } from '../../../frame/subscriptions';
import { questionTypes } from '../../../model/surveys/records.client';
import { Survey } from '../../../model/surveys/survey.client';
import type { QuestionDoc } from '../../../model/surveys/surveys';
import { phoneShell } from '../../../platform/phone-shell';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { isOfRemoved, SurveyGone } from './player-survey-container';
import { QuestionCard } from './player-survey-view';
import { shuffled } from './saved-survey';
import { sendAnswer, sendSurvey } from './sending';

/** The older form of the survey screen, for links that still lead to it. What is marked is what the server has. */
export const SurveyInput = observer(function SurveyInput() {
  const { _id: surveyId = '', _inst = '' } = router.place.parameters;
  const ready = useSubscriptions(['getAllQuestionTypes'], ['loadSurvey', _inst]);
  // Taken once, on the first render, and sent along with the submission.
  const [startedOn] = useState(() => new Date());
  const order = useRef<readonly QuestionDoc[]>(undefined);
  const found = Survey.loadSurveyForUser(surveyId);
  // Has to come before the next check, or a survey still on its way would be shown as gone.
  if (!ready) return <LoadingIndicator />;
  if (!found) return <SurveyGone />;
  if (isOfRemoved(_inst)) return <PlayerRemoved />;
  // Shuffled once and then kept in the ref. Without that, the questions would change places each
  // time an answer arrives. Those without a label are left out.
  order.current ??= shuffled(found.questions.filter(({ label }) => label));
  const given = Survey.loadAnswersForInstanceArray(_inst);
  const scales = questionTypes().find();

  const submit = () => {
    // Doesn't wait for the server: the instance counts as submitted on this device at once, so the
    // next screen can open without a network.
    sendSurvey({ surveyInstanceId: _inst, startedOn });
    router.go(phoneShell.isPhoneApp ? '/player/surveys' : `/survey/${surveyId}/${_inst}/done`);
  };

  return (
    <div className="player-survey-view">
      {order.current.map((question) => (
        <QuestionCard
          key={question._id}
          question={{
            ...question,
            answers: scales.find(({ type }) => type === question.type)?.answers ?? [],
            selectedAnswerValue: Number(given[question._id]?.answer) || undefined,
          }}
          onAnswer={({ answer }) => sendAnswer({ surveyId, questionId: question._id, answer: answer.value, _inst })}
        />
      ))}
      <div className="player-survey-view__end">
        <Button variant="contained" size="large" onClick={submit}>
          Submit
        </Button>
      </div>
    </div>
  );
});

export const SurveyInputDone = () => <Empty>All set, Thank you!</Empty>;
