/*
 * Sends a notice to a phone through Google's push service. Each notice first gets a pass, which is
 * traded for signed claims at the token address and shared by all notices until shortly before it
 * runs out. A pass that can't be fetched or that the service turns down is dropped, so that a
 * later notice fetches a new one.
 */
import { z } from 'zod';
import { NotTaken, Refused } from './not-taken.server';
import { form, json, post } from './post.server';
import type { OutgoingPush } from './push.server';
import type { GoogleCredentials } from './push-credentials.server';
import { nowInSeconds, signedClaims } from './signed-claims.server';

interface GooglePush extends GoogleCredentials {
  /** The service's address. */
  url: string;
}

const service = "Google's push service";
const scope = 'https://www.googleapis.com/auth/firebase.messaging';
const passAnswer = z.object({ access_token: z.string(), expires_in: z.number() });

/** What all notices show to be let in, fetched once for as long as it holds. */
let latest: Pass | undefined;

/**
 * Holds the promise and not the text, so notices that come during a fetch wait for the same one.
 */
interface Pass {
  text: Promise<string>;
  /** In seconds, as the claims count it. */
  expires: number;
}

export async function pushThroughGoogle(google: GooglePush, push: OutgoingPush, patience: number): Promise<void> {
  const { token, title, text, badge, sound, payload, whose } = push;
  const android = { priority: 'high', notification: { notification_count: badge, sound } };
  const message = { token, notification: { title, body: text }, data: payload, android };
  const shown = validPass(google);
  const pass = await shown.text.catch((error) => {
    // Nothing was refused to the phone, so this isn't a `Refused`.
    throw new NotTaken(service, whose, `there is no pass for it. ${error.message}`);
  });
  try {
    await post({
      service,
      whose,
      patience,
      url: `${google.url}/v1/projects/${encodeURIComponent(google.project)}/messages:send`,
      headers: { ...json, authorization: `Bearer ${pass}` },
      body: JSON.stringify({ message }),
    });
  } catch (error) {
    // The service turned down the pass itself. This notice still fails; only later ones get a new
    // pass.
    if (error instanceof Refused && error.status === 401) forget(shown);
    throw error;
  }
}

function validPass(google: GooglePush): Pass {
  if (latest && latest.expires > nowInSeconds()) return latest;
  // Endless while the fetch runs, so that `validPass` hands it to others meanwhile. The answer
  // sets the real end: 3600 seconds received at 1000 give 4540, a minute early.
  const fetched: Pass = {
    expires: Number.POSITIVE_INFINITY,
    text: fetchPass(google).then(
      ({ access_token, expires_in }) => {
        // A notice may be on its way for a while.
        fetched.expires = nowInSeconds() + expires_in - 60;
        return access_token;
      },
      (error) => {
        // Otherwise the failed fetch, with its endless expiry, would be given to every later
        // notice.
        forget(fetched);
        throw error;
      },
    ),
  };
  latest = fetched;
  return fetched;
}

/** The next notice fetches another one. */
function forget(refused: Pass): void {
  // Several notices may fail with the same old pass. A late one mustn't drop the newer pass
  // fetched since.
  if (latest === refused) latest = undefined;
}

async function fetchPass({ account, key, tokenUrl }: GooglePush) {
  const iat = nowInSeconds();
  const claims = { iss: account, scope, aud: tokenUrl, iat, exp: iat + 3600 };
  const body = new URLSearchParams({
    grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
    assertion: signedClaims({ alg: 'RS256' }, claims, key),
  });
  const answer = await post({ service, whose: 'this server', url: tokenUrl, headers: form, body: body.toString() });
  // An answer of another shape throws here, and so counts as a failed fetch.
  return passAnswer.parse(JSON.parse(answer));
}
