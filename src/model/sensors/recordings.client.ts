import { account, documents, remote } from '../../platform/server.client';
import type { recordingMethods } from './recordings.server';
import type { RecordingDoc } from './sensors';

const server = remote<typeof recordingMethods>();

/** The own recordings of sensor modules, read from what the server has sent of them. */
export const Recording = {
  getRecordings: (): RecordingDoc[] =>
    documents<RecordingDoc>('recordings').find({ userId: account.userId }, { sort: { startTime: -1 } }),
  startNewRecording: server.startNewRecording,
  stopRecording: server.stopRecording,
  deleteAll: () => server.deleteAllPreviousRecordings(),
};

/** Raw readings of sensor modules on the server. All instances work on the same ones. */
export class RawData {
  send = (data: unknown) => server.storeRawData(data);
  export = () => server.exportData();
  exportRecording = (recordingId: string) => server.exportRecordingData(recordingId);
  deleteAll = () => server.deleteAll();
}
