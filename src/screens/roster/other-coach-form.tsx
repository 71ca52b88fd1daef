/*
 * Lets a coach give another coach access to a team, or change the access that one has. The outer
 * component subscribes to the team's players, groups and coaches, works out which kinds of access
 * the current user may hand on, and then picks between a blank form, a filled one, a notice and a
 * loading sign. The inner form keeps the fields as local state, and on submit it sends them as one
 * record, to an update or to an addition.
 */
import FormLabel from '@mui/material/FormLabel';
import TextField from '@mui/material/TextField';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { Navigation, unlessLeft } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { OtherCoaches } from '../../model/coaches/other-coaches.client';
import { accessFor } from '../../model/people/access';
import { canOutgrow } from '../../model/people/assistants';
import type { GroupDoc, PlayerAccess, PlayerDoc, TeamAccessRecord, UserDoc } from '../../model/people/roster';
import { fullNameOf } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { isMailAddress } from '../../platform/mail-address';
import { account } from '../../platform/server.client';
import { ownZone } from '../../platform/time/zone-names';
import { CheckedField } from '../../ui/kit/checked-field';
import { ChoiceList } from '../../ui/kit/choice-list';
import { useFollowing, useTicks } from '../../ui/kit/following';
import { FormPage, WholeRow } from '../../ui/kit/form-page';
import { Radios } from '../../ui/kit/radios';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';

interface Inputs {
  coachId?: string;
  mode?: 'add' | 'edit';
}

/** Gives another coach access to the current team, or changes it. */
export const AddOtherCoachesForm = withTeam<Inputs>(function AddOtherCoachesForm({ teamId, coachId, mode = 'add' }) {
  const ready = useSubscriptions(['getMyPlayers', teamId], ['getMyGroups', teamId], ['getOtherCoachesForTeam', teamId]);
  // Without a coachId the lookup is skipped and otherCoachDoc stays undefined, which is the normal
  // case while adding.
  const [otherCoachDoc] = coachId ? OtherCoaches.getOtherCoachById({ otherCoachId: coachId }) : [];
  const teamAccess = OtherCoaches.getAccessForTeam({ otherCoachId: coachId, teamId });
  const own = accessFor(masterController.user, teamId);
  // A kind may be given if canOutgrow denies it for a copy of the user's own access that has this
  // kind and no groups. If accessFor finds nothing for the user, every kind may be given.
  const mayGive = (playerAccess: PlayerAccess) => !own || !canOutgrow(own, { ...own, playerAccess, groupArray: [] });
  // The kind that the other coach already has stays on offer even if the user couldn't give it, or
  // the radios would have no option for the stored value. If the user may give only some_players
  // and the other one has all_players, both are offered.
  const offered = {
    kinds: kinds.filter((kind) => mayGive(kind) || kind === teamAccess?.playerAccess),
    myGroups: Group.getMyGroups(account.userId, teamId),
    // An assistant hands on what it sees itself.
    playerDocs: Player.getMyPlayers(account.userId, teamId),
  };
  if (mode === 'add') return <Form teamId={teamId} {...offered} />;
  // The key gives each coach a form of its own, so nothing typed for one is carried over when
  // coachId changes.
  if (otherCoachDoc && teamAccess)
    return <Form key={coachId} teamId={teamId} {...offered} edited={{ otherCoachDoc, teamAccess }} />;
  // A missing record means "no access" only once the subscriptions are ready and the user is
  // known; before that it may just not have arrived.
  return ready && masterController.user ? <Empty>This coach has no access to the team.</Empty> : <LoadingIndicator />;
});

const choices: Readonly<Record<PlayerAccess, string>> = {
  all_players: 'All Players',
  player_groups: 'Player Groups',
  some_players: 'Some players',
};
/**
 * The order counts twice: the radios follow it, and the first kind on offer is preselected for a
 * new coach.
 */
const kinds: readonly PlayerAccess[] = ['all_players', 'player_groups', 'some_players'];

