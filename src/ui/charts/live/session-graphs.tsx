import { useEffect, useRef, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import type { StoragePacket } from '../../../model/biometrics/packet';
import { own } from '../../../platform/own';
import { colors } from '../../colors';
import { colorAt, type Named } from '../core/legend';
import { LiveChart, SampleWindow, useBeat } from './live-chart';

interface SessionGraphInputs {
  chartId?: string;
  chartWidth?: number;
  chartHeight?: number;
  /** The chart takes the width that there is. */
  enableAutoSize?: boolean;
  /** What was there before, at its times in milliseconds. */
  previousData?: () => readonly { x: number; y: number }[] | null | undefined;
  graphData: () => number | null | undefined;
  graphUpdateInterval?: number;
}

const longest = 600;

/** One figure of a running session, by the clock. */
export function SessionGraph(inputs: SessionGraphInputs) {
  const { chartId = 'debugGraph', chartWidth = 340, chartHeight = 200, graphUpdateInterval = 48 } = inputs;
  const [window] = useState(() => {
    const before = (inputs.previousData?.() ?? []).map(({ x, y }) => ({ at: x, value: y }));
    return new SampleWindow(longest, [...before, { at: Date.now(), value: 0 }]);
  });
  useBeat(graphUpdateInterval, () => {
    const value = inputs.graphData();
    if (typeof value !== 'number' || Number.isNaN(value)) return false;
    window.add(Date.now(), value);
    return true;
  });
  return (
    <LiveChart
      id={chartId}
      name="Session"
      lines={[{ key: 'now', color: colors.blue, window }]}
      width={inputs.enableAutoSize ? '100%' : chartWidth}
      height={chartHeight}
      hasClock
    />
  );
}

/** A packet as it arrives: old phones leave out whole groups. */
type Packet = Pick<StoragePacket, 'transmitterId'> & { dateStamp?: Date | number };
export type PacketReceiver = (packet: Packet) => void;

interface MultiLineInputs {
  chartId?: string;
  width?: number | string;
  height?: number;
  /** Which figure of a packet, such as "speed.avgSpeed". */
  playerDataKey: string;
  /** The figure is a speed, in metres or in centimetres per second, and shown in the team's units. */
  metricType?: 'speed' | 'speedCMS';
  roundTo?: number;
  /** Packets count from when they arrive, not from when they were measured. */
  useClientTime?: boolean;
  /** Whoever gets packets calls each function in here. The chart adds its own while it is shown. */
  cb?: PacketReceiver[];
  /** The same for emptying the chart. */
  clearGraphCallbacks?: (() => void)[];
  childFunctions?: { clear?: () => void };
}

const oldest = 30_000;
const packetsKept = 30;
const beat = 250;

/** One figure of every transmitter that sends. */
export function SessionGraphMultiLine(inputs: MultiLineInputs) {
  const { chartId = 'sessionGraphMultiLine', width, height = 400, cb, clearGraphCallbacks, childFunctions } = inputs;
  const lines = useRef<(Named & { window: SampleWindow })[]>([]);
  const isChanged = useRef(false);
  const newest = useRef(inputs);
  newest.current = inputs;

  useEffect(() => {
    const receive = (packet: Packet) => {
      const { useClientTime } = newest.current;
      const now = Date.now();
      const at = useClientTime ? now : Number(packet.dateStamp);
      if (!(at >= now - oldest)) return;
      lineOf(lines.current, packet.transmitterId).window.add(at, figureOf(packet, newest.current));
      isChanged.current = true;
    };
    const clear = () => {
      lines.current = [];
      isChanged.current = true;
    };
    cb?.push(receive);
    clearGraphCallbacks?.push(clear);
    if (childFunctions) childFunctions.clear = clear;
    return () => {
      drop(cb, receive);
      drop(clearGraphCallbacks, clear);
    };
  }, [cb, clearGraphCallbacks, childFunctions]);

  useBeat(beat, () => {
    const wasChanged = isChanged.current;
    isChanged.current = false;
    return wasChanged;
  });
  return (
    <div style={{ minHeight: 400 }}>
      <LiveChart id={chartId} name="Session" lines={lines.current} width={width} height={height} hasClock hasLegend />
    </div>
  );
}

function lineOf(lines: (Named & { window: SampleWindow })[], key: string) {
  const known = lines.find((line) => line.key === key);
  if (known) return known;
  const line = { key, color: colorAt(lines.length), window: new SampleWindow(packetsKept) };
  lines.push(line);
  return line;
}

function drop<T>(list: T[] | undefined, entry: T): void {
  const index = list?.indexOf(entry) ?? -1;
  if (index >= 0) list?.splice(index, 1);
}

/** The figure in the team's units. A packet without it counts as 0. */
function figureOf(packet: Packet, { playerDataKey, metricType, roundTo }: MultiLineInputs): number {
  const sent = Number(playerDataKey.split('.').reduce<unknown>(fieldOf, packet)) || 0;
  const speed = metricType === 'speedCMS' ? sent / 100 : sent;
  const value = metricType
    ? (BiometricsConversion.convertToTeamUnits({ metricType: 'speed', metricValue: speed })?.value ?? speed)
    : speed;
  return roundTo === undefined ? value : BiometricsConversion.precisionRound(value, roundTo);
}

const fieldOf = (record: unknown, name: string): unknown => (isRecord(record) ? own(record, name) : undefined);

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
