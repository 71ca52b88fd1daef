import type { Selector } from '../../platform/store/documents';
import { daysAfter } from '../../platform/time/spans';
import { surveyInstances } from './records.server';
import { newestFirst } from './survey';
import type { SurveyInstanceDoc } from './surveys';
import { takenAmong } from './taken';

/** What went out to players later than that, the newest first. Complete is also what they have taken with another copy. */
export async function sentSince(
  since: Date,
  { zone, ...which }: Selector<SurveyInstanceDoc> & { zone: string },
): Promise<SurveyInstanceDoc[]> {
  // The other copy of that day may be older.
  const sent = await surveyInstances.find({ ...which, created: { $gt: daysAfter(since, -1) } }, newestFirst);
  const isTaken = takenAmong(sent, zone);
  return sent.filter(({ created }) => created > since).map((one) => ({ ...one, complete: isTaken(one) }));
}
