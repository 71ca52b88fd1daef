/*
 * Turns a record of player averages into the cells of a table, and lists the record fields that
 * those cells need. A caller picks 'usualDay' or 'whole', asks for the fields of that choice, and
 * passes the same choice along with each record; the cells then stand under the data keys that the
 * columns name. Names are worked out once for a list of records and kept for as long as that list
 * lives. Ids are read through one function, whether they are plain text or made of parts.
 */
import { shortNames, type TeamDoc } from '../../model/people/roster';
import type { PlayerLoadAveragesRecord } from '../../model/results/player-averages.server';
import { activeTime, muscleFields, muscleShares, muscleZones, perMinute, ratio, teamDistance, whole } from './figures';
import { distanceCell, twoDecimals } from './table/cells';
import type { ColumnDefinition } from './table/table-utils';

/** What tables tell of players, however their sessions are put together. Their own columns stand before these. */
export const playerColumns = ({ showsSides }: { showsSides: boolean }): ColumnDefinition[] => [
  { label: 'Time', dataKey: 'time' },
  { label: 'Active Time', dataKey: 'at', sortKey: 'at_csv', visible: true },
  { label: 'Load', dataKey: 'load', visible: true },
  { label: 'Load / Min', dataKey: 'lpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Distance', dataKey: 'convertedDistance', visible: true, columnRenderer: distanceCell },
  { label: 'HS Distance', dataKey: 'convertedHSDistance', columnRenderer: distanceCell },
  { label: 'Internal Load', dataKey: 'internalLoad', visible: true },
  { label: 'Int. Load / Min', dataKey: 'ilpm', visible: true, columnRenderer: twoDecimals },
  { label: 'Efficiency', dataKey: 'eff', visible: true, columnRenderer: twoDecimals },
  { label: 'Rested', dataKey: 'muscleZone1' },
  { label: 'Engaged', dataKey: 'muscleZone2' },
  { label: 'Fatigue', dataKey: 'muscleZone3' },
  { label: '% Quad', dataKey: 'percentQuad' },
  { label: '% Ham', dataKey: 'percentHamstring' },
  { label: '% Glute', dataKey: 'percentGlute' },
  { label: '% Left', dataKey: 'percentLeft', visible: showsSides },
  { label: '% Right', dataKey: 'percentRight', visible: showsSides },
];

/** Where the figures stand in a record: those of a usual day, or sums. */
const places = {
  usualDay: {
    time: 'avgTotalTime',
    active: 'avgActiveTime',
    load: 'avgTraditionalPlayerLoad',
    internal: 'avgInternalLoad',
    distance: 'avgDistance',
    fast: 'avgHighSpeedDistance',
  },
  whole: {
    time: 'totalTime',
    active: 'totalActiveTime',
    load: 'traditionalPlayerLoad',
    internal: 'internalLoad',
    distance: 'distance',
    fast: 'highSpeedDistance',
  },
} as const;

type Place = keyof typeof places;

/** What to ask for. */
export const playerFields = (of: Place): string[] => [
  'firstName',
  'lastName',
  ...Object.values(places[of]),
  ...muscleFields,
];

/** The cells of those columns. */
export function playerFigures(of: Place, record: PlayerLoadAveragesRecord, team: TeamDoc | undefined) {
  // The choice has to be the one that the fields were asked for with: 'usualDay' reads
  // avgTotalTime where 'whole' reads totalTime, so the other choice would find nothing under its
  // names.
  const place = places[of];
  const [seconds, load, internalLoad] = [record[place.time], record[place.load], record[place.internal]];
  // Times come in seconds and are shown in minutes: 5400 / 60 gives 90. A missing time counts as 0
  // here, but goes on as it is to the figures per minute.
  return {
    time: whole((seconds ?? 0) / 60),
    ...activeTime(record[place.active], seconds),
    load: whole(load),
    lpm: perMinute(load, seconds),
    convertedDistance: teamDistance(record[place.distance], team),
    convertedHSDistance: teamDistance(record[place.fast], team),
    internalLoad: whole(internalLoad),
    ilpm: perMinute(internalLoad, seconds),
    eff: ratio(load, internalLoad),
    ...muscleZones(record),
    ...muscleShares(record),
  };
}

type Records = readonly PlayerLoadAveragesRecord[];

/** How each list calls its players. */
const names = new WeakMap<Records, ReturnType<typeof shortNames>>();

/** As a list of records calls the player, who may have several in it. */
export function calledIn(records: Records, record: PlayerLoadAveragesRecord): string {
  let nameOf = names.get(records);
  // The list itself is the key, so a copy of it starts anew, and records added to it after the
  // first call are not seen.
  if (!nameOf) {
    // One record is left for each player, the last one: records of A, A and B leave two entries,
    // so nobody is handed to shortNames twice.
    const players = new Map(records.map((one) => [keyOf(one, 'playerId'), one]));
    nameOf = shortNames(players.values(), 'firstName');
    names.set(records, nameOf);
  }
  return nameOf(record);
}

type Key = 'playerId' | 'sessionType' | 'dayOfWeek' | 'teamSessionId' | 'year' | 'month' | 'day';

/** A part of what a record is told apart by. */
export const keyOf = ({ _id }: PlayerLoadAveragesRecord, name: Key): string => {
  // A plain text id is the player's alone, so every other part of it is empty.
  if (typeof _id === 'string') return name === 'playerId' ? _id : '';
  // Numbers become text, 2026 as '2026' and 0 as '0'; only a missing part becomes ''.
  return String(_id[name] ?? '');
};
