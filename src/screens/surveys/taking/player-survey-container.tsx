import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useCallback, useEffect, useRef, useState } from 'react';
import { router } from '../../../frame/navigation';
import { PlayerRemoved } from '../../../frame/not-set-up';
import { useSubscriptions } from '../../../frame/subscriptions';
import { logserver } from '../../../model/messages/support.client';
import { players } from '../../../model/people/records.client';
import { fullNameOf } from '../../../model/people/roster';
import { pathOf, ROUTES } from '../../../model/routes';
import { Question } from '../../../model/surveys/question.client';
import { questionTypes, surveyInstances } from '../../../model/surveys/records.client';
import { Survey } from '../../../model/surveys/survey.client';
import type { SurveyInstanceDoc } from '../../../model/surveys/surveys';
import { phoneShell } from '../../../platform/phone-shell';
import { server } from '../../../platform/server.client';
import { useLate } from '../../../ui/kit/late';
import { settleScreen } from '../../../ui/kit/settling';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { nameInKiosk, offeredInKiosk, surveysOfKiosk } from '../kiosk-data';
import { activities, PlayerSurveyView } from './player-survey-view';
import { forgetSurvey, keepSurvey, type SurveySaveStateRecord, savedSurvey, shuffled } from './saved-survey';
import { sendAnswer, sendSurvey } from './sending';

/** The survey that the address names. Another one starts with nothing of it. */
export const PlayerSurveyContainer = observer(function PlayerSurveyContainer() {
  const { _id = '', _inst = '', teamId, playerId } = router.place.parameters;
  const player = teamId ? nameInKiosk(playerId) : undefined;
  return <TakeSurvey key={_inst} surveyId={_id} surveyInstanceId={_inst} teamId={teamId} player={player} />;
});

interface SurveyOf {
  surveyId: string;
  surveyInstanceId: string;
  /** In the kiosk. */
  teamId: string | undefined;
  /** The name, where the device isn't the player's own. */
  player: string | undefined;
}

/** Milliseconds. A link that seems to stand may be long gone. */
const patience = 800;

/**
 * Resumes what the device has kept. Anything else is built when the server has sent all of it, or, without a network, when
 * the device has all questions anyway. Once begun, nothing that arrives begins it anew.
 */
const TakeSurvey = observer(function TakeSurvey(of: SurveyOf) {
  const { surveyInstanceId, teamId } = of;
  const [resumed] = useState(() => savedSurvey(surveyInstanceId));
  const begun = useRef(resumed);
  const ready = useSubscriptions(['getAllQuestionTypes'], ['loadSurvey', surveyInstanceId]);
  useSubscriptions(...(teamId ? surveysOfKiosk(teamId) : []));
  const isLate = useLate(patience);
  if (!begun.current) {
    const offered = ready ? undefined : offeredInKiosk(surveyInstanceId);
    const state = newState(surveyInstances().get(surveyInstanceId) ?? offered);
    if (ready || ((isLate || !server().connected) && state && isWhole(state))) begun.current = state;
  }
  if (ready && isOfRemoved(surveyInstanceId)) return <SurveyOfRemoved inKiosk={Boolean(teamId)} />;
  const player = of.player ?? nameOfAnswerer(surveyInstanceId);
  if (begun.current) return <OpenSurvey {...of} player={player} start={begun.current} />;
  return ready ? <SurveyGone inKiosk={Boolean(teamId)} /> : <LoadingIndicator />;
});

/** The server tells it where several players share a phone. */
function nameOfAnswerer(surveyInstanceId: string): string | undefined {
  const player = players().get(surveyInstances().get(surveyInstanceId)?.playerId);
  return player && fullNameOf(player);
}

/** Whether a coach has removed the player whose survey it is. What the player has answered goes to the survey all the same. */
export function isOfRemoved(surveyInstanceId: string): boolean {
  const instance = surveyInstances().get(surveyInstanceId);
  return instance !== undefined && players().get(instance.playerId) === undefined;
}

const SurveyOfRemoved = ({ inKiosk }: { inKiosk: boolean }) =>
  inKiosk ? <Empty>This player is no longer on the team.</Empty> : <PlayerRemoved />;

/** In the kiosk the way back is the header's. */
export const SurveyGone = ({ inKiosk = false }: { inKiosk?: boolean }) => (
  <Empty action={!inKiosk && <Button onClick={() => router.replace('/player/surveys')}>My Surveys</Button>}>
    This survey doesn't exist any more.
  </Empty>
);

const isWhole = ({ survey, questions }: SurveySaveStateRecord) =>
  Question.getQuestions(survey.questions).length === survey.questions.length &&
  questions.every(({ answers }) => answers.length > 0);

