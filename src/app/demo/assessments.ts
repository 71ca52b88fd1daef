/*
 * Stores two muscle recordings for each wearer, one dated 40 days back and one 2 days back. The
 * outer function picks the date and the seed, samplesFrom makes the readings, and tableOf turns
 * them into the text that goes to saveAssessment behind dataPrefix. Saves are awaited one after
 * another.
 */
import { dataPrefix, tableOf } from '../../model/assessments/assessment';
import { saveAssessment } from '../../model/assessments/assessments.server';
import type { EmgChannelsRecord } from '../../model/sensors/sensors';
import { Dice } from '../../platform/dice';
import { dayLength } from '../../platform/time/spans';
import type { DemoWearer } from './sensors';

/** Readings a second, and how long a squat takes. */
const rate = 12;
const squat = 3;
const squats = 8;

/** Each player's muscles in a few squats, as they were before the season and as they are now. */
export async function addAssessments(wearers: readonly DemoWearer[], timezone: string): Promise<void> {
  for (const [index, { playerId, wearer }] of wearers.entries()) {
    for (const [customName, days, lean] of [
      ['Squats before the season', 40, 0.3],
      ['Squats', 2, 0.1],
    ] as const) {
      // Each player is dated five minutes after the one before, so the third comes 600,000 ms
      // after the first. The readings start 24 seconds before this date and lead up to it.
      const date = Date.now() - days * dayLength + index * 300_000;
      const samples = samplesFrom(date - squats * squat * 1000, new Dice(index + days), lean);
      await saveAssessment({
        fileContents: dataPrefix + tableOf(samples, timezone),
        fileObj: { date, playerId, transmitterId: wearer.transmitterId, customName },
      });
    }
  }
}

/** The stronger leg takes more, by at most `lean`. */
function samplesFrom(start: number, dice: Dice, lean: number): (EmgChannelsRecord & { ts: number })[] {
  // Drawn once per recording, so one factor holds for all three muscles and every squat in it.
  const right = 1 + lean * dice.spread();
  return Array.from({ length: squats * squat * rate }, (_, index) => {
    // Runs from 0 through 1 and back within each 36 readings: index 18 gives sin(π/2)² = 1, and
    // index 36 starts again at 0.
    const depth = Math.sin((Math.PI * (index % (squat * rate))) / (squat * rate)) ** 2;
    // Every call draws its own noise. At full depth a draw of 0.5 makes work(170) exactly 174.
    const work = (strongest: number) => Math.round((4 + strongest * depth) * (0.85 + 0.3 * dice.next()));
    return {
      ts: start + (index * 1000) / rate,
      quad_left: work(170),
      quad_right: work(170 * right),
      ham_left: work(70),
      ham_right: work(70 * right),
      glute_left: work(110),
      glute_right: work(110 * right),
      quad_frequency_left: 60 + work(40),
      quad_frequency_right: 60 + work(40),
      hamstring_frequency_left: 60 + work(30),
      hamstring_frequency_right: 60 + work(30),
      glute_frequency_left: 50 + work(30),
      glute_frequency_right: 50 + work(30),
    };
  });
}
