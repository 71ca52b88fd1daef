/*
 * Draws the steps in which a coach names a team and fills it with players. Like the later steps,
 * the views keep no state: they show values from the wizard's state and report every edit through
 * a handler. Creating the team and adding a player are forms with checked fields, and the page
 * between them lists the players so far and offers to add another or go on. The Shown type ties
 * each view to the exact state fields and handlers it uses.
 */
import ArrowForwardIcon from '@mui/icons-material/ArrowForward';
import Button from '@mui/material/Button';
import Checkbox from '@mui/material/Checkbox';
import FormControlLabel from '@mui/material/FormControlLabel';
import TextField from '@mui/material/TextField';
import { BusyForm } from '../../ui/busy-form';
import { CheckedField } from '../../ui/kit/checked-field';
import { ActionBar, FormPage, SwitchRow } from '../../ui/kit/form-page';
import { Row } from '../../ui/kit/rows';
import { PasscodeField, passcodeNote } from '../../ui/passcode-field';
import { PhoneNumberField } from '../../ui/phone-number-field';
import { Band } from './band';
import type { SetupHandlers } from './new-coach-setup';
import type { SetupStateRecord } from './setup-state';

/** The first half of the set-up: the team and its players. */

type Shown<S extends keyof SetupStateRecord, H extends keyof SetupHandlers> = Pick<SetupStateRecord, S> &
  Pick<SetupHandlers, H>;

/**
 * firstName is there for the greeting and can't be edited here, so it has no handler. The other
 * three fields have one each.
 */
type CreateTeamInputs = Shown<
  'firstName' | 'teamName' | 'passcode' | 'enablePlayersSelfAdd',
  'onTeamNameChange' | 'onCheckboxChange' | 'onPasscodeChange' | 'onCreateTeam'
>;

/**
 * The name is trimmed for the check, so three spaces count as empty, but the state keeps the text
 * as it was typed. The passcode field appears once players may add themselves. It isn't blank
 * then, because startState has already made a passcode, and unticking the box hides the field
 * without clearing the value.
 */
export const CreateTeamView = (inputs: CreateTeamInputs) => (
  <BusyForm className="onboarding" onSubmit={inputs.onCreateTeam}>
    <Band logo title={`Welcome, ${inputs.firstName}!`}>
      To get started, you’ll need to create a team. You will be able to create multiple groups of players within each
      team you create.
    </Band>
    <div className="onboarding__fields">
      <CheckedField
        label="Team Name"
        placeholder="Enter Team Name"
        fault={!inputs.teamName.trim() && 'Please enter a name for the team.'}
        autoFocus
        value={inputs.teamName}
        onChange={({ target }) => inputs.onTeamNameChange(target.value)}
      />
      <FormControlLabel
        control={
          <Checkbox
            checked={inputs.enablePlayersSelfAdd}
            onChange={({ target }) => inputs.onCheckboxChange(target.checked)}
          />
        }
        label="Allow players to add themselves"
      />
      {inputs.enablePlayersSelfAdd && (
        <PasscodeField
          label="Passcode"
          placeholder="Enter Passcode"
          value={inputs.passcode}
          change={inputs.onPasscodeChange}
          helperText={passcodeNote}
        />
      )}
    </div>
    <ActionBar>
      <Button type="submit" variant="contained">
        CREATE TEAM
      </Button>
    </ActionBar>
  </BusyForm>
);

/**
 * The players are those in the wizard's state, including the ones read back when a set-up is
 * resumed.
 */
type TeamSetupInputs = Shown<'teamName' | 'players', 'onAddPlayer' | 'onContinueWithSetup'>;

/**
 * The number of players picks the text. With none, the page says that the team was created; from
 * the first one on, it says that a player was added and shows the list. A resumed set-up that
 * already has players therefore opens with the second text. Going on is possible with an empty
 * team, since the button isn't tied to the list.
 */
export const TeamSetupView = ({ teamName, players, onAddPlayer, onContinueWithSetup }: TeamSetupInputs) => (
  <div className="onboarding">
    {players.length === 0 ? (
      <Band>
        The team <strong>{teamName}</strong> has been
        <br />
        created! Start adding players to this team.
      </Band>
    ) : (
      <Band title="Player has been added to the team.">
        Continue adding more players or skip for now to continue with setup.
      </Band>
    )}
    <div className="onboarding__fields">
      <Button variant="outlined" onClick={onAddPlayer}>
        ADD PLAYER
      </Button>
    </div>
    {players.length > 0 && (
      <section className="card card--flush onboarding__players" aria-label="Players">
        {players.map(({ playerNumber, firstName, lastName }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two players may have the same name, and none moves
          <Row key={index}>{`#${playerNumber} - ${firstName} ${lastName}`}</Row>
        ))}
      </section>
    )}
    <ActionBar>
      <Button variant="contained" endIcon={<ArrowForwardIcon />} onClick={onContinueWithSetup}>
        CONTINUE WITH SETUP
      </Button>
    </ActionBar>
  </div>
);

/**
 * The six values are the keys of emptyPlayer. A field added there needs a value and a handler here
 * before a coach can edit it.
 */
type AddNewPlayerInputs = Shown<
  | 'playerFirstName'
  | 'playerLastName'
  | 'playerPhone'
  | 'playerNumber'
  | 'playerSendSurveys'
  | 'playerEnableAnnouncements',
  | 'onPlayerFirstNameChange'
  | 'onPlayerLastNameChange'
  | 'onPlayerPhoneChange'
  | 'onPlayerNumberChange'
  | 'onPlayerSendSurveysChange'
  | 'onPlayerEnableAnnouncementsChange'
  | 'onAddNewPlayer'
>;

/**
 * One of the two names is enough. The check sits on the first name but looks at both, so an empty
 * first name with a last name passes, and blanks in both give the message. The last name needs no
 * check of its own. The phone field takes its text once as an initial value and reports two
 * arguments, of which the second, the digits, goes to the state.
 */
export const AddNewPlayerView = (inputs: AddNewPlayerInputs) => (
  <FormPage keepsText button="Add Player" onSubmit={inputs.onAddNewPlayer}>
    <CheckedField
      label="First Name"
      fault={!inputs.playerFirstName.trim() && !inputs.playerLastName.trim() && 'Please enter a name.'}
      value={inputs.playerFirstName}
      onChange={({ target }) => inputs.onPlayerFirstNameChange(target.value)}
    />
    <TextField
      label="Last Name"
      value={inputs.playerLastName}
      onChange={({ target }) => inputs.onPlayerLastNameChange(target.value)}
    />
    <PhoneNumberField
      label="Mobile Phone"
      autoComplete="off"
      initialValue={inputs.playerPhone}
      stored=""
      onChange={(_, digits) => inputs.onPlayerPhoneChange(digits)}
    />
    <TextField
      label="Player Number"
      value={inputs.playerNumber}
      onChange={({ target }) => inputs.onPlayerNumberChange(target.value)}
    />
    <div>
      <SwitchRow label="Send Surveys" checked={inputs.playerSendSurveys} change={inputs.onPlayerSendSurveysChange} />
      <SwitchRow
        label="Enable Announcements"
        checked={inputs.playerEnableAnnouncements}
        change={inputs.onPlayerEnableAnnouncementsChange}
      />
    </div>
  </FormPage>
);
