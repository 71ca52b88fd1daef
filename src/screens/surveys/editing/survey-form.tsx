/*
 * Shows the coach's editor for one survey: its name, delivery settings, optionally its questions,
 * and its scheduled sends. The outer component waits for the survey document, then mounts an inner
 * form that lays what is typed over what is stored. Two ways lead to the server: the switch for
 * automatic sending stores itself at once and offers an undo, while the other fields and the
 * question edits wait for the submit button, which stores questions first and the survey after
 * them. The one-off sends at the foot take no part in that submit.
 */
import Button from '@mui/material/Button';
import Link from '@mui/material/Link';
import { useEffect, useId, useRef, useState } from 'react';
import { switchTeam } from '../../../frame/coach-session';
import { withTeam } from '../../../frame/for-team';
import { masterController } from '../../../frame/master-controller';
import { goTo, Navigation, router, unlessLeft } from '../../../frame/navigation';
import { useSubscriptions } from '../../../frame/subscriptions';
import { Team } from '../../../model/roster/team.client';
import { Question } from '../../../model/surveys/question.client';
import { unsentTextsOf } from '../../../model/surveys/survey';
import { Survey } from '../../../model/surveys/survey.client';
import {
  deleteManuallyScheduledSurvey,
  getManuallyScheduledJobs,
  scheduleManualSurveySend,
} from '../../../model/surveys/survey-sends.client';
import type { QuestionDoc, SurveyDoc } from '../../../model/surveys/surveys';
import { pageHistory } from '../../../platform/page-history.client';
import { BusyButton } from '../../../ui/busy-button';
import { BusyForm } from '../../../ui/busy-form';
import { TypedArea } from '../../../ui/dialog';
import { CheckedField } from '../../../ui/kit/checked-field';
import { useFollowing, useTyped } from '../../../ui/kit/following';
import { ActionBar, SwitchRow, WholeRow } from '../../../ui/kit/form-page';
import { OneOffSends } from '../../../ui/kit/one-off-sends';
import { save } from '../../../ui/kit/saving';
import { useSettling } from '../../../ui/kit/settling';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { notify } from '../../../ui/notice';
import { type Delivery, DeliveryFields, localTimesOf, settingsIn } from './delivery-fields';
import { AddQuestionButton, EditQuestionForm, type QuestionEditRecord, storable } from './question-cards';
import './survey-editing.css';

/** One survey of the team: its name, when it goes out, what it asks, and sends besides the daily ones. */
export const SurveyForm = withTeam(function SurveyForm({ teamId }) {
  const { surveyId = '' } = router.place.parameters;
  // Together with a known user, this decides between saying that the survey doesn't exist and
  // showing the loading indicator.
  const isHere = useSubscriptions(['getSurveyAndQuestions', surveyId, teamId]);
  const surveyDoc = Survey.getSurveyById(surveyId);
  // The question ids come with the survey, so this subscription gets undefined at first and the
  // list once surveyDoc is there.
  useSubscriptions(['getSurveyQuestions', surveyDoc?.questions]);
  const ownTeamId = surveyDoc?.teamId;
  // A bookmark or a step back can name a survey of another team than the coach looked at last.
  useEffect(() => {
    // Without access to the survey's own team nothing is switched. Once teamId equals ownTeamId
    // the condition is false, so the switch doesn't repeat itself.
    if (ownTeamId && ownTeamId !== teamId && Team.hasAccessToTeam({ teamId: ownTeamId })) switchTeam(ownTeamId);
  }, [ownTeamId, teamId]);
  // What is typed before the survey is here, such as without a network, would be lost when it comes.
  if (!surveyDoc)
    return isHere && masterController.user ? <Empty>This survey doesn't exist.</Empty> : <LoadingIndicator />;
  // The key ties the form's state to the survey: for another surveyId React mounts a new Form, so
  // typed values, edited questions and the undo step don't carry over.
  return (
    <Form
      key={surveyId}
      surveyId={surveyId}
      teamId={teamId}
      surveyDoc={surveyDoc}
      surveyQuestions={Question.getQuestions(surveyDoc.questions)}
    />
  );
});

