/*
 * Collects a new survey and its questions on one page and stores them together. The page's state
 * holds the name, the delivery and a list of card ids, while the contents of the cards gather in a
 * map beside it. Saving stores the questions first, because the survey is made from their ids, and
 * then goes back.
 */
import Button from '@mui/material/Button';
import { useRef, useState } from 'react';
import { withTeam } from '../../../frame/for-team';
import { Navigation, unlessLeft } from '../../../frame/navigation';
import { Question } from '../../../model/surveys/question.client';
import { Survey } from '../../../model/surveys/survey.client';
import { newId } from '../../../platform/ids';
import { CheckedField } from '../../../ui/kit/checked-field';
import { FormPage, SwitchRow, WholeRow } from '../../../ui/kit/form-page';
import { save } from '../../../ui/kit/saving';
import { useSettling } from '../../../ui/kit/settling';
import { type Delivery, DeliveryFields, localTimesOf } from './delivery-fields';
import { AddQuestionButton, EditQuestionForm, editable, type QuestionEditRecord, storable } from './question-cards';

const labels = {
  secondReminder: 'Survey Reminder #2 Time (Local Time)',
  greeting: 'SMS Greeting',
  greetingHint: 'e.g. How are you feeling',
  coachUpdate: 'Survey Coach Update Time (Local Time)',
};

/** Makes a survey of the current team together with its questions. Nothing is stored before it is saved. */
export const AddSurveyForm = withTeam(function AddSurveyForm({ teamId }) {
  const [surveyName, setSurveyName] = useState('');
  const [enableAutoSend, setAutoSend] = useState(true);
  // Begins without any times; those that nobody sets reach the survey as undefined.
  const [delivery, setDelivery] = useState<Delivery>({ smsGreeting: '' });
  // Passed as a function, so that an id is made for the first draw only. The ids tell cards apart,
  // as React keys and as keys of the map; a stored question goes by the id that `Question.add`
  // returns.
  const [cards, setCards] = useState<readonly string[]>(() => [newId()]);
  const settling = useSettling(cards.length);
  /** A card that nobody has touched is no question. */
  const changed = useRef(new Map<string, Partial<QuestionEditRecord>>());

  const add = async () => {
    const questionIds: string[] = [];
    // Goes through the cards and not through the map, since the map still holds what was typed in
    // a removed card. Each question is awaited before the next, which keeps the ids in the order
    // on the page: of cards a, b and c with b untouched, the survey gets the ids for a and c.
    for (const card of cards) {
      const record = changed.current.get(card);
      // What was typed lies over the defaults of `editable()`, so a card with one changed field
      // still gives a whole question. If this throws, the survey isn't created.
      if (record) questionIds.push(await Question.add(storable({ ...editable(), ...record })));
    }
    // Worked out at saving from the same `delivery` that gives the other times, so the two sets
    // belong together.
    const local = localTimesOf(delivery);
    // The arguments count by position, and many neighbours are times, so a swapped pair would be
    // easy to miss. With automatic sending off, the times and the greeting are handed over all the
    // same, next to the `false`.
    return Survey.createSurveyWithQuestionIds(
      surveyName,
      questionIds,
      delivery.surveyDeliveryTime,
      delivery.surveyReminderTime,
      delivery.surveySecondReminderTime,
      enableAutoSend,
      delivery.smsGreeting,
      delivery.surveyCoachUpdateTime,
      local.localTimeZone,
      local.localSurveyDeliveryTime,
      local.localSurveyReminderTime,
      local.localSurveySecondReminderTime,
      local.localSurveyCoachUpdateTime,
      true,
      teamId,
    );
  };

  // Cards and delivery change through functions of the state before, so quick changes in a row all
  // count. Typing in a question only writes to the map and doesn't redraw this form; adding or
  // removing a card does. Removing the last card is possible, and the survey then gets an empty
  // list of questions.
  return (
    <FormPage
      button="Save Survey"
      beside={
        <Button variant="outlined" onClick={Navigation.goBack}>
          Cancel
        </Button>
      }
      onSubmit={() => save(add, unlessLeft(Navigation.goBack), 'The survey could not be saved. Please try again.')}
    >
      <h2 className="form-card__heading form-card__whole">Survey Basics:</h2>
      <WholeRow>
        <CheckedField
          label="Survey Name"
          fault={!surveyName.trim() && 'Please enter a name for the survey.'}
          placeholder="e.g. Wellness Survey"
          value={surveyName}
          onChange={({ target }) => setSurveyName(target.value)}
        />
        <SwitchRow label="Automatically send to players:" checked={enableAutoSend} change={setAutoSend} />
      </WholeRow>
      {enableAutoSend && (
        <DeliveryFields
          delivery={delivery}
          change={(set) => setDelivery((before) => ({ ...before, ...set }))}
          labels={labels}
        />
      )}
      <WholeRow>
        <section className="form-section" style={settling}>
          <h2 className="form-card__heading">Survey Questions:</h2>
          {cards.map((card) => (
            <EditQuestionForm
              key={card}
              questionId={card}
              onChange={(_, record) => changed.current.set(card, record)}
              removeQuestion={() => setCards((before) => before.filter((other) => other !== card))}
            />
          ))}
          <div className="form-buttons">
            <AddQuestionButton addQuestion={() => setCards((before) => [...before, newId()])} />
          </div>
        </section>
      </WholeRow>
    </FormPage>
  );
});
