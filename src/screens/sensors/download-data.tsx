import { saveTable } from '../../frame/data-utils';
import { RawData, Recording } from '../../model/sensors/recordings.client';
import { BusyButton } from '../../ui/busy-button';

const rawData = new RawData();
const logged = (error: unknown) => console.error(error);

async function download(): Promise<void> {
  const answer = await rawData.export().catch(logged);
  if (answer) saveTable('export.csv', answer.csv);
}

async function clear(): Promise<void> {
  await rawData.deleteAll().catch(logged);
  await Recording.deleteAll().catch(logged);
}

/** All raw readings as a file; or they go, and the recordings with them. */
export const DownloadData = () => (
  <div className="module-data__actions">
    <BusyButton variant="contained" run={download}>
      Download All Data
    </BusyButton>
    <BusyButton variant="outlined" run={clear}>
      Clear Data
    </BusyButton>
  </div>
);
