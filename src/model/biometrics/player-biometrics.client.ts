import { remote } from '../../platform/server.client';
import type { sessionResultMethods } from '../results/session-results.server';
import type { sessionPacketMethods } from '../sessions/session-packets.server';
import { type CsvExportBatchRecord, joinPages } from './export-pages';
import type { playerBiometricsMethods } from './player-biometrics.server';

const server = remote<typeof playerBiometricsMethods & typeof sessionPacketMethods & typeof sessionResultMethods>();

export const PlayerBiometrics = server;

/** All packets of a session, or of the time since a date, as the text of one file. */
export const exportPackets = (
  asked: { teamId: string; teamSessionId?: string; startingFrom?: Date },
  progress?: (page: CsvExportBatchRecord) => void,
): Promise<string | undefined> =>
  joinPages(
    (startPacket) => server.exportTeamBiometricsToCSV({ ...asked, mode: 'rawData', startPacket, numPackets: 10_000 }),
    progress,
  );
