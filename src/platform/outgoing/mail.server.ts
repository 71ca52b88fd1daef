import { createTransport } from 'nodemailer';
import type { SMTPError } from 'nodemailer/lib/smtp-connection';
import { makeWay } from '../ddp/callers.server';
import { Failure } from '../failure';
import { settings } from '../settings.server';
import { NotTaken } from './not-taken.server';
import { keepInOutbox } from './outbox.server';
import { silence } from './silence.server';

/** A mail to one address. */
export interface OutgoingMail {
  to: string;
  subject: string;
  text: string;
  html?: string;
  attachments?: Attachment[];
  /** Mails about somebody's own account also leave a server that isn't in production. */
  kind?: 'account';
  /** Whom the log names when it fails, such as "user 17". */
  whose?: string;
  /** Of two mails with the same one, mail programs show one. */
  messageId?: string;
}

interface Attachment {
  filename: string;
  content: string | Uint8Array;
  /** Such as "text/csv". Without it the file's name decides. */
  contentType?: string;
}

/** How long the mail server may take to greet, in milliseconds. Its address can say otherwise. */
const patience = { connectionTimeout: 10_000, greetingTimeout: 10_000 };

/** Hands the mail to the mail server, and fails when that doesn't take it. */
export async function sendMail(mail: OutgoingMail, socketTimeout = silence.awaited): Promise<void> {
  const { to, subject, text, html, attachments = [], kind, messageId } = mail;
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
  const { hostname } = new URL(rootUrl);
  let isHandedOver = false;
  const transport = createTransport({ url: mailUrl, ...patience, socketTimeout });
  transport.use('stream', ({ message }, next) => {
    message.processFunc((content) => content.once('end', () => (isHandedOver = true)));
    next();
  });
  const sending = transport.sendMail({
    from: mailFrom ?? `no-reply@${hostname}`,
    // As an object it is one address, whatever it contains.
    to: { name: '', address: to },
    subject,
    text,
    html,
    ...(messageId && { messageId: `<${messageId}@${hostname}>` }),
    attachments: attachments.map(({ content, ...file }) => ({
      ...file,
      content: typeof content === 'string' ? content : Buffer.from(content),
    })),
  });
  await sending.catch((error: SMTPError) => {
    throw explained(error, mail, isHandedOver);
  });
}

/** Says what became of the mail, to who waits for it where that helps, and always to the log. */
function explained(error: SMTPError, { to, whose }: OutgoingMail, isHandedOver: boolean): Error {
  const { message, command, responseCode } = error;
  const cause = new NotTaken('The mail server', whose, message);
  if (command === 'RCPT TO' && responseCode && responseCode >= 500) {
    return new Failure('refused-address', `The mail server refuses the address ${to}.`, undefined, cause);
  }
  return isHandedOver && !responseCode ? new MayHaveArrived(cause) : cause;
}

/** The link broke after the mail server had got the mail, and before it said whether it takes it. */
export class MayHaveArrived extends Failure {
  constructor(cause: Error) {
    const reason = "The mail server didn't confirm the email, so it may not arrive. Please try again.";
    super('unconfirmed-mail', reason, undefined, cause);
  }
}

function asText({ content, ...file }: Attachment) {
  return typeof content === 'string'
    ? { ...file, content }
    : { ...file, content: Buffer.from(content).toString('base64'), encoding: 'base64' };
}
