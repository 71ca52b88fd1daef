import { rounded } from '../../platform/statistics';

/** Heart rates since a screen was opened, with the beat of its heart. Each reading makes a new one. */
export interface HeartRates {
  heartRate: number;
  minHeartRate?: number;
  maxHeartRate?: number;
  avgHeartRate?: number;
  /** Of the drawn heart; above 1 it looks like 1. */
  heartOpacity: number;
  opacityChange: number;
  total: number;
  count: number;
}

export const noHeartRates: HeartRates = { heartRate: 0, heartOpacity: 1, opacityChange: -0.25, total: 0, count: 0 };

/** A lowest or highest value of 0 was no heart that beat. */
export function withHeartRate(before: HeartRates, heartRate: number): HeartRates {
  const { minHeartRate, maxHeartRate, heartOpacity } = before;
  const isAtAnEnd = heartOpacity > 1 || heartOpacity < 0.5;
  const opacityChange = isAtAnEnd ? -before.opacityChange : before.opacityChange;
  const [total, count] = [before.total + heartRate, before.count + 1];
  return {
    heartRate,
    minHeartRate: minHeartRate ? Math.min(minHeartRate, heartRate) : heartRate,
    maxHeartRate: maxHeartRate ? Math.max(maxHeartRate, heartRate) : heartRate,
    avgHeartRate: rounded(total / count),
    heartOpacity: heartOpacity + opacityChange,
    opacityChange,
    total,
    count,
  };
}
