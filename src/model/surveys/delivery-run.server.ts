import { inTurn } from '../../platform/in-turn';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { mailAttempts, sendQueuedMail } from '../../platform/outgoing/mail.server';
import { settings } from '../../platform/settings.server';
import { transaction } from '../../platform/store/database.server';
import { hoursAgo } from '../../platform/time/spans';
import { dayOf, startOfDay } from '../../platform/time/zones';
import { mailAddressOf } from '../coaches/coach.server';
import { notifyPlayer, type PlayerText } from '../messages/notices.server';
import { players, teams } from '../people/records.server';
import { fullNameOf, type PlayerDoc } from '../people/roster';
import { byLastName } from '../people/visible';
import { surveyNotice, textNumberOf } from '../roster/survey-notice.server';
import { ROUTES } from '../routes';
import { Instances } from './instances.server';
import { surveyInstances, surveys } from './records.server';
import { newestFirst } from './survey';
import { surveyZone } from './survey-zones.server';
import type { SurveyDoc, SurveyInstanceDoc } from './surveys';

/** A survey of the evening is still today's for reminders after midnight. */
const hoursOfReminders = 8;

/** While the mail server can't be reached, mails are tried again for half an hour. */
const coachMails = jobKind('surveyCoachMails', sendQueuedMail, { attempts: mailAttempts });

/**
 * Gives each player of the team today's survey, and reminds those who have it and haven't completed it. However often
 * it is called in a day, nobody gets a second one. Who got it after it was `due` isn't reminded: a run that the end of the
 * process cut off goes on.
 */
export const sendPlayerSurveyInstance = (surveyId: string, due?: Date): Promise<void> =>
  inTurn(`delivery of ${surveyId}`, async () => {
    const survey = await surveys.get(surveyId);
    if (!survey?.teamId) return;
    const todays = await todaysInstances(survey);
    for (const player of await players.find({ teams: survey.teamId, surveysEnabled: { $ne: false } })) {
      const own = todays.filter(({ playerId }) => playerId === player._id);
      if (own.some(({ complete, created }) => complete || (due && created >= due))) continue;
      await deliver(survey, player, own[0]?._id).catch((error) =>
        log.error(`The survey ${surveyId} didn't reach the player ${player._id}`, error),
      );
    }
  });

async function todaysInstances(survey: SurveyDoc): Promise<SurveyInstanceDoc[]> {
  const zone = await surveyZone(survey);
  const midnight = startOfDay(dayOf(new Date(), zone), zone).getTime();
  const since = new Date(Math.min(midnight, hoursAgo(hoursOfReminders).getTime()));
  return surveyInstances.find({ surveyId: survey._id, created: { $gte: since } }, newestFirst);
}

const deliver = (survey: SurveyDoc, player: PlayerDoc, open: string | undefined): Promise<void> =>
  transaction(async () => {
    const instanceId = open ?? (await Instances.createSurveyInstanceForUser(survey._id, player._id));
    await notifyPlayer(player, surveyNotice(survey._id, instanceId), textOf(survey, player, instanceId));
  });

/** What the survey's players get who don't have the app. */
function textOf(survey: SurveyDoc, player: PlayerDoc, instanceId: string): PlayerText | undefined {
  const to = textNumberOf(player);
  // The survey's form shows texts as on until they are turned off.
  if (survey.enableSMS === false || !to) return undefined;
  const greeting = survey.smsGreeting || `New ${survey.title} Survey`;
  return {
    teamId: survey.teamId ?? '',
    to,
    body: `${greeting} ${Instances.getLinkForSurveyFromInstance(survey._id, instanceId)}`,
  };
}

/** Mails the coach who has answered today's survey and who hasn't. */
export async function sendCoachUpdate(surveyId: string): Promise<void> {
  const survey = await surveys.get(surveyId);
  if (!survey) return;
  const todays = await todaysInstances(survey);
  const asked = await players.find({ _id: { $in: todays.map(({ playerId }) => playerId) } }, byLastName);
  const to = await mailAddressOf(survey.coach);
  if (asked.length === 0 || !to) return;

  const completed = new Set(todays.filter(({ complete }) => complete).map(({ playerId }) => playerId));
  const answered = asked.filter(({ _id }) => completed.has(_id));
  const missing = asked.filter(({ _id }) => !completed.has(_id));
  const team = survey.teamId && (await teams.get(survey.teamId))?.teamName;
  const summary = `${answered.length} of ${asked.length} players have answered`;
  await coachMails.add({
    to,
    subject: `${[team, survey.title].filter(Boolean).join(', ')}: ${summary}`,
    text: [
      `${summary} today's survey "${survey.title}".`,
      ...list('Not yet:', missing),
      ...list('Answered:', answered),
      `Your team today: ${settings().rootUrl}${ROUTES.TEAM_SUMMARY}`,
      '',
    ].join('\n\n'),
  });
}

const list = (title: string, listed: readonly PlayerDoc[]): string[] =>
  listed.length > 0 ? [[title, ...listed.map((player) => `- ${fullNameOf(player)}`)].join('\n')] : [];