/** `undefined` for a survey that is gone; a question that is gone is left out. */
function newState(surveyInstance: SurveyInstanceDoc | undefined): SurveySaveStateRecord | undefined {
  const found = surveyInstance && Survey.loadSurveyForUser(surveyInstance.surveyId);
  if (!found) return undefined;
  const given = new Map(Survey.loadAnswersForInstance(surveyInstance._id).map((one) => [one.questionId, one.answer]));
  const scales = new Map(
    questionTypes()
      .find()
      .map(({ type, answers }) => [type, answers]),
  );
  return {
    survey: found.survey,
    surveyInstance,
    // What the coach hasn't worded yet asks nothing.
    questions: shuffled(found.questions.filter(({ label }) => label)).map((question) => {
      const selectedAnswerValue = given.get(question._id);
      return {
        ...question,
        answers: scales.get(question.type) ?? [],
        ...(selectedAnswerValue !== undefined && { selectedAnswerValue }),
      };
    }),
    complete: surveyInstance.complete,
    startedOn: new Date(),
    todaysActivitiesSelection: {},
    comments: '',
    expandComments: false,
  };
}

/** What the player adds to the answers. A comment counts while its box is open. */
function extraOf({ survey, ...state }: SurveySaveStateRecord) {
  if (survey.surveyType !== 'rpe') return state.expandComments ? { playerComments: state.comments } : undefined;
  const todaysActivities = activities.filter((_, index) => state.todaysActivitiesSelection[index]);
  return todaysActivities.length > 0 ? { todaysActivities } : undefined;
}

function OpenSurvey({
  surveyId,
  surveyInstanceId,
  teamId,
  player,
  start,
}: SurveyOf & { start: SurveySaveStateRecord }) {
  const [state, setState] = useState(() => ({ ...start, startedOn: new Date() }));
  const latest = useRef(state);
  /** Shows the change and keeps it at once: the player may close the tab after any tap. */
  const change = useCallback((changes: Partial<SurveySaveStateRecord>) => {
    latest.current = { ...latest.current, ...changes, startedOn: latest.current.startedOn };
    keepSurvey(latest.current);
    setState(latest.current);
  }, []);

  useEffect(() => {
    const { questions } = latest.current;
    logserver({ status: 'survey opened', surveyInstanceId, questions: questions.length });
    return () => {
      if (latest.current.complete) forgetSurvey();
    };
  }, [surveyInstanceId]);

  const answer = useCallback<Parameters<typeof PlayerSurveyView>[0]['onAnswer']>(
    ({ question, answer: { value } }) => {
      const questions = latest.current.questions.map((card) =>
        card._id === question._id ? { ...card, selectedAnswerValue: value } : card,
      );
      change({ questions });
      sendAnswer({ surveyId, questionId: question._id, answer: value, _inst: surveyInstanceId });
    },
    [change, surveyId, surveyInstanceId],
  );

  const leave = () => {
    settleScreen();
    router.replace(teamId ? pathOf(ROUTES.COACH_SETTINGS_KIOSK_MODE, { teamId }) : '/player/surveys');
  };

  const submit = () => {
    const extra = extraOf(latest.current);
    sendSurvey({ surveyInstanceId, startedOn: new Date(latest.current.startedOn), ...(extra && { extra }) });
    settleScreen();
    change({ complete: true });
    logserver({ status: 'survey submitted', surveyInstanceId });
    if (phoneShell.isPhoneApp) leave();
  };

  const chooseActivity = ({ choice, index }: { choice: string; index: string }) => {
    const { [index]: chosen, ...others } = latest.current.todaysActivitiesSelection;
    change({ todaysActivitiesSelection: chosen ? others : { ...others, [index]: choice } });
  };

  const { questions, comments, expandComments, survey } = state;
  return (
    <PlayerSurveyView
      player={player}
      surveyType={survey.surveyType === 'rpe' ? 'rpe' : 'wellness'}
      questions={questions}
      enableSubmitButton={questions.every(({ required, selectedAnswerValue }) => !required || selectedAnswerValue)}
      complete={state.complete}
      todaysActivities={{ options: activities, selection: state.todaysActivitiesSelection }}
      onTodaysActivityChoiceSelect={chooseActivity}
      comments={{ value: comments, expanded: expandComments }}
      onCommentsExpand={() => change({ expandComments: !latest.current.expandComments })}
      onCommentsChange={(text) => change({ comments: text })}
      onAnswer={answer}
      onSubmitSurvey={submit}
      onDoneButtonTouchTap={leave}
    />
  );
}
