import { remote } from '../../platform/server.client';
import type { sessionMethods } from './session-log.server';

/** The training that the coach logs by hand. */
export const Session = remote<typeof sessionMethods>();
