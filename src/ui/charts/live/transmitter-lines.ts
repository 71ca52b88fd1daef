import type { TeamUnits } from '../../../model/biometrics/team-units';
import type { StoragePacket } from '../../../model/packets/packet';
import { own } from '../../../platform/own';
import { colorAt, type Named } from '../core/legend';
import { SampleWindow } from './sample-window';

/** A packet as it arrives: old phones leave out whole groups. */
export type LivePacket = Pick<StoragePacket, 'transmitterId'> & { dateStamp?: Date | number };

/** Which figure of a packet is shown, and how. */
export interface PacketFigure {
  /** Such as "speed.avgSpeed". */
  playerDataKey: string;
  /** The figure is a speed, in metres or in centimetres per second, and shown in the team's units. */
  metricType?: 'speed' | 'speedCMS';
  roundTo?: number;
  /** Packets count from when they arrive, not from when they were measured. */
  useClientTime?: boolean;
}

const oldest = 30_000;
const packetsKept = 30;

/** One line for each transmitter, in the order in which they first sent. */
export class TransmitterLines {
  lines: (Named & { window: SampleWindow })[] = [];

  constructor(private readonly units: TeamUnits) {}

  add(packet: LivePacket, figure: PacketFigure, now = Date.now()): void {
    const at = figure.useClientTime ? now : Number(packet.dateStamp);
    // Nor does one count that doesn't know its time.
    if (!(at >= now - oldest)) return;
    this.lineOf(packet.transmitterId).window.add(at, figureOf(packet, figure, this.units));
  }

  clear(): void {
    this.lines = [];
  }

  private lineOf(key: string) {
    const known = this.lines.find((line) => line.key === key);
    if (known) return known;
    const line = { key, color: colorAt(this.lines.length), window: new SampleWindow(packetsKept) };
    this.lines.push(line);
    return line;
  }
}

/** A packet without the figure counts as 0. */
function figureOf(packet: LivePacket, figure: PacketFigure, units: TeamUnits): number {
  const { playerDataKey, metricType, roundTo } = figure;
  const sent = Number(playerDataKey.split('.').reduce<unknown>(fieldOf, packet)) || 0;
  const speed = metricType === 'speedCMS' ? sent / 100 : sent;
  const shown = metricType && units.convertToTeamUnits({ metricType: 'speed', metricValue: speed });
  const value = shown ? shown.value : speed;
  return roundTo === undefined ? value : units.precisionRound(value, roundTo);
}

const fieldOf = (record: unknown, name: string): unknown => (isRecord(record) ? own(record, name) : undefined);

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
