import { z } from 'zod';
import { date, id, ids, optional, shortText } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { directWrites } from '../../platform/ddp/direct-writes.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { anyone, callingUser, signedIn } from '../people/access.server';
import { teams } from '../people/records.server';
import { mayChangeQuestion, mayList, openToCaller } from './access.server';
import { resetJobsAfterUpdate } from './delivery.server';
import { questionFields } from './question.server';
import { questions, surveys } from './records.server';
import { allOf, allSettings } from './settings.server';
import { surveyOwner } from './survey';
import type { SurveyDoc } from './surveys';

/** What the survey editor stores by itself, and what has to hold for it. */

/** Fields of the player's record are named after surveys, so an id has no dots, nor is it `__proto__`. */
const surveyId = id.regex(/^[a-zA-Z0-9]+$/);
const madeBy = { created: optional(date), createdBy: optional(id), updated: optional(date), updatedBy: optional(id) };
const surveyFields = { title: shortText, questions: ids, coach: id, teamId: optional(id), ...allSettings, ...madeBy };
const survey = z.strictObject(surveyFields);

/** The caller coaches the team, and the survey is the head coach's. */
async function wellPlaced(doc: SurveyDoc): Promise<boolean> {
  if ((await openToCaller([doc])).length === 0) return false;
  return !doc.teamId || (await teams.get(doc.teamId))?.coachId === doc.coach;
}

/**
 * An assistant's survey names its maker, and is stored as the head coach's. Its delivery is set up here: a page that had to
 * ask for that too might lose the network in between, and make the survey once more.
 */
async function insertSurvey({ _id, ...sent }: z.output<typeof survey> & { _id?: string }): Promise<string> {
  const user = await callingUser();
  const coach = user && surveyOwner(user._id, user, sent.teamId);
  if (!coach || ![user._id, coach].includes(sent.coach)) throw denied();
  const doc = { ...sent, coach };
  if (!(await wellPlaced({ _id: '', ...doc })) || !(await mayList(doc.questions))) throw denied();
  const stored = await surveys.insert({ ...doc, ...allOf(allSettings, doc), ...(_id && { _id }) });
  await resetJobsAfterUpdate(stored).catch((error) => log.error(`The survey ${stored} can't be delivered`, error));
  return stored;
}

const denied = () => new Failure(403, 'Access denied');

export const surveyWrites = {
  ...directWrites(surveys, {
    fields: surveyFields,
    update: {
      of: wellPlaced,
      to: async (before, after) => {
        const listed = new Set(before.questions);
        const added = after.questions.filter((id) => !listed.has(id));
        return (await wellPlaced(after)) && mayList(added, after._id);
      },
    },
    remove: async (doc) => (await openToCaller([doc])).length > 0,
  }),
  ...methods({
    '/surveys/insert': { args: [survey.extend({ _id: surveyId.optional() })], may: anyone, run: insertSurvey },
  }),
};

export const questionWrites = directWrites(questions, {
  fields: { ...questionFields, ...madeBy },
  insert: async (doc) =>
    signedIn() && doc.createdBy === callerId() && (await surveys.count({ questions: doc._id })) === 0,
  update: {
    of: ({ _id }) => mayChangeQuestion(_id),
    to: (before, after) => before.createdBy === after.createdBy,
  },
  remove: ({ _id }) => mayChangeQuestion(_id),
});
