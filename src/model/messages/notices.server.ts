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

interface ToTell {
  text?: PlayerText | undefined;
  /** When it no longer helps. What a server that was away finds waiting might come in the middle of a night. */
  until?: Date | undefined;
}

interface ToPlayer extends ToTell {
  playerId: string;
  notice: Notice;
}

const isOver = (until: Date | undefined): boolean => until !== undefined && until < new Date();

/** Answers to a phone's address that has ended, such as that of an app that was deleted. */
const ended = [404, 410];
/** The answer to an address that is wrong, or to a notice that is: trying again doesn't help. */
const wrong = 400;

/** One notice for one player. While its push service fails it is tried again, for half an hour, and then the text goes. */
const notices = jobKind(
  'notices',
  async ({ playerId, notice, text, until }: ToPlayer, _, isLastTry) => {
    if (isOver(until)) return log.info(`Too late to tell the player ${playerId}`);
    const phone = text && isLastTry ? undefined : await phoneOf(playerId);
    try {
      if (phone) return await sendPush({ ...notice, token: phone.token, service: phone.service });
    } catch (error) {
      if (!(error instanceof Refused && [...ended, wrong].includes(error.status))) throw error;
      log.error(`The phone of player ${playerId} takes no notices`, error);
      if (phone && ended.includes(error.status)) await forgetToken(phone.token);
    }
    if (text) await sendInstead(text, until);
  },
  { attempts: 8 },
);

const texts = jobKind(
  'surveyTexts',
  async ({ until, ...text }: OutgoingText & Pick<ToTell, 'until'>) => {
    if (isOver(until)) return log.info('Too late for a text to a player');
    await sendText(text);
  },
  { attempts: 8 },
);

/** Shows the notice on the player's phone, if that has registered for notices. Where it can't be reached the text goes. */
export async function notifyPlayer(
  { _id: playerId, push }: PlayerDoc,
  notice: Notice,
  { text, until }: ToTell = {},
): Promise<void> {
  if (push && (reaches(push.service) || !text)) await notices.add({ playerId, notice, text, until });
  else if (text) await sendInstead(text, until);
}

async function sendInstead({ teamId, ...text }: PlayerText, until: Date | undefined): Promise<void> {
  if (mayTextPlayersOf(teamId)) await texts.add({ ...text, until });
  else log.error(`The team ${teamId} sends too many texts`);
}
