/*
 * Two forms, one that adds a team and one that edits an existing one, share the name and passcode
 * fields, the rule for the passcode that goes out, and the step that opens the team afterwards.
 * Each form keeps what is typed in its own state and passes `save` a request, a follow-up and a
 * failure text. The follow-up goes through `unlessLeft` and leads to the home screen with that
 * team switched to. Editing also sends the names of the fields to be written, next to the full set
 * of values.
 */
import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { switchTeam } from '../../frame/coach-session';
import { masterController } from '../../frame/master-controller';
import { router, unlessLeft } from '../../frame/navigation';
import { Org } from '../../model/coaches/org.client';
import type { TeamDoc } from '../../model/people/roster';
import { Team } from '../../model/roster/team.client';
import { account } from '../../platform/server.client';
import { CheckedField } from '../../ui/kit/checked-field';
import { useTyped } from '../../ui/kit/following';
import { FormPage, SwitchRow, WholeRow } from '../../ui/kit/form-page';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { newPasscode, PasscodeField, passcodeNote } from '../../ui/passcode-field';

/** What every form about a team asks for. */
interface Typed {
  teamName: string;
  /** The code with which players join. The switch brings back what the field held when it was last turned off. */
  hasPasscode: boolean;
  passcode: string;
}

/**
 * `change` takes just the fields that differ, and the form that owns the values merges them in.
 */
interface FieldInputs {
  typed: Typed;
  change: (changes: Partial<Typed>) => void;
}

/**
 * Holds no state. Turning the switch off removes the passcode field from the page, but its text
 * stays with the form. The name is checked trimmed, just as it is sent, so three spaces count as
 * no name.
 */
const TeamFields = ({ typed: { teamName, hasPasscode, passcode }, change }: FieldInputs) => (
  <>
    <WholeRow>
      <CheckedField
        label="Team Name"
        placeholder="e.g. M Basketball"
        value={teamName}
        onChange={({ target }) => change({ teamName: target.value })}
        fault={!teamName.trim() && 'Please enter the name of the team.'}
      />
    </WholeRow>
    <SwitchRow label="Enable Passcode" checked={hasPasscode} change={(on) => change({ hasPasscode: on })} />
    {hasPasscode && (
      <PasscodeField
        label="Edit Passcode"
        placeholder="edit passcode for players"
        value={passcode}
        change={(text) => change({ passcode: text })}
        helperText={passcodeNote}
      />
    )}
  </>
);

/**
 * With the switch off, the typed text is not sent. With it on, " AB12 " goes out as "AB12".
 */
const sent = ({ hasPasscode, passcode }: Typed) => (hasPasscode ? passcode.trim() : '');
const notSaved = 'The team could not be saved. Please try again.';

/** Shows the team on the home screen. */
function open(teamId: string): void {
  // The team is switched before the move, so that the home screen is not asked for while the
  // former team is still chosen.
  switchTeam(teamId);
  router.go('/');
}

export function AddTeam() {
  // The initializer is a function, so `newPasscode` runs when the form first appears and not again
  // at every keystroke. A code is thus ready as soon as the switch is turned on.
  const [typed, setTyped] = useState<Typed>(() => ({ teamName: '', hasPasscode: false, passcode: newPasscode() }));
  const add = async () => {
    // Declared outside the request because the follow-up gets no arguments: the request fills it
    // in, and `open` reads it later.
    let teamId = '';
    await save(
      async () => {
        const added = await Team.addTeam({
          teamName: typed.teamName.trim(),
          passcode: sent(typed),
          coachId: account.userId ?? '',
          playerIds: null,
          orgId: Org.getCurrentOrgId(),
        });
        teamId = added?.teamId ?? '';
        return added;
      },
      unlessLeft(() => open(teamId)),
      notSaved,
    );
  };
  return (
    <FormPage button="Add Team" onSubmit={add}>
      <TeamFields typed={typed} change={(changes) => setTyped({ ...typed, ...changes })} />
    </FormPage>
  );
}

/**
 * The keys are what the team stores and sends, the values are what the menu shows: "kph" is kept,
 * "KPH" is read. A renamed key would leave teams that store the old one without a matching option.
 */
const speeds = { mph: 'MPH', kph: 'KPH', 'm/s': 'm/s' };
const distances = { miles: 'Miles', yards: 'Yards', kilometers: 'Kilometers', meters: 'Meters' };

interface UnitInputs {
  what: string;
  units: Readonly<Record<string, string>>;
  value: string;
  change: (unit: string) => void;
}

/**
 * `value` has to be one of the keys of `units`, since the options are built from them, in the
 * record's order.
 */
const Unit = ({ what, units, value, change }: UnitInputs) => (
  <TextField
    select
    label={
      <>
        Show <strong>{what}</strong> as:
      </>
    }
    value={value}
    onChange={({ target }) => change(target.value)}
  >
    {Object.entries(units).map(([unit, label]) => (
      <MenuItem key={unit} value={unit}>
        {label}
      </MenuItem>
    ))}
  </TextField>
);

/** Opens when the team is there, so that its fields are never empty by accident. */
export const EditTeam = observer(function EditTeam() {
  const { teamId = '' } = router.place.parameters;
  const team = Team.getOneTeamById({ teamId });
  // The key gives another team a fresh form, so that text typed for one team can't carry over to
  // the next.
  if (team) return <EditTeamForm key={teamId} myTeam={team} />;
  // The coach's record is complete when the teams are there too.
  return masterController.user ? <Empty>This team doesn't exist.</Empty> : <LoadingIndicator />;
});

function EditTeamForm({ myTeam }: { myTeam: TeamDoc }) {
  // Kept as stored, undefined where missing: the form shows "mph" and "miles" instead, and
  // `update` still needs to know that nothing was there.
  const { speed, distance } = myTeam.metrics ?? {};
  const { values, changed, change } = useTyped({
    teamName: myTeam.teamName,
    hasPasscode: Boolean(myTeam.passcode),
    passcode: myTeam.passcode ?? '',
    speedMetric: speed ?? 'mph',
    distanceMetric: distance ?? 'miles',
  });
  const { speedMetric, distanceMetric } = values;
  const update = async () => {
    const teamId = myTeam._id;
    const settings = { teamId, teamName: values.teamName.trim(), passcode: sent(values), speedMetric, distanceMetric };
    // A code that was typed before the switch went back is none.
    const fields = Object.keys(changed).filter((name) => name !== 'passcode' || values.hasPasscode);
    // Flipping the switch alone changes the passcode too. Turned on with the text untouched,
    // `changed` names just `hasPasscode`, and this adds `passcode`, so that the code shown is
    // written as well.
    if (fields.includes('hasPasscode')) fields.push('passcode');
    // Where none is stored, what the form shows is new too.
    if (!speed) fields.push('speedMetric');
    if (!distance) fields.push('distanceMetric');
    await save(
      () => Team.updateTeamNameAndPasscode({ ...settings, changed: fields }),
      unlessLeft(() => open(teamId)),
      notSaved,
    );
  };
  return (
    <FormPage button="Update Team" onSubmit={update}>
      <TeamFields typed={values} change={change} />
      <Unit what="Speed" units={speeds} value={speedMetric} change={(unit) => change({ speedMetric: unit })} />
      <Unit
        what="Distance"
        units={distances}
        value={distanceMetric}
        change={(unit) => change({ distanceMetric: unit })}
      />
    </FormPage>
  );
}