interface FormInputs {
  teamId: string;
  /** What this coach can give, and what the other one has. */
  kinds: readonly PlayerAccess[];
  myGroups: readonly GroupDoc[];
  playerDocs: readonly PlayerDoc[];
  /**
   * Present only when an existing coach is edited. It decides the button's text, the starting
   * values and which call submit makes.
   */
  edited?: { otherCoachDoc: UserDoc; teamAccess: TeamAccessRecord };
}

function Form({ teamId, kinds, myGroups, playerDocs, edited }: FormInputs) {
  const { otherCoachDoc, teamAccess } = edited ?? {};
  const [firstName, setFirstName] = useFollowing(otherCoachDoc?.profile?.firstName ?? '');
  const [lastName, setLastName] = useFollowing(otherCoachDoc?.profile?.lastName ?? '');
  const [emailAddress, setEmailAddress] = useFollowing(otherCoachDoc?.username ?? '');
  const [playerAccess, setPlayerAccess] = useFollowing<PlayerAccess>(
    teamAccess?.playerAccess ?? kinds[0] ?? 'all_players',
  );
  // Both selections are kept whichever kind is chosen, so switching the radios to and fro loses no
  // ticks. Submit sends both arrays along with playerAccess.
  const [playerArray, togglePlayer] = useTicks(teamAccess?.playerArray ?? []);
  const [groupArray, toggleGroup] = useTicks(teamAccess?.groupArray ?? []);

  /** The server keeps name and address as the coach's own head coach has them. */
  const isOthers = otherCoachDoc !== undefined && otherCoachDoc.adminCoachId !== account.userId;

  const submit = async () => {
    const coach = {
      teamId,
      firstName,
      lastName,
      emailAddress: emailAddress.trim(),
      playerAccess,
      playerArray: [...playerArray],
      groupArray: [...groupArray],
      timezone: ownZone(),
    };
    const caller = account.userId ?? '';
    await save(
      () =>
        otherCoachDoc
          ? OtherCoaches.updateCoach({ ...coach, otherCoachId: otherCoachDoc._id, updatingCoachId: caller })
          : OtherCoaches.addCoach({ ...coach, mainCoach: caller, addedBy: caller }),
      unlessLeft(Navigation.goBack),
      'The coach could not be saved. Please try again.',
      'This coach no longer has access to the team.',
    );
  };

  // The address is checked in its trimmed form because submit sends it trimmed, so a space at
  // either end is no fault. A list to tick appears only for the kind that needs one; all_players
  // shows neither.
  return (
    <FormPage button={edited ? 'Update Coach' : 'Add Coach'} onSubmit={submit}>
      <TextField
        label="First Name"
        placeholder="e.g. Anna"
        disabled={isOthers}
        value={firstName}
        onChange={({ target }) => setFirstName(target.value)}
      />
      <TextField
        label="Last Name"
        placeholder="e.g. Novak"
        disabled={isOthers}
        value={lastName}
        onChange={({ target }) => setLastName(target.value)}
      />
      <WholeRow>
        <CheckedField
          label="Email Address"
          placeholder="e.g. coach@example.com"
          fault={!isMailAddress(emailAddress.trim()) && 'Please enter an email address.'}
          type="email"
          autoComplete="off"
          disabled={isOthers}
          helperText={isOthers && 'Only the head coach who invited this coach can change the name and the address.'}
          value={emailAddress}
          onChange={({ target }) => setEmailAddress(target.value)}
        />
      </WholeRow>
      <WholeRow>
        <Radios
          label={<FormLabel component="span">Players Coach Can View:</FormLabel>}
          options={Object.fromEntries(kinds.map((kind) => [kind, choices[kind]]))}
          value={playerAccess}
          change={setPlayerAccess}
        />
        {playerAccess === 'player_groups' && (
          <ChoiceList
            choices={myGroups.map(({ _id, groupName }) => ({ id: _id, label: groupName }))}
            chosen={groupArray}
            toggle={toggleGroup}
          />
        )}
        {playerAccess === 'some_players' && (
          <ChoiceList
            choices={playerDocs.map((player) => ({ id: player._id, label: fullNameOf(player) }))}
            chosen={playerArray}
            toggle={togglePlayer}
          />
        )}
      </WholeRow>
    </FormPage>
  );
}
