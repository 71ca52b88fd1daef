/*
 * Tests the direct link between a coach's page and a gateway, and the signals that set it up
 * through the server. The first test uses two real browsers, one of which plays the gateway, and
 * waits for a reading on the data channel. The second needs no browser pages: bare clients send
 * offers and answers, and each is asked what has reached it. Both use the gateways inserted below,
 * one of the organisation zoo and one of nobody.
 */
import type { Browser, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { useBrowsers } from '../../../test/browser';
import { useClubs } from '../../../test/clubs';
import { scriptOf } from '../../../test/page-script';
import { WireClient } from '../../../test/wire';
import { newLogin } from '../../platform/accounts/logins.server';
import { launchChromium } from '../../platform/browser/chromium.server';
import { users } from '../people/records.server';
import { gateways } from './records.server';

const key = 'a key for gateways';
/** The two find each other on a machine that has no network, too. */
const loopback = ['--allow-loopback-in-peer-connection'];
/**
 * The server gets the same key that the played gateway sends, or it would not take it for one.
 */
const browsers = useBrowsers({ GATEWAY_KEY: key }, loopback);
useClubs();

let other: Browser;
beforeAll(async () => {
  other = await launchChromium(loopback);
  await gateways.insertMany([{ name: 'zoo gate', orgId: 'zoo' }, { name: 'free gate' }]);
});
// If the launch has failed there is no browser to close, and an error here would only add to the
// first.
afterAll(() => other?.close());
// A gateway page left over from a failed attempt would go on answering in the next one.
afterEach(() => Promise.all(other.contexts().map((context) => context.close())));

/**
 * Who may hear the microphone tells the other end its addresses. Otherwise the two look for each other by names, which a busy
 * machine doesn't always find.
 */
const permissions = ['microphone'];

/** Plays the gateway in a browser of its own: it answers each call, and tells its readings on the channel. */
async function startGateway(): Promise<Page> {
  const page = await other.newPage({ permissions });
  await page.goto(`${browsers.url()}/health`);
  // The function runs inside the page and can't reach the variables of this module, so the key is
  // handed in.
  await page.evaluate(async (secret) => {
    // The page has to come from the server itself, as the address of the socket is made from its
    // origin. Replacing "http" turns "https" into "wss", too.
    const socket = new WebSocket(`${location.origin.replace('http', 'ws')}/websocket`);
    const send = (message: object) => socket.send(JSON.stringify(message));
    const known = { gatewayName: 'zoo gate', key: secret };
    let calls = 0;
    const tell = (said: object) =>
      send({ msg: 'method', id: `${++calls}`, method: 'webRTCProxy', params: [{ ...known, ...said }] });
    let peer: RTCPeerConnection;
    // Messages are taken strictly one after the other. A candidate that overtook
    // `setRemoteDescription` would be refused by the connection.
    const steps = { last: Promise.resolve() };
    const take = async ({ transactionId, offer, icecandidate }: Record<string, string>) => {
      if (icecandidate) return peer.addIceCandidate(JSON.parse(icecandidate));
      if (!offer) return;
      peer = new RTCPeerConnection();
      peer.onicecandidate = ({ candidate }) =>
        candidate && tell({ transactionId, type: 'icecandidate', icecandidate: JSON.stringify(candidate) });
      // Readings come one after the other. What is said as soon as the channel is open doesn't always reach the other end.
      peer.ondatachannel = ({ channel }) => {
        const tellReading = () => channel.readyState === 'open' && channel.send(JSON.stringify({ quad_left: 7 }));
        setInterval(tellReading, 100);
      };
      await peer.setRemoteDescription(JSON.parse(offer));
      // Without an argument the browser makes the fitting answer itself, which is possible only
      // once the offer is set.
      await peer.setLocalDescription();
      tell({ transactionId, type: 'answer', answer: JSON.stringify(peer.localDescription) });
    };
    const early: Record<string, string>[] = [];
    socket.onopen = () => send({ msg: 'connect', version: '1', support: ['1'] });
    // Waits for the subscription to be ready. A page that called earlier might not be heard.
    await new Promise<void>((resolve) => {
      socket.onmessage = ({ data }) => {
        const { msg, fields } = JSON.parse(data);
        if (msg === 'connected') send({ msg: 'sub', id: 'calls', name: 'webRTCMessagesForGateways', params: [known] });
        if (msg === 'ready') resolve();
        if (msg === 'ping') send({ msg: 'pong' });
        if (msg !== 'added' || !fields) return;
        // A page tells its ways before its offer has left.
        early.push(fields);
        // Candidates wait in `early` until an offer is among them.
        if (!fields.offer && !peer) return;
        // The offer moves to the front and the others keep their order: candidate, candidate,
        // offer becomes offer, candidate, candidate.
        early.sort((a, b) => Number('offer' in b) - Number('offer' in a));
        for (const said of early.splice(0)) steps.last = steps.last.then(() => take(said));
      };
    });
  }, key);
  return page;
}

// Nobody looks after a direct link: on a busy machine the browsers now and then don't find each other at the first attempt.
const attempts = { timeout: 45_000, retry: 3 };

test('a coach’s page and a gateway of the organisation talk without the server', attempts, async () => {
  await startGateway();
  const page = await browsers.open({
    path: '/feedback',
    userId: 'ann',
    onOpen: (opened) => opened.context().grantPermissions(permissions),
  });
  await page.evaluate(await scriptOf('src/model/sensors/gateway-link.client.ts', 'gatewayLink'));
  // The code is a text because `gatewayLink` exists only in the page, where the script before has
  // put it. The first message settles the promise, and later readings change nothing.
  const heard = await page.evaluate(`new Promise((resolve) => {
    const link = new gatewayLink.WebRTCBrowserDDP({ gatewayName: 'zoo gate' });
    link.onData = resolve;
    link.createLocalOffer();
  })`);
  expect(JSON.parse(String(heard))).toEqual({ quad_left: 7 });
});

test('what pages and gateways tell each other reaches nobody else', async () => {
  const connect = () => WireClient.connect(`${browsers.url().replace('http', 'ws')}/websocket`);
  const coach = async (userId: string) => {
    const client = await connect();
    await client.call('login', { resume: (await newLogin(userId)).token });
    await client.subscribe('answers', 'webRTCAnswersFromGateways');
    return client;
  };
  const gateway = async (gatewayName: string, secret: string) => {
    const client = await connect();
    await client.subscribe('calls', 'webRTCMessagesForGateways', { gatewayName, key: secret });
    return client;
  };
  await users.updateOne({ _id: 'some' }, { $set: { 'profile.orgId': 'zoo' } });
  const [ann, bob, some] = [await coach('ann'), await coach('bob'), await coach('some')];
  const known = await gateway('zoo gate', key);
  const free = await gateway('free gate', key);
  const stranger = await gateway('zoo gate', 'another key');
  const heard = async (client: WireClient) => {
    // The answer to this call comes after what the server had already sent on the connection, so
    // nothing under way is missed. What the method does is of no interest.
    await client.call('sayHello123');
    return client.documents().flatMap((message) => {
      const { offer: said, answer: answered } = (message.msg === 'added' && message.fields) || {};
      return said ?? answered ?? [];
    });
  };

  // Ann and Bob use the same `transactionId`. That Bob hears no answer below can therefore not be
  // due to a different one.
  const offer = (client: WireClient, gatewayName: string, text: string, transactionId = 'one') =>
    client.call('webRTCProxy', { gatewayName, transactionId, type: 'offer', offer: text });
  await offer(ann, 'zoo gate', 'from ann');
  await offer(bob, 'zoo gate', 'from bob');
  await offer(some, 'zoo gate', 'from an assistant who sees some of the players around it', 'two');
  await offer(ann, 'free gate', 'to nobody’s gate');
  // Only Ann's offer to the gateway of her organisation arrives. Bob is not of zoo, the assistant
  // sees just some of the players, and the free gateway has no organisation to which a caller
  // could belong.
  expect([await heard(known), await heard(free), await heard(stranger)]).toEqual([['from ann'], [], []]);

  const answer = (client: WireClient, gatewayName: string, secret: string) =>
    client.call('webRTCProxy', { gatewayName, key: secret, transactionId: 'one', type: 'answer', answer: 'to ann' });
  // Neither a wrong key with the right name nor the right key with another gateway's name gets an
  // answer through to Ann.
  await answer(stranger, 'zoo gate', 'another key');
  await answer(free, 'free gate', key);
  expect(await heard(ann)).toEqual([]);
  await answer(known, 'zoo gate', key);
  expect([await heard(ann), await heard(bob)]).toEqual([['to ann'], []]);
});
