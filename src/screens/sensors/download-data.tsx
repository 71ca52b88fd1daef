/*
 * Saves all raw readings as a CSV file or, once the user has confirmed, erases them and the
 * recordings. Both ways use one RawData object and log failures to the console. The question names
 * whose readings will go, which depends on the account.
 */
import Button from '@mui/material/Button';
import { useState } from 'react';
import { saveTable } from '../../frame/data-utils';
import { User } from '../../model/coaches/user.client';
import { RawData, Recording } from '../../model/sensors/recordings.client';
import { account } from '../../platform/server.client';
import { BusyButton } from '../../ui/busy-button';
import { ConfirmDialog } from '../../ui/dialog';
import './module-screens.css';

const rawData = new RawData();
/**
 * Gives back undefined, so after a failed export there is no answer and download saves no file.
 */
const logged = (error: unknown) => console.error(error);

async function download(): Promise<void> {
  const answer = await rawData.export().catch(logged);
  if (answer) saveTable('export.csv', answer.csv);
}

async function clear(): Promise<void> {
  // Each deletion catches its own failure, so the recordings are still erased when the readings
  // couldn't be.
  await rawData.deleteAll().catch(logged);
  await Recording.deleteAll().catch(logged);
}

/** Operators have the readings of all users. */
function WhatGoes() {
  const readings = User.isBrovikAdmin(account.userId) ? 'The raw readings of all users' : 'All your raw readings';
  return `${readings} will be erased, and your recordings!`;
}

/** All raw readings as a file; or they go, and the recordings with them. */
export function DownloadData() {
  const [isAsking, setAsking] = useState(false);
  return (
    <div className="module-data__actions">
      <BusyButton variant="contained" run={download}>
        Download All Data
      </BusyButton>
      <Button variant="outlined" onClick={() => setAsking(true)}>
        Clear Data
      </Button>
      <ConfirmDialog
        title="Clear Data?"
        verb="Clear"
        open={isAsking}
        close={() => setAsking(false)}
        confirm={() => void clear()}
      >
        <WhatGoes />
      </ConfirmDialog>
    </div>
  );
}
