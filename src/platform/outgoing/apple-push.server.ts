import type { KeyObject } from 'node:crypto';
import { type ClientHttp2Session, connect } from 'node:http2';
import { text as read } from 'node:stream/consumers';
import { NotTaken, Refused } from './not-taken.server';
import type { OutgoingPush } from './push.server';
import { nowInSeconds, signedClaims } from './signed-claims.server';

interface ApplePush {
  /** The service's address: one for released apps, another for those under development. */
  url: string;
  key: KeyObject;
  keyId: string;
  teamId: string;
  /** The app's own name at Apple. */
  topic: string;
}

const service = "Apple's push service";

/** The service wants one lasting connection. One that has been quiet for long may be dead without telling. */
let connection: ClientHttp2Session | undefined;
const quiet = 5 * 60_000;
/** While an answer is awaited a connection has to show that it lives, each time within this. */
const beat = 10_000;

/** The service takes a pass for an hour, and a new one at most every 20 minutes. */
const passLife = 40 * 60;
let pass: { text: string; expires: number } | undefined;

export async function pushThroughApple(apple: ApplePush, push: OutgoingPush, patience: number): Promise<void> {
  const { token, title, text, badge, sound, payload, whose } = push;
  const session = connected(apple.url);
  const request = session.request({
    ':method': 'POST',
    ':path': `/3/device/${encodeURIComponent(token)}`,
    authorization: `bearer ${validPass(apple)}`,
    'apns-topic': apple.topic,
    'apns-push-type': 'alert',
    'apns-priority': '10',
  });
  // Others may be waiting for answers on the same connection.
  const silence = setTimeout(() => request.destroy(new Error('it keeps silent')), patience);
  const heart = setInterval(() => feel(session), beat);
  try {
    let status = 0;
    request.on('response', (headers) => {
      status = Number(headers[':status']);
    });
    request.end(JSON.stringify({ ...payload, aps: { alert: { title, body: text }, badge, sound } }));
    const answer = await read(request);
    if (status !== 200) throw new Refused(service, whose, status, reasonIn(answer));
  } catch (error) {
    throw error instanceof Refused ? error : new NotTaken(service, whose, String(error));
  } finally {
    clearTimeout(silence);
    clearInterval(heart);
  }
}

/** Ends a connection that is dead. All that it carries fails then. */
function feel(session: ClientHttp2Session): void {
  if (session.destroyed) return;
  const death = setTimeout(() => session.destroy(new Error('the connection is dead')), beat);
  session.ping(() => clearTimeout(death));
}

function connected(url: string): ClientHttp2Session {
  if (connection && !connection.closed && !connection.destroyed) return connection;
  const opened = connect(url);
  // Each request that it carries fails with it and tells.
  opened.on('error', () => {});
  opened.setTimeout(quiet, () => opened.close());
  opened.unref();
  connection = opened;
  return opened;
}

function validPass({ key, keyId, teamId }: ApplePush): string {
  const iat = nowInSeconds();
  if (!pass || pass.expires < iat) {
    const text = signedClaims({ alg: 'ES256', kid: keyId }, { iss: teamId, iat }, key);
    pass = { text, expires: iat + passLife };
  }
  return pass.text;
}

/** One of the service's fixed words, such as "Unregistered". */
const reasonIn = (answer: string): string => /"reason"\s*:\s*"(\w+)"/.exec(answer)?.[1] ?? '';
