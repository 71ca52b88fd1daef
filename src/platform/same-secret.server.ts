import { createHash, timingSafeEqual } from 'node:crypto';

const digest = (text: string) => createHash('sha256').update(text).digest();

/** Whether somebody knows the secret, in a time that tells nothing of it. Where none is set nobody does. */
export const isSecret = (given: string | undefined, secret: string | undefined): boolean =>
  Boolean(given && secret) && timingSafeEqual(digest(given ?? ''), digest(secret ?? ''));
