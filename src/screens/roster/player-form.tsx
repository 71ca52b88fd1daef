/*
 * Shows the form for a player of the current team, either blank for a new one or filled for the
 * one in the route. Both share the same name, phone, number and group fields, but they store
 * differently. Adding collects everything and sends it with the button. Editing sends the typed
 * fields with the button, while switches are stored at once, and so are group ticks unless the
 * coach sees players only through groups. In that case the ticks wait and are sent after the typed
 * fields.
 */
import ArrowForwardIcon from '@mui/icons-material/ArrowForward';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import { useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { Navigation, router, unlessLeft } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { accessFor } from '../../model/people/access';
import type { GroupDoc, PlayerDoc } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { pathOf, ROUTES } from '../../model/routes';
import { account } from '../../platform/server.client';
import { Dialog } from '../../ui/dialog';
import { CheckedField } from '../../ui/kit/checked-field';
import { ChoiceList, toggled } from '../../ui/kit/choice-list';
import { useFollowing, useTicks, useTyped } from '../../ui/kit/following';
import { FormPage, SwitchRow, WholeRow } from '../../ui/kit/form-page';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { notify } from '../../ui/notice';
import { PhoneNumberField } from '../../ui/phone-number-field';
import { useAddPlayer } from './adding-player';

/** Adds a player to the current team, or edits the one that the path names. */
export const PlayerForm = withTeam<{ edit?: boolean }>(function PlayerForm({ teamId, edit = false }) {
  const { playerId = '' } = router.place.parameters;
  const ready = useSubscriptions(['getMyPlayers', teamId]);
  const groups = Group.getTeamGroups(teamId);
  // Adding needs neither the player lookup nor the finished subscription, so it leaves before
  // both.
  if (!edit) return <AddPlayer groups={groups} />;
  const player = Player.getPlayer(playerId, account.userId, teamId);
  // The key starts a new form when the route names another player, so typed values and ticks can't
  // pass from one to the other.
  if (player) return <EditPlayer key={playerId} teamId={teamId} player={player} groups={groups} />;
  return ready && masterController.user ? <Empty>This player doesn't exist.</Empty> : <LoadingIndicator />;
});

/**
 * The values as the text fields need them: none optional, and the number a plain string, although
 * a stored player may lack each of them.
 */
type Names = Required<Pick<PlayerDoc, 'firstName' | 'lastName' | 'cellPhone'>> & { playerNumber: string };

const emptyNames: Names = { firstName: '', lastName: '', cellPhone: '', playerNumber: '' };

interface FieldInputs {
  names: Names;
  storedPhone?: string | undefined;
  /**
   * Takes just the fields that changed; the form that owns the state merges them into the others.
   */
  change: (names: Partial<Names>) => void;
  groups: readonly GroupDoc[];
  /**
   * The ids of the groups shown as ticked, which may be ahead of what the server has.
   */
  joined: readonly string[];
  toggleGroup: (groupId: string) => void;
}

/**
 * One of the two names is enough, and spaces don't count: a last name of "Jensen" with a blank
 * first name passes. If both are blank, the fault stands at the first name.
 */
const NameFields = ({ names, storedPhone = '', change, ...ofGroups }: FieldInputs) => (
  <>
    <CheckedField
      label="First Name"
      placeholder="e.g. Maria"
      fault={!names.firstName.trim() && !names.lastName.trim() && 'Please enter a first or a last name.'}
      value={names.firstName}
      onChange={({ target }) => change({ firstName: target.value })}
    />
    <TextField
      label="Last Name"
      placeholder="e.g. Jensen"
      value={names.lastName}
      onChange={({ target }) => change({ lastName: target.value })}
    />
    <PhoneNumberField
      label="Mobile Phone"
      autoComplete="off"
      initialValue={names.cellPhone}
      stored={storedPhone}
      onChange={(_, cellPhone) => change({ cellPhone })}
    />
    <TextField
      label="Player Number"
      placeholder="15"
      value={names.playerNumber}
      onChange={({ target }) => change({ playerNumber: target.value })}
    />
    <GroupSelector {...ofGroups} />
  </>
);

/**
 * The text field is read-only and works as a button: a click or Enter opens the dialog. Each tick
 * goes to toggleGroup straight away, so "Ok" only closes the dialog and there is nothing to take
 * back.
 */
function GroupSelector({ groups, joined, toggleGroup }: Pick<FieldInputs, 'groups' | 'joined' | 'toggleGroup'>) {
  const [open, setOpen] = useState(false);
  // The names follow the order of the groups, not that of ticking, and an id without a group in
  // the list is left out. With groups A, B and C and joined holding C and A, the field reads "A;
  // C".
  const names = groups.filter(({ _id }) => joined.includes(_id)).map(({ groupName }) => groupName);
  return (
    <>
      <TextField
        label="Groups"
        value={names.join('; ') || 'Select Groups'}
        onClick={() => setOpen(true)}
        onKeyDown={({ key }) => key === 'Enter' && setOpen(true)}
        slotProps={{
          htmlInput: {
            style: { cursor: 'pointer', textOverflow: 'ellipsis', color: names.length ? undefined : 'var(--soft)' },
          },
          input: {
            readOnly: true,
            endAdornment: (
              <InputAdornment position="end">
                <ArrowForwardIcon />
              </InputAdornment>
            ),
          },
        }}
      />
      <Dialog open={open} fullWidth maxWidth="xs" close={() => setOpen(false)}>
        <DialogTitle>Player Groups</DialogTitle>
        <DialogContent sx={{ padding: 0 }}>
          <ChoiceList
            choices={groups.map(({ _id, groupName }) => ({ id: _id, label: groupName }))}
            chosen={joined}
            toggle={toggleGroup}
          />
        </DialogContent>
        <DialogActions>
          <Button onClick={() => setOpen(false)}>Ok</Button>
        </DialogActions>
      </Dialog>
    </>
  );
}

function AddPlayer({ groups }: { groups: readonly GroupDoc[] }) {
  const [names, setNames] = useState(emptyNames);
  const [surveysEnabled, setSurveys] = useState(true);
  const [announcementsEnabled, setAnnouncements] = useState(true);
  const [joined, setJoined] = useState<readonly string[]>([]);
  // The hook hands back the call together with an element, which has to be rendered in the form
  // below.
  const [addPlayer, question] = useAddPlayer();

  const add = async () => {
    // Filled by send and read by leave, which needs the result to tell a new player from one that
    // was already known.
    let added: Awaited<ReturnType<typeof addPlayer>>;
    const send = async () => {
      added = await addPlayer({ ...names, surveysEnabled, announcementsEnabled, groupIds: [...joined] });
      // Only a newly made player becomes the current one here; for a known one the route to its
      // edit form carries the id.
      if (added?.playerId && !added.wasKnown) masterController.set({ playerId: added.playerId });
      return added;
    };
    // A player who was already known is opened for editing in place of this form. Any other result
    // leads back, and without a result nothing happens.
    const leave = unlessLeft(() => {
      if (added?.wasKnown && added.playerId) router.replace(pathOf(ROUTES.EDIT_PLAYER, { playerId: added.playerId }));
      else if (added) Navigation.goBack();
    });
    await save(send, leave, 'The player could not be added. Please try again.');
  };

  // Both updates build on the state before them, so two changes within one render don't overwrite
  // each other.
  return (
    <FormPage
      button="Add Player"
      beside={
        <Button variant="outlined" onClick={Navigation.goBack}>
          Cancel
        </Button>
      }
      onSubmit={add}
    >
      <NameFields
        names={names}
        change={(changed) => setNames((before) => ({ ...before, ...changed }))}
        groups={groups}
        joined={joined}
        toggleGroup={(groupId) => setJoined((before) => toggled(before, groupId))}
      />
      <WholeRow>
        <SwitchRow label="Send Surveys" checked={surveysEnabled} change={setSurveys} />
        <SwitchRow label="Enable Announcements" checked={announcementsEnabled} change={setAnnouncements} />
      </WholeRow>
      {question}
    </FormPage>
  );
}

const notChanged = 'That could not be changed. Please try again.';
const isGone = "This player doesn't exist any more.";

function EditPlayer({ teamId, player, groups }: { teamId: string; player: PlayerDoc; groups: readonly GroupDoc[] }) {
  const playerId = player._id;
  // The values fill the fields, but update sends only what is in changed.
  const { values, changed, change } = useTyped<Names>({
    firstName: player.firstName ?? '',
    lastName: player.lastName ?? '',
    cellPhone: player.cellPhone ?? '',
    playerNumber: player.playerNumber ?? '',
  });
  // A switch that was never stored counts as on, the same as the starting value for a new player.
  const [surveysEnabled, setSurveys] = useFollowing(player.surveysEnabled ?? true);
  const [announcementsEnabled, setAnnouncements] = useFollowing(player.announcementsEnabled ?? true);
  // Membership is kept at the group, not at the player, so it is derived from the groups whose
  // players include this id.
  const stored = groups.filter(({ players }) => players.includes(playerId)).map(({ _id }) => _id);
  const [joined, setJoined] = useFollowing<readonly string[]>(stored);
  /** Whoever sees players by their groups would lose sight of the player between two taps: these wait for the button. */
  const isSeenByGroup = accessFor(masterController.user, teamId)?.playerAccess === 'player_groups';
  // Starts from the same groups as joined, but ticking it sends nothing. Only one of the two is
  // wired to the fields, depending on isSeenByGroup.
  const [ticked, tick] = useTicks(stored);

  const toggleGroup = async (groupId: string) => {
    // Read before the tick is turned over, as it decides whether the player is removed or added.
    const leaves = joined.includes(groupId);
    setJoined(toggled(joined, groupId));
    const send = leaves ? Player.removePlayerFromGroup : Player.addPlayerToGroup;
    const saved = await save(
      () => send(groupId, playerId),
      () => {},
      notChanged,
    );
    // The tick was shown before the server answered, so a failure puts back the groups stored at
    // the time of the tap.
    if (!saved) setJoined(stored);
  };

  /** Stores a switch at once, and offers the way back, which can be undone again. */
  const turn = async (field: 'surveysEnabled' | 'announcementsEnabled', on: boolean) => {
    const [what, show] =
      field === 'surveysEnabled' ? (['Surveys', setSurveys] as const) : (['Announcements', setAnnouncements] as const);
    // The switch moves before the server has answered; if saving fails, the last line turns it
    // back.
    show(on);
    const saved = await save(
      () => Player.updatePlayer(playerId, { [field]: on }),
      () =>
        notify(`${what} ${on ? 'Enabled' : 'Disabled'}`, {
          action: { label: 'undo', run: () => void turn(field, !on) },
          duration: 3000,
        }),
      notChanged,
      isGone,
    );
    if (!saved) show(!on);
  };

  /** The new ones first. One that was ticked may be gone by now. */
  const changeGroups = async () => {
    const isThere = (groupId: string) => groups.some(({ _id }) => _id === groupId);
    // The calls run one after the other, additions before removals, so that a coach who sees the
    // player through groups keeps at least one on the way. With a stored and b ticked, the player
    // joins b first and then leaves a.
    for (const groupId of ticked.filter((id) => isThere(id) && !stored.includes(id))) {
      if (!(await Player.addPlayerToGroup(groupId, playerId))) return undefined;
    }
    for (const groupId of stored.filter((id) => !ticked.includes(id))) {
      // Only undefined counts as a failure here, so a removal that answers with 0 or false still
      // passes, unlike an addition above.
      if ((await Player.removePlayerFromGroup(groupId, playerId)) === undefined) return undefined;
    }
    return true;
  };

  const update = async () => {
    await save(
      async () => {
        // The typed fields go first, and the groups follow only if that gave a result. For other
        // coaches the groups were already sent at each tap, so the first answer is the final one.
        const found = await Player.updatePlayer(playerId, changed);
        return found && isSeenByGroup ? changeGroups() : found;
      },
      unlessLeft(Navigation.goBack),
      'The player could not be saved. Please try again.',
      isGone,
    );
  };

  return (
    <FormPage button="Update Player Details" onSubmit={update}>
      <NameFields
        storedPhone={player.cellPhone}
        names={values}
        change={change}
        groups={groups}
        joined={isSeenByGroup ? ticked : joined}
        toggleGroup={isSeenByGroup ? tick : toggleGroup}
      />
      <WholeRow>
        <SwitchRow label="Send Surveys" checked={surveysEnabled} change={(on) => turn('surveysEnabled', on)} />
        <SwitchRow
          label="Enable Announcements"
          checked={announcementsEnabled}
          change={(on) => turn('announcementsEnabled', on)}
        />
      </WholeRow>
    </FormPage>
  );
}
