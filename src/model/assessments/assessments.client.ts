import { observable, runInAction } from 'mobx';
import { phoneShell } from '../../platform/phone-shell';
import { remote } from '../../platform/server.client';
import { Team } from '../roster/team.client';
import type { EmgChannelsRecord } from '../sensors/sensors';
import {
  type AssessmentDoc,
  type AssessmentName,
  cleanName,
  dataPrefix,
  fileNameOf,
  nameIn,
  type StoredAssessmentRecord,
  tableOf,
  unnamed,
} from './assessment';
import type { assessmentMethods } from './assessments.server';

const server = remote<typeof assessmentMethods>();

/**
 * An assessment as this device knows it: by its file, where the device is a phone, and by the server's copy. A file with
 * another name than ours tells nothing but that.
 */
export interface AssessmentFileRecord extends Partial<AssessmentName> {
  fileInfo: { name: string };
  /** The id of the server's copy, once it is known. */
  serverId?: string | undefined;
}

/** One that has all that identifies it. */
export type KnownAssessment = AssessmentFileRecord & AssessmentName;

const files = () => phoneShell.files;

/** Goes up with each recording that this page keeps, sends or renames: lists that are on show by then look again. */
const changes = observable.box(0);
const noteChange = () => runInAction(() => changes.set(changes.get() + 1));
const fileOf = (name: AssessmentName): KnownAssessment => ({ ...name, fileInfo: { name: fileNameOf(name) } });

const storedName = ({ savedAt, playerId, transmitterId, fileName }: AssessmentDoc): AssessmentName => ({
  date: Number(savedAt),
  playerId,
  transmitterId,
  customName: fileName,
});

const isSame = (one: Partial<AssessmentName>, other: AssessmentName) =>
  one.playerId === other.playerId && one.transmitterId === other.transmitterId && one.date === other.date;

/** With the id of the copy among these, if there is one. */
const withCopy = <File extends AssessmentFileRecord>(file: File, copies: readonly AssessmentDoc[]) => ({
  ...file,
  serverId: copies.find((copy) => isSame(file, storedName(copy)))?._id,
});

const ofTeam = (playerId: string) => ({ playerId, teamId: Team.getCurrentTeamId() ?? '' });

