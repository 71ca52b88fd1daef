import { PlayerWarning } from '../../model/scores/player-warning.server';
import { questions, responses, surveyInstances, surveys } from '../../model/surveys/records.server';
import { scoreOf } from '../../model/surveys/scoring';
import { Submission } from '../../model/surveys/submission.server';
import type { QuestionDoc, ResponseDoc, SurveyDoc, SurveyInstanceDoc } from '../../model/surveys/surveys';
import { PlayerScores } from '../../model/wellness/player-scores.server';
import { Dice } from '../../platform/dice';
import type { NewDoc } from '../../platform/store/collection.server';
import { dayLength, startOfUtcDay } from '../../platform/time/spans';

/** How hard a week's days are, from Sunday on. The day after a hard one is felt. */
export const hardness = [0, 0.6, 0.9, 0.4, 0.9, 0.2, 1];

/** How much a hard day shows in each answer. A hard practice is a high answer; to all other questions high is good. */
const feels: Readonly<Record<string, number>> = {
  'Practice Difficulty': -2.6,
  Soreness: 1.5,
  Fatigue: 1.6,
  Energy: 1.2,
  'Sleep Quality': 0.5,
  'Sleep (hrs)': 0.2,
  Stress: 0.3,
  'Post Stress': 0.6,
  Mood: 0.4,
  Motivation: 0.1,
  Nutrition: -0.2,
};

const comments = [
  'Left knee a bit sore after yesterday.',
  'Slept badly, exams this week.',
  'Feeling great!',
  'Hamstring is tight, will see the trainer.',
  'Long bus ride, still tired.',
] as const;

interface Habits {
  /** The usual answer. */
  level: number;
  /** How much the week's load shows, 1 for most. */
  tires: number;
  /** How often a survey is answered. */
  diligence: number;
  /** A bad spell: its first day, counted from the oldest. */
  slump: number;
}

/** Weeks of answers for every player: each has usual days, tires by the week, and goes through a bad spell. */
export async function addAnswers(teamId: string, playerIds: readonly string[], days = 28): Promise<void> {
  const dice = new Dice(7);
  const asked = await surveys.find({ teamId }, { sort: { created: 1 } });
  const all = await questions.find({ _id: { $in: asked.flatMap((survey) => survey.questions) } });
  const today = startOfUtcDay(Date.now());
  for (const playerId of playerIds) {
    const habits: Habits = {
      level: 3.6 + dice.spread() * 0.6,
      tires: 0.5 + dice.next(),
      diligence: 0.75 + dice.next() * 0.25,
      slump: Math.floor(dice.next() * (days + 10)),
    };
    const instances: NewDoc<SurveyInstanceDoc>[] = [];
    const answers: NewDoc<ResponseDoc>[] = [];
    for (let index = 0; index <= days; index++) {
      const midnight = today - (days - index) * dayLength;
      for (const survey of asked) {
        const created = new Date(midnight + (survey.surveyType === 'rpe' ? 25 : 13) * 3_600_000);
        if (created.getTime() > Date.now()) continue;
        const complete = dice.next() < habits.diligence;
        const _id = `${playerId}-${survey._id.slice(0, 4)}-${index}`;
        const given = complete ? answersOn(index, midnight, survey, all, habits, dice) : [];
        instances.push({
          _id,
          surveyId: survey._id,
          playerId,
          complete,
          created,
          ...(complete && {
            ...scoreOf(given, all),
            startedOn: new Date(created.getTime() + 4 * 60_000),
            completedOn: new Date(created.getTime() + 5 * 60_000),
          }),
          ...(complete && dice.next() < 0.04 && { playerComments: dice.pick(comments) }),
        });
        answers.push(
          ...given.map((answer) => ({
            ...answer,
            surveyId: survey._id,
            surveyInstanceId: _id,
            playerId,
            instanceCreated: created,
            created: new Date(created.getTime() + 5 * 60_000),
          })),
        );
      }
    }
    await surveyInstances.insertMany(instances);
    await responses.insertMany(answers);
    // Scoring the newest one of each survey again brings the player's record up to date.
    for (const { _id: surveyId } of asked) {
      const last = instances.findLast((instance) => instance.complete && instance.surveyId === surveyId);
      if (last?._id) await Submission.submitSurveyForUser(last._id, undefined, true);
    }
    // An old answer is no warning. The colour follows the warning when it is worked out again.
    await PlayerWarning.clearWarningForPlayer(playerId);
    await PlayerScores.getPlayerAverages(playerId);
  }
}

function answersOn(
  index: number,
  midnight: number,
  survey: SurveyDoc,
  all: readonly QuestionDoc[],
  { level, tires, slump }: Habits,
  dice: Dice,
) {
  const weekday = new Date(midnight).getUTCDay();
  const felt = hardness[survey.surveyType === 'rpe' ? weekday : (weekday + 6) % 7] ?? 0;
  const inSlump = index >= slump && index < slump + 4 ? 1.2 : 0;
  return all
    .filter(({ _id }) => survey.questions.includes(_id))
    .map(({ _id, reportLabel = '' }) => {
      const usual = reportLabel === 'Practice Difficulty' ? 2.6 : level + 0.4;
      const value = usual - tires * (feels[reportLabel] ?? 0) * (felt - 0.3) - inSlump;
      return { questionId: _id, answer: Math.min(5, Math.max(1, Math.round(value + 1.3 * dice.spread()))) };
    });
}
