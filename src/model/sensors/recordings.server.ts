/*
 * Starts, stops, lists and removes recordings, which hold only a name, an owner and two times. The
 * readings are stored apart, and an export picks those of the owner that arrived between the two
 * times. A recording ends by a call or by a queued job, and both go through the same conditional
 * update. The tables at the end check arguments and permission before any of this runs.
 */
import { z } from 'zod';
import { id, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { jobKind } from '../../platform/jobs/queue.server';
import { toText } from '../../platform/values';
import { administrator, signedIn } from '../people/access.server';
import { deleteAll, exportData, exportRecordingData, storeRawData } from './raw-data.server';
import { recordings } from './records.server';

/** Of one user. Each ends by a job, and other jobs, such as sending surveys, wait behind thousands of these. */
const mostRunning = 50;

/** Named spans of time whose raw readings somebody wants as a file. */
export const Recording = {
  getRecordings: () => recordings.find(...ownRecordings()),

  /** Returns the recording's id. With a duration, in seconds, it ends by itself. */
  async startNewRecording(name: string, duration: number): Promise<string | undefined> {
    const userId = callerId();
    if (!userId) return undefined;
    if ((await recordings.count({ userId, endTime: { $exists: false } })) >= mostRunning) {
      throw new Failure('too-many-recordings', 'Stop another recording first');
    }
    const recordingId = await recordings.insert({ userId, name, startTime: new Date() });
    // A duration of 90 queues the end 90,000 ms from now; 0 queues nothing, and the recording runs
    // until it is stopped.
    if (duration > 0) await ending.add({ recordingId }, { at: new Date(Date.now() + 1000 * duration) });
    return recordingId;
  },

  /** One that has ended keeps its end. */
  async stopRecording(recordingId: string): Promise<void> {
    // Asking for a missing `endTime` lets the first stop win: stopped by hand after 40 seconds, a
    // recording keeps that end when its job comes at 90.
    await recordings.updateOne({ _id: recordingId, endTime: { $exists: false } }, { $set: { endTime: new Date() } });
  },

  // Raw readings stay. A job still queued for a removed recording finds nothing to update.
  deleteAll: () => recordings.remove({ userId: callerId() }),
};

const ending = jobKind('endRecording', ({ recordingId }: { recordingId: string }) =>
  Recording.stopRecording(recordingId),
);

const ownRecordings = () => [{ userId: callerId() }, { sort: { startTime: -1 } }] as const;

const ownRecording = async (recordingId: string): Promise<boolean> => {
  if (await administrator()) return true;
  // An unknown id has no owner to compare, so being signed in is asked first.
  return signedIn() && (await recordings.get(recordingId))?.userId === callerId();
};

/**
 * In seconds, 604,800. Typed "90" becomes 90, while words, nothing or a negative number become 0,
 * which means no planned end.
 */
const longestDuration = 7 * 24 * 3600;
/** Pages send what was typed into a field. */
const duration = z
  .union([z.number(), text])
  .nullish()
  .transform((typed) => Math.min(longestDuration, Math.max(0, Number(typed) || 0)));

const reading = z.unknown().refine((value) => toText(value ?? null).length <= 20_000);

/**
 * `deleteAllPreviousRecordings` removes the caller's recordings, `deleteAll` the raw readings,
 * which for an administrator are those of everybody.
 */
export const recordingMethods = methods({
  startNewRecording: { args: [text, duration], may: signedIn, run: Recording.startNewRecording },
  stopRecording: { args: [id], may: ownRecording, run: Recording.stopRecording, again: true },
  deleteAllPreviousRecordings: { args: [], may: signedIn, run: Recording.deleteAll, again: true },
  storeRawData: { args: [reading], may: signedIn, run: storeRawData, unblock: true },
  exportData: { args: [], may: signedIn, run: exportData, unblock: true, again: true, onlyReads: true },
  exportRecordingData: {
    args: [id],
    may: ownRecording,
    run: exportRecordingData,
    unblock: true,
    again: true,
    onlyReads: true,
  },
  deleteAll: { args: [], may: signedIn, run: deleteAll, again: true },
});

export const recordingPublications = publications({
  userRecordings: { args: [], may: signedIn, run: () => recordings.live(...ownRecordings()) },
});