export const Assessments = {
  /** Observable. */
  changes: () => changes.get(),

  /** Those on this phone; none in a browser. */
  async onPhone(playerId: string): Promise<AssessmentFileRecord[]> {
    const names = (await files()?.names()) ?? [];
    return names
      .filter((name) => name.includes('.assessment.') && name.includes(playerId))
      .map((name) => ({ fileInfo: { name }, ...nameIn(name) }));
  },

  /** The server's copies, without their tables. */
  onServer: (playerId: string): Promise<StoredAssessmentRecord[] | undefined> =>
    server.getAssessmentsForPlayer({ ...ofTeam(playerId), withoutContents: true }),

  /** Both lists as one, each with the newest first. */
  together(
    phone: readonly AssessmentFileRecord[],
    copies: readonly AssessmentDoc[],
  ): { all: AssessmentFileRecord[]; missing: AssessmentDoc[] } {
    const linked = phone.map((file) => withCopy(file, copies));
    const missing = copies.filter((copy) => !phone.some((file) => isSame(file, storedName(copy))));
    const others = files() ? [] : missing.map((copy) => ({ ...fileOf(storedName(copy)), serverId: copy._id }));
    return { all: [...linked, ...others].sort((a, b) => (b.date ?? 0) - (a.date ?? 0)), missing };
  },

  /** The file with the id of the server's copy, if there is one. `undefined` when the server can't tell. */
  async linked(file: KnownAssessment): Promise<KnownAssessment | undefined> {
    const copies = await Assessments.onServer(file.playerId);
    return copies && withCopy(file, copies);
  },

  /** Brings the server's copy to this phone. One that was deleted meanwhile doesn't come back. */
  async fetch(copy: AssessmentDoc): Promise<void> {
    const table = await storedTable(copy.playerId, copy._id);
    if (table !== undefined) await files()?.write(fileNameOf(storedName(copy)), table);
  },

  /** The whole recording as a table; `undefined` when it is gone. */
  async tableOf({ fileInfo, playerId, serverId }: AssessmentFileRecord): Promise<string | undefined> {
    const phone = files();
    if (phone) return phone.read(fileInfo.name);
    return playerId && serverId ? storedTable(playerId, serverId) : undefined;
  },

  /** Keeps a recording on this phone. The server gets its copy by `store`. */
  async add({ samples, zone, ...of }: NewRecording): Promise<{ file: KnownAssessment; table: string }> {
    const table = tableOf(samples, zone);
    const transmitterId = cleanName(of.transmitterId || 'unknown');
    const name = { date: Date.now(), customName: unnamed, ...of, transmitterId };
    const file = fileOf({ ...name, customName: cleanName(name.customName) });
    await files()?.write(file.fileInfo.name, table);
    noteChange();
    return { file, table };
  },

  /** Returns the id of the server's copy, or `undefined` when it is refused. */
  async store(name: AssessmentName, teamId: string, table: string): Promise<string | undefined> {
    const { date, playerId, transmitterId, customName } = name;
    const fileObj = { date, playerId, transmitterId, customName };
    const serverId = await server.saveAsessmentsToServer({ fileContents: dataPrefix + table, teamId, fileObj });
    noteChange();
    return serverId;
  },

  /** The same recording on this phone, by whatever name it has now. */
  async onThisPhone(name: AssessmentName): Promise<KnownAssessment | undefined> {
    const all = await Assessments.onPhone(name.playerId);
    return all.find((file): file is KnownAssessment => isSame(file, name));
  },

  /** The server's copy goes first: without it the next look would bring the old name back. `undefined` when that is refused. */
  async rename(file: KnownAssessment, customName: string): Promise<KnownAssessment | undefined> {
    const renamed = { ...file, ...fileOf({ ...file, customName: cleanName(customName) }) };
    const { playerId, transmitterId, serverId: assessmentId } = file;
    const copy = { ...ofTeam(playerId), transmitterId, newFileName: renamed.customName };
    if (assessmentId && (await server.renameAssessment({ ...copy, assessmentId })) === undefined) return undefined;
    if (file.fileInfo.name !== renamed.fileInfo.name) await files()?.rename(file.fileInfo.name, renamed.fileInfo.name);
    noteChange();
    return renamed;
  },

  /** In the same order, or the copy would be fetched again. Returns whether it is gone. */
  async remove({ fileInfo, playerId, transmitterId, serverId: assessmentId }: AssessmentFileRecord): Promise<boolean> {
    const copy = assessmentId && playerId && { ...ofTeam(playerId), transmitterId, assessmentId };
    if (copy && (await server.deleteAssessment(copy)) === undefined) return false;
    await files()?.remove(fileInfo.name);
    return true;
  },

  /** Fulfilled with `true` when the mail has gone. */
  email: (fileName: string, fileContents: string, emailAddress: string): Promise<true | undefined> =>
    server.emailAssessmentFile({ fileName, fileContents, emailAddress }),

  view: async ({ fileInfo }: AssessmentFileRecord): Promise<void> => files()?.view(fileInfo.name, 'application/csv'),
};

interface NewRecording {
  samples: readonly (EmgChannelsRecord & { ts: number })[];
  /** Whose clocks the table shows. */
  zone: string;
  playerId: string;
  transmitterId: string | null | undefined;
  customName?: string;
}

async function storedTable(playerId: string, assessmentId: string): Promise<string | undefined> {
  const [copy] = (await server.getAssessmentsForPlayer({ ...ofTeam(playerId), assessmentId })) ?? [];
  return copy?.fileContents.slice(dataPrefix.length);
}
