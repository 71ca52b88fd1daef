import ArrowForwardIcon from '@mui/icons-material/ArrowForward';
import Button from '@mui/material/Button';
import Dialog from '@mui/material/Dialog';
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
import type { GroupDoc, PlayerDoc } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { account } from '../../platform/server.client';
import { onEscape } from '../../ui/confirm-delete';
import { ChoiceList, toggled } from '../../ui/kit/choice-list';
import { useFollowing, useTyped } from '../../ui/kit/following';
import { FormPage, SwitchRow } from '../../ui/kit/form-page';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { notify } from '../../ui/notice';
import { PhoneNumberField } from '../../ui/phone-number-field';

/** Adds a player to the current team, or edits the one that the path names. */
export const PlayerForm = withTeam<{ edit?: boolean }>(function PlayerForm({ teamId, edit = false }) {
  const { playerId = '' } = router.place.parameters;
  const ready = useSubscriptions(['getMyPlayers', teamId]);
  const groups = Group.getTeamGroups(teamId);
  if (!edit) return <AddPlayer groups={groups} />;
  const player = Player.getPlayer(playerId, account.userId, teamId);
  if (player) return <EditPlayer key={playerId} player={player} groups={groups} />;
  return ready && masterController.user ? <Empty>This player doesn't exist.</Empty> : <LoadingIndicator />;
});

type Names = Required<Pick<PlayerDoc, 'firstName' | 'lastName' | 'cellPhone'>> & { playerNumber: string };

const emptyNames: Names = { firstName: '', lastName: '', cellPhone: '', playerNumber: '' };

interface FieldInputs {
  names: Names;
  change: (names: Partial<Names>) => void;
  groups: readonly GroupDoc[];
  joined: readonly string[];
  toggleGroup: (groupId: string) => void;
}

const NameFields = ({ names, change, ...ofGroups }: FieldInputs) => (
  <>
    <TextField
      label="First Name"
      placeholder="e.g. Maria"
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

function GroupSelector({ groups, joined, toggleGroup }: Pick<FieldInputs, 'groups' | 'joined' | 'toggleGroup'>) {
  const [open, setOpen] = useState(false);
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
      <Dialog open={open} fullWidth maxWidth="xs" onClose={onEscape(() => setOpen(false))}>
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

/** Whether somebody could tell the player from the others. */
const isNamed = ({ firstName, lastName }: Names) => Boolean(firstName.trim() || lastName.trim());

const nameMissing = 'Please enter a first or a last name.';

function AddPlayer({ groups }: { groups: readonly GroupDoc[] }) {
  const [names, setNames] = useState(emptyNames);
  const [surveysEnabled, setSurveys] = useState(true);
  const [announcementsEnabled, setAnnouncements] = useState(true);
  const [joined, setJoined] = useState<readonly string[]>([]);

  const add = async () => {
    if (!isNamed(names)) return notify(nameMissing);
    await save(
      async () => {
        const playerId = await Player.addPlayer({ ...names, surveysEnabled, announcementsEnabled });
        if (!playerId) return undefined;
        masterController.set({ playerId });
        let isInAll = true;
        for (const groupId of joined) {
          const found = await Player.addPlayerToGroup(groupId, playerId).catch((error) => console.error(error));
          isInAll &&= Boolean(found);
        }
        // Whoever is sent back to the form adds the player a second time.
        if (!isInAll) notify('The player was added, but not to every group.');
        return playerId;
      },
      unlessLeft(Navigation.goBack),
      'The player could not be added. Please try again.',
    );
  };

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
      <div>
        <SwitchRow label="Send Surveys" checked={surveysEnabled} change={setSurveys} />
        <SwitchRow label="Enable Announcements" checked={announcementsEnabled} change={setAnnouncements} />
      </div>
    </FormPage>
  );
}

const notChanged = 'That could not be changed. Please try again.';

function EditPlayer({ player, groups }: { player: PlayerDoc; groups: readonly GroupDoc[] }) {
  const playerId = player._id;
  const { values, changed, change } = useTyped<Names>({
    firstName: player.firstName ?? '',
    lastName: player.lastName ?? '',
    cellPhone: player.cellPhone ?? '',
    playerNumber: player.playerNumber ?? '',
  });
  const [surveysEnabled, setSurveys] = useFollowing(player.surveysEnabled ?? true);
  const [announcementsEnabled, setAnnouncements] = useFollowing(player.announcementsEnabled ?? true);
  const stored = groups.filter(({ players }) => players.includes(playerId)).map(({ _id }) => _id);
  const [joined, setJoined] = useFollowing<readonly string[]>(stored);

  const toggleGroup = async (groupId: string) => {
    const leaves = joined.includes(groupId);
    setJoined(toggled(joined, groupId));
    const send = leaves ? Player.removePlayerFromGroup : Player.addPlayerToGroup;
    const saved = await save(
      () => send(groupId, playerId),
      () => {},
      notChanged,
    );
    if (!saved) setJoined(stored);
  };

  /** Stores a switch at once, and offers the way back, which can be undone again. */
  const turn = async (field: 'surveysEnabled' | 'announcementsEnabled', on: boolean) => {
    const [what, show] =
      field === 'surveysEnabled' ? (['Surveys', setSurveys] as const) : (['Announcements', setAnnouncements] as const);
    show(on);
    const saved = await save(
      () => Player.updatePlayer(playerId, { [field]: on }),
      () =>
        notify(`${what} ${on ? 'Enabled' : 'Disabled'}`, {
          action: { label: 'undo', run: () => void turn(field, !on) },
          duration: 3000,
        }),
      notChanged,
    );
    if (!saved) show(!on);
  };

  const update = async () => {
    if (!isNamed(values)) return notify(nameMissing);
    await save(
      () => Player.updatePlayer(playerId, changed),
      unlessLeft(Navigation.goBack),
      'The player could not be saved. Please try again.',
    );
  };

  return (
    <FormPage button="Update Player Details" onSubmit={update}>
      <NameFields names={values} change={change} groups={groups} joined={joined} toggleGroup={toggleGroup} />
      <div>
        <SwitchRow label="Send Surveys" checked={surveysEnabled} change={(on) => turn('surveysEnabled', on)} />
        <SwitchRow
          label="Enable Announcements"
          checked={announcementsEnabled}
          change={(on) => turn('announcementsEnabled', on)}
        />
      </div>
    </FormPage>
  );
}
