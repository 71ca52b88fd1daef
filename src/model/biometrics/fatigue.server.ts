import { newId } from '../../platform/ids';
import { rounded } from '../../platform/statistics';
import { query } from '../../platform/store/database.server';
import { colors } from '../colors';
import { column } from '../expressions.server';
import { type Muscle, muscles } from '../packets/packet';
import { sentOnly } from '../packets/packet-columns';
import { conditionOf, type PacketSelection } from '../packets/packet-selection.server';
import { packetTable } from '../packets/packet-table.server';
import { players } from '../people/records.server';
import type { Zone } from '../people/time-utils';
import { TimeUtils } from '../people/time-utils.server';

/**
 * How much load a player brings onto the field for what the muscles give (efficiency), the same the other way round
 * (fatigue), and how both sides of the body share the work, through one session. Everything is a moving average.
 */

interface Shown {
  /** How many packets each average is of. */
  numPoints?: number | undefined;
  /** Keeps only every so many points. */
  samplePointEvery?: number | undefined;
  /** About as many as a screen can show. Those where drills begin and end are always there. */
  maxPoints?: number | undefined;
}

interface AskedFatigue extends Shown {
  playerId: string;
  teamSessionId: string;
  /** Whose session it is: its players of then may have left since. */
  teamId?: string | undefined;
}

/** A packet on which the player moved at all. */
type Active = Record<Muscle | `${Muscle}Frequency`, number | null> & {
  reportTime: Date;
  load: number;
  tagName: string | null;
  /** What came with it and has no column of its own. */
  sent: unknown[];
};

export async function getFatigueResults({ playerId, teamSessionId, teamId, ...asked }: AskedFatigue) {
  const packets = await activePackets({ playerIds: [playerId], teamSessionId, teamId });
  const whose = teamId ? { teamId } : { coachId: (await players.get(playerId))?.coach };
  const timezone = await TimeUtils.getTimezone(whose);
  const points = pointsOf(packets, asked, timezone);

  // A screen finds what the muscles said in `effNumbers`: ten times more of it would take long on a phone.
  const series = (y: (point: (typeof points)[number]) => string | number) =>
    points.map((point) => ({
      ...point.shown,
      ...(!asked.maxPoints && { muscle: point.readings }),
      load: point.load,
      y: y(point),
    }));
  const both = (left: Muscle, right: Muscle) =>
    series(({ side }) => rounded(Number(side(left)) + Number(side(right)), 2));

  return {
    effNumbers: points.map(({ shown, readings, load, avgMuscleOutput, side }) => ({
      ...shown,
      y: shown.value,
      muscle: readings,
      load: rounded(Number(load), 2),
      avgMuscleOutput,
      ratios: {
        ...balance('quad', side('rightQuad'), side('leftQuad')),
        ...balance('ham', side('rightHamstring'), side('leftHamstring')),
        ...balance('glute', side('rightGlute'), side('leftGlute')),
      },
    })),
    fatigueNumbers: points.map(({ shown: { x, timeLabelLocal }, packet, load, muscle }) => {
      const fatigue = rounded(muscle / Number(load), 3);
      return { label: packet.tagName, value: fatigue, y: fatigue, color: colors.blue, x, timeLabelLocal };
    }),
    leftQuadIntervalGraphArray: series(({ side }) => side('leftQuad')),
    rightQuadIntervalGraphArray: series(({ side }) => side('rightQuad')),
    leftHamstringIntervalGraphArray: series(({ side }) => side('leftHamstring')),
    rightHamstringIntervalGraphArray: series(({ side }) => side('rightHamstring')),
    leftGluteIntervalGraphArray: series(({ side }) => side('leftGlute')),
    rightGluteIntervalGraphArray: series(({ side }) => side('rightGlute')),
    totalQuadIntervalGraphArray: both('leftQuad', 'rightQuad'),
    totalHamstringIntervalGraphArray: both('leftHamstring', 'rightHamstring'),
    totalGluteIntervalGraphArray: both('leftGlute', 'rightGlute'),
    playerLoadIntervalGraphArray: series(({ load }) => load),
  };
}

export type FatigueResultsRecord = Awaited<ReturnType<typeof getFatigueResults>>;

