import type { Modifier } from '../../platform/store/documents';
import type { QuestionDoc, QuestionTypeDoc } from './surveys';

/** What a question is called in reports, tables and files: by its own text when its coach has given it no short name. */
export const nameOf = ({ reportLabel, label }: Partial<Pick<QuestionDoc, 'reportLabel' | 'label'>>): string =>
  reportLabel?.trim() ? reportLabel : (label ?? '');

/** A question as its form holds it. */
export type QuestionFields = Partial<Pick<QuestionDoc, 'label' | 'questionGroup' | 'type' | 'weight' | 'reportLabel'>>;

export const newQuestion = (
  { label = '', type = 'likert', weight, questionGroup, reportLabel }: QuestionFields,
  createdBy: string | undefined,
): Omit<QuestionDoc, '_id'> => ({
  label,
  questionGroup,
  type,
  // An emptied field of the form gives no number.
  weight: weight || 0,
  reportLabel,
  created: new Date(),
  createdBy,
});

/** What a form has filled in: an empty text, 0 and nothing at all leave the question as it was. */
export const filledIn = ({ label, questionGroup, type, weight, reportLabel }: QuestionFields): Partial<QuestionDoc> =>
  Object.fromEntries(
    Object.entries({ label, questionGroup, type, weight, reportLabel }).filter(([, value]) => Boolean(value)),
  );

export const questionUpdate = (fields: QuestionFields, updatedBy: string | undefined): Modifier<QuestionDoc> => ({
  $set: { ...filledIn(fields), updated: new Date(), updatedBy },
});

/** The scales on which players answer. Every answer is a whole number from 1 to 5. */
export const scales: readonly Omit<QuestionTypeDoc, '_id'>[] = [
  { title: '1-5 Likert', type: 'likert', answers: labelled([1, 2, 3, 4, 5]), fontSize: '23px' },
  { title: 'Emoji Likert', type: 'emojiLikert', answers: labelled(['😭', '😞', '😐', '🙂', '😄']), fontSize: '23px' },
  {
    title: 'Sleep Likert',
    type: 'sleepLikert',
    answers: labelled(['<4', '4-6', '6-7', '7-8', '+8']),
    fontSize: '15px',
  },
];

function labelled(labels: (string | number)[]): QuestionTypeDoc['answers'] {
  return labels.map((label, index) => ({ label, value: index + 1 }));
}