interface Fields extends Delivery {
  title: string;
  enableSMS: boolean;
}

/**
 * Fills the gaps of a stored survey, so that the inputs get no undefined: missing texts become
 * empty, missing times null, and a missing enableSMS counts as on. As ?? replaces only null and
 * undefined, a stored false stays false.
 */
const fieldsOf = (survey: SurveyDoc): Fields => ({
  title: survey.title ?? '',
  smsGreeting: survey.smsGreeting ?? '',
  surveyDeliveryTime: survey.surveyDeliveryTime ?? null,
  surveyReminderTime: survey.surveyReminderTime ?? null,
  surveySecondReminderTime: survey.surveySecondReminderTime ?? null,
  surveyCoachUpdateTime: survey.surveyCoachUpdateTime ?? null,
  enableSMS: survey.enableSMS ?? true,
});

interface FormInputs {
  surveyId: string;
  teamId: string;
  surveyDoc: SurveyDoc;
  surveyQuestions: readonly QuestionDoc[];
}

const labels = {
  secondReminder: 'Survey Reminder #2 (Local Time)',
  greeting: 'SMS Greeting (optional)',
  greetingHint: 'e.g. Message from coach',
  coachUpdate: 'Survey Coach Update (Local Time)',
};

type ChangedQuestions = ReadonlyMap<string, Partial<QuestionEditRecord>>;

