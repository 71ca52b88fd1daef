import { inTurn } from '../../platform/in-turn';
import { whenClockIsPutBack } from '../../platform/jobs/clock.server';
import type { Settle } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { mailJobs } from '../../platform/outgoing/mail-jobs.server';
import { settings } from '../../platform/settings.server';
import { transaction } from '../../platform/store/database.server';
import { countStored } from '../../platform/store/room.server';
import { saidTime } from '../../platform/time/said-time';
import { daysAfter, hoursAfter, minutesAfter } from '../../platform/time/spans';
import { mailAddressOf } from '../coaches/coach.server';
import { notifyPlayer, type PlayerText } from '../messages/notices.server';
import { players, teams } from '../people/records.server';
import { fullNameOf, type PlayerDoc } from '../people/roster';
import { byLastName } from '../people/visible';
import { hasSignedIn } from '../roster/player-verification.server';
import { surveyNotice, textNumberOf } from '../roster/survey-notice.server';
import { ROUTES } from '../routes';
import { Instances } from './instances.server';
import { surveyInstances, surveys } from './records.server';
import { sentSince } from './sent-surveys.server';
import { unsentTextsOf } from './survey';
import { surveyZone } from './survey-zones.server';
import type { SurveyDoc, SurveyInstanceDoc } from './surveys';

/** For how long a survey still helps. Later in the day an answer no longer tells how somebody came to the training. */
export const hoursOfSurvey = 2;

const coachMails = mailJobs('surveyCoachMails');

/** A team of thousands takes long, and texts go out meanwhile. Coaches take turns. */
export const surveyPlaces = { places: { of: 'surveys', atMost: 8 } };
export const ownerOf = async (surveyId: string) => `surveys of ${(await surveys.get(surveyId))?.coach}`;

/** The daily delivery: a new survey for each player of the team, once for each of its times and days. */
export const sendPlayerSurveyInstance = (surveyId: string, due: Date): Promise<void> =>
  giveOut(surveyId, async (survey) => ({
    delivery: nameOfDelivery(due, await surveyZone(survey)),
    since: daysAfter(due, -1),
  }));

/** By what clocks show, so that a coach who flies west doesn't bring the same morning twice. */
export const nameOfDelivery = (due: Date, zone: string): string => saidTime(due, 'YYYY-MM-DD HH:mm', zone);

/** A coach's own send besides, which is nothing to the daily ones. */
export const sendByHand = (surveyId: string, due: Date): Promise<void> =>
  giveOut(surveyId, async () => ({ since: due }));

/** Who has got it already, since a run was cut off by the end of the process, gets no second one. */
const giveOut = (surveyId: string, sending: (survey: SurveyDoc) => Promise<{ delivery?: string; since: Date }>) =>
  inTurn(`delivery of ${surveyId}`, async () => {
    const survey = await surveys.get(surveyId);
    if (!survey?.teamId) return;
    const { delivery, since } = await sending(survey);
    const given = await surveyInstances.find({ surveyId, created: { $gte: since }, delivery: delivery ?? null });
    const served = new Set(given.map(({ playerId }) => playerId));
    const asked = await askedPlayers(survey);
    countStored({ records: asked.length, owner: `user ${survey.coach}` });
    let unsent = 0;
    for (const player of asked) {
      if (served.has(player._id)) continue;
      const isTold = await transaction(async () => {
        const instanceId = await Instances.createSurveyInstanceForUser(surveyId, player._id, new Date(), delivery);
        return tell(survey, player, instanceId);
      }).catch((error) => log.error(`The survey ${surveyId} didn't reach the player ${player._id}`, error));
      if (isTold === false) unsent++;
    }
    await noteUnsent(survey, unsent);
  });

/** For the coach to read, and whoever runs the server. */
async function noteUnsent({ _id, coach }: SurveyDoc, count: number): Promise<void> {
  const change = count > 0 ? { $set: { unsentTexts: { count, at: new Date() } } } : { $unset: { unsentTexts: true } };
  await surveys.updateOne({ _id }, change);
  if (count > 0) log.info(`The survey ${_id} of the coach ${coach} left out ${count} phones that never signed in`);
}

const askedPlayers = ({ teamId }: SurveyDoc) => players.find({ teams: teamId, surveysEnabled: { $ne: false } });

