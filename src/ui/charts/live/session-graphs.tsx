import { useCallback, useEffect, useRef, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import { colors } from '../../colors';
import { LiveChart, useBeat, useListener } from './live-chart';
import { SampleWindow } from './sample-window';
import { type LivePacket, type PacketFigure, TransmitterLines } from './transmitter-lines';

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
    // A zero behind what was there would look as if everybody had stopped.
    return new SampleWindow(longest, before.length > 0 ? before : [{ at: Date.now(), value: 0 }]);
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

export type PacketReceiver = (packet: LivePacket) => void;

interface MultiLineInputs extends PacketFigure {
  chartId?: string;
  width?: number | string;
  height?: number;
  /** Whoever gets packets calls each function in here. The chart adds its own while it is shown. */
  cb?: PacketReceiver[];
  /** The same for emptying the chart. */
  clearGraphCallbacks?: (() => void)[];
  childFunctions?: { clear?: () => void };
}

const beat = 250;

/** One figure of every transmitter that sends. However many packets arrive, it draws four times a second. */
export function SessionGraphMultiLine(inputs: MultiLineInputs) {
  const { chartId = 'sessionGraphMultiLine', width, height = 400, cb, clearGraphCallbacks, childFunctions } = inputs;
  const [transmitters] = useState(() => new TransmitterLines(BiometricsConversion));
  const isChanged = useRef(false);
  const newest = useRef(inputs);
  newest.current = inputs;

  useListener<PacketReceiver>(cb, (packet) => {
    transmitters.add(packet, newest.current);
    isChanged.current = true;
  });
  const clear = useCallback(() => {
    transmitters.clear();
    isChanged.current = true;
  }, [transmitters]);
  useListener(clearGraphCallbacks, clear);
  useEffect(() => {
    if (childFunctions) childFunctions.clear = clear;
  }, [childFunctions, clear]);

  useBeat(beat, () => {
    const wasChanged = isChanged.current;
    isChanged.current = false;
    return wasChanged;
  });
  return (
    <div style={{ minHeight: 400 }}>
      <LiveChart
        id={chartId}
        name="Session"
        lines={transmitters.lines}
        width={width}
        height={height}
        hasClock
        hasLegend
      />
    </div>
  );
}
