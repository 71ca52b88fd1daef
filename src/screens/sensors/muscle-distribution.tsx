/*
 * Shows how a player's work is shared between left and right and among six muscles. Each reading
 * from the muscle source joins a sliding window, and distributionOf works out the whole window
 * anew for the two drawings. The window belongs to the effect, so another player starts with an
 * empty one.
 */
import { useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { muscleSource } from '../../model/readers/live-muscles.client';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import { rounded, sum } from '../../platform/statistics';
import { BluetoothOff, useBluetoothOff } from '../../ui/bluetooth-off';
import { BrovikLeftVsRight, BrovikMuscleDistribution, type MuscleMeans } from '../../ui/body/balance';
import { liveFlags } from '../../ui/charts/live/live-source';
import './live-screens.css';

/** Some ten seconds of readings. */
const maxAvgArrayLength = 120;

/**
 * Leads from the names the drawing uses to the channels of a reading. The split by side serves the
 * share, and the merged form below serves the means of the single muscles.
 */
const sides = {
  left: { quadLeft: 'quad_left', hamLeft: 'ham_left', gluteLeft: 'glute_left' },
  right: { quadRight: 'quad_right', hamRight: 'ham_right', gluteRight: 'glute_right' },
} as const;
const channels = { ...sides.left, ...sides.right };

interface Distribution {
  muscleObj: MuscleMeans;
  /** The right side's share; not a number while no muscle works. */
  leftVRight: number;
}

const atRest: Distribution = {
  muscleObj: { quadLeft: 0, quadRight: 0, hamLeft: 0, hamRight: 0, gluteLeft: 0, gluteRight: 0 },
  leftVRight: 0.5,
};

/** Over the readings of the last seconds. */
export function distributionOf(latest: readonly EmgChannelsRecord[]): Distribution {
  // An empty list would divide 0 by 0, so callers pass at least one reading.
  const mean = (channel: keyof EmgChannelsRecord) => sum(latest.map((reading) => reading[channel])) / latest.length;
  const [left, right] = [sides.left, sides.right].map((side) => sum(Object.values(side).map(mean)));
  const means = Object.entries(channels).map(([name, channel]) => [name, rounded(mean(channel))]);
  // The share comes from the means before rounding. With 10 for each left muscle and 40, 5 and 15
  // at the right, it is 60 / (30 + 60), about 0.67.
  return { muscleObj: Object.fromEntries(means), leftVRight: (right ?? 0) / ((left ?? 0) + (right ?? 0)) };
}

/** Which side and which muscles of the path's player work hardest, for as long as the screen is there. */
export function LivePlayerMuscleDistribution() {
  const { playerId = '' } = router.place.parameters;
  const [{ muscleObj, leftVRight }, setDistribution] = useState(atRest);
  const isBluetoothOff = useBluetoothOff();
  useEffect(() => {
    const latest: EmgChannelsRecord[] = [];
    // This flag is shared with the live charts, so a pause left over from another screen ends
    // here.
    liveFlags.pauseDataFeed = false;
    // Takes the former player's figures off the screen before the new source has said anything.
    setDistribution(atRest);
    const source = muscleSource({
      playerId,
      hear: (muscles) => {
        // Pushed before the means are taken, so the window is never empty there. Reading 121
        // pushes out the oldest one.
        latest.push(muscles);
        if (latest.length > maxAvgArrayLength) latest.shift();
        setDistribution(distributionOf(latest));
      },
    });
    source.start();
    return () => source.end();
  }, [playerId]);
  return (
    <div className="card-column">
      {isBluetoothOff && <BluetoothOff />}
      <section className="card live-balance">
        <BrovikLeftVsRight defaultValue={leftVRight} />
      </section>
      <section className="card">
        <BrovikMuscleDistribution muscleObj={muscleObj} />
      </section>
    </div>
  );
}
