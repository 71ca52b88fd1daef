/*
 * Sums up who has finished their surveys: splits the surveyed players into complete and incomplete
 * ones, and looks up the records of the incomplete ones on the roster.
 */
import type { PlayerDoc } from '../roster/roster';
import type { SurveyCompletionRecord } from './breakdowns';

export interface SurveyedPlayer {
  playerId: string;
  /** Whether every survey of the span is complete. */
  complete: boolean;
}

type Completion = Omit<SurveyCompletionRecord, 'totalPlayerCount' | 'totalPlayerIdsAlltime' | 'surveyDocs'>;

/** Somebody with one complete and one open survey counts as incomplete. */
export function completion(surveyed: readonly SurveyedPlayer[], roster: readonly PlayerDoc[]): Completion {
  const incompletePlayerIds = surveyed.filter(({ complete }) => !complete).map(({ playerId }) => playerId);
  const completePlayerCount = surveyed.length - incompletePlayerIds.length;
  // With 4 surveyed players and 1 of them incomplete, 3 are complete and the fraction is 0.75.
  // Incomplete ids that the roster lacks stay in the list but get no record.
  return {
    completePlayerCount,
    totalPlayersWithRecentSurveys: surveyed.length,
    percentComplete: completePlayerCount / surveyed.length,
    incompletePlayerIds,
    incompleteSiDocs: roster
      .filter(({ _id }) => incompletePlayerIds.includes(_id))
      .sort((a, b) => (a.lastName ?? '').localeCompare(b.lastName ?? '')),
  };
}
