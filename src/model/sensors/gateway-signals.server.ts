import { z } from 'zod';
import { id, optional, text } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Feed } from '../../platform/ddp/feed.server';
import { seesChoice } from '../people/access';
import { callingUser, signedIn } from '../people/access.server';
import { hasGatewayKey } from './gateway-key.server';
import { gateways } from './records.server';

/**
 * A coach's page and a gateway can talk without the server, once each has told the other through the server where it is. What
 * they say to that end is handed on and not looked at.
 */

/** An offer or an answer is a session description, a candidate one way to get there: each as JSON. */
const signal = {
  /** One attempt of one page: by it everybody knows what belongs together. */
  transactionId: optional(id),
  type: z.enum(['offer', 'answer', 'icecandidate']),
  offer: optional(text),
  answer: optional(text),
  icecandidate: optional(text),
  from: optional(text),
};
type Signal = z.output<z.ZodObject<typeof signal>>;

const toGateways = new Feed<Signal, string>('webRTCMessagesForGateways');
const toCoaches = new Feed<Signal, string>('webRTCAnswersFromGateways');

/** Who has called which gateway, the latest last. */
const calls = new Map<string, { userId: string; gatewayName: string }>();
const mostCalls = 10_000;

interface Passed extends Signal {
  gatewayName: string;
  key?: string | undefined;
}

function pass({ gatewayName, key: _key, ...said }: Passed): void {
  const { transactionId = '' } = said;
  const userId = callerId();
  if (userId) {
    const [oldest] = calls.keys();
    if (oldest !== undefined && calls.size >= mostCalls) calls.delete(oldest);
    calls.set(transactionId, { userId, gatewayName });
    return toGateways.send(said, gatewayName);
  }
  const call = calls.get(transactionId);
  if (call?.gatewayName === gatewayName) toCoaches.send(said, call.userId);
}

/**
 * A gateway by its key, a coach for the gateways of the own organisation. Nobody takes over another's call. A gateway tells
 * whoever calls it how all players around it are, so that an assistant who sees only some has what the server passes on.
 */
async function mayPass({ gatewayName, transactionId = '', key }: Passed): Promise<boolean> {
  const userId = callerId();
  if (!userId) return hasGatewayKey({ key });
  const [user, gateway] = await Promise.all([callingUser(), gateways.findOne({ name: gatewayName })]);
  const isOwn = (calls.get(transactionId)?.userId ?? userId) === userId;
  if (!isOwn || !user || seesChoice(user)) return false;
  return gateway?.orgId !== undefined && gateway.orgId === user.profile?.orgId;
}

export const gatewaySignalMethods = methods({
  webRTCProxy: { args: { gatewayName: id, key: optional(text), ...signal }, may: mayPass, run: pass },
});

export const gatewaySignalPublications = publications({
  webRTCMessagesForGateways: {
    args: { gatewayName: id, key: optional(text) },
    may: hasGatewayKey,
    run: ({ gatewayName }) => toGateways.where((wanted) => wanted === gatewayName),
  },
  webRTCAnswersFromGateways: {
    args: [],
    may: signedIn,
    run: () => {
      const userId = callerId();
      return toCoaches.where((called) => called === userId);
    },
  },
});
