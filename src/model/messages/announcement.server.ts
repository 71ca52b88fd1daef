/*
 * Stores announcements, works out who receives them, and sends them at once or through a queued
 * job. The recipients are fixed before the record is inserted as new; then it is either sent
 * directly or queued, and the job narrows the recipients again before it sends. The status ties
 * these steps together: publications to players ask for sent, and sending stops at a record that
 * has it already. Methods and publications at the end put argument and access checks in front.
 */
import { z } from 'zod';
import { date, id, ids, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { jobKind } from '../../platform/jobs/queue.server';
import { transaction } from '../../platform/store/database.server';
import type { Common, Selector } from '../../platform/store/documents';
import type { LiveQuery } from '../../platform/store/live.server';
import { unwatched } from '../../platform/store/reads.server';
import { unreachable } from '../../platform/unreachable';
import { coachOfTeam, isCaller, phoneOrCoach, signedIn } from '../people/access.server';
import { groups, players, users } from '../people/records.server';
import { openablePlayers, openingGroups } from '../people/visible';
import { Group } from '../roster/group.server';
import { Player } from '../roster/player.server';
import { type AnnouncementDoc, announcementLists, newestFirst, sentLately } from './messages';
import { notifyPlayer } from './notices.server';
import { announcements } from './records.server';

interface NewAnnouncement extends Pick<AnnouncementDoc, 'message' | 'schedule' | 'audience' | 'teamId'> {
  /** When it goes out, if later. */
  sendDate?: Date | undefined;
  /** The signed-in user unless named. */
  coachId?: string | undefined;
  /**
   * Counts only for some_players; what is stored is the list from recipientsOf.
   */
  playerArray?: string[] | undefined;
  groupArray?: string[] | undefined;
}

/** Messages from coaches to players, sent at once or at a later time. */
export const Announcement = {
  /** Returns its id. */
  async addAnnouncement({ coachId, sendDate, ...announcement }: NewAnnouncement): Promise<string> {
    const coach = coachId ?? callerId();
    if (!coach) throw new Failure('unknown-coach', 'An announcement comes from a coach');
    const now = new Date();
    // Groups are resolved to players now. Who joins a group before a later sending isn't added,
    // since the job only narrows this list.
    const playerArray = await recipientsOf(announcement, coach);
    // A sendDate counts only with send_later. Without one the record gets the present time, so
    // even send_later is due at once.
    const later = announcement.schedule === 'send_later';
    return transaction(async () => {
      // The spread must come first, so that the recipients worked out replace the playerArray that
      // was passed in.
      const announcementId = await announcements.insert({
        ...announcement,
        created: now,
        updated: now,
        status: 'new',
        sendDate: (later && sendDate) || now,
        coach,
        playerArray,
        playersConfirmed: [],
      });
      await (later ? scheduleAnnouncement(announcementId) : sendAnnouncement(announcementId));
      return announcementId;
    });
  },

  async markAsSent(announcementId: string): Promise<void> {
    await announcements.updateOne({ _id: announcementId }, { $set: { status: 'sent' } });
  },

  /** Only who was told can confirm. */
  async markAsReadForPlayer({ playerId, announcementId }: { playerId: string; announcementId: string }): Promise<void> {
    // For a player who isn't a recipient nothing matches, so nothing changes and no error is
    // raised. $addToSet keeps a repeated confirmation from adding the id twice.
    await announcements.updateOne(
      { _id: announcementId, playerArray: playerId },
      { $addToSet: { playersConfirmed: playerId } },
    );
  },

  getAnnouncement: (announcementId: string) => announcements.get(announcementId),
  ...announcementLists((which, options) => announcements.find(which, options)),
};

type Audience = Pick<NewAnnouncement, 'audience' | 'teamId' | 'playerArray' | 'groupArray'>;

async function recipientsOf({ audience, teamId, playerArray = [], groupArray = [] }: Audience, coach: string) {
  switch (audience) {
    case 'all_players':
      return (await Player.getMyPlayers(coach, teamId)).map(({ _id }) => _id);
    case 'player_groups': {
      const chosen = await Promise.all(groupArray.map((groupId) => Group.getGroupById(groupId, coach)));
      // One group not found stops the whole announcement before anything is stored, rather than
      // leave its players out silently.
      if (chosen.includes(undefined))
        throw new Failure(404, 'A group that you chose was deleted. Please check your choice.');
      return openTo(
        coach,
        teamId,
        chosen.flatMap((group) => group?.players ?? []),
      );
    }
    case 'some_players':
      return openTo(coach, teamId, playerArray);
    default:
      return unreachable(audience);
  }
}

/** Those of the players whom the coach may see. */
async function openTo(coach: string, teamId: string, playerIds: string[]): Promise<string[]> {
  const user = await users.get(coach);
  if (!user) return [];
  const visible = openablePlayers(user, teamId, await groups.find(openingGroups(user, teamId)));
  // $and keeps the visibility condition apart, so that no key in it can replace the one on _id.
  const open = await players.find({ _id: { $in: playerIds }, $and: [visible] }, { fields: { _id: 1 } });
  // Filtering the given list keeps its order: of rex, leo and kit, with rex not visible, leo and
  // kit remain.
  return playerIds.filter((playerId) => open.some(({ _id }) => _id === playerId));
}

/**
 * Shows the announcement to its players, then sends the notices that lead to it. A player for whom the coach has turned
 * announcements off finds it without a notice.
 */
export const sendAnnouncement = (announcementId: string): Promise<void> =>
  transaction(async () => {
    // The status is checked on the record read inside the transaction, so a repeated run ends here
    // without second notices.
    const announcement = await announcements.getLocked(announcementId);
    if (!announcement || announcement.status === 'sent') return;
    await Announcement.markAsSent(announcementId);
    // $ne also matches players who lack the field: announcements are on until turned off.
    const told = await players.find({ _id: { $in: announcement.playerArray }, announcementsEnabled: { $ne: false } });
    const text = shortened(announcement.message);
    const payload = { announcementId, action: 'newAnnouncement' };
    // No text is passed along, so a player without a registered phone is skipped and finds the
    // announcement only in the list.
    for (const player of told) await notifyPlayer(player, { title: 'New Announcement', text, badge: 1, payload });
  });

/** Between order and time the coach may have been removed, and players may have gone to another club. */
const dueAnnouncements = jobKind('announcements', async ({ announcementId }: { announcementId: string }) => {
  // A deleted announcement gives the empty object, and the missing coach then ends the job
  // quietly.
  const { coach, teamId, playerArray = [], status } = (await announcements.get(announcementId)) ?? {};
  if (!coach || !teamId || status === 'sent') return;
  // This may leave nobody; the announcement still becomes sent.
  const open = await openTo(coach, teamId, playerArray);
  // The server may have been away at the time.
  await announcements.updateOne({ _id: announcementId }, { $set: { playerArray: open, sendDate: new Date() } });
  await sendAnnouncement(announcementId);
});

/** Sends the announcement at its time, or at once when that has passed. */
export async function scheduleAnnouncement(announcementId: string): Promise<void> {
  const at = (await announcements.get(announcementId))?.sendDate;
  // The job carries just the id, so it sends the record as it stands when it runs.
  if (at) await dueAnnouncements.add({ announcementId }, { at, key: announcementId });
}

/** Push services take only short texts. */
function shortened(message: string, longest = 200): string {
  // Spreading splits by code points, so the cut can't halve a surrogate pair: 300 emoji become 200
  // and an ellipsis.
  const letters = [...message];
  return letters.length > longest ? `${letters.slice(0, longest).join('')}…` : message;
}

export const announcementMethods = methods({
  addAnnouncement: {
    args: {
      message: text.min(1),
      schedule: z.enum(['send_now', 'send_later']),
      audience: z.enum(['all_players', 'player_groups', 'some_players']),
      teamId: id,
      coachId: optional(id),
      sendDate: optional(date),
      playerArray: optional(ids),
      groupArray: optional(ids),
    },
    may: async ({ coachId, teamId }) => isCaller(coachId) && coachOfTeam({ teamId }),
    run: Announcement.addAnnouncement,
  },
  markAsReadForPlayer: {
    args: { playerId: id, announcementId: id },
    may: phoneOrCoach,
    run: Announcement.markAsReadForPlayer,
    again: true,
  },
});

/** What a player's phone gets of the announcements sent to it. Who else got or read them is for the coach to know. */
const toPlayer = (playerId: string, which: Selector<AnnouncementDoc>): LiveQuery => {
  // Leaves the player's own id or an empty list: for leo, lea and leo become just leo. The field
  // stays an array, so the client can query it as the server does.
  const own = (field: 'playerArray' | 'playersConfirmed'): Common => ({
    $setIntersection: [`$${field}`, { $literal: [playerId] }],
  });
  const fields = { message: 1, sendDate: 1, created: 1, status: 1 } as const;
  // A condition on playerArray or status in which would replace the one here; the callers pass
  // only $or and sendDate.
  return announcements.live(
    { playerArray: playerId, status: 'sent', ...which },
    { fields: { ...fields, playerArray: own('playerArray'), playersConfirmed: own('playersConfirmed') } },
  );
};

/** When the oldest of those went out that a player finds in the list though they are read. */
async function firstOfNewest(playerId: string): Promise<Date> {
  const toIt = { playerArray: playerId, status: 'sent' } as const;
  // Skipping 29 gives the 30th newest. With fewer there is none, and the date below lets all of
  // them through.
  const [oldest] = await announcements.find(toIt, { ...newestFirst, skip: 29, limit: 1 });
  return oldest?.sendDate ?? new Date(0);
}

export const announcementPublications = publications({
  getMyAnnouncements: {
    args: [optional(id)],
    may: signedIn,
    run: (teamId) => (teamId ? announcements.live({ coach: callerId(), teamId }) : []),
  },
  getAnnouncementsForPlayer: {
    args: [id],
    may: (playerId) => phoneOrCoach({ playerId }),
    run: async (playerId) => {
      const since = await unwatched(() => firstOfNewest(playerId));
      // $gte includes the 30th itself. Older ones match only while unread, so they leave the list
      // once confirmed.
      return toPlayer(playerId, { $or: [{ playersConfirmed: { $ne: playerId } }, { sendDate: { $gte: since } }] });
    },
  },
  getRecentUnreadAnnouncementsForPlayer: {
    args: [id],
    may: (playerId) => phoneOrCoach({ playerId }),
    // Confirmed ones of the last day come too; the client's unread list filters them out.
    run: (playerId) => toPlayer(playerId, sentLately()),
  },
});
