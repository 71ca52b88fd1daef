import { account, remote } from '../../platform/server.client';
import { arrange } from '../../platform/store/documents';
import { filledIn, newQuestion, type QuestionFields, questionUpdate } from './question';
import type { questionMethods } from './question.server';
import { questions } from './records.client';
import { inOrder, oldestFirst } from './survey';
import type { QuestionDoc } from './surveys';

const server = remote<typeof questionMethods>();

type Changed = QuestionFields & { _id: string };

/** The questions, as the survey editor works on them. */
export const Question = {
  add: (fields: QuestionFields): Promise<string> =>
    questions().insert(newQuestion(fields, account.userId ?? undefined)),
  update: ({ _id, ...fields }: Changed) => questions().update(_id, questionUpdate(fields, account.userId ?? undefined)),
  systemUpdate: ({ _id, ...fields }: Changed) => questions().update(_id, { $set: filledIn(fields) }),
  insertOrUpdate: server.questionInsertOrUpdate,

  remove: server.questionRemove,
  removeQuestions: (questionIds: readonly string[]) => Promise.all(questionIds.map((id) => Question.remove(id))),

  /** In the order of the ids. */
  getQuestions: (questionIds: readonly string[]): QuestionDoc[] =>
    inOrder(questionIds, questions().find({ _id: { $in: questionIds } })),
  /** The oldest first; those of one age stay in the order of the ids. */
  getQuestionsCursor: (questionIds: readonly string[]): QuestionDoc[] =>
    arrange(Question.getQuestions(questionIds), oldestFirst),
};
