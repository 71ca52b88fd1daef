/*
 * Holds two fixed sets of questions with their sending times and turns them into stored surveys.
 * For a team, the questions are inserted first and their ids go into the survey, together with its
 * times, all in one transaction. The same sets also serve as samples for a store that has no
 * surveys.
 */
import { transaction } from '../../platform/store/database.server';
import { instantToday } from './delivery-times';
import { questions, surveys } from './records.server';
import type { QuestionDoc, SurveyDoc } from './surveys';

/** The two surveys that every new team starts with. Nothing is sent until the coach turns delivery on. */

type InitialQuestion = Pick<QuestionDoc, 'label' | 'type' | 'weight' | 'reportLabel' | 'questionGroup'>;

/**
 * Describes a survey before it has a coach, team or time zone; insertSurvey adds those.
 */
interface InitialSurvey extends Pick<SurveyDoc, 'title' | 'surveyType' | 'smsGreeting'> {
  /** Local times of the delivery, the two reminders and the coach's update. */
  times: readonly [string, string, string, string];
  /**
   * The order is the order in which players are asked, and the samples take questions from the
   * front.
   */
  questions: readonly InitialQuestion[];
}

const question = (
  label: string,
  type: string,
  weight: number,
  reportLabel: string,
  questionGroup: string,
): InitialQuestion => ({ label, type, weight, reportLabel, questionGroup });

/**
 * The six weights add up to 1, so changing one means adjusting another.
 */
const wellness: InitialSurvey = {
  title: 'Wellness',
  surveyType: 'wellness',
  smsGreeting: 'New Wellness Survey',
  times: ['09:00', '10:00', '10:30', '12:00'],
  questions: [
    question('Muscle Soreness', 'emojiLikert', 0.2, 'Soreness', 'body'),
    question('Mood', 'emojiLikert', 0.15, 'Mood', 'mind'),
    question('Motivation', 'emojiLikert', 0.1, 'Motivation', 'mind'),
    question('Hours of Sleep', 'sleepLikert', 0.2, 'Sleep (hrs)', 'body'),
    question('Stress Level', 'emojiLikert', 0.2, 'Stress', 'mind'),
    question('Quality of Sleep', 'emojiLikert', 0.15, 'Sleep Quality', 'body'),
  ],
};

/**
 * Here too the weights add up to 1, over five questions.
 */
const rpe: InitialSurvey = {
  title: 'RPE',
  surveyType: 'rpe',
  smsGreeting: 'New RPE Survey',
  times: ['20:00', '20:30', '21:00', '21:30'],
  questions: [
    question('How much energy did you have today', 'emojiLikert', 0.2, 'Energy', 'body'),
    question('What is your stress level', 'emojiLikert', 0.25, 'Post Stress', 'mind'),
    question('How well did you eat today', 'emojiLikert', 0.15, 'Nutrition', 'mind'),
    question('What is your fatigue level', 'emojiLikert', 0.25, 'Fatigue', 'body'),
    question('How hard was the practice today', 'emojiLikert', 0.15, 'Practice Difficulty', 'body'),
  ],
};

export interface InitialSurveysFor {
  coachId: string;
  teamId: string;
  /**
   * May be missing. It is stored as given and also passed to instantToday, which has to cope
   * without a zone.
   */
  localTimeZone?: string | null | undefined;
}

/** Stores both surveys with their questions, or nothing. It doesn't look for surveys that the team has already. */
export function createInitialSurveys(
  team: InitialSurveysFor,
): Promise<{ wellnessSurveyId: string; rpeSurveyId: string }> {
  // The two inserts run one after the other, and if the second fails the first is undone with it.
  return transaction(async () => ({
    wellnessSurveyId: await insertSurvey(wellness, team),
    rpeSurveyId: await insertSurvey(rpe, team),
  }));
}

async function insertSurvey(initial: InitialSurvey, { coachId, teamId, localTimeZone }: InitialSurveysFor) {
  // The times are told apart by position alone, so the order in the sets above must stay as it is.
  const [delivery, reminder, secondReminder, coachUpdate] = initial.times;
  // Each time is stored twice: as local text, such as '09:00' in localSurveyDeliveryTime, and as
  // an instant of today in surveyDeliveryTime. A change to one has to be made to the other.
  return surveys.insert({
    title: initial.title,
    questions: await questions.insertMany(initial.questions),
    coach: coachId,
    teamId,
    surveyType: initial.surveyType,
    created: new Date(),
    localTimeZone,
    localSurveyDeliveryTime: delivery,
    localSurveyReminderTime: reminder,
    localSurveySecondReminderTime: secondReminder,
    localSurveyCoachUpdateTime: coachUpdate,
    surveyDeliveryTime: instantToday(delivery, localTimeZone),
    surveyReminderTime: instantToday(reminder, localTimeZone),
    surveySecondReminderTime: instantToday(secondReminder, localTimeZone),
    surveyCoachUpdateTime: instantToday(coachUpdate, localTimeZone),
    enableSMS: true,
    enableAutoSend: false,
    smsGreeting: initial.smsGreeting,
  });
}

/** Two shorter surveys without a team, to try things with. Nothing where there are surveys already. */
export const loadFixture = (coach: string): Promise<string[] | undefined> =>
  transaction(async () => {
    // Counts the surveys of all coaches, so a single one anywhere is enough to skip the samples.
    if ((await surveys.count()) > 0) return undefined;
    const samples = [wellness, rpe].map(async ({ title, questions: all }) => {
      // Wellness loses its sixth question, 'Quality of Sleep', and its weights then add up to
      // 0.85; RPE keeps its five.
      const asked = all.slice(0, 5).map((sample) => ({ ...sample, title: sample.label }));
      return { title, questions: await questions.insertMany(asked), coach, created: new Date() };
    });
    // Waits until both sets of questions are stored, because the surveys need their ids.
    return surveys.insertMany(await Promise.all(samples));
  });
