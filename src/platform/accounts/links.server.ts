import { Failure } from '../failure';
import { newId } from '../ids';
import { MayHaveArrived, sendMail } from '../outgoing/mail.server';
import { settings } from '../settings.server';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { dayLength } from '../time/spans';
import { sha256 } from './passwords.server';
import { addressOf, isSame, users } from './users.server';

/** A mailed link with which its receiver sets a password, once. Its id is the hash of the token in it. */
interface MailedLink extends Doc {
  userId: string;
  address: string;
  purpose: Purpose;
  expires: Date;
  /** The mail server hasn't said yet that it takes the mail. */
  isUnsure?: true;
}

type Purpose = keyof typeof letters;

const links = collection<MailedLink>('mailedLinks', { index: ['userId'] });

const letters = {
  reset: {
    path: 'reset-password',
    lifetime: dayLength,
    subject: 'Choose a new password',
    text: (link: string) =>
      `Hello,\n\nto choose a new password for your account, open this link within a day:\n\n${link}\n\n` +
      `If you didn't ask for it, there is nothing to do: your password stays as it is.\n`,
  },
  enrolment: {
    path: 'enroll-account',
    lifetime: 30 * dayLength,
    subject: 'Your new Brovik account',
    text: (link: string, invitation = 'an account at Brovik has been made for you.') =>
      `Hello,\n\n${invitation} To choose your password and start, open this link within 30 days:\n\n${link}\n`,
  },
};

/** An invitation says who has made the account, and for what. The link of a mail that fails is of no use, unless that arrived. */
export async function mailLink(purpose: Purpose, userId: string, address: string, invitation?: string): Promise<void> {
  const { path, lifetime, subject, text } = letters[purpose];
  const token = newId(43);
  await links.remove({ userId, expires: { $lt: new Date() } });
  const _id = sha256(token);
  const expires = new Date(Date.now() + lifetime);
  await links.insert({ _id, userId, address, purpose, expires, isUnsure: true });
  const link = `${settings().rootUrl}/${path}/${token}`;
  const mail = {
    to: address,
    subject,
    text: text(link, invitation),
    kind: 'account',
    whose: `user ${userId}`,
  } as const;
  await sendMail(mail).catch(async (error) => {
    if (!(error instanceof MayHaveArrived)) await links.remove({ _id });
    throw error;
  });
  await links.updateOne({ _id }, { $unset: { isUnsure: true } });
}

const expired = () => new Failure(403, 'Token expired');

/** Whether the token's link can still be used. */
export const isOpen = async (token: string): Promise<boolean> => (await find(token)) !== undefined;

/** The link of a token that can still be used. */
export async function openLink(token: string): Promise<MailedLink> {
  const link = await find(token);
  if (!link) throw expired();
  return link;
}

/** Only while its address is the user's: somebody may be invited to an address that the account doesn't get in the end. */
async function find(token: string): Promise<MailedLink | undefined> {
  const link = await links.get(sha256(token));
  if (!link || link.expires < new Date()) return undefined;
  return isSame(addressOf(await users.get(link.userId)), link.address) ? link : undefined;
}

/** Uses the link up: of two who come with it at once, one is refused. */
export async function takeLink(token: string): Promise<MailedLink> {
  const link = await openLink(token);
  if (!(await links.remove({ _id: link._id }))) throw expired();
  return link;
}

/** Whether the user has got one that can still be used. */
export const hasLink = async (userId: string): Promise<boolean> =>
  (await links.count({ userId, expires: { $gt: new Date() }, isUnsure: { $ne: true } })) > 0;

/** All of the user's, or all but those that went to this address. */
export async function withdrawLinks(userId: string, except?: string): Promise<void> {
  await links.remove({ userId, ...(except !== undefined && { address: { $ne: except } }) });
}
