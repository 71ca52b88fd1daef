import { saveTable } from '../../frame/data-utils';
import { type AssessmentName, fileNameOf } from '../../model/assessments/assessment';
import { Assessments } from '../../model/assessments/assessments.client';
import { outbox } from '../../platform/outbox.client';
import { phoneShell } from '../../platform/phone-shell';
import { notify } from '../../ui/notice';

/** Recordings wait on the device until the server has them, and go out also after a restart. */

interface WaitingAssessment {
  file: AssessmentName;
  teamId: string;
  /** A phone has it as a file. */
  table?: string | undefined;
}

export type SentAssessment = AssessmentName & { serverId: string };

const [kind, naming] = ['assessment', 'assessment-name'] as const;

/** Pages that wait for the copy, by its date. */
const waiting = new Map<number, (sent: SentAssessment) => void>();

/** On a phone it may have another name by now, or be deleted. */
async function present({ file, table }: WaitingAssessment) {
  if (table !== undefined) return { name: file, table };
  const found = await Assessments.onThisPhone(file);
  const text = found && (await Assessments.tableOf(found));
  return found && text !== undefined ? { name: found, table: text } : undefined;
}

outbox.handle<WaitingAssessment>(kind, {
  isPersonal: true,
  async send(assessment) {
    const now = await present(assessment);
    if (!now) return true;
    const serverId = await Assessments.store(now.name, assessment.teamId, now.table);
    if (!serverId) return false;
    waiting.get(now.name.date)?.({ ...now.name, serverId });
    waiting.delete(now.name.date);
    return true;
  },
  refused({ file, table }, reason = 'The server did not take the recording.') {
    if (table === undefined) return notify(`${reason} The recording stays on this phone.`, { duration: 15_000 });
    // A browser has no other place for it.
    const keep = { label: 'Save as a file', run: () => saveTable(fileNameOf(file), table) };
    notify(reason, { action: keep, duration: null });
  },
});

outbox.handle<AssessmentName>(naming, {
  isPersonal: true,
  async send(name) {
    const file = await Assessments.linked({ ...name, fileInfo: { name: fileNameOf(name) } });
    // Without a copy it has been deleted meanwhile.
    return file !== undefined && (!file.serverId || (await Assessments.rename(file, name.customName)) !== undefined);
  },
  refused: () => notify('The recording could not be renamed.'),
});

const nameOf = ({ date, playerId, transmitterId, customName }: AssessmentName): AssessmentName => ({
  date,
  playerId,
  transmitterId,
  customName,
});

/** A name that came before the server had the recording: it gets there behind it. */
export const sendName = (file: AssessmentName): void => outbox.put(naming, nameOf(file));

/** Fulfilled when the server has its copy, if the page is still there. */
export function sendAssessment({ table, ...assessment }: WaitingAssessment): Promise<SentAssessment> {
  const file = nameOf(assessment.file);
  return new Promise((resolve) => {
    waiting.set(file.date, resolve);
    outbox.put(kind, { ...assessment, file, ...(!phoneShell.files && { table }) } satisfies WaitingAssessment);
  });
}