/** What the averages tell at one moment after the other. */
function pointsOf(
  packets: readonly Active[],
  { numPoints = 20, samplePointEvery = 0, maxPoints }: Shown,
  timezone: Zone,
) {
  const average = (values: readonly number[]) => movingAverages(values, numPoints);
  const measured = packets.filter((packet) => muscles.some((muscle) => packet[muscle] !== null));
  const sides = new Map(muscles.map((muscle) => [muscle, average(measured.map((packet) => packet[muscle] ?? 0))]));
  const sums = measured.map((packet) => muscles.reduce((sum, muscle) => sum + (packet[muscle] ?? 0), 0));
  const outputs = average(sums.filter((sum) => sum !== 0).map((sum) => sum / muscles.length));
  const loads = average(packets.map(({ load }) => load));

  const step = maxPoints ? Math.ceil(outputs.length / maxPoints) : 1;
  const drillAt = (place: number) => packets[place + 10]?.tagName;
  const isLeftOut = (x: number): boolean => {
    if (samplePointEvery > 0 && x % samplePointEvery !== 0) return true;
    return x % step !== 0 && drillAt(x) === drillAt(x - 1) && drillAt(x) === drillAt(x + 1);
  };
  const drills = new DrillColors(packets.some(({ tagName }) => tagName));

  return outputs.flatMap((avgMuscleOutput, x) => {
    const packet = packets[x + 10];
    const [muscle, load] = [Number(avgMuscleOutput), loads[x] ?? ''];
    if (!packet || muscle === 0 || isLeftOut(x)) return [];
    const { reportTime, tagName } = packet;
    const shown = {
      ...drills.next(tagName),
      value: rounded(Number(load) / muscle, 3),
      x,
      timeLabelLocal: TimeUtils.getDateStringForTimezone({ timezone, dateObj: reportTime, dateFormatStr: 'hh:mm a' }),
      docTagName: tagName ?? 'N/A',
      reportTime,
    };
    const side = (name: Muscle) => sides.get(name)?.[x] ?? '';
    return { shown, packet, readings: muscleRecordOf(packet), load, muscle, avgMuscleOutput, side };
  });
}

function activePackets(of: PacketSelection): Promise<Active[]> {
  const { where, values } = conditionOf(of);
  const readings = muscles.flatMap((muscle) => [column(muscle), column(`${muscle}Frequency`)]).join(', ');
  return query<Active>(
    `select "reportTime", "traditionalPlayerLoad" as load, "tagName", sent, ${readings} from ${packetTable}
     where ${where} and "traditionalPlayerLoad" > 3 order by "reportTime", "clientId"`,
    values,
  );
}

/** Of so many neighbours each, whole numbers only, written with two decimals. */
function movingAverages(values: readonly number[], length: number): string[] {
  const averages: string[] = [];
  let sum = 0;
  for (const [index, value] of values.entries()) {
    sum += Math.trunc(value) - Math.trunc(values[index - length] ?? 0);
    if (index >= length - 1) averages.push(rounded(sum / length, 2).toFixed(2));
  }
  return averages;
}

const medianPlaces = muscles.map((muscle) => {
  const name = `${muscle}MedianFrequency` as const;
  return { name, place: sentOnly.indexOf(`muscle.medianFrequency.${name}`) };
});

type Readings<Name extends string> = Partial<Record<Name, number | null>>;

const muscleRecordOf = (
  packet: Active,
): Readings<Muscle> & {
  frequency: Readings<`${Muscle}Frequency`>;
  medianFrequency: Readings<`${Muscle}MedianFrequency`>;
} => ({
  ...Object.fromEntries(muscles.map((muscle) => [muscle, packet[muscle]])),
  frequency: Object.fromEntries(muscles.map((muscle) => [`${muscle}Frequency`, packet[`${muscle}Frequency`]])),
  medianFrequency: Object.fromEntries(medianPlaces.map(({ name, place }) => [name, packet.sent[place] ?? null])),
});

type Balance<Group extends string> = Record<`${Group}Ratio` | `${Group}RatioAbsPercent`, number> &
  Record<`${Group}Finding`, string>;

/** Which side of the body works more. Without anything from the left there is no percentage to tell. */
function balance<Group extends string>(group: Group, right: string, left: string): Balance<Group> {
  const ratio = Number(right) / Number(left);
  const percent = rounded(100 * Math.abs(ratio - 1));
  const finding = Number.isFinite(percent)
    ? `${percent}% more ${ratio > 1 ? 'right' : 'left'}`
    : 'nothing from the left';
  return {
    [`${group}Ratio`]: ratio,
    [`${group}RatioAbsPercent`]: percent,
    [`${group}Finding`]: finding,
  } as Balance<Group>;
}

/** Colours the points by drill: neighbours differ, and what lies between drills is grey. */
class DrillColors {
  private color: string = colors.yellow;
  private drill: string | null = null;
  private activityId = '';

  constructor(private readonly hasDrills: boolean) {}

  /** The colour of the next point, its run of a drill, and the drill's name where it begins. */
  next(drill: string | null): { label: string | null; activityId: string; color: string } {
    const begins = drill !== null && drill !== this.drill;
    if (begins) {
      this.color = this.drill !== null && this.color === colors.yellow ? '#FFA500' : colors.yellow;
      this.drill = drill;
      this.activityId = newId();
    } else if (drill === null && this.hasDrills) {
      this.color = colors.lightgrey;
      this.activityId = '';
    }
    return { label: begins ? drill : null, activityId: this.activityId, color: this.color };
  }
}
