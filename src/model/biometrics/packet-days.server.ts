import { callerId } from '../../platform/ddp/caller.server';
import { groupBy } from '../../platform/group-by';
import { rounded } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { dateOf, type PlainDate } from '../../platform/time/calendar';
import { saidDay } from '../../platform/time/said-time';
import { daysAgo } from '../../platform/time/spans';
import { dayOf } from '../../platform/time/zones';
import { packetFigures } from '../packets/packet-figures.server';
import { allTransmitters } from '../packets/packet-reader.server';
import { packetTable } from '../packets/packet-table.server';
import { administrator } from '../people/access.server';
import { teams } from '../people/records.server';
import { idsShownTo, seenPlayers } from '../people/seen.server';
import { idsOfPlayersIn } from '../people/team-players.server';
import { TimeUtils } from '../people/time-utils.server';
import { headCoachZone } from '../people/zones.server';
import { dailyGroupingOf } from './selections.server';

/** Packets by the days on which they were measured. */

export interface DayCountRecord {
  _id: PlainDate & { transmitterId?: string };
  numPackets: number;
}

/** Of one transmitter, by the server's calendar, the newest day first. */
export async function getCountPerDay({ transmitterId }: { transmitterId: string }): Promise<DayCountRecord[]> {
  const rows = await countedBy(86_400, transmitterId);
  return rows.map(({ start, numPackets }) => ({ _id: dateOf(dayOf(start, 'UTC')), numPackets })).reverse();
}

/** Of all transmitters, by the calling administrator's calendar; `undefined` for anybody else. */
export async function getCounterPerDayByTransmitter(): Promise<DayCountRecord[] | undefined> {
  if (!(await administrator())) return undefined;
  const zone = (await TimeUtils.getTimezone({ coachId: callerId() })) ?? 'UTC';
  const counted: (DayCountRecord & { day: string; transmitterId: string })[] = [];
  for (const transmitterId of await allTransmitters()) {
    // No zone's day begins within a quarter of an hour.
    const quarters = await countedBy(900, transmitterId);
    for (const [day, parts] of groupBy(quarters, ({ start }) => dayOf(start, zone))) {
      const numPackets = parts.reduce((sum, part) => sum + part.numPackets, 0);
      counted.push({ _id: { ...dateOf(day), transmitterId }, numPackets, day, transmitterId });
    }
  }
  return counted
    .sort((a, b) => b.day.localeCompare(a.day) || (a.transmitterId < b.transmitterId ? -1 : 1))
    .map(({ _id, numPackets }) => ({ _id, numPackets }));
}

const countedBy = (seconds: number, transmitterId: string): Promise<{ start: number; numPackets: number }[]> =>
  query(
    `select (floor(extract(epoch from "reportTime") / ${seconds}) * ${seconds * 1000})::float8 as start,
            count(*)::int as "numPackets"
     from ${packetTable} where "transmitterId" = $1 and "reportTime" is not null group by 1 order by 1`,
    [transmitterId],
  );

/** A day on which players trained though no session was planned. */
export interface MissingSessionDayRecord {
  /** Such as "Tue Mar 5th". */
  dateStr: string;
  /** Such as "3/5/2019". */
  dateMMDDYYYY: string;
  /** As many ids as players. Those whom the caller doesn't see have none. */
  numPlayers: string[];
  /** The mean of all of them. */
  traditionalPlayerLoad: number;
}

/** In hundredths. Less is a walk to the bus. */
const leastLoad = 3000;

export async function getDaysWithMissingSessions({
  teamId,
  startingFrom = daysAgo(7),
}: {
  teamId: string;
  startingFrom?: Date;
}): Promise<MissingSessionDayRecord[] | undefined> {
  if (!(await teams.get(teamId))) return undefined;
  const [playerIds, timezone, seen] = await Promise.all([
    idsOfPlayersIn(teamId),
    headCoachZone(teamId),
    seenPlayers({ teamId }),
  ]);
  const span = { from: startingFrom, to: new Date(), zone: timezone };
  const { dayKey, dayAt } = dailyGroupingOf(span);
  const rows = await packetFigures({
    of: { playerIds, teamSessionId: null, ...span },
    by: { playerId: '"playerId"', day: dayKey },
    figures: { load: { sum: 'case when "hideData" is not true then "traditionalPlayerLoad" end' } },
  });
  const trained = rows.filter(({ figures }) => figures.load > leastLoad);
  return [...groupBy(trained, ({ key }) => dayAt(key.day))]
    .sort(([a], [b]) => b.localeCompare(a))
    .map(([day, found]) => {
      const { year, month, day: date } = dateOf(day);
      const total = found.reduce((sum, { figures }) => sum + figures.load, 0);
      return {
        dateStr: saidDay(day, 'ddd MMM Do'),
        dateMMDDYYYY: `${month}/${date}/${year}`,
        numPlayers: idsShownTo(
          seen,
          found.map(({ key }) => String(key.playerId)),
        ),
        traditionalPlayerLoad: rounded(total / found.length / 100, 2),
      };
    });
}
