import { surveyInstances } from '../surveys/records.server';

/** Whether any of the players has completed a survey that was sent within the span: without one there is nothing to report. */
export const haveAnswered = async (playerIds: readonly string[], from: Date, to: Date): Promise<boolean> =>
  (await surveyInstances.findOne({
    playerId: { $in: playerIds },
    created: { $gte: from, $lte: to },
    complete: true,
  })) !== undefined;
