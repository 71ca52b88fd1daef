/*
 * Shows the form on which a coach writes an announcement, chooses who receives it and sets when it
 * goes out. What the coach enters lives in component state, while players and groups come from the
 * client models once their subscriptions deliver. Each render combines the two: it drops ticked
 * groups that no longer exist and turns the typed time into a moment of today. Finishing hands the
 * result to Announcement.addAnnouncement through save, and then returns to the list of
 * announcements. If that fails, the coach is told so with a message.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { router, unlessLeft } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { Announcement } from '../../model/messages/announcement.client';
import type { AnnouncementDoc } from '../../model/messages/messages';
import { fullNameOf } from '../../model/people/roster';
import { Group } from '../../model/roster/group.client';
import { Player } from '../../model/roster/player.client';
import { pathOf, ROUTES } from '../../model/routes';
import { CheckedField } from '../../ui/kit/checked-field';
import { ChoiceList, toggled } from '../../ui/kit/choice-list';
import { todayAt } from '../../ui/kit/clock-time';
import { FormPage, WholeRow } from '../../ui/kit/form-page';
import { TimeField } from '../../ui/kit/moment-fields';
import { Radios } from '../../ui/kit/radios';
import { SectionBar } from '../../ui/kit/rows';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';
import { notify } from '../../ui/notice';

/**
 * The labels are keyed by the audience type of the stored document, so an audience that is added
 * there without a label here fails to compile.
 */
const audiences: Readonly<Record<AnnouncementDoc['audience'], string>> = {
  all_players: 'All Players',
  player_groups: 'Player Group',
  some_players: 'Some players',
};

const schedules: Readonly<Record<AnnouncementDoc['schedule'], string>> = {
  send_now: 'Send Now',
  send_later: 'Send Later',
};

/**
 * Used twice: as a notice when finishing is refused, and as the error under the list of groups.
 */
const groupGone = 'A group that you chose was deleted. Please check your choice.';

/** A coach writes to the players: to all or some of them, at once or later in the day. */
export const NewAnnouncement = withTeam(function NewAnnouncement({ teamId }) {
  const { userId } = masterController;
  // Until both subscriptions are ready, an empty group list means only that nothing has arrived.
  // The filter below therefore waits for this flag; otherwise each ticked group would briefly
  // count as deleted.
  const ready = useSubscriptions(['getMyPlayers', teamId], ['getMyGroups', teamId]);
  const [message, setMessage] = useState('');
  const [audience, setAudience] = useState<AnnouncementDoc['audience']>('all_players');
  // Players and groups are kept apart and survive a change of audience, so a coach who switches
  // back finds the same choice. Both lists are sent along with the audience, whichever of them
  // applies.
  const [playerArray, setPlayers] = useState<string[]>([]);
  const [ticked, setTicked] = useState<string[]>([]);
  const [schedule, setSchedule] = useState<AnnouncementDoc['schedule']>('send_now');
  const [time, setTime] = useState<string>();
  const playerDocs = Player.getMyPlayers(userId, teamId);
  const myGroups = Group.getMyGroups(userId, teamId);
  /** Another coach may delete a group that is ticked here. */
  const groupArray = ready ? ticked.filter((groupId) => myGroups.some(({ _id }) => _id === groupId)) : ticked;
  // With two groups ticked and one of them deleted, 1 < 2 makes this true. The next tap in the
  // list stores a choice built from the groups that remain, which makes the lengths equal again
  // and removes the message.
  const isGroupGone = groupArray.length < ticked.length;
  // Stays undefined for "Send Now", and also for "Send Later" while no time is entered; the hint
  // at the field tells the coach that it is then sent at once.
  const sendDate = time && schedule === 'send_later' ? todayAt(time) : undefined;

  const handleFinish = async () => {
    // It would reach nobody.
    if (audience === 'player_groups' && isGroupGone && groupArray.length === 0) return notify(groupGone);
    // The groups sent are those that still exist. If one of two ticked groups is gone, the
    // announcement still goes to the other; only an empty remainder is stopped above.
    await save(
      () => Announcement.addAnnouncement({ message, schedule, audience, playerArray, groupArray, sendDate, teamId }),
      // Nobody comes back to the form of what is sent.
      unlessLeft(() => router.returnTo(pathOf(ROUTES.ANNOUNCEMENTS), 1)),
      'The announcement could not be sent. Please try again.',
    );
  };

  return (
    <FormPage button="Finish" onSubmit={handleFinish}>
      <WholeRow>
        <CheckedField
          label="Your Announcement"
          placeholder="Your Message Here"
          multiline
          minRows={3}
          value={message}
          fault={!message && 'An announcement message is required.'}
          onChange={({ target }) => setMessage(target.value)}
          slotProps={{ htmlInput: { maxLength: 10_000 } }}
        />
      </WholeRow>
      <div>
        <Radios label="Send messages to:" options={audiences} value={audience} change={setAudience} />
        {audience === 'player_groups' && (
          <>
            <SectionBar>My Groups</SectionBar>
            {myGroups.length === 0 && <Empty>There are no groups yet.</Empty>}
            <ChoiceList
              choices={myGroups.map(({ _id, groupName }) => ({ id: _id, label: groupName ?? '' }))}
              chosen={groupArray}
              toggle={(groupId) => setTicked(toggled(groupArray, groupId))}
            />
            {isGroupGone && <FormHelperText error>{groupGone}</FormHelperText>}
          </>
        )}
        {audience === 'some_players' && (
          <>
            <SectionBar>All Players</SectionBar>
            {playerDocs.length === 0 && <Empty>There are no players yet.</Empty>}
            <ChoiceList
              choices={playerDocs.map((player) => ({ id: player._id, label: fullNameOf(player) }))}
              chosen={playerArray}
              toggle={(playerId) => setPlayers(toggled(playerArray, playerId))}
            />
          </>
        )}
      </div>
      <div>
        <Radios
          label="Send now or later?"
          options={schedules}
          value={schedule}
          change={(chosen) => {
            setSchedule(chosen);
            // A change of schedule forgets the time, so "Send Later" begins with an empty field
            // when it is chosen again.
            setTime(undefined);
          }}
        />
        {schedule === 'send_later' && (
          <TimeField
            label="Time?"
            hint="e.g. 4pm. Without a time it is sent at once."
            value={time}
            change={setTime}
            clear={() => setTime(undefined)}
            {...atOnce(sendDate)}
          />
        )}
      </div>
    </FormPage>
  );
});

/** The time is one of today. What should have gone out already can't wait for it. */
const atOnce = (sendDate: Date | undefined) =>
  sendDate && sendDate <= new Date() && { helperText: 'This time has passed: the announcement is sent at once.' };