/** What somebody has typed here stays, whatever others store meanwhile, and only that is sent. */
function Form({ surveyId, teamId, surveyDoc, surveyQuestions }: FormInputs) {
  const { values: fields, changed, change } = useTyped(fieldsOf(surveyDoc));
  const [enableAutoSend, setAutoSend] = useFollowing(surveyDoc.enableAutoSend ?? false);
  const [changedQuestions, setChangedQuestions] = useState<ChangedQuestions>(new Map());
  const questionIds = surveyQuestions.map(({ _id }) => _id);
  // An edit counts only while its question still belongs to the survey and its record has at least
  // one key. With edits for a and b and questionIds of [b, c], only b is sent.
  const edited = [...changedQuestions].filter(
    ([_id, record]) => questionIds.includes(_id) && Object.keys(record).length > 0,
  );
  // enableAutoSend plays no part here, as sendByItself stores it at once; flipping that switch
  // alone leaves the submit button disabled.
  const isUntouched = edited.length === 0 && Object.keys(changed).length === 0;
  // Read once, when the form mounts, so a later change of the address doesn't make the questions
  // come or go. Any non-empty value turns them on, even showQuestions=0.
  const [showQuestions] = useState(() => Boolean(router.place.query.get('showQuestions')));
  const settling = useSettling(questionIds.length);
  // A ref, because the notice's action reads undo.current at the moment of the click and so runs
  // the latest step.
  const undo = useRef(() => {});
  // The submit button stands outside the form element, in the action bar, and reaches it through
  // this id.
  const form = useId();

  const tell = (message: string) =>
    notify(message, { duration: 3000, action: { label: 'undo', run: () => undo.current() } });

  /** Is stored at once, and can be undone, which can be undone again. */
  const sendByItself = async (on: boolean) => {
    // The switch moves before the server has answered. A falsy result of save counts as a failure
    // and sets it back below.
    setAutoSend(on);
    const saved = await save(
      () => Survey.updateSurveyAutoSend({ surveyId, enableAutoSend: on }),
      () => {
        // Undoing is the same call with the opposite value. After switching on, undo runs
        // sendByItself(false); once that is stored, undo becomes sendByItself(true), and so on.
        undo.current = () => void sendByItself(!on);
        tell(on ? 'Survey will be sent automatically.' : 'Survey will not be sent.');
      },
      'That could not be changed. Please try again.',
    );
    if (!saved) setAutoSend(!on);
  };

  const send = async () => {
    // The edited questions go out side by side and are awaited before the survey is updated.
    // Without edits Promise.all gives an empty list and the survey follows directly.
    const answers = await Promise.all(
      edited.map(([_id, record]) => Question.insertOrUpdate({ _id, ...storable(record) })),
    );
    // One undefined answer is enough to skip the survey's update. Questions that did get through
    // stay stored; the edits are still held here, so another submit sends them all again.
    if (answers.includes(undefined)) return undefined;
    // settings is every field but the title, including delivery times that are hidden while
    // automatic sending is off. In the call below localTimesOf is spread after it, so where both
    // have a key, the value from localTimesOf is sent.
    const { title: surveyTitle, ...settings } = fields;
    return Survey.updateSurveyWithQuestionIds({
      surveyId,
      surveyTitle,
      questionIds,
      ...settings,
      ...localTimesOf(fields, surveyDoc),
      changed: settingsIn(changed, surveyDoc),
    });
  };

  const onSubmitSurvey = async () => {
    await save(send, unlessLeft(Navigation.goBack), 'The survey could not be saved. Please try again.');
  };

  const remove = () =>
    save(
      async () => {
        // The result is an explicit true, so success doesn't depend on what deleteSurvey resolves
        // to. If the call rejects, that line isn't reached.
        await Survey.deleteSurvey(surveyId, true);
        return true;
      },
      unlessLeft(Navigation.goBack),
      'The survey could not be deleted. Please try again.',
    );

  const unsent = unsentTextsOf(surveyDoc);
  const preview = () => goTo('SURVEY_PREVIEW', { surveyId });
  return (
    <div className="form-page survey-form">
      {unsent && (
        <div className="card form-card" role="status">
          <div className="form-card__whole">{unsent}</div>
        </div>
      )}
      <BusyForm id={form} onSubmit={onSubmitSurvey}>
        <TypedArea>
          <div className="card form-card">
            <h2 className="form-card__heading form-card__whole">
              Survey Basics:{' '}
              <small>
                (
                <Link component="button" type="button" onClick={() => pageHistory.leave(preview)}>
                  Preview
                </Link>
                )
              </small>
            </h2>
            <WholeRow>
              <CheckedField
                label="Survey Name"
                fault={!fields.title.trim() && 'Please enter a name for the survey.'}
                placeholder="e.g. Wellness Survey"
                value={fields.title}
                onChange={({ target }) => change({ title: target.value })}
              />
              <SwitchRow label="Automatically send to players:" checked={enableAutoSend} change={sendByItself} />
            </WholeRow>
            {enableAutoSend && (
              <>
                <DeliveryFields delivery={fields} survey={surveyDoc} change={change} labels={labels} />
                <SwitchRow
                  label="Enable SMS Delivery:"
                  checked={fields.enableSMS}
                  change={(enableSMS) => change({ enableSMS })}
                />
              </>
            )}
          </div>
          {showQuestions && (
            <section className="form-section" style={settling}>
              <h2 className="form-card__heading">Survey Questions:</h2>
              {surveyQuestions.map(({ _id }) => (
                <EditQuestionForm
                  key={_id}
                  qId={_id}
                  surveyId={surveyId}
                  onChange={(questionId, record) =>
                    setChangedQuestions((before) => new Map(before).set(questionId, record))
                  }
                />
              ))}
              <div className="form-buttons">
                <AddQuestionButton surveyId={surveyId} />
                <Button onClick={Navigation.goBack}>Cancel</Button>
                <BusyButton color="error" run={remove}>
                  Delete Survey
                </BusyButton>
              </div>
            </section>
          )}
        </TypedArea>
      </BusyForm>
      <OneOffSends
        heading="Scheduled Surverys:"
        dateLabel="Survey Date"
        timeLabel="Survey Delivery Time (Local Time)"
        of={`${teamId} ${surveyId}`}
        sends={() => getManuallyScheduledJobs({ surveyId, teamId })}
        plan={(date) => scheduleManualSurveySend({ surveyId, teamId, date })}
        remove={(jobId) => deleteManuallyScheduledSurvey({ jobId, teamId })}
        staysOpen
      />
      <ActionBar>
        <Button type="submit" form={form} variant="contained" disabled={isUntouched}>
          Save Survey
        </Button>
      </ActionBar>
    </div>
  );
}
