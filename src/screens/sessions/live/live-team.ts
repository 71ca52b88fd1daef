import { fullNameOf } from '../../../model/people/roster';
import { Player } from '../../../model/roster/player.client';
import { Team } from '../../../model/roster/team.client';
import type { LivePacket } from '../../../model/sensors/packet-feed.client';
import { groupBy } from '../../../platform/group-by';
import { HeardPackets } from './heard-packets';
import { LiveTransmitterTotalsRecord, type RecordedTotals } from './transmitter-totals';

/** Means of all transmitters: seconds, metres per second, miles, and loads as they are shown. */
export interface LiveTeamAveragesRecord {
  totalActiveTime: number;
  avgTraditionalPlayerLoad: number;
  maxSpeed: number;
  totalDistance: number;
  numJumps: number;
  totalNumberExplosiveMovements: number;
}

type ActivePlayers = ReadonlyMap<string, LiveTransmitterTotalsRecord>;

/** Hears the load of each packet. */
export type LoadListener = (playerLoad: number) => void;
/** Hears of each change of any transmitter. */
export type MapListener = (activePlayers: ActivePlayers) => void;

/** What the server has of one transmitter. */
export interface RecordedWearer extends RecordedTotals {
  transmitterId: string;
  playerName: string | undefined;
  playerId: string | undefined;
  /** The ids of its last packets in there. */
  latestPackets: readonly string[];
}

/**
 * What the transmitters of a team have measured while somebody watches. The figures follow each packet; nothing is drawn
 * for it: who draws looks whether `revision` has changed.
 */
export class LiveTeam {
  revision = 0;
  /** By transmitter, in the order in which they were first heard of. */
  readonly activePlayers = new Map<string, LiveTransmitterTotalsRecord>();
  averages: LiveTeamAveragesRecord = averagesOf(noSums(), 0);
  readonly loadListeners: LoadListener[] = [];
  readonly mapListeners: MapListener[] = [];
  /** Kept up to date by what changes, so that a packet costs the same in a large team. */
  private sums = noSums();
  private readonly heard = new HeardPackets();
  /** Of a team whose players the coach doesn't all see: only the server knows what they have done. */
  private ofWholeTeam: Omit<LiveTeamAveragesRecord, 'maxSpeed'> | undefined;
  private recordedDistance = 0;
  /** Absent until the server has something of the team. */
  isPartlyHidden: boolean | undefined;

  constructor(private readonly lowMovement: number) {}

  add(packet: LivePacket): void {
    const { clientId, transmitterId = '' } = packet;
    if (this.heard.has(clientId)) return;
    const totals = this.activePlayers.get(transmitterId) ?? this.greet(transmitterId);
    const rules = { activeTimePlayerLoad: Team.getActiveThresholdForTeam(), lowMovement: this.lowMovement };
    this.change(totals, () => this.heard.add({ clientId, transmitterId, counted: totals.add(packet, rules) }));
    for (const hear of this.loadListeners) hear((packet.load?.traditionalPlayerLoad ?? 0) / 100);
    this.changed();
  }

  /** In miles. */
  get totalDistance(): number {
    return this.isPartlyHidden || this.activePlayers.size === 0 ? this.recordedDistance : this.sums.totalDistance;
  }

  /** What the whole team has done so far. The averages count until there is something of each player whom the coach sees. */
  preloadTeam(averages: LiveTeamAveragesRecord, totalDistance: number, isPartlyHidden: boolean): void {
    const { maxSpeed: _, ...known } = averages;
    this.isPartlyHidden = isPartlyHidden;
    this.ofWholeTeam = isPartlyHidden ? known : undefined;
    if (this.activePlayers.size === 0) this.averages = averages;
    else if (isPartlyHidden) this.averages = { ...this.averages, ...known };
    this.recordedDistance = totalDistance;
    this.revision++;
  }

  /** Called when the server is asked for what `preload` gets. */
  ask(): void {
    this.heard.ask();
  }

  /** Goes on from what the server had when it was asked: that is also what nobody here has heard. */
  preload(recorded: readonly RecordedWearer[]): void {
    const latest = recorded.flatMap(({ latestPackets }) => latestPackets);
    const uncounted = groupBy(this.heard.beside(latest), ({ transmitterId }) => transmitterId);
    for (const { transmitterId, playerName, playerId, latestPackets: _, ...own } of recorded) {
      const known = this.activePlayers.get(transmitterId);
      const totals = known ?? this.enter(transmitterId);
      if (!known) totals.wornBy(playerName, playerId);
      const others = uncounted.get(transmitterId)?.map(({ counted }) => counted) ?? [];
      this.change(totals, () => totals.goOnFrom(own, others));
    }
    this.changed();
  }

  /** Somebody new: the server knows who wears the transmitter. */
  private greet(transmitterId: string): LiveTransmitterTotalsRecord {
    const totals = this.enter(transmitterId);
    Player.getPlayerByTransmitterId({ transmitterId })
      .then((player) => {
        if (!player) return;
        totals.wornBy(fullNameOf(player), player._id);
        this.changed();
      })
      .catch((error) => console.error(error));
    return totals;
  }

  private enter(transmitterId: string): LiveTransmitterTotalsRecord {
    const totals = new LiveTransmitterTotalsRecord(transmitterId);
    this.activePlayers.set(transmitterId, totals);
    return totals;
  }

  private change(totals: LiveTransmitterTotalsRecord, work: () => void): void {
    const before = summedNames.map((name) => totals[name]);
    work();
    for (const [index, name] of summedNames.entries()) this.sums[name] += totals[name] - (before[index] ?? 0);
  }

  private changed(): void {
    this.averages = { ...averagesOf(this.sums, this.activePlayers.size), ...this.ofWholeTeam };
    this.revision++;
    this.tell();
  }

  /** Also who has just begun to listen, of what was there before. */
  tell(): void {
    for (const hear of this.mapListeners) hear(this.activePlayers);
  }
}

const summedNames = [
  'totalActiveTime',
  'traditionalPlayerLoad',
  'maxSpeed',
  'totalDistance',
  'numJumps',
  'totalNumberExplosiveMovements',
] as const satisfies readonly (keyof LiveTransmitterTotalsRecord)[];

type Sums = Record<(typeof summedNames)[number], number>;

function noSums(): Sums {
  return {
    totalActiveTime: 0,
    traditionalPlayerLoad: 0,
    maxSpeed: 0,
    totalDistance: 0,
    numJumps: 0,
    totalNumberExplosiveMovements: 0,
  };
}

/** Of so many transmitters; 0 without any. */
function averagesOf(sums: Sums, count: number): LiveTeamAveragesRecord {
  const mean = (sum: number) => (count > 0 ? sum / count : 0);
  return {
    totalActiveTime: mean(sums.totalActiveTime) / 1000,
    avgTraditionalPlayerLoad: mean(sums.traditionalPlayerLoad),
    maxSpeed: mean(sums.maxSpeed),
    totalDistance: mean(sums.totalDistance),
    numJumps: mean(sums.numJumps),
    totalNumberExplosiveMovements: mean(sums.totalNumberExplosiveMovements),
  };
}
