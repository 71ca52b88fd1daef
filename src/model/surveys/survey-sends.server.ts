import { date, id } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { hoursAfter } from '../../platform/time/spans';
import { coachOfTeam } from '../people/access.server';
import { hoursOfSurvey, ownerOf, sendByHand, surveyPlaces } from './delivery-run.server';
import { surveys } from './records.server';

interface SurveyOfTeam {
  surveyId: string;
  teamId: string;
}

/** A coach's one-off sends of a survey to its team, apart from the times at which it comes every day. */
const surveySends = jobKind<SurveyOfTeam & { due: Date }>(
  'surveySends',
  async ({ surveyId, due = new Date() }) => {
    if (hoursAfter(due, hoursOfSurvey) > new Date()) return sendByHand(surveyId, due);
    log.info(`Too late for the survey ${surveyId} that was planned for ${due.toISOString()}`);
  },
  { owner: ({ surveyId }) => ownerOf(surveyId), inTurn: ({ surveyId }) => surveyId, ...surveyPlaces },
);

/** One of them that is still to come. */
export interface ScheduledJobRecord {
  _id: string;
  after: Date;
}

async function getManuallyScheduledJobs({ surveyId, teamId }: SurveyOfTeam): Promise<ScheduledJobRecord[]> {
  const waiting = await surveySends.list();
  return waiting
    .filter(({ details }) => details.surveyId === surveyId && details.teamId === teamId)
    .map(({ key, at }) => ({ _id: key, after: at }));
}

/** The minute that the coach has chosen may be over when this arrives. */
const tolerance = 3 * 60_000;

async function scheduleManualSurveySend({ date: due, ...survey }: SurveyOfTeam & { date: Date }): Promise<true> {
  // The form shows the failure's code.
  if (due.getTime() < Date.now() - tolerance) throw new Failure('Please specify a date and time to come');
  // A second tap on the button plans no second send.
  await surveySends.add({ ...survey, due }, { at: due, key: `${survey.surveyId}-${due.getTime()}` });
  return true;
}

async function deleteManuallyScheduledSurvey({ jobId, teamId }: { jobId: string; teamId: string }): Promise<void> {
  const waiting = await surveySends.list();
  if (waiting.some(({ key, details }) => key === jobId && details.teamId === teamId)) await surveySends.remove(jobId);
}

const ofTeam = async ({ surveyId, teamId }: SurveyOfTeam): Promise<boolean> =>
  (await surveys.get(surveyId))?.teamId === teamId && coachOfTeam({ teamId });

export const surveySendMethods = methods({
  getManuallyScheduledJobs: {
    args: { surveyId: id, teamId: id },
    may: ofTeam,
    run: getManuallyScheduledJobs,
    again: true,
  },
  scheduleManualSurveySend: {
    args: { surveyId: id, date, teamId: id },
    may: ofTeam,
    run: scheduleManualSurveySend,
    again: true,
  },
  deleteManuallyScheduledSurvey: {
    args: { jobId: id, teamId: id },
    may: coachOfTeam,
    run: deleteManuallyScheduledSurvey,
    again: true,
  },
});
