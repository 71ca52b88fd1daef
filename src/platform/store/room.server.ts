import { setTimeout as pause } from 'node:timers/promises';
import { add, charge, waitFor } from '../accounts/brake.server';
import { tellOf } from '../shared-places.server';
import { dayLength } from '../time/spans';
import { currentCall } from './calls.server';

/**
 * What one account can store, or all who have none in one network together, so that a stranger fills no disk. Gateways have the
 * operator's key.
 */

const gigabyte = 1e9;

/** Bytes. That is as much as a team of 60 brings back from a weekend without a network, and then the same in each day. */
const storing = { atOnce: 2 * gigabyte, each: dayLength / (2 * gigabyte) };

/** Phones can't bring faster what transmitters have kept. Whoever makes packets up waits. */
const bringing = { atOnce: 50_000, each: 1 };

/** Bytes that a packet takes, and a document beside its text: each is in several indexes. */
const sizeOfRecord = 1000;

interface Stored {
  /** How many new ones. */
  records?: number;
  /** Characters of their texts. */
  texts?: number;
  /** Named as in the log. Unless given, it's whoever asks. */
  owner?: string | undefined;
}

function asker(): string | undefined {
  const owner = currentCall()?.owner;
  return owner?.startsWith('gateway ') ? undefined : owner;
}

/** Fails when there is no more room. */
export function countStored({ records = 0, texts = 0, owner = asker() }: Stored): void {
  if (!owner) return;
  try {
    charge([{ name: `stored by ${owner}`, ...storing, times: records * sizeOfRecord + texts }], 'records');
  } catch (error) {
    tellOf(owner, 'has stored two gigabytes within a day, and can store no more for now');
    throw error;
  }
}

/** Before packets are stored, and in no transaction: others may wait for its end. */
export async function roomForPackets(count: number): Promise<void> {
  countStored({ records: count });
  const owner = asker();
  if (!owner) return;
  const name = `packets of ${owner}`;
  const wait = waitFor({ name, ...bringing });
  add(name, count * bringing.each);
  if (wait === 0) return;
  tellOf(owner, 'sends more packets than transmitters can have kept: they wait');
  await pause(wait);
}
