import { createTransport } from 'nodemailer';
import { makeWay } from '../ddp/callers.server';
import { settings } from '../settings.server';
import { keepInOutbox } from './outbox.server';

/** A mail to one address. */
export interface OutgoingMail {
  to: string;
  subject: string;
  text: string;
  html?: string;
  attachments?: Attachment[];
  /** Mails about somebody's own account also leave a server that isn't in production. */
  kind?: 'account';
}

interface Attachment {
  filename: string;
  content: string | Uint8Array;
  /** Such as "text/csv". Without it the file's name decides. */
  contentType?: string;
}

/** How long the mail server may keep silent, in milliseconds. The address of the server can say otherwise. */
const patience = { connectionTimeout: 10_000, greetingTimeout: 10_000 };
/** Somebody waits for it, or a job: many look through a mail and its files before they say that they have it. */
const silence = { awaited: 30_000, queued: 10 * 60_000 };

/** Hands the mail to the mail server, and fails when that doesn't take it. */
export async function sendMail(
  { to, subject, text, html, attachments = [], kind }: OutgoingMail,
  socketTimeout = silence.awaited,
): Promise<void> {
  const { mailUrl, mailFrom, rootUrl, sendExternalEmail, devEmail } = settings();
  const mayLeave = sendExternalEmail || kind === 'account' || to === devEmail;
  if (!mailUrl || !mayLeave) {
    const files = attachments.map(asText);
    return keepInOutbox({
      kind: 'mail',
      to,
      subject,
      body: text,
      html,
      ...(files.length > 0 && { attachments: files }),
    });
  }
  makeWay();
  await createTransport({ url: mailUrl, ...patience, socketTimeout }).sendMail({
    from: mailFrom ?? `no-reply@${new URL(rootUrl).hostname}`,
    // As an object it is one address, whatever it contains.
    to: { name: '', address: to },
    subject,
    text,
    html,
    attachments: attachments.map(({ content, ...file }) => ({
      ...file,
      content: typeof content === 'string' ? content : Buffer.from(content),
    })),
  });
}

/** The same for a job. One given up too early would be sent again by the next try, although it has arrived. */
export const sendQueuedMail = (mail: OutgoingMail): Promise<void> => sendMail(mail, silence.queued);

/** While the mail server can't be reached, a job tries for three and a half hours. */
export const mailAttempts = 10;

function asText({ content, ...file }: Attachment) {
  return typeof content === 'string'
    ? { ...file, content }
    : { ...file, content: Buffer.from(content).toString('base64'), encoding: 'base64' };
}
