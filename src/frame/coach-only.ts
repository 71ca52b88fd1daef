import { pathOf } from '../model/routes';
import { account } from '../platform/server.client';
import { Kiosk } from './kiosk';
import type { Place } from './router';

/**
 * The login, which leads back, for who isn't signed in on a coach's page. The server that prints reports has a signature in
 * place of a login.
 */
export const loginFirst = (place: Place, isReport = false): string | undefined =>
  account.userId || (isReport && place.query.has('pdfSig')) ? undefined : pathOf('/coach/login', {}, { gt: place.url });

/** Where a visitor goes who may not see a coach's page now: to the login, or to the list of the kiosk. */
export const turnedAway = (place: Place, isReport = false): string | undefined =>
  loginFirst(place, isReport) ?? Kiosk.leave();
