import { settings } from '../settings.server';
import { pushThroughApple } from './apple-push.server';
import { pushThroughGoogle } from './google-push.server';
import { keepInOutbox } from './outbox.server';
import { silence } from './silence.server';

/** A notice on one phone. */
export interface OutgoingPush {
  /** The phone's address at its service: "GCM" reaches Android phones, "APN" Apple's. */
  token: string;
  service: 'GCM' | 'APN';
  title: string;
  text: string;
  /** The number at the app's icon. */
  badge?: number;
  sound?: string;
  /** What the app reads when the notice is opened. */
  payload?: Record<string, string>;
  /** Whom the log names when it fails, such as "player 17". */
  whose?: string;
}

/** A production server that has no credentials for a phone's service can't reach it. Others keep notices in the outbox. */
export function reaches(service: OutgoingPush['service']): boolean {
  const { sendExternalEmail, googlePush, applePush } = settings();
  return !sendExternalEmail || Boolean(service === 'GCM' ? googlePush : applePush);
}

/** Hands the notice to the phone's push service, and fails when that doesn't take it. */
export async function sendPush(push: OutgoingPush, patience = silence.awaited): Promise<void> {
  const { sendExternalEmail, googlePush, applePush } = settings();
  if (sendExternalEmail && googlePush && push.service === 'GCM') return pushThroughGoogle(googlePush, push, patience);
  if (sendExternalEmail && applePush && push.service === 'APN') return pushThroughApple(applePush, push, patience);
  const { token, title, text, whose: _, ...rest } = push;
  await keepInOutbox({ kind: 'push', to: token, subject: title, body: text, ...rest });
}
