import { log } from '../../platform/log.server';
import { matcher } from '../../platform/store/documents';
import { toText } from '../../platform/values';
import { colors } from '../colors';
import { type Figures, packetFigures } from '../packets/packet-figures.server';
import { believedBy, type PacketSelection } from '../packets/packet-selection.server';
import { isAssistant } from '../people/access';
import { callingUser, openPlayers } from '../people/access.server';
import { rangeBounds } from '../people/day-bounds.server';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import type { Zone } from '../people/time-utils';
import { headCoachZone } from '../people/zones.server';
import { Team } from '../roster/team.server';
import { type IntervalPointRecord, type IntervalRows, inOrder, intervalOf, labelOf } from './intervals.server';
import { rangeOf } from './selections.server';

/** How much load a team's players take on average through a day, whether or not it belongs to a session. */

/** The mean load of the players in an interval, blue where it belongs to a session. */
export interface MeanLoadPointRecord extends IntervalPointRecord {
  startIntervalTime: Date;
  endIntervalTime: Date;
  x: Date;
  hasCurrentSession: boolean;
}

interface AskedMeanLoad {
  teamId: string;
  startDate?: Date | undefined;
  endDate?: Date | undefined;
  minuteInterval?: number | undefined;
  /** The players of all teams of the calling coach. */
  includeAllTeams?: boolean | undefined;
  /** Whether packets are found by who wore the transmitter, or by who has it now. */
  queryMode?: 'playerId' | 'transmitterId' | undefined;
  excludedTransmitters?: readonly string[] | undefined;
  selectedPlayerIds?: readonly string[] | undefined;
}

export async function getRpeLoadForTeamByInterval(asked: AskedMeanLoad): Promise<MeanLoadPointRecord[]> {
  log.info(`getRpeLoadForTeamByInterval ${toText(asked)}`);
  const { teamId, minuteInterval = 5 } = asked;
  const timezone = await headCoachZone(teamId);
  const today = rangeBounds({ timezone });
  const { startDate = today.startOfRangeDateObj, endDate = today.endOfRangeDateObj } = asked;
  const rows = await packetFigures({
    of: { ...(await wearersOf(asked)), ...rangeOf(startDate, endDate) },
    by: { interval: intervalOf(minuteInterval) },
    figures: loadFigures,
  });
  return meanLoadsOf(rows, timezone);
}

export const loadFigures = {
  playerIds: { distinct: '"playerId"' },
  load: { sum: '"traditionalPlayerLoad"' },
  first: { earliest: '"reportTime"' },
  last: { latest: '"reportTime"' },
  inSession: { count: '"teamSessionId" is not null' },
} as const;

export function meanLoadsOf(rows: IntervalRows<Figures<typeof loadFigures>>, timezone: Zone): MeanLoadPointRecord[] {
  return inOrder(rows).map(({ start, figures: { playerIds, load, first, last, inSession } }) => {
    const startIntervalTime = new Date(first ?? start);
    return {
      label: labelOf(start, timezone, 'h:mma').replace('am', '').replace('pm', 'p'),
      value: load / (playerIds.length || 1) / 100,
      color: inSession > 0 ? colors.blue : colors.grey,
      startIntervalTime,
      endIntervalTime: new Date(last ?? start),
      x: startIntervalTime,
      hasCurrentSession: inSession > 0,
    };
  });
}

/**
 * Never anybody beyond the teams of the calling coach, who leaves out only players whom it sees: what is missing without one of
 * the others would be that one's own load.
 */
async function wearersOf({
  teamId,
  includeAllTeams,
  queryMode = 'playerId',
  excludedTransmitters = [],
  selectedPlayerIds = [],
}: AskedMeanLoad): Promise<PacketSelection> {
  const user = await callingUser();
  const everywhere = Boolean(includeAllTeams && user);
  const teamIds = everywhere ? (await Team.getTeamsForCoach({ coachId: user?._id })).map(({ _id }) => _id) : [teamId];
  const onTeams = { teams: { $in: teamIds } };
  const isSeen = matcher(isAssistant(user) ? await openPlayers(user) : {});
  const isIncluded = (player: PlayerDoc) =>
    !player.transmitterId || !excludedTransmitters.includes(player.transmitterId) || !isSeen(player);

  if (queryMode === 'transmitterId') {
    const roster = await players.find(onTeams);
    const wearers = everywhere ? roster.filter(isIncluded) : roster;
    const transmitterIds = wearers.flatMap(({ transmitterId }) => transmitterId || []);
    return {
      playerIds: roster.map(({ _id }) => _id),
      transmitterIds,
      orNobodyFrom: await believedBy(teamIds, transmitterIds),
    };
  }
  if (!everywhere && selectedPlayerIds.length > 0) {
    const open = user ? [await openPlayers(user)] : [];
    const selected = await players.find({ $and: [{ _id: { $in: [...selectedPlayerIds] } }, ...open] });
    return { playerIds: selected.map(({ _id }) => _id) };
  }
  return { playerIds: (await players.find(onTeams)).filter(isIncluded).map(({ _id }) => _id) };
}
