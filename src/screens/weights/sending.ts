import {
  differenceOf,
  notWeighed,
  type PlayerWeightDoc,
  today,
  type WeighIn,
  type WeightType,
  weightsOf,
} from '../../model/weights/weights';
import { PlayerWeights } from '../../model/weights/weights.client';
import { newId } from '../../platform/ids';
import { outbox, type Parcel } from '../../platform/outbox.client';
import { daysAfter } from '../../platform/time/spans';
import { notify } from '../../ui/notice';

/** Whatever is done to weights waits on the device until the server has it, and goes out in the order in which it was done. */

type WeightChange = ({ what: 'add' | 'edit' } & WeighIn) | { what: 'remove'; uuid: string; playerId: string };

interface WeightOfDay {
  playerId: string;
  dailyWeight: number | null;
  uuid: string;
  start: Date;
  end: Date;
}

const change = 'weight';
const ofDay = 'weight-of-day';

const refused = (_: unknown, reason?: string) => notify(reason ?? 'A weight could not be saved.', { duration: 15_000 });

/** A refused call returns `undefined`. */
const isTaken = (answer: unknown) => answer !== undefined && answer !== false;

outbox.handle<WeightChange>(change, {
  isPersonal: true,
  async send(done, { at }) {
    if (done.what === 'remove') return isTaken(await PlayerWeights.removePlayerWeight({ uuid: done.uuid }));
    const { what, ...weighIn } = done;
    if (what === 'edit') return isTaken(await PlayerWeights.editPlayerWeight(weighIn));
    return isTaken(await PlayerWeights.addPlayerWeight({ ...weighIn, date: at }));
  },
  refused,
});

outbox.handle<WeightOfDay>(ofDay, {
  isPersonal: true,
  send: async (weighed) => isTaken(await PlayerWeights.updatePlayerDailyWeight(weighed)),
  refused,
});

export const sendWeight = (done: WeightChange): void => outbox.put(change, done);

/** Sets what the player weighs today. */
export const UpdatePlayerDailyWeight = (weighed: { playerId: string; dailyWeight: number | null }): void =>
  outbox.put(ofDay, { ...weighed, uuid: newId(), ...today() } satisfies WeightOfDay);

/** Today's weights that the server doesn't have yet, the newest of a player last. */
export const unsentWeightsOfToday = (): WeightOfDay[] =>
  outbox
    .waiting<WeightOfDay>(ofDay)
    .map(({ content }) => content)
    .filter(({ start }) => start.getTime() === today().start.getTime());

/** The player's records as they will be when the server has all that was done here, the newest first. Observable. */
export const withUnsent = (playerId: string, records: readonly PlayerWeightDoc[]): readonly PlayerWeightDoc[] =>
  outbox
    .waiting<WeightChange>(change)
    .filter(({ content }) => content.playerId === playerId)
    .reduce<readonly PlayerWeightDoc[]>(changed, records);

function changed(records: readonly PlayerWeightDoc[], { content, at }: Parcel<WeightChange>) {
  const { uuid, playerId } = content;
  if (content.what === 'remove') return records.filter((record) => record.uuid !== uuid);
  const weigh = (which: PlayerWeightDoc | undefined) =>
    records.map((record) => (record === which ? weighed(record, content) : record));
  if (content.what === 'edit') return weigh(records.find((record) => record.uuid === uuid));
  if (content.weightType === 'postWeight') return weigh(latestBefore(records, at));
  if (records.some((record) => record.uuid === uuid)) return records;
  return [weighed({ _id: uuid, uuid, playerId, ...notWeighed, date: at }, content), ...records];
}

function weighed(record: PlayerWeightDoc, weighIn: WeighIn): PlayerWeightDoc {
  const next = { ...record, ...weightsOf(weighIn) };
  return { ...next, difference: differenceOf(next) };
}

export const weightsOfLastMonth = (playerId: string): readonly PlayerWeightDoc[] =>
  withUnsent(playerId, PlayerWeights.getPlayerWeights({ playerId }));

/** Whether the server would keep the weight. Says so if not: one from after practice completes the one from before. */
export function canRecord(playerId: string, weightType: WeightType): boolean {
  if (weightType !== 'postWeight' || latestBefore(weightsOfLastMonth(playerId))) return true;
  notify('There is no weight from before practice yet.');
  return false;
}

/** The record that a weight after practice completes: the newest one from before practice, not older than a day. */
const latestBefore = (records: readonly PlayerWeightDoc[], at = new Date()): PlayerWeightDoc | undefined =>
  records.find(({ preWeight, date }) => preWeight !== null && date >= daysAfter(at, -1));
