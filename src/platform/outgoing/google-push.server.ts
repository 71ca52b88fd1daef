import { z } from 'zod';
import { json, post, Refused } from './post.server';
import type { OutgoingPush } from './push.server';
import type { GoogleCredentials } from './push-credentials.server';
import { nowInSeconds, signedClaims } from './signed-claims.server';

export interface GooglePush extends GoogleCredentials {
  /** The service's address. */
  url: string;
}

const service = "Google's push service";
const scope = 'https://www.googleapis.com/auth/firebase.messaging';
const passAnswer = z.object({ access_token: z.string(), expires_in: z.number() });

/** What all notices show to be let in, fetched once for as long as it holds. */
let pass: { text: Promise<string>; expires: number } | undefined;

export async function pushThroughGoogle(google: GooglePush, push: OutgoingPush): Promise<void> {
  const { token, title, text, badge, sound, payload } = push;
  const android = { priority: 'high', notification: { notification_count: badge, sound } };
  const message = { token, notification: { title, body: text }, data: payload, android };
  const shown = validPass(google);
  try {
    await post({
      service,
      url: `${google.url}/v1/projects/${encodeURIComponent(google.project)}/messages:send`,
      headers: { ...json, authorization: `Bearer ${await shown.text}` },
      body: JSON.stringify({ message }),
    });
  } catch (error) {
    const passIsGood = error instanceof Refused && error.status !== 401;
    if (!passIsGood && pass === shown) pass = undefined;
    throw error;
  }
}

function validPass(google: GooglePush) {
  if (pass && pass.expires > nowInSeconds()) return pass;
  const fetched = { expires: Number.POSITIVE_INFINITY, text: Promise.resolve('') };
  fetched.text = fetchPass(google).then(({ access_token, expires_in }) => {
    // A notice may be on its way for a while.
    fetched.expires = nowInSeconds() + expires_in - 60;
    return access_token;
  });
  pass = fetched;
  return fetched;
}

async function fetchPass({ account, key, tokenUrl }: GooglePush) {
  const iat = nowInSeconds();
  const claims = { iss: account, scope, aud: tokenUrl, iat, exp: iat + 3600 };
  const body = new URLSearchParams({
    grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
    assertion: signedClaims({ alg: 'RS256' }, claims, key),
  });
  return passAnswer.parse(JSON.parse(await post({ service, url: tokenUrl, body })));
}
