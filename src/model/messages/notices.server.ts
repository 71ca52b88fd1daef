import { mayTextPlayersOf } from '../../platform/accounts/guesses.server';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { Refused } from '../../platform/outgoing/post.server';
import { type OutgoingPush, reaches, sendPush } from '../../platform/outgoing/push.server';
import { type OutgoingText, sendText } from '../../platform/outgoing/text.server';
import type { PlayerDoc } from '../people/roster';
import { forgetToken, phoneOf } from '../roster/phones.server';

type Notice = Omit<OutgoingPush, 'token' | 'service'>;

/** What a player gets who can't get the notice. */
export interface PlayerText extends OutgoingText {
  /** Whose survey it is. */
  teamId: string;
}

interface ToPlayer {
  playerId: string;
  notice: Notice;
  text?: PlayerText | undefined;
}

/** Answers to a phone's address that has ended, such as that of an app that was deleted. */
const ended = [404, 410];
/** The answer to an address that is wrong, or to a notice that is: trying again doesn't help. */
const wrong = 400;

/** One notice for one player. While a push service can't be reached it is tried again, for half an hour. */
const notices = jobKind(
  'notices',
  async ({ playerId, notice, text }: ToPlayer) => {
    const phone = await phoneOf(playerId);
    try {
      if (phone) return await sendPush({ ...notice, token: phone.token, service: phone.service });
    } catch (error) {
      if (!(error instanceof Refused && [...ended, wrong].includes(error.status))) throw error;
      log.error(`The phone of player ${playerId} takes no notices`, error);
      if (phone && ended.includes(error.status)) await forgetToken(phone.token);
    }
    if (text) await sendInstead(text);
  },
  { attempts: 8 },
);

const texts = jobKind('surveyTexts', sendText, { attempts: 8 });

/** Shows the notice on the player's phone, if that has registered for notices. Where it can't be reached the text goes. */
export async function notifyPlayer(
  { _id: playerId, push }: PlayerDoc,
  notice: Notice,
  text?: PlayerText,
): Promise<void> {
  if (push && (reaches(push.service) || !text)) await notices.add({ playerId, notice, text });
  else if (text) await sendInstead(text);
}

async function sendInstead({ teamId, ...text }: PlayerText): Promise<void> {
  if (mayTextPlayersOf(teamId)) await texts.add(text);
  else log.error(`The team ${teamId} sends too many texts`);
}
