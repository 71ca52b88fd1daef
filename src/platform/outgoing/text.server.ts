import { settings } from '../settings.server';
import { keepInOutbox } from './outbox.server';
import { json, post } from './post.server';

export interface OutgoingText {
  /** The number with its country code, such as "+12025550123". */
  to: string;
  body: string;
  /** Sign-in codes also leave a server that isn't in production. */
  kind?: 'account';
  /** Whom the log names when it fails, such as "player 17". */
  whose?: string;
}

/** Hands the text message to the text service, and fails when that doesn't take it. */
export async function sendText({ to, body, kind, whose }: OutgoingText, patience?: number): Promise<void> {
  const { textUrl, textFrom: from, sendExternalEmail } = settings();
  if (!textUrl || !(sendExternalEmail || kind === 'account')) return keepInOutbox({ kind: 'text', to, body });
  const { url, headers } = withoutPassword(textUrl);
  await post({
    service: 'The text service',
    whose,
    patience,
    url,
    headers: { ...json, ...headers },
    body: JSON.stringify({ to, from, body }),
  });
}

/** A user and password in an address travel in a header. */
function withoutPassword(address: string): { url: string; headers: Record<string, string> } {
  const url = new URL(address);
  const { username, password } = url;
  if (!username && !password) return { url: address, headers: {} };
  url.username = url.password = '';
  const credentials = Buffer.from(`${decodeURIComponent(username)}:${decodeURIComponent(password)}`);
  return { url: url.href, headers: { authorization: `Basic ${credentials.toString('base64')}` } };
}
