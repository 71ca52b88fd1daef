import { mean } from '../../platform/statistics';
import { addDays, dayOf, startOfDay } from '../../platform/time/zones';
import { acuteDays, chronicDays } from '../acute-chronic';
import { players } from '../people/records.server';
import { responses, surveyInstances } from '../surveys/records.server';
import { surveyZoneOfPlayer } from '../surveys/survey-zones.server';
import { daysBefore } from './player-state';

/** One player's answers to one question, as completed surveys hold them. */
interface AnswersTo {
  playerId: string;
  questionId: string;
}

interface DatedAnswer {
  /** When the player got the survey. */
  created: Date;
  answer: number;
}

const zoneOf = async ({ playerId }: AnswersTo): Promise<string> =>
  surveyZoneOfPlayer((await players.get(playerId)) ?? { teams: [] });

/** The average over the days before today, or before the day that begins at `startOfToday`; `null` without answers. */
const averageOver =
  (days: number) =>
  async ({ startOfToday = new Date(), ...question }: AnswersTo & { startOfToday?: Date }): Promise<number | null> => {
    const zone = await zoneOf(question);
    const { start, end } = daysBefore({ today: dayOf(startOfToday, zone), zone }, days);
    return averageWithin(await answersSince(start, question), start, end);
  };

export const acuteAverage = averageOver(acuteDays);
export const chronicAverage = averageOver(chronicDays);

/** The week's answers by the team's days, beside the acute and chronic averages before each day from a week ago to today. */
export async function weekOfAnswers(question: AnswersTo) {
  const zone = await zoneOf(question);
  const today = dayOf(new Date(), zone);
  const startOf = (daysAgo: number) => startOfDay(addDays(today, -daysAgo), zone);
  const answers = await answersSince(startOf(7 + chronicDays), question);
  const averages = (length: number) =>
    [7, 6, 5, 4, 3, 2, 1, 0].map((ago): [number, number | null] => [
      startOf(ago).getTime(),
      averageWithin(answers, startOf(ago + length), startOf(ago)),
    ]);
  const ofWeek = answers
    .filter(({ created }) => created > startOf(7))
    .map(({ created, answer }) => ({ day: dayOf(created, zone), answer }));
  return {
    acuteResults: averages(acuteDays),
    chronicResults: averages(chronicDays),
    responseArray: ofWeek.map(({ day, answer }): [number, number] => [startOfDay(day, zone).getTime(), answer]),
    /** Of each answer: its instant can be on another date where the coach is. */
    days: ofWeek.map(({ day }) => day),
  };
}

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

function averageWithin(answers: readonly DatedAnswer[], start: Date, end: Date): number | null {
  const within = answers.filter(({ created }) => created > start && created < end);
  return within.length > 0 ? mean(within.map(({ answer }) => answer)) : null;
}
