import { makeObservable, observableRef, runInAction } from 'mobx';
import { saveTable } from '../../frame/data-utils';
import { fileNameOf, tableOf, unnamed } from '../../model/assessments/assessment';
import { Assessments, type KnownAssessment } from '../../model/assessments/assessments.client';
import { players } from '../../model/people/records.client';
import { transmitterOf } from '../../model/people/roster';
import { Player } from '../../model/roster/player.client';
import { Team } from '../../model/roster/team.client';
import { phoneShell } from '../../platform/phone-shell';
import { server } from '../../platform/server.client';
import type { MuscleSample } from '../../ui/charts/live/six-channel-emg-graph';
import { notify } from '../../ui/notice';
import { viewerZone } from '../../ui/zones';
import { type SentAssessment, sendAssessment, sendName } from './sending';

type Samples = readonly MuscleSample[];

/** What is said when the server has it. */
const usual = 'The recording is saved.';

/** The file of what a muscle screen shows, and what can be done with it. There is none until somebody wants to keep it. */
export class RecordingFile {
  /** Observable. */
  file: KnownAssessment | undefined;
  private keeping: Promise<KnownAssessment | undefined> | undefined;
  /** The last rename. What is seen or mailed right after it has the new name. */
  private naming: Promise<unknown> | undefined;

  constructor(
    private readonly playerId: string,
    /** What is on show now. */
    private readonly samples: () => Samples,
    file?: KnownAssessment,
  ) {
    this.file = file;
    makeObservable(this, { file: observableRef });
  }

  /** Something else will be on show. What is on its way to the server still gets there. */
  forget(): void {
    this.keeping = undefined;
    this.set(undefined);
  }

  /** Returns the file as soon as this device has it. */
  keep({ samples = this.samples(), customName = unnamed, saved = usual } = {}): Promise<KnownAssessment | undefined> {
    // The live view that follows goes on with the same list, and a replay empties it.
    const keeping = this.write([...samples], customName, saved);
    this.keeping = keeping;
    keeping.then((file) => file && this.keeping === keeping && this.set(file));
    return keeping;
  }

  /** What isn't kept yet is, under that name. `undefined` when it can't be. */
  rename(name: string): Promise<KnownAssessment | undefined> {
    const naming = this.giveName(name);
    this.naming = naming.catch(() => {});
    return naming;
  }

  private async giveName(name: string): Promise<KnownAssessment | undefined> {
    const file = this.file ?? (await this.keeping);
    if (!file) return this.keep({ customName: name });
    const renamed = await Assessments.rename(file, name);
    if (!renamed) return undefined;
    if (!file.serverId) sendName(renamed);
    // By now another recording may be on show.
    if (this.file?.date === file.date) this.set({ ...renamed, serverId: this.file.serverId });
    return renamed;
  }

  /** In the phone's own viewer; a browser saves it as a file. */
  async view(): Promise<void> {
    if (!phoneShell.files) {
      const { name, table } = await this.table();
      return saveTable(name, table);
    }
    await this.naming;
    const file = this.file ?? (await this.keeping) ?? (await this.keep());
    if (file) await Assessments.view(file).catch(() => notify("This phone can't show the file."));
  }

  /** The recording as it is kept, or what is on the screen. */
  async table(): Promise<{ name: string; table: string }> {
    await this.naming;
    const { file, playerId } = this;
    const kept = file && (await Assessments.tableOf(file).catch((error) => void console.error(error)));
    if (kept) return { name: fileNameOf(file), table: kept };
    const transmitterId = (await this.transmitterId()) || 'unknown';
    const name = fileNameOf(file ?? { date: Date.now(), playerId, transmitterId, customName: unnamed });
    return { name, table: tableOf(this.samples(), viewerZone()) };
  }

  private async write(samples: Samples, customName: string, saved: string): Promise<KnownAssessment | undefined> {
    const { playerId } = this;
    const teamId = Team.getCurrentTeamId() ?? '';
    try {
      const of = { playerId, transmitterId: await this.transmitterId(), customName };
      const { file, table } = await Assessments.add({ ...of, samples, zone: viewerZone() });
      if (!server().connected) notify('The recording is saved here. It is sent as soon as there is a connection.');
      sendAssessment({ file, teamId, table }).then((copy) => {
        notify(saved, saved === usual ? {} : { duration: null });
        this.link(copy);
      });
      return file;
    } catch (error) {
      console.error(error);
      const again = { label: 'Try again', run: () => void this.keep({ samples, customName, saved }) };
      notify('The recording could not be saved.', { action: again, duration: null });
      return undefined;
    }
  }

  private link({ date, serverId }: SentAssessment): void {
    const { file } = this;
    if (file?.date === date) this.set({ ...file, serverId });
  }

  private async transmitterId(): Promise<string | null | undefined> {
    const { playerId } = this;
    const known = transmitterOf(players().get(playerId));
    // Without a link there would be no answer, and no recording.
    return known || !server().connected ? known : Player.getPlayerTransmitterId({ playerId });
  }

  private set(file: KnownAssessment | undefined): void {
    runInAction(() => {
      this.file = file;
    });
  }
}
