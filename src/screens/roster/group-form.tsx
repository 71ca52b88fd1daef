/*
 * Shows one form both for making a group and for editing one. GroupForm subscribes to the players
 * and groups, finds the group that the path names and decides between the form, a notice and the
 * loading indicator. Form keeps the typed name and the ticked players to itself until it is
 * submitted; then it updates or adds the group and goes back. When editing, the players stand in
 * two lists, and a ticked row changes lists after a short pause.
 */
import { useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { Navigation, router, unlessLeft } from '../../frame/navigation';
import { GroupsClosed, groupsAreOpen } from '../../frame/no-groups';
import { useSubscriptions } from '../../frame/subscriptions';
import { groups } from '../../model/people/records.client';
import type { GroupDoc, PlayerDoc } from '../../model/people/roster';
import { fullNameOf } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { account } from '../../platform/server.client';
import { CheckedField } from '../../ui/kit/checked-field';
import { ChoiceList } from '../../ui/kit/choice-list';
import { useTicks, useTyped } from '../../ui/kit/following';
import { FormPage, WholeRow } from '../../ui/kit/form-page';
import { SectionBar } from '../../ui/kit/rows';
import { save } from '../../ui/kit/saving';
import { settleScreen } from '../../ui/kit/settling';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';

interface GroupFormInputs {
  edit?: boolean;
  /** All players stand in one list, and stay where they are when somebody ticks them. */
  inOneList?: boolean;
}

/** Makes a group of the current team, or edits the one that the path names. */
export const GroupForm = withTeam<GroupFormInputs>(function GroupForm({ teamId, edit = false, inOneList = false }) {
  const { groupId = '' } = router.place.parameters;
  // Tells "not there" from "not there yet" in the checks below and in the form.
  const ready = useSubscriptions(['getMyPlayers', teamId], ['getMyGroups', teamId]);
  const playerDocs = Player.getMyPlayers(account.userId, teamId);
  // Undefined when adding, but also when the group to edit is not found, so the lines below look
  // at `edit` as well.
  const myGroup = edit ? groups().get(groupId) : undefined;
  // Asked only once the user is known; until then the form for a new group is shown.
  if (!edit && masterController.user && !groupsAreOpen()) return <GroupsClosed />;
  // The key gives another group a fresh form; otherwise the name and ticks of the one before would
  // stay in its state.
  if (myGroup || !edit) return <Form key={groupId} {...{ myGroup, playerDocs, inOneList, ready }} />;
  // Before both the records and the user are here, a missing group may still arrive, so the page
  // waits.
  return ready && masterController.user ? <Empty>This group doesn't exist.</Empty> : <LoadingIndicator />;
});

export const AddGroupForm = () => <GroupForm inOneList />;
export const EditGroupForm = () => <GroupForm edit />;

/** A ticked row first shows its tick and then moves to the other list. */
const pause = 100;

interface FormInputs {
  myGroup: GroupDoc | undefined;
  playerDocs: readonly PlayerDoc[];
  inOneList: boolean;
  /** All players are here. */
  ready: boolean;
}

function Form({ myGroup, playerDocs, inOneList, ready }: FormInputs) {
  const { values, changed, change } = useTyped({ groupName: myGroup?.groupName ?? '' });
  const [members, toggleMember] = useTicks(myGroup?.players ?? []);
  /** Ticked a moment ago, and still where they were. */
  const [moving, setMoving] = useState<readonly string[]>([]);
  // The two tests differ for a settled member (true, false), who is listed. One ticked just now
  // (true, true) stays out for the moment, and one unticked just now (false, true) stays in.
  const isListed = ({ _id }: PlayerDoc) => members.includes(_id) !== moving.includes(_id);

  const toggle = (playerId: string) => {
    settleScreen();
    toggleMember(playerId);
    setMoving([...moving, playerId]);
    // Works on the list as it is when the timer runs. The `moving` of this render would lack the
    // rows that were ticked during the pause.
    setTimeout(() => setMoving((before) => before.filter((other) => other !== playerId)), pause);
  };

  const submit = async () => {
    const players = [...members];
    // An update also passes the group's present players as `before`, next to the ticked ones; a
    // new group has none to pass.
    await save(
      () =>
        myGroup
          ? Group.updateGroup({ groupId: myGroup._id, ...changed, players, before: myGroup.players })
          : Group.addGroup({ ...values, players }),
      unlessLeft(Navigation.goBack),
      'The group could not be saved. Please try again.',
      "This group doesn't exist any more.",
    );
  };

  // In one list no row changes its place, so the tick needs no pause there.
  const choices = (docs: readonly PlayerDoc[]) => (
    <ChoiceList
      choices={docs.map((player) => ({ id: player._id, label: fullNameOf(player) }))}
      chosen={members}
      toggle={inOneList ? toggleMember : toggle}
    />
  );
  // A list without players is left out along with its heading, for example "Not In Group" when
  // everybody is in it.
  const list = (title: string, docs: readonly PlayerDoc[]) =>
    docs.length > 0 && (
      <section>
        <SectionBar count={`(${docs.length})`}>{title}</SectionBar>
        {choices(docs)}
      </section>
    );

  // The sentence about a team without players waits for `ready`, or it would show while they are
  // still loading.
  return (
    <FormPage button={myGroup ? 'Save Group' : 'Create Group'} onSubmit={submit}>
      <WholeRow>
        <CheckedField
          label="Group Name"
          placeholder="e.g. Starters"
          fault={!values.groupName.trim() && 'Please enter a name for the group.'}
          value={values.groupName}
          onChange={({ target }) => change({ groupName: target.value })}
        />
      </WholeRow>
      <WholeRow>
        {inOneList ? (
          choices(playerDocs)
        ) : (
          <>
            {list('Players In Group', playerDocs.filter(isListed))}
            {list(
              'Not In Group',
              playerDocs.filter((player) => !isListed(player)),
            )}
          </>
        )}
        {ready && playerDocs.length === 0 && <Empty>This team has no players yet.</Empty>}
      </WholeRow>
    </FormPage>
  );
}
