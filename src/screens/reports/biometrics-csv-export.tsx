/*
 * Lets a coach download the device data of the current team as a CSV file. The form's button
 * starts the download, which fetches the text, saves it under a name with the team's id, and
 * reports a failure as a notice.
 */
import { saveTable } from '../../frame/data-utils';
import { exportPackets } from '../../model/biometrics/player-biometrics.client';
import { Team } from '../../model/roster/team.client';
import { Failure, reasonOf } from '../../platform/failure';
import { daysAgo } from '../../platform/time/spans';
import { FormPage } from '../../ui/kit/form-page';
import { notify } from '../../ui/notice';

async function download(): Promise<void> {
  const teamId = Team.getCurrentTeamId();
  if (!teamId) return;
  try {
    const csv = await exportPackets({ teamId, startingFrom: daysAgo(1) });
    // An undefined answer is thrown, so that it ends in the same notice as a failed call. An empty
    // text is still saved.
    if (csv === undefined) throw new Failure('refused');
    saveTable(`${teamId}-team_biometrics_data.csv`, csv);
  } catch (error) {
    console.error(error);
    notify(reasonOf(error, 'The data could not be downloaded. Please try again.'));
  }
}

/** What the team's sensors have sent in the last 24 hours, as a file. */
export const BiometricsCSVExportContainer = () => (
  <FormPage button="Download CSV Data Now" onSubmit={download}>
    <p className="form-card__whole">All device data of the last 24 hours, in one table.</p>
  </FormPage>
);