/** Returns `false` for a phone that gets no more texts for now. */
async function tell(survey: SurveyDoc, player: PlayerDoc, instanceId: string): Promise<boolean> {
  const text = textOf(survey, player, instanceId);
  return notifyPlayer(player, surveyNotice(survey._id, instanceId), {
    text: text && { ...text, coachId: (await hasSignedIn(player)) ? undefined : player.coach },
    until: hoursAfter(Date.now(), hoursOfSurvey),
  });
}

/**
 * What a clock that was weeks ahead has given out is of now, and takes no later day's place. Where it was ahead by seconds, the
 * same delivery falls due once more.
 */
whenClockIsPutBack(() => {
  const now = new Date();
  const soon = minutesAfter(now, 1);
  return surveyInstances.updateMany({ created: { $gt: now } }, ({ created }) => ({
    $set: { created: now },
    ...(created > soon && { $unset: { delivery: true } }),
  }));
});

/** What the last daily delivery before that time has given out, as long as it can be answered. */
async function lastDelivery(survey: SurveyDoc, due: Date): Promise<SurveyInstanceDoc[]> {
  const sent = await sentSince(daysAfter(due, -1), { surveyId: survey._id, zone: await surveyZone(survey) });
  const given = sent.filter(({ delivery, created }) => delivery && created < due);
  return given.filter(({ delivery }) => delivery === given[0]?.delivery);
}

/** A survey is open for a day. Whoever is reminded of it has some minutes left. */
const hoursToRemind = 23.8;

/** Reminds those who haven't answered the last daily delivery. */
export async function remindPlayers(surveyId: string, due: Date, settle: Settle): Promise<void> {
  const survey = await surveys.get(surveyId);
  if (!survey) return;
  const since = hoursAfter(due, -hoursToRemind);
  const open = (await lastDelivery(survey, due)).filter(({ complete, created }) => !complete && created > since);
  const instances = new Map(open.map(({ playerId, _id }) => [playerId, _id]));
  const asked = await askedPlayers(survey);
  await transaction(async () => {
    let unsent = 0;
    for (const player of asked) {
      const instanceId = instances.get(player._id);
      if (instanceId && !(await tell(survey, player, instanceId))) unsent++;
    }
    await noteUnsent(survey, unsent);
    await settle();
  });
}

/** What the survey's players get who don't have the app. */
function textOf(survey: SurveyDoc, player: PlayerDoc, instanceId: string): PlayerText | undefined {
  const to = textNumberOf(player);
  // The survey's form shows texts as on until they are turned off.
  if (survey.enableSMS === false || !to) return undefined;
  const greeting = survey.smsGreeting || `New ${survey.title} Survey`;
  return {
    to,
    body: `${greeting} ${Instances.getLinkForSurveyFromInstance(survey._id, instanceId)}`,
    whose: `player ${player._id}`,
  };
}

/** Mails the coach who has answered the last daily delivery and who hasn't. */
export async function sendCoachUpdate(surveyId: string, due: Date, settle: Settle): Promise<void> {
  const survey = await surveys.get(surveyId);
  if (!survey) return;
  const given = await lastDelivery(survey, due);
  const asked = await players.find({ _id: { $in: given.map(({ playerId }) => playerId) } }, byLastName);
  const to = await mailAddressOf(survey.coach);
  if (asked.length === 0 || !to) return;

  const completed = new Set(given.filter(({ complete }) => complete).map(({ playerId }) => playerId));
  const answered = asked.filter(({ _id }) => completed.has(_id));
  const missing = asked.filter(({ _id }) => !completed.has(_id));
  const team = survey.teamId && (await teams.get(survey.teamId))?.teamName;
  const unsent = unsentTextsOf(survey, await surveyZone(survey));
  const summary = `${answered.length} of ${asked.length} players have answered`;
  const mail = {
    to,
    subject: `${[team, survey.title].filter(Boolean).join(', ')}: ${summary}`,
    text: [
      `${summary} the survey "${survey.title}".`,
      ...list('Not yet:', missing),
      ...list('Answered:', answered),
      ...(unsent ? [unsent] : []),
      `Your team today: ${settings().rootUrl}${ROUTES.TEAM_SUMMARY}`,
      '',
    ].join('\n\n'),
    whose: `user ${survey.coach}`,
    done: `sent coach report for survey ${surveyId}`,
  };
  await transaction(async () => {
    await coachMails.add(mail);
    await settle();
  });
}

const list = (title: string, listed: readonly PlayerDoc[]): string[] =>
  listed.length > 0 ? [[title, ...listed.map((player) => `- ${fullNameOf(player)}`)].join('\n')] : [];
