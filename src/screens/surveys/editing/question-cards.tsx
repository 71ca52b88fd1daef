import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { useSubscriptions } from '../../../frame/subscriptions';
import { Question } from '../../../model/surveys/question.client';
import { QuestionTypes } from '../../../model/surveys/question-types.client';
import { Survey } from '../../../model/surveys/survey.client';
import type { QuestionDoc } from '../../../model/surveys/surveys';
import { rounded } from '../../../platform/statistics';
import { BusyButton } from '../../../ui/busy-button';
import { NumberField } from '../../../ui/kit/checked-field';
import { useTyped } from '../../../ui/kit/following';
import { save } from '../../../ui/kit/saving';
import './survey-editing.css';

/** The questions of a survey as a coach edits them. Their form stores what they report. */

export interface QuestionEditRecord {
  label: string;
  reportLabel: string;
  questionGroup: string;
  type: string;
  /** In per cent. */
  weight: string;
}

export const editable = (question?: QuestionDoc): QuestionEditRecord => ({
  label: question?.label ?? '',
  reportLabel: question?.reportLabel ?? '',
  questionGroup: question?.questionGroup ?? '',
  type: question?.type ?? 'likert',
  weight: String(rounded(100 * (question?.weight || 0), 6)),
});

/** As a question is stored: whole per cents, as a fraction. An emptied weight is none. */
export const storable = ({ weight, ...texts }: Partial<QuestionEditRecord>) => ({
  ...texts,
  ...(weight !== undefined && { weight: (Number.parseInt(weight, 10) || 0) / 100 }),
});

/** Told with all that somebody has typed, which is nothing once it is taken back. */
type QuestionChange = (cardId: string, changed: Partial<QuestionEditRecord>) => void;

interface CardInputs {
  /** A question that is stored; its form has had the server send it. */
  qId?: string;
  /** The card's own id while there is no question yet. */
  questionId?: string;
  surveyId?: string;
  onChange: QuestionChange;
  removeQuestion?: (cardId: string) => void;
}

/** Keeps what is typed, whatever becomes of the stored question in the meantime. */
export const EditQuestionForm = observer(function EditQuestionForm(inputs: CardInputs) {
  const { qId = '', questionId = qId, surveyId, onChange, removeQuestion } = inputs;
  const { values: record, change: type } = useTyped(editable(Question.getQuestions([qId])[0]));
  const change = (news: Partial<QuestionEditRecord>) => onChange(questionId, type(news));
  return (
    <section className="card form-card question-card">
      <RemoveQuestionButton questionId={questionId} surveyId={surveyId} removeQuestion={removeQuestion} />
      <TextField
        className="form-card__whole"
        label="Question"
        value={record.label}
        onChange={({ target }) => change({ label: target.value })}
      />
      <TextField
        label="Report Label (optional)"
        placeholder="e.g. Nutrition"
        value={record.reportLabel}
        onChange={({ target }) => change({ reportLabel: target.value })}
      />
      <TextField
        label="Question Group (optional)"
        placeholder="e.g. Body"
        value={record.questionGroup}
        onChange={({ target }) => change({ questionGroup: target.value })}
      />
      <QuestionTypeSelector value={record.type} onChange={(type) => change({ type })} />
      <NumberField
        className="question-card__weight"
        label="Weight (%)"
        value={record.weight}
        change={(weight) => change({ weight })}
      />
    </section>
  );
});

interface TypeInputs {
  value?: string;
  onChange: (type: string) => void;
}

/** On which scale the question is answered. */
export const QuestionTypeSelector = observer(function QuestionTypeSelector({ value = 'likert', onChange }: TypeInputs) {
  useSubscriptions(['getAllQuestionTypes']);
  const types = QuestionTypes.getQuestionTypes();
  return (
    <TextField
      select
      slotProps={{ htmlInput: { 'aria-label': 'Scale' } }}
      value={types.some(({ type }) => type === value) ? value : ''}
      onChange={({ target }) => onChange(target.value)}
    >
      {types.map(({ type, title }) => (
        <MenuItem key={type} value={type}>
          {title}
        </MenuItem>
      ))}
    </TextField>
  );
});

interface AddInputs {
  addQuestion?: () => void;
  surveyId?: string;
}

/** Adds an empty question at the end of a stored survey, or does what its form says. */
export const AddQuestionButton = ({ addQuestion, surveyId }: AddInputs) => {
  const add = async () => {
    const questionId = await Question.insertOrUpdate({ label: '', type: 'likert' });
    return questionId && surveyId && Survey.addNewQuestionToSurvey(surveyId, questionId);
  };
  return (
    <BusyButton
      variant="outlined"
      run={addQuestion ?? (() => save(add, () => {}, 'The question could not be added. Please try again.'))}
    >
      New Question
    </BusyButton>
  );
};

interface RemoveInputs {
  questionId: string;
  surveyId: string | undefined;
  removeQuestion: ((cardId: string) => void) | undefined;
}

const RemoveQuestionButton = ({ questionId, surveyId, removeQuestion }: RemoveInputs) => {
  // Once no survey lists the question, it is nobody's, and nobody may delete it.
  const remove = async () =>
    (await Question.remove(questionId)) && surveyId && Survey.removeQuestionFromSurvey(surveyId, questionId);
  return (
    <BusyButton
      className="question-card__delete"
      color="error"
      run={() =>
        removeQuestion
          ? removeQuestion(questionId)
          : save(remove, () => {}, 'The question could not be deleted. Please try again.')
      }
    >
      Delete
    </BusyButton>
  );
};
