import { daysAfter, startOfUtcDay } from '../../platform/time/spans';
import { responses, surveyInstances } from '../surveys/records.server';
import { mean } from './statistics';

/** One player's answers to one question, as completed surveys hold them. Days are those of the server's clock. */
interface AnswersTo {
  playerId: string;
  questionId: string;
}

interface DatedAnswer {
  /** When the player got the survey. */
  created: Date;
  answer: number;
}

const [acuteDays, chronicDays] = [7, 21];

/** The average over the days before today, or before the day that begins at `startOfToday`; `null` without answers. */
const averageOver =
  (days: number) =>
  async ({ startOfToday: end = today(), ...question }: AnswersTo & { startOfToday?: Date }): Promise<number | null> =>
    averageWithin(await answersSince(daysAfter(end, -days), question), end, days);

export const acuteAverage = averageOver(acuteDays);
export const chronicAverage = averageOver(chronicDays);

/** The week's answers, beside the acute and chronic averages before each day from a week ago to today. */
export async function weekOfAnswers(question: AnswersTo) {
  const days = Array.from({ length: 8 }, (_, index) => daysAfter(today(), index - 7));
  const [weekAgo] = days as [Date];
  const answers = await answersSince(daysAfter(weekAgo, -chronicDays), question);
  const averages = (length: number) =>
    days.map((end): [number, number | null] => [end.getTime(), averageWithin(answers, end, length)]);
  return {
    acuteResults: averages(acuteDays),
    chronicResults: averages(chronicDays),
    responseArray: answers
      .filter(({ created }) => created > weekAgo)
      .map(({ created, answer }): [number, number] => [startOfUtcDay(created), answer]),
  };
}

const today = () => new Date(startOfUtcDay(new Date()));

/** Oldest first. */
async function answersSince(since: Date, { playerId, questionId }: AnswersTo): Promise<DatedAnswer[]> {
  const instances = await surveyInstances.find(
    { playerId, complete: true, created: { $gt: since } },
    { sort: { created: 1 } },
  );
  const answers = await responses.find({
    questionId,
    surveyInstanceId: { $in: instances.map(({ _id }) => _id) },
  });
  const byInstance = new Map(answers.map(({ surveyInstanceId, answer }) => [surveyInstanceId, answer]));
  return instances.flatMap(({ _id, created }) => {
    const answer = byInstance.get(_id);
    return answer === undefined ? [] : [{ created, answer }];
  });
}

function averageWithin(answers: readonly DatedAnswer[], end: Date, days: number): number | null {
  const within = answers.filter(({ created }) => created > daysAfter(end, -days) && created < end);
  return within.length > 0 ? mean(within.map(({ answer }) => answer)) : null;
}
