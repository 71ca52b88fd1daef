import { mayTextSurvey } from '../../platform/accounts/guesses.server';
import { jobKind } from '../../platform/jobs/queue.server';
import { log } from '../../platform/log.server';
import { Refused } from '../../platform/outgoing/not-taken.server';
import { type OutgoingPush, reaches, sendPush } from '../../platform/outgoing/push.server';
import { silence } from '../../platform/outgoing/silence.server';
import { type OutgoingText, sendText } from '../../platform/outgoing/text.server';
import { minutesAfter } from '../../platform/time/spans';
import type { PlayerDoc } from '../people/roster';
import { forgetToken, phoneOf } from '../roster/phones.server';

type Notice = Omit<OutgoingPush, 'token' | 'service'>;

/** What a player gets who can't get the notice. */
export interface PlayerText extends OutgoingText {
  /** The head coach, for whose player the phone has never signed in: such phones get few texts. */
  coachId?: string | undefined;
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

/** A service that hangs holds up only these. */
const placesOf = (of: string) => ({ places: { of, atMost: 4 } });

/** So long (minutes) a notice is tried before the text goes. Each try may wait for an answer at length. */
const patience = 25;

/** One notice for one player. While its push service fails it is tried again, for half an hour. */
const notices = jobKind(
  'notices',
  async ({ playerId, notice, text, until }: ToPlayer, _, { since, isLast }) => {
    if (isOver(until)) return log.info(`Too late to tell the player ${playerId}`);
    const isLate = isLast || isOver(minutesAfter(since, patience));
    const phone = text && isLate ? undefined : await phoneOf(playerId);
    try {
      if (phone) {
        const { token, service } = phone;
        return await sendPush({ ...notice, token, service, whose: `player ${playerId}` }, silence.queued);
      }
    } catch (error) {
      if (!(error instanceof Refused && [...ended, wrong].includes(error.status))) throw error;
      log.error(`The phone of player ${playerId} takes no notices`, error);
      if (phone && ended.includes(error.status)) await forgetToken(phone.token);
    }
    if (text && !(await sendInstead(text, until)))
      log.info(`The phone of player ${playerId} gets no more texts for now`);
  },
  { attempts: 8, ...placesOf('notices') },
);

/** While the text service fails a text is tried again, for as long as it helps. */
const texts = jobKind(
  'surveyTexts',
  async ({ until, ...text }: PlayerText & Pick<ToTell, 'until'>) => {
    if (isOver(until)) return log.info(`Too late for a text to ${text.whose ?? 'a player'}`);
    await sendText(text, silence.queued);
  },
  // A stranger's thousand texts to made-up numbers come between those of others.
  { attempts: 10, owner: ({ coachId }) => coachId && `texts of ${coachId}`, ...placesOf('surveyTexts') },
);

/**
 * Shows the notice on the player's phone, if that has registered for notices. Where it can't be reached the text goes: returns
 * `false` when the phone gets no more of them for now.
 */
export async function notifyPlayer(
  { _id: playerId, push }: PlayerDoc,
  notice: Notice,
  { text, until }: ToTell = {},
): Promise<boolean> {
  if (!push || (text && !reaches(push.service))) return !text || sendInstead(text, until);
  await notices.add({ playerId, notice, text, until });
  return true;
}

async function sendInstead(text: PlayerText, until: Date | undefined): Promise<boolean> {
  const { to: phone, coachId } = text;
  const mayGo = !coachId || mayTextSurvey({ phone, coachId });
  if (mayGo) await texts.add({ ...text, until });
  return mayGo;
}
