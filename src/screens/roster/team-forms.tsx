import Button from '@mui/material/Button';
import FormControlLabel from '@mui/material/FormControlLabel';
import MenuItem from '@mui/material/MenuItem';
import Snackbar from '@mui/material/Snackbar';
import Switch from '@mui/material/Switch';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { switchTeam } from '../../frame/coach-session';
import { masterController } from '../../frame/master-controller';
import { router } from '../../frame/navigation';
import { Org } from '../../model/roster/org.client';
import type { TeamDoc } from '../../model/roster/roster';
import { Team } from '../../model/roster/team.client';
import { Failure } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { BusyForm } from '../../ui/busy-form';
import { LoadingIndicator } from '../../ui/loading-indicator';
import './form.css';

/** The code with which players join. The switch brings back what the field held when it was last turned off. */
interface Passcode {
  enabled: boolean;
  text: string;
}

function PasscodeFields({ passcode, change }: { passcode: Passcode; change: (passcode: Passcode) => void }) {
  return (
    <>
      <FormControlLabel
        control={
          <Switch
            checked={passcode.enabled}
            onChange={({ target }) => change({ ...passcode, enabled: target.checked })}
          />
        }
        label="Enable Passcode"
      />
      {passcode.enabled && (
        <div>
          <TextField
            label="Edit Passcode"
            placeholder="edit passcode for players"
            value={passcode.text}
            onChange={({ target }) => change({ ...passcode, text: target.value })}
          />
          <p className="form__note">
            Players can use the code above to join
            <br />
            <small>
              (Note: You can customize the code above to make it easier to share with your team, but please make it
              unique)
            </small>
          </p>
        </div>
      )}
    </>
  );
}

const sent = ({ enabled, text }: Passcode) => (enabled ? text : '');

interface FormInputs {
  children: ReactNode;
  button: string;
  save: () => Promise<unknown>;
}

/** Keeps the typed values when the server can't be reached or refuses. */
function Form({ children, button, save }: FormInputs) {
  const [failed, setFailed] = useState(false);
  const [reason, setReason] = useState<string>();
  const submit = async () => {
    try {
      await save();
    } catch (error) {
      console.error(error);
      setReason(error instanceof Failure && error.error === 'passcode-in-use' ? error.reason : undefined);
      setFailed(true);
    }
  };
  return (
    <BusyForm className="form" onSubmit={submit}>
      {children}
      <Button type="submit" variant="contained" fullWidth>
        {button}
      </Button>
      <Snackbar
        open={failed}
        message={reason ?? 'The team could not be saved. Please try again.'}
        autoHideDuration={5000}
        onClose={() => setFailed(false)}
      />
    </BusyForm>
  );
}

const TeamName = ({ value, change }: { value: string; change: (name: string) => void }) => (
  <TextField
    label="Team Name"
    placeholder="e.g. M Basketball"
    value={value}
    onChange={({ target }) => change(target.value)}
  />
);

/** A code that is easy to say and hard to meet by accident. */
const newPasscode = () => String(Math.floor(900_000 * Math.random()) + 100_000);

export function AddTeam() {
  const [teamName, setTeamName] = useState('');
  const [passcode, setPasscode] = useState<Passcode>(() => ({ enabled: false, text: newPasscode() }));
  const save = async () => {
    const added = await Team.addTeam({
      teamName,
      passcode: sent(passcode),
      coachId: account.userId ?? '',
      playerIds: null,
      orgId: Org.getCurrentOrgId(),
    });
    if (!added) throw new Error('The server refused the team');
    switchTeam(added.teamId);
    router.go('/');
  };
  return (
    <Form button="Add Team" save={save}>
      <TeamName value={teamName} change={setTeamName} />
      <PasscodeFields passcode={passcode} change={setPasscode} />
    </Form>
  );
}

const speeds = { mph: 'MPH', kph: 'KPH', 'm/s': 'm/s' };
const distances = { miles: 'Miles', yards: 'Yards', kilometers: 'Kilometers', meters: 'Meters' };

interface UnitInputs {
  what: string;
  units: Readonly<Record<string, string>>;
  value: string;
  change: (unit: string) => void;
}

const Unit = ({ what, units, value, change }: UnitInputs) => (
  <div className="form__row">
    <span>
      Show <strong>{what}</strong> as:
    </span>
    <TextField
      select
      fullWidth={false}
      sx={{ minWidth: 140 }}
      value={value}
      onChange={({ target }) => change(target.value)}
      slotProps={{ htmlInput: { 'aria-label': `${what} unit` } }}
    >
      {Object.entries(units).map(([unit, label]) => (
        <MenuItem key={unit} value={unit}>
          {label}
        </MenuItem>
      ))}
    </TextField>
  </div>
);

/** Opens when the team is there, so that its fields are never empty by accident. */
export const EditTeam = observer(function EditTeam() {
  const { teamId = '' } = router.place.parameters;
  const team = Team.getOneTeamById({ teamId });
  if (team) return <EditTeamForm key={teamId} myTeam={team} />;
  // The coach's record is complete when the teams are there too.
  return masterController.user ? <p className="app__message">This team doesn't exist.</p> : <LoadingIndicator />;
});

function EditTeamForm({ myTeam }: { myTeam: TeamDoc }) {
  const [teamName, setTeamName] = useState(myTeam.teamName);
  const [passcode, setPasscode] = useState<Passcode>({
    enabled: Boolean(myTeam.passcode),
    text: myTeam.passcode ?? '',
  });
  const [speedMetric, setSpeed] = useState(myTeam.metrics?.speed ?? 'mph');
  const [distanceMetric, setDistance] = useState(myTeam.metrics?.distance ?? 'miles');
  const save = async () => {
    const teamId = myTeam._id;
    await Team.updateTeamNameAndPasscode({ teamId, teamName, passcode: sent(passcode), speedMetric, distanceMetric });
    switchTeam(teamId);
    router.go('/');
  };
  return (
    <Form button="Update Team" save={save}>
      <TeamName value={teamName} change={setTeamName} />
      <PasscodeFields passcode={passcode} change={setPasscode} />
      <Unit what="Speed" units={speeds} value={speedMetric} change={setSpeed} />
      <Unit what="Distance" units={distances} value={distanceMetric} change={setDistance} />
    </Form>
  );
}
