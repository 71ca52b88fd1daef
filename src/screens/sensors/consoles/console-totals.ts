import { TeamUnits } from '../../../model/biometrics/team-units';
import { milesPerMetre } from '../../../model/packets/packet';
import type { LivePacket } from '../../../model/sensors/packet-feed.client';

const { speedToMilesPerHour } = new TeamUnits();

/** Of metres per second, unrounded. */
export const milesPerHour = (speed = 0): number => speedToMilesPerHour({ speed, roundTo: -1 }).value;

/**
 * What has passed since a console was opened: sums of all packets, and the newest ones themselves. It changes in place with
 * each packet; `revision` tells that it has. Distances are in miles, speeds in miles per hour, loads as they are shown.
 */
export class ConsoleTotals {
  revision = 0;
  /** The newest first, each with its number. */
  newest: readonly { count: number; packet: LivePacket }[] = [];

  distance = 0;
  jumps = 0;
  accelerations = 0;
  decelerations = 0;
  load = 0;
  /** Of the minute that runs, counted from the opening, and of the one before. */
  minuteLoad = 0;
  lastMinuteLoad = 0;
  maxSpeed = 0;
  /** The newest speed weighs half. Absent until something moves. */
  avgSpeed: number | undefined;
  /** The same for the speed that the steps tell. */
  avgCadenceSpeed = 0;
  cadenceDistance = 0;

  /** `most` is how many packets it holds. */
  constructor(private readonly most = 0) {}

  /** Old phones leave out whole groups of a packet, which count as 0. */
  add(packet: LivePacket): void {
    const { speed, distance, jumps, acceleration, load } = packet;
    this.revision++;
    this.newest = [{ count: this.revision, packet }, ...this.newest].slice(0, this.most);
    this.distance += distance?.totalDistance ?? 0;
    this.jumps += jumps?.numJumps ?? 0;
    this.accelerations += acceleration?.positiveAcceleration?.numAccelerations ?? 0;
    this.decelerations += acceleration?.deceleration?.numDecelerations ?? 0;
    const shownLoad = (load?.traditionalPlayerLoad ?? 0) / 100;
    this.load += shownLoad;
    this.minuteLoad += shownLoad;
    this.maxSpeed = Math.max(this.maxSpeed, milesPerHour(speed?.maxSpeed));
    const now = milesPerHour(speed?.avgSpeed);
    if (now > 0) this.avgSpeed = this.avgSpeed ? (this.avgSpeed + now) / 2 : now;
    const { avgSpeed: centimetres = 0, cadence = 0 } = speed?.cadence ?? {};
    if (centimetres > 0) this.avgCadenceSpeed = (milesPerHour(centimetres / 100) + this.avgCadenceSpeed) / 2;
    this.cadenceDistance += (cadence / 100) * milesPerMetre;
  }

  endMinute(): void {
    this.lastMinuteLoad = this.minuteLoad;
    this.minuteLoad = 0;
    this.revision++;
  }
}
