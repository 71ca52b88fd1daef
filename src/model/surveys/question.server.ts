/*
 * Creates, changes, removes and reads questions, for server code and for the calls of clients. The
 * functions of `Question` check no permissions: for clients that happens in `may` of the methods
 * and in `ownQuestions`, so other server code has to decide for itself. Ordinary changes pass
 * through `questionUpdate`, which adds the time and the user, while maintenance writes the bare
 * fields.
 */
import { z } from 'zod';
import { id, ids, optional, shortText, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { signedIn } from '../people/access.server';
import { mayChangeQuestion, ownQuestions } from './access.server';
import { filledIn, newQuestion, type QuestionFields, questionUpdate } from './question';
import { questions } from './records.server';
import { inOrder, oldestFirst } from './survey';
import type { QuestionDoc } from './surveys';

type Changed = QuestionFields & { _id: string };

/**
 * Labels must match exactly, including case. A `Map` finds nothing for a label such as
 * "constructor", where a plain object would find an inherited member.
 */
const weights = new Map([
  ['Mood', 0.25],
  ['Sleep (hrs)', 0.15],
  ['Motivation', 0.1],
  ['Soreness', 0.2],
  ['Stress', 0.15],
  ['Sleep Quality', 0.15],
  ['Post Stress', 0.2],
  ['Fatigue', 0.15],
  ['Practice Difficulty', 0.2],
  ['Nutrition', 0.3],
  ['Energy', 0.15],
]);

/** The questions. A question doesn't know which surveys ask it. */
export const Question = {
  add: (fields: QuestionFields): Promise<string> => questions.insert(newQuestion(fields, callerId() ?? undefined)),

  /** The surveys that list it keep the id. */
  remove: (questionId: string): Promise<number> => questions.remove({ _id: questionId }),

  async removeQuestions(questionIds: readonly string[]): Promise<void> {
    await questions.remove({ _id: { $in: questionIds } });
  },

  async update({ _id, ...fields }: Changed): Promise<void> {
    // Given an empty label, weight 0 and type "likert", this sets the type, the time and the user,
    // and leaves label and weight alone.
    await questions.updateOne({ _id }, questionUpdate(fields, callerId() ?? undefined));
  },

  /** Maintenance, which leaves no trace of who did it. */
  async systemUpdate({ _id, ...fields }: Changed): Promise<void> {
    await questions.updateOne({ _id }, { $set: filledIn(fields) });
  },

  async insertOrUpdate({ _id, ...fields }: QuestionFields & { _id?: string }): Promise<string> {
    // An empty id counts as none and makes a new question. `may` of `questionInsertOrUpdate` tests
    // the id in the same way; if the two differed, a change could pass with the check meant for a
    // new question.
    if (!_id) return Question.add(fields);
    await Question.update({ _id, ...fields });
    return _id;
  },

  /** In the order of the ids. */
  getQuestions: async (questionIds: readonly string[]): Promise<QuestionDoc[]> =>
    inOrder(questionIds, await questions.find({ _id: { $in: questionIds } })),

  getQuestionsCursor: (questionIds: readonly string[]): Promise<QuestionDoc[]> =>
    questions.find({ _id: { $in: questionIds } }, oldestFirst),

  async reWeightAllQuestions(): Promise<void> {
    for (const { _id, reportLabel = '' } of await questions.find()) {
      const weight = weights.get(reportLabel);
      // A question labelled "Mood" gets 0.25; one with another label, or none, keeps its weight.
      // Scores already stored on instances stay as they are until `rescoreAllCompletedSurveys`
      // runs.
      if (weight) await Question.systemUpdate({ _id, weight });
    }
  },
};

/**
 * An emptied weight arrives as 0 or NaN. A new question stores 0 for both, and an update skips
 * both.
 */
export const questionFields = {
  label: optional(text),
  questionGroup: optional(shortText),
  type: optional(shortText),
  /** A question that the form has just begun has an empty text here, and an emptied field gives no number. */
  weight: optional(z.union([z.number(), z.nan(), z.literal('').transform(() => 0)])),
  reportLabel: optional(shortText),
};

export const questionMethods = methods({
  questionInsertOrUpdate: {
    args: { _id: optional(z.string().max(200)), ...questionFields },
    may: ({ _id }) => (_id ? mayChangeQuestion(_id) : signedIn()),
    run: Question.insertOrUpdate,
  },
  questionRemove: { args: [id], may: mayChangeQuestion, run: Question.remove, again: 'unless answered' },
});

export const questionPublications = publications({
  getSurveyQuestions: {
    args: [ids],
    may: signedIn,
    // The query takes the ids that `ownQuestions` returns, not those that the client sent.
    run: async (questionIds) => questions.live({ _id: { $in: await ownQuestions(questionIds) } }),
  },
});
