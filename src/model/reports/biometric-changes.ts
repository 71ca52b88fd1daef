/*
 * Sets two records of a team side by side and gives the differences as fractions, so 0.2 stands
 * for a fifth more. Players and groups are walked from the newer record and matched by id, so
 * whoever stands only in the earlier one gets no entry. Loads come from the end of each list,
 * under the session type of the newer record, and every figure goes through the same division.
 */
import type { LoadsById } from '../wellness/player-loads.server';
import type { Changes, PlayerChangeRecord, ReportsBiometricDataDoc } from './biometric-report';

/** By how much a team and its players changed from one record to the next. */
type Report = Omit<ReportsBiometricDataDoc, '_id'>;

export function changesSince(earlier: Report, now: Report): Changes {
  const type = now.biometricReportType;
  const changeOfLoad = (loads: 'teamPlayersLoad' | 'teamGroupsLoad', id: string): number | undefined => {
    // Both lists are read under the type of the newer record, so the earlier one has to hold loads
    // of that type too.
    const [last, before] = [now[loads], earlier[loads]].map((of) => lastLoad(of, id, type));
    return last === undefined || before === undefined ? undefined : change(last, before);
  };

  const players = now.allPlayerDocsWithBiometricData.flatMap(({ _id, biometricData }) => {
    const before = earlier.allPlayerDocsWithBiometricData.find((player) => player._id === _id)?.biometricData;
    // A player without earlier figures has nothing to divide by and is left out.
    if (!before) return [];
    const loadPercentChange = changeOfLoad('teamPlayersLoad', _id);
    // Whoever had loads then and has none now can't be compared.
    if (loadPercentChange === undefined && earlier.teamPlayersLoad?.[_id]) return [];
    const changed: PlayerChangeRecord = {
      avgSpeedPercentChange: change(biometricData.averageSpeed, before.averageSpeed),
      totalDistancePercentChange: change(biometricData.totalDistance, before.totalDistance),
      ...(loadPercentChange !== undefined && { loadPercentChange }),
    };
    return [[_id, { [type]: changed }] as const];
  });

  const groups = now.teamGroupsWithPlayerDocs.flatMap(({ _id }) => {
    const loadPercentChange = changeOfLoad('teamGroupsLoad', _id);
    return loadPercentChange === undefined ? [] : [[_id, { [type]: { loadPercentChange } }] as const];
  });

  // With groups the last key is there even if no group could be compared; without groups it is
  // missing.
  return {
    accPercentChange: change(now.avgAcceleration, earlier.avgAcceleration),
    decPercentChange: change(now.avgDeceleration, earlier.avgDeceleration),
    teamLoadPercentChange: change(now.currentTeamLoad, earlier.currentTeamLoad),
    allPlayerPercentChangeData: Object.fromEntries(players),
    ...(now.teamGroupsWithPlayerDocs.length > 0 && { teamGroupsPercentChangeData: Object.fromEntries(groups) }),
  };
}

/** From nothing it is infinite, or no number. */
const change = (now: number | null, before: number | null): number => (now ?? 0) / (before ?? 0) - 1;

/**
 * An unknown id, a type without loads and an empty list all give `undefined`, which keeps a
 * missing load apart from one of 0.
 */
const lastLoad = (loads: LoadsById | undefined, id: string, type: string): number | undefined =>
  loads?.[id]?.[type]?.at(-1)?.load;
