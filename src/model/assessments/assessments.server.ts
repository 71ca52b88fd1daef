import { z } from 'zod';
import { counted } from '../../platform/accounts/counted.server';
import { countFileMail } from '../../platform/accounts/guesses.server';
import { flag, id, longText, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { log } from '../../platform/log.server';
import { sendMail } from '../../platform/outgoing/mail.server';
import { collection } from '../../platform/store/collection.server';
import { query, transaction } from '../../platform/store/database.server';
import type { Doc } from '../../platform/store/documents';
import { coachOfPlayer, coachOfTeam, signedIn } from '../people/access.server';
import { players, users } from '../people/records.server';
import {
  type AssessmentDoc,
  type AssessmentName,
  cleanName,
  dataPrefix,
  fileNameOf,
  isTable,
  nameIn,
  type StoredAssessmentRecord,
} from './assessment';

/** The server's copies of what coaches recorded of their players' muscles, and the mails with which they go on. */

const assessments = collection<AssessmentDoc>('assessments', { index: ['playerId'] });

/** The table of an assessment, in pieces that the store takes. Lists do without. */
interface PieceDoc extends Doc {
  assessmentId: string;
  place: number;
  text: string;
  /** The player's head coach when it was stored, on whose account it takes room. */
  coachId?: string | undefined;
}
const pieces = collection<PieceDoc>('assessmentPieces', { index: ['assessmentId', 'coachId'] });
const pieceLength = 500_000;

const piecesOf = (assessmentId: string, text: string, coachId: string | undefined): Omit<PieceDoc, '_id'>[] =>
  Array.from({ length: Math.ceil(text.length / pieceLength) }, (_, place) => ({
    assessmentId,
    place,
    coachId,
    text: text.slice(place * pieceLength, (place + 1) * pieceLength),
  }));

async function tableOf(assessmentId: string): Promise<string> {
  const found = await pieces.find({ assessmentId }, { sort: { place: 1 } });
  return found.map(({ text: piece }) => piece).join('');
}

interface OfPlayer {
  playerId: string;
  assessmentId: string;
}

/** Nothing else is kept or sent: whoever has an account could send anything to anybody. */
function mustBeTable(text: string): void {
  if (!isTable(text)) throw new Failure('no-assessment', 'This is not an assessment');
}

/** Bytes on the disk for the players of one head coach: some hundred hours. */
const roomForCoach = 500_000_000;

async function demandRoom(coachId: string, room: number): Promise<void> {
  const [row] = await query<{ held: number }>(
    `select coalesce(sum(pg_column_size(doc)), 0)::float8 as held from "assessmentPieces"
     where "coachId" = to_jsonb($1::text)`,
    [coachId],
  );
  if (!row || row.held < room) return;
  log.info(`There is no more room for recordings of ${coachId}'s players`);
  throw new Failure('no-room', 'There is no room for more recordings. Please delete some that you no longer need.');
}

/** The same recording, sent twice, is one. Returns its id. Without room for another one it is refused, and all others stay. */
export function saveAssessment(
  { fileContents, fileObj }: { fileContents: string; fileObj: AssessmentName },
  room = roomForCoach,
): Promise<string> {
  mustBeTable(fileContents.startsWith(dataPrefix) ? fileContents.slice(dataPrefix.length) : '');
  return transaction(async () => {
    const { playerId, date: savedAt, customName } = fileObj;
    const transmitterId = cleanName(fileObj.transmitterId);
    const fileName = cleanName(customName);
    const coachId = (await players.get(playerId))?.coach;
    // Of many at once none slips through.
    if (coachId) await users.getLocked(coachId);
    const { id: _id } = await assessments.upsert({ playerId, transmitterId, savedAt }, { $set: { fileName } });
    if ((await tableOf(_id)) === fileContents) return _id;
    if (coachId) await demandRoom(coachId, room);
    await pieces.remove({ assessmentId: _id });
    await pieces.insertMany(piecesOf(_id, fileContents, coachId));
    return _id;
  });
}

/** Characters of all tables together: a player's recordings of a season would fill the server's memory. */
const longestAnswer = 16_000_000;

interface Wanted {
  playerId: string;
  /** Only this one. */
  assessmentId?: string | undefined;
  withoutContents?: boolean | undefined;
}

async function list({ playerId, assessmentId, withoutContents = false }: Wanted): Promise<StoredAssessmentRecord[]> {
  const found = await assessments.find({ playerId, ...(assessmentId && { _id: assessmentId }) });
  const listed: StoredAssessmentRecord[] = [];
  let length = 0;
  for (const assessment of found) {
    const fileContents = withoutContents ? '' : await tableOf(assessment._id);
    length += fileContents.length;
    if (length > longestAnswer) throw new Failure(413, 'These are too many assessments for one answer');
    listed.push({ ...assessment, fileContents });
  }
  return listed;
}

/** Returns how many it found, 0 or 1, as does the next. */
const rename = ({ playerId, assessmentId, newFileName }: OfPlayer & { newFileName: string }): Promise<number> =>
  assessments.updateOne({ _id: assessmentId, playerId }, { $set: { fileName: cleanName(newFileName) } });

const remove = ({ playerId, assessmentId }: OfPlayer): Promise<number> =>
  transaction(async () => {
    const removed = await assessments.remove({ _id: assessmentId, playerId });
    if (removed > 0) await pieces.remove({ assessmentId });
    return removed;
  });

interface Mail {
  fileContents: string;
  fileName: string;
  emailAddress: string;
}

/** Fulfilled when the mail has gone. */
async function mail({ fileContents, fileName, emailAddress }: Mail): Promise<true> {
  mustBeTable(fileContents);
  const name = nameIn(fileName);
  if (!name) throw new Failure('no-assessment', 'This is not an assessment');
  if (!z.email().safeParse(emailAddress).success) throw new Failure('no-address', 'This is not an email address');
  await counted(countFileMail(callerId() ?? ''), () =>
    sendMail({
      to: emailAddress,
      subject: 'Muscle Assessment',
      text: 'The muscle assessment is attached as a table (CSV).',
      // Whatever else was written into the name doesn't go along, such as another ending.
      attachments: [{ filename: fileNameOf(name), content: fileContents, contentType: 'text/csv' }],
      whose: `user ${callerId()}`,
    }),
  );
  return true;
}

const coachOfBoth = async (of: { teamId: string; playerId: string }): Promise<boolean> =>
  (await coachOfTeam(of)) && (await coachOfPlayer(of));

/** A file's name says whose muscles it is about. */
async function coachOfFile({ fileName }: { fileName: string }): Promise<boolean> {
  const name = nameIn(fileName);
  return signedIn() && name !== undefined && (await coachOfPlayer(name));
}

const time = z.int().nonnegative();
const ofPlayer = { teamId: id, playerId: id, transmitterId: optional(text), assessmentId: id };

export const assessmentMethods = methods({
  saveAsessmentsToServer: {
    args: {
      fileContents: longText,
      teamId: id,
      fileObj: z.object({ date: time, playerId: id, transmitterId: id, customName: id }),
    },
    may: ({ teamId, fileObj: { playerId } }) => coachOfBoth({ teamId, playerId }),
    run: (recording) => saveAssessment(recording),
    again: true,
  },
  getAssessmentsForPlayer: {
    args: { playerId: id, teamId: id, assessmentId: optional(id), withoutContents: optional(flag) },
    may: coachOfBoth,
    run: list,
    unblock: true,
    again: true,
  },
  renameAssessment: { args: { ...ofPlayer, newFileName: id }, may: coachOfBoth, run: rename, again: 'unless answered' },
  deleteAssessment: { args: ofPlayer, may: coachOfBoth, run: remove, again: 'unless answered' },
  emailAssessmentFile: {
    args: { fileContents: longText, fileName: text, emailAddress: text },
    may: coachOfFile,
    run: mail,
    unblock: true,
  },
});
