import { createHash } from 'node:crypto';
import type { Day } from '../../platform/time/zones';
import type { ReportPage } from './printer.server';
import type { ReportKind } from './send-times';

/**
 * What the server has made for a coach a short while ago. Pages get a report as a file and hand it back to have it mailed:
 * nothing else is, as anybody can sign up with somebody else's address.
 */
export interface MadeFile {
  filename: string;
  teamId: string;
  kind: ReportKind;
  /** The day that it is about, or the last one. */
  day: Day | Date;
  page?: ReportPage;
}

interface Kept extends MadeFile {
  at: number;
}

const shortWhile = 15 * 60_000;
const mostKept = 5000;
/** By what they hold, in the order in which they were made. */
const kept = new Map<string, Kept>();

const keyOf = (coachId: string, data: Uint8Array | string): string =>
  `${coachId} ${createHash('sha256').update(data).digest('base64')}`;

export function noteMade(coachId: string, data: Uint8Array | string, made: MadeFile): void {
  const key = keyOf(coachId, data);
  const at = performance.now();
  kept.delete(key);
  kept.set(key, { ...made, at });
  for (const [old, file] of kept) {
    if (kept.size <= mostKept && at - file.at < shortWhile) return;
    kept.delete(old);
  }
}

export function madeFor(coachId: string, data: Uint8Array | string): MadeFile | undefined {
  const found = kept.get(keyOf(coachId, data));
  return found && performance.now() - found.at < shortWhile ? found : undefined;
}
