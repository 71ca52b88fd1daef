/*
 * Polls the sensor in a steady beat and draws a window of its last readings. Each graph below only
 * picks a reading, a size and a limit, and the limit together with the beat decides how much time
 * is seen.
 */
import { useRef } from 'react';
import { colors } from '../../colors';
import { LiveChart, useBeat } from './live-chart';
import { type LiveReadings, liveSource } from './live-source';
import { SampleWindow } from './sample-window';

interface ReadingGraphInputs {
  id: string;
  name: string;
  /**
   * Called anew at each beat with the current source, so it should only pick a value.
   */
  read: (readings: LiveReadings) => number | undefined;
  /** How many readings stay. */
  limit: number;
  width: number | string;
  height?: number;
}

/**
 * In milliseconds. A limit of 120 therefore spans 60 seconds, one of 30 spans 15.
 */
const beat = 500;

/** One of the sensor's readings, twice a second. What isn't known counts as 0. */
function ReadingGraph({ id, name, read, limit, width, height = 200 }: ReadingGraphInputs) {
  // Kept from the first drawing on, so a limit that changes later has no effect.
  const window = useRef(new SampleWindow(limit)).current;
  const count = useRef(0);
  useBeat(beat, () => {
    // Positions are running numbers, not times. The fallback also turns NaN into 0, so the line
    // has no gaps.
    window.add(count.current++, read(liveSource.readings) || 0);
    return true;
  });
  return (
    <LiveChart
      id={id}
      name={name}
      lines={[{ key: name, color: colors.blue, window }]}
      cover={[0]}
      width={width}
      height={height}
    />
  );
}

export const PlayerAccelerationGraph = ({ width = 340 }: { width?: number | string }) => (
  <ReadingGraph
    id="playerAccelerationGraph"
    name="Acceleration"
    read={(readings) => readings.getAcceleration()}
    limit={30}
    width={width}
  />
);

/**
 * 100 readings are 50 seconds.
 */
export const PlayerSpeedGraph = ({ width = 340 }: { width?: number | string }) => (
  <ReadingGraph id="playerSpeedGraph" name="Speed" read={(readings) => readings.getSpeed()} limit={100} width={width} />
);

interface HeartInputs {
  chartWidth?: number;
  chartHeight?: number;
}

/** The last minute. */
export const PlayerHeartGraph = ({ chartWidth = 340, chartHeight = 200 }: HeartInputs) => (
  <div>
    <h3 className="live-chart__title">Heart Rate Trend (60s)</h3>
    <ReadingGraph
      id="playerHeartGraph"
      name="Heart Rate"
      read={(readings) => readings.getHeartRateTenAverage()}
      limit={120}
      width={chartWidth}
      height={chartHeight}
    />
  </div>
);
