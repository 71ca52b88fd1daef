/*
 * Takes messages to support and reports of devices, and offers them to clients as remote methods.
 * Feedback and the complaint about a missing text both end in `mailSupport`, which sends a mail
 * or, without a support address, leaves it in the outbox. Reports go to the log instead, after a
 * count for each caller and a further check by `mayReport`.
 */
import { z } from 'zod';
import { counted } from '../../platform/accounts/counted.server';
import { countMail, mayReport } from '../../platform/accounts/guesses.server';
import { optional, text } from '../../platform/ddp/arguments.server';
import { type Caller, caller } from '../../platform/ddp/caller.server';
import { methods } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { sendMail } from '../../platform/outgoing/mail.server';
import { keepInOutbox } from '../../platform/outgoing/outbox.server';
import { settings } from '../../platform/settings.server';
import { toText } from '../../platform/values';
import { anyone, callingUser, isCaller } from '../people/access.server';
import { players } from '../people/records.server';

/** What coaches and players tell those who run the system, and what their devices report. */

interface Feedback {
  playerId?: string | undefined;
  message: string;
}

async function sendFeedbackEmail({ playerId, message }: Feedback): Promise<void> {
  // An empty `playerId` counts as none and skips the lookup. Without a user or a player, the line
  // about them is left out of the mail.
  const [user, player] = await Promise.all([callingUser(), playerId ? players.get(playerId) : undefined]);
  const coach = user && [user.profile?.firstName, user.profile?.lastName, user.emails?.[0]?.address];
  const sender = [
    coach && `Coach: ${coach.filter(Boolean).join(' ')}`,
    player && `Player: ${[player.firstName, player.lastName, player.cellPhone].filter(Boolean).join(' ')}`,
  ];
  await mailSupport('Feedback', [message, ...sender.filter(Boolean)].join('\n\n'));
}

const sendDidNotReceiveTextEmail = (phoneNumber: string): Promise<void> =>
  mailSupport('No sign-in text received', `The player with the number ${phoneNumber} got no text with a sign-in code.`);

/** Anybody may write, so that each network gets only so many mails. */
async function mailSupport(subject: string, body: string): Promise<void> {
  // Counted before the branch, so that a mail that only reaches the outbox counts as well.
  const takeBack = countMail();
  const { supportEmail } = settings();
  if (supportEmail) {
    return counted(takeBack, () => sendMail({ to: supportEmail, subject, text: body, whose: 'support' }));
  }
  log.info('SUPPORT_EMAIL is not set: a mail to support is in the outbox');
  await keepInOutbox({ kind: 'mail', to: 'support', subject, body });
}

const longestReport = 1000;
const mostReportsPerMinute = 300;
/**
 * Keyed weakly by the caller object, so an entry can go when its caller does and needs no cleaning
 * up.
 */
const reported = new WeakMap<Caller, { since: number; count: number }>();

/** Writes a device's report into the log. Some devices report every few milliseconds: what is too much is left out. */
function logserver(report: unknown): void {
  const device = caller();
  if (!device) return;
  const known = reported.get(device);
  // The minute starts with a report and doesn't slide: reports at 0 s and 59 s share a count, one
  // at 60 s starts again from 0. The object is changed in place below, so the map sees the new
  // count.
  const minute = known && Date.now() - known.since < 60_000 ? known : { since: Date.now(), count: 0 };
  reported.set(device, minute);
  minute.count += 1;
  // The order matters: report 301 of a minute is dropped before `mayReport` is even asked.
  if (minute.count > mostReportsPerMinute || !mayReport()) return;
  // A report without a value is written as null. The cut comes after the conversion to text, so it
  // limits the line itself, whatever the shape of the report.
  log.info(`Device ${device.connectionId}: ${toText(report ?? null).slice(0, longestReport)}`);
}

export const supportMethods = methods({
  sendFeedbackEmail: {
    args: { playerId: optional(text), coachId: optional(text), message: text },
    // `coachId` serves only this check. The mail names the user who is really calling, not the one
    // in the arguments.
    may: ({ coachId }) => isCaller(coachId),
    run: sendFeedbackEmail,
    unblock: true,
  },
  sendDidNotReceiveTextEmail: {
    args: [z.string().regex(/^[\d\s()+.-]{5,30}$/)],
    may: anyone,
    run: sendDidNotReceiveTextEmail,
    unblock: true,
  },
  hasMailServer: { args: {}, may: anyone, run: () => Boolean(settings().mailUrl), unblock: true, again: true },
  logserver: { args: [z.unknown()], may: anyone, run: logserver, unblock: true, again: true },
});
