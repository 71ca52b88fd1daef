import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { Refused } from '../../platform/outgoing/post.server';
import { type OutgoingPush, sendPush } from '../../platform/outgoing/push.server';
import { phoneOf } from '../roster/phones.server';
import type { PlayerDoc } from '../roster/roster';

export type Notice = Omit<OutgoingPush, 'token' | 'service'>;

/** Answers to a phone's address that is wrong or has ended: trying again doesn't help. */
const unknownPhone = [400, 404, 410];

/** One notice for one player. While a push service can't be reached it is tried again, for half an hour. */
const notices = jobKind(
  'notices',
  async ({ playerId, notice }: { playerId: string; notice: Notice }) => {
    const phone = await phoneOf(playerId);
    if (!phone) return;
    try {
      await sendPush({ ...notice, token: phone.token, service: phone.service });
    } catch (error) {
      if (!(error instanceof Refused && unknownPhone.includes(error.status))) throw error;
      log.error(`The phone of player ${playerId} takes no notices`, error);
    }
  },
  { attempts: 8 },
);

/** Shows the notice on the player's phone, if that has registered for notices. */
export async function notifyPlayer({ _id: playerId, push }: PlayerDoc, notice: Notice): Promise<void> {
  if (push) await notices.add({ playerId, notice });
}
