/*
 * Links of a page talk to a real endpoint here, or to sockets made up by the test, while
 * connections break, hang or open slowly. Most tests about calls work the same way: close the
 * gate, start a call, wait until `begun` counts it, break the link, and open the gate again. The
 * count then tells whether the work ran a second time. Counts and notes aren't cleared by this
 * code between tests, so tests name their work and owners with new ids. What a test leaves behind
 * in timers, mocks, gate and links is put right after it.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { autorun, when } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { newId } from '../ids';
import { collection } from '../store/collection.server';
import type { Doc } from '../store/documents';
import { id, longText, number, text } from './arguments.server';
import { caller, callerId } from './caller.server';
import { methods, publications } from './contract.server';
import { Feed } from './feed.server';
import { Link, type LinkOptions } from './link.client';
import { remoteMethods } from './remote.client';

interface Note extends Doc {
  owner: string;
  text: string;
}

const notes = collection<Note>('notes');
const shouts = new Feed<{ text: string }, string>('shouts');
const anyone = () => true;

/** How often each named piece of work began, and what holds it up. */
const begun: Record<string, number> = {};
let gate: Promise<void> = Promise.resolve();
/**
 * Counts before it waits, so a test can see that work has begun while the gate still holds it. It
 * waits for the gate that is there at that moment: replacing `gate` later doesn't free it, only
 * opening the old one does.
 */
async function begin(name: string): Promise<string> {
  begun[name] = (begun[name] ?? 0) + 1;
  await gate;
  return name;
}

/**
 * Weak references to the answers that the server made: they tell whether something still holds an
 * answer without holding it themselves.
 */
const books: WeakRef<object>[] = [];
setFlagsFromString('--expose-gc');
/**
 * The flag adds `gc` to contexts that are created after it was set, which is why the function is
 * fetched from a new one.
 */
const collectGarbage = runInNewContext('gc') as () => void;

const table = methods({
  login: {
    args: [id],
    may: anyone,
    // The session follows from the user alone, so a link that signs in again after a break names
    // the same one as before.
    run: (userId) => caller()?.signIn({ userId, session: `${userId}'s` }),
    again: true,
  },
  whoAmI: { args: [], may: anyone, run: () => callerId() },
  add: { args: { owner: text, text }, may: anyone, run: (note) => notes.insert(note) },
  once: { args: [id], may: anyone, run: begin },
  harmless: { args: [id], may: anyone, run: begin, again: true },
  remove: { args: [id], may: anyone, run: begin, again: 'unless answered' },
  /** Its rule takes its time. */
  judged: { args: [id], may: async (name) => (await begin(`rule ${name}`)) !== '', run: begin },
  book: {
    args: [id, number],
    may: anyone,
    run: async (name, length) => {
      const pages = { text: 'x'.repeat(length) };
      books.push(new WeakRef(pages));
      await begin(name);
      return pages;
    },
  },
  /** Changes what a publication has decided by. */
  point: {
    args: [id, text],
    may: anyone,
    run: (_id, owner) => {
      // Not awaited: the call is counted, but the change goes ahead even when the gate is closed.
      void begin(`point ${_id}`);
      return notes.updateOne({ _id }, { $set: { text: owner } });
    },
  },
  echo: { args: [longText], may: anyone, run: (words) => words.length },
});

const served = useEndpoint({
  methods: [table],
  publications: [
    publications({
      notesOf: {
        args: [text],
        may: anyone,
        run: async (owner) => {
          await begin(`notesOf ${owner}`);
          return notes.live({ owner });
        },
      },
      textsOf: { args: [text], may: anyone, run: (owner) => notes.live({ owner }, { fields: { text: 1 } }) },
      myNotes: { args: [], may: () => callerId() !== null, run: () => notes.live({ owner: callerId() ?? '' }) },
      /** Decides by a note what it shows. */
      notesAbout: {
        args: [id],
        may: anyone,
        // Reads the note before it waits at the gate. When it is held up, it has already decided
        // by the note's text at that time, and only the answer is late.
        run: async (subject) => {
          const owner = (await notes.get(subject))?.text ?? '';
          await gate;
          return notes.live({ owner });
        },
      },
      loudShouts: { args: [], may: anyone, run: () => shouts.where((text) => text.endsWith('!')) },
    }),
  ],
});
useStore();

const links: Link[] = [];
// Runs after a failed test too, which may have stopped with faked timers or a closed gate.
// `splice` empties the list, so no link is closed again after the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  gate = Promise.resolve();
  for (const link of links.splice(0)) link.close();
});

/**
 * `sockets` gets each socket that the link opens, the latest at the end, so its length counts the
 * tries. The options come last and can replace `open`; the list then stays empty, and the test has
 * to keep its own.
 */
function openLink(options: Partial<LinkOptions> = {}) {
  const sockets: WebSocket[] = [];
  const link = new Link({
    url: served.url(),
    open: (url) => {
      const socket = new WebSocket(url);
      sockets.push(socket);
      return socket as unknown as globalThis.WebSocket;
    },
    ...options,
  });
  links.push(link);
  return { link, sockets, server: remoteMethods<typeof table>(() => link) };
}

/** Holds up the work that begins from now on, until the returned function is called. */
function closeGate(): () => void {
  // A promise runs its function at once, so `open` is already the real one when it is returned.
  let open = () => {};
  gate = new Promise((resolve) => {
    open = resolve;
  });
  return open;
}

/** Breaks all links, has something happen while nobody is connected, and waits until the link is back. */
async function duringBreak(link: Link, happen: () => Promise<unknown> = async () => {}): Promise<void> {
  served.breakLinks();
  // The link has to notice the break first: otherwise what happens next could still go over the
  // old socket, and the last wait would end at once.
  await when(() => !link.connected);
  await happen();
  await when(() => link.connected);
}

test('the changes of a call are on the page before its answer', async () => {
  const { link, server } = openLink();
  const owner = newId();
  await when(() => link.subscribe('notesOf', owner).ready);
  const _id = (await server.add({ owner, text: 'first' })) as string;
  expect(link.documents('notes').get(_id)).toEqual({ _id, owner, text: 'first' });
});

test('documents that outlast a broken link never leave the page, and are not drawn again', async () => {
  const { link } = openLink();
  const owner = newId();
  const kept = await notes.insert({ owner, text: 'kept' });
  const removed = await notes.insert({ owner, text: 'removed' });
  // The two send a note in parts, the second of which comes later.
  await when(() => link.subscribe('textsOf', owner).ready);
  await when(() => link.subscribe('notesOf', owner).ready);

  const seen: string[][] = [];
  const drawn = vi.fn();
  const stops = [
    autorun(() => seen.push(link.documents('notes').ids())),
    autorun(() => drawn(link.documents('notes').get(kept))),
  ];
  await duringBreak(link, async () => {
    await notes.remove({ _id: removed });
    await notes.insert({ owner, text: 'new' });
  });
  // Two ids are the kept note and the new one: the new one has come, and the removed one has left.
  await when(
    () =>
      link.documents<Note>('notes').find({ text: 'new' }).length === 1 && link.documents('notes').ids().length === 2,
  );
  for (const stop of stops) stop();
  // The first run of each `autorun` counts too, so a single drawing means that the kept note
  // didn't change after that, though it was sent again on the new link.
  expect(seen.filter((ids) => !ids.includes(kept))).toEqual([]);
  expect(drawn).toHaveBeenCalledOnce();
});

test('each new link signs in before anything else', async () => {
  const userId = newId();
  const note = await notes.insert({ owner: userId, text: 'mine' });
  const { link, server } = openLink({ login: () => [userId] });
  expect(await server.whoAmI()).toBe(userId);
  await when(() => link.subscribe('myNotes').ready);

  const seen: boolean[] = [];
  const stop = autorun(() => seen.push(link.documents('notes').get(note) !== undefined));
  let answer: Promise<unknown> | undefined;
  await duringBreak(link, async () => {
    // Asked while nobody is connected, so it travels on the new link. It names the user only if
    // the login went ahead of it.
    answer = server.whoAmI();
  });
  expect(await answer).toBe(userId);
  stop();
  // `myNotes` refuses whoever isn't signed in. Had it been asked for before the login, the note
  // would have left the page, and a `false` would stand here.
  expect(seen).toEqual([true]);
});

test('a call whose end the server does not know runs again only where that does no harm', async () => {
  // Whoever signs in during the break is somebody else, for whom no answer is kept.
  let userId: string | undefined;
  const login = () => (userId ? [userId] : undefined);
  const { link, server } = openLink({ login });
  await when(() => link.connected);
  const openGate = closeGate();
  const [one, other, third] = [newId(), newId(), newId()];
  const harmless = server.harmless(other);
  await vi.waitFor(() => expect(begun[other]).toBe(1));
  const next = openLink({ login });
  const removing = next.server.remove(third);
  await vi.waitFor(() => expect(begun[third]).toBe(1));
  const last = openLink({ login });
  const once = last.server.once(one);
  await vi.waitFor(() => expect(begun[one]).toBe(1));
  // Set before the links break, so the new ones sign in as a user, while the calls were made by
  // strangers.
  userId = newId();
  served.breakLinks();
  openGate();
  await expect(once).rejects.toMatchObject({ error: 'interrupted' });
  expect([await harmless, await removing]).toEqual([other, third]);
  // `harmless` and `remove` ran a second time, as their `again` allows. `once` has no `again` and
  // failed as interrupted instead.
  expect([begun[one], begun[other], begun[third]]).toEqual([1, 2, 2]);
});

test.each([
  ['once', 'a user'],
  ['remove', 'a user'],
  ['once', 'a stranger'],
] as const)(
  'a call that must not run twice is answered on the next link, to whoever made it: %s, of %s',
  async (method, whose) => {
    const userId = newId();
    const { link, server } = openLink({ login: () => (whose === 'a user' ? [userId] : undefined) });
    await when(() => link.connected);
    const openGate = closeGate();
    const subject = newId();
    const once = server[method](subject);
    await vi.waitFor(() => expect(begun[subject]).toBe(1));
    await duringBreak(link);
    // Opened only when the new link is there, so the work ends after the link that asked for it
    // has gone. A count of 1 shows that the answer is from that first run.
    openGate();
    expect(await once).toBe(subject);
    expect(begun[subject]).toBe(1);
  },
);

test('a call is answered on the next link however many another user makes meanwhile', async () => {
  const [userId, another] = [newId(), newId()];
  const [own, other] = [openLink({ login: () => [userId] }), openLink({ login: () => [another] })];
  await when(() => own.link.connected && other.link.connected);
  const openGate = closeGate();
  const subject = newId();
  const removing = own.server.remove(subject);
  await vi.waitFor(() => expect(begun[subject]).toBe(1));
  // Eleven rounds of 100 calls, 1100 in all, each round answered before the next is sent.
  for (let call = 0; call < 1100; call += 100) {
    await Promise.all(Array.from({ length: 100 }, () => other.server.echo('x')));
  }
  await duringBreak(own.link);
  openGate();
  expect(await removing).toBe(subject);
  expect(begun[subject]).toBe(1);
});

test('a call that comes while the link is closing is sent on the next one', async () => {
  const { link, server, sockets } = openLink();
  await when(() => link.connected);
  // From here the socket is closing, no longer open, so `Line` refuses to send on it and says so.
  // The call has to be kept for the next socket instead of being lost.
  sockets[0]?.close();
  const subject = newId();
  expect(await server.once(subject)).toBe(subject);
});

test('a call runs once, also when the client asks for it while its rule still decides', async () => {
  const userId = newId();
  const { link, server } = openLink({ login: () => [userId] });
  await when(() => link.connected);
  const openGate = closeGate();
  const subject = newId();
  const judged = server.judged(subject);
  await vi.waitFor(() => expect(begun[`rule ${subject}`]).toBe(1));
  await duringBreak(link);
  // Time for the repeated call to reach the server while the rule of the first still waits at the
  // gate.
  await pause(100);
  openGate();
  expect(await judged).toBe(subject);
  expect(begun[subject]).toBe(1);
});

test('a long answer is not kept for a client that may ask for it: a few would fill the memory', async () => {
  const userId = newId();
  const { link, server } = openLink({ login: () => [userId] });
  await when(() => link.connected);
  await server.book('short', 10);
  await server.book('long', 1_000_000);
  // Collects again on each try, since whatever holds the long answer may let go of it a moment
  // later. The short one, made first, has to survive this, which shows that short answers are
  // kept.
  await vi.waitFor(async () => {
    await server.whoAmI();
    collectGarbage();
    expect(books.map((book) => book.deref() !== undefined)).toEqual([true, false]);
  });

  const openGate = closeGate();
  const long = server.book(userId, 1_000_000);
  await vi.waitFor(() => expect(begun[userId]).toBe(1));
  await duringBreak(link);
  openGate();
  // The answer was too long to keep, and `book` may not run twice, so all that is left is to tell
  // the caller that it was interrupted.
  await expect(long).rejects.toMatchObject({ error: 'interrupted' });
});

test('a page that has gathered a thousand calls without a network gets them all through', async () => {
  const { link, server } = openLink();
  const openGate = closeGate();
  const names = Array.from({ length: 1100 }, () => newId());
  let answers: Promise<unknown>[] = [];
  // The calls are made but not awaited, as no answer can come before the link is back and the gate
  // is open.
  await duringBreak(link, async () => {
    answers = names.map((name) => server.harmless(name));
  });
  await vi.waitFor(() => expect(begun[names[0] ?? '']).toBe(1));
  // The server has heard by now what the page has sent first.
  expect(await openLink().server.whoAmI()).toBeNull();
  openGate();
  expect(await Promise.all(answers)).toEqual(names);
  // The set holds one number for all 1100 names: none was lost, and none ran twice.
  expect(new Set(names.map((name) => begun[name]))).toEqual(new Set([1]));
});

test('a call whose answer came before the link broke ends with that answer, once its changes are here', async () => {
  const { link } = openLink();
  const owner = newId();
  const subject = await notes.insert({ owner: 'nobody', text: 'nobody' });
  await when(() => link.subscribe('notesAbout', subject).ready);
  await notes.insert({ owner, text: 'about' });

  const openGate = closeGate();
  const result = vi.fn();
  // The publication decides again, which the gate holds up: until then the call has an answer, but not its changes.
  const call = link.call('point', subject, owner).then(result);
  await vi.waitFor(() => expect(begun[`point ${subject}`]).toBe(1));
  // That nothing has happened can only be seen after some time, here enough for the answer to
  // arrive and still be withheld.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(result).not.toHaveBeenCalled();
  await duringBreak(link);
  openGate();
  await call;
  expect(result).toHaveBeenCalledWith(1);
  // `point` has no `again`, so the 1 that it resolves with, the number of updated notes, is the
  // answer from before the break.
  expect(begun[`point ${subject}`]).toBe(1);
  expect(link.documents<Note>('notes').find({ owner })).toHaveLength(1);
});

test('equal subscriptions of a page are sent as one, which ends with its last user', async () => {
  const { link } = openLink();
  const owner = newId();
  await notes.insert({ owner, text: 'shared' });
  const first = link.subscribe('notesOf', owner);
  const second = link.subscribe('notesOf', owner);
  await when(() => first.ready && second.ready);
  first.stop();
  // A second stop of the same subscription must not count, or it would end the one that `second`
  // still uses.
  first.stop();
  // Another one takes over before the last has gone for good.
  second.stop();
  const third = link.subscribe('notesOf', owner);
  // Long enough for an end that was only put off to come after all and take the third subscription
  // with it. The last 1 in the list says that the server was asked once for all three.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect([third.ready, link.documents('notes').ids().length, begun[`notesOf ${owner}`]]).toEqual([true, 1, 1]);
  third.stop();
  await when(() => link.documents('notes').ids().length === 0);
});

test('a refused subscription says why', async () => {
  const { link } = openLink();
  const subscription = link.subscribe('nothing');
  await when(() => subscription.failure !== undefined);
  expect(subscription).toMatchObject({ ready: false, failure: { error: 404 } });
});

test('a call that is too long fails alone', async () => {
  const { link, server, sockets } = openLink();
  await when(() => link.connected);
  // `é` takes two bytes in UTF-8: 6,000,000 bytes are refused and 4,000,000 pass, though the
  // answer counts 2,000,000 signs. A single socket shows that the refusal didn't cost the link.
  await expect(server.echo('é'.repeat(3_000_000))).rejects.toMatchObject({ error: 413 });
  expect(await server.echo('é'.repeat(2_000_000))).toBe(2_000_000);
  expect(sockets).toHaveLength(1);
});

test('the items of a live feed are heard as they pass, and not kept', async () => {
  const { link } = openLink();
  const heard: unknown[] = [];
  const stopHearing = link.onFeed('shouts', (shout) => heard.push(shout));
  const subscription = link.subscribe('loudShouts');
  await when(() => subscription.ready);
  const shout = async (...all: string[]) => {
    for (const words of all) shouts.send({ text: words }, words);
    // The answer comes on the same link after the items, so whatever was sent to this client has
    // been heard by then.
    await link.call('whoAmI');
  };
  await shout('one!', 'two', 'three!');
  expect(heard).toEqual([{ text: 'one!' }, { text: 'three!' }]);
  await duringBreak(link, () => notes.count());
  // The link may be back before its subscription is, and an item sent in between is gone for good.
  // So it shouts until one is heard, and what follows compares with the count so far.
  await vi.waitFor(async () => {
    await shout('four!');
    expect(heard).toContainEqual({ text: 'four!' });
  });
  const before = heard.length;
  stopHearing();
  await shout('five!');
  expect(heard).toHaveLength(before);
  expect(link.documents('shouts').ids()).toEqual([]);
});

test('the link waits longer and longer for a server that is away, and finds it again', async () => {
  // Makes the random factor 0.5 + 0.5 = 1, so that the pauses are exact.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const { link, sockets } = openLink();
  await when(() => link.connected);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await Promise.all([served.stop(), when(() => !link.connected)]);
  // Each pause doubles the last one: after 16,000 would come 32,000, which is cut to 30,000 and
  // stays there.
  for (const pause of [500, 1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]) {
    const tries = sockets.length;
    vi.advanceTimersByTime(pause - 1);
    expect(sockets).toHaveLength(tries);
    vi.advanceTimersByTime(1);
    expect(sockets).toHaveLength(tries + 1);
    // The connection itself fails in real time, and the next pause begins only after that.
    await new Promise((resolve) => sockets.at(-1)?.once('close', resolve));
  }
  await served.start();
  expect([link.connected, link.everConnected]).toEqual([false, true]);
  // The timers are still faked, so no further try would come by itself.
  link.retryNow();
  await when(() => link.connected);
});

test('a page that opens doesn’t wait for the greeting before it asks, but keeps what must not come twice until then', async () => {
  const sent: string[] = [];
  const socket = {
    readyState: 1,
    OPEN: 1,
    // Notes the method of a call, and the kind of any other message.
    send: (text: string) => sent.push(JSON.parse(text).method ?? JSON.parse(text).msg),
    close: () => {},
  } as unknown as globalThis.WebSocket;
  const { link, server } = openLink({ open: () => socket, login: () => [newId()] });
  link.subscribe('notesOf', 'ann');
  void server.once(newId());
  socket.onopen?.(new Event('open'));
  link.subscribe('notesOf', 'bob');
  // Both subscriptions go out before the greeting, the one made before the socket opened and the
  // one made after. `once` is missing until the server has answered.
  expect(sent).toEqual(['connect', 'login', 'sub', 'sub']);
  socket.onmessage?.({ data: '{"msg":"connected","session":"1"}' } as MessageEvent);
  expect(sent.slice(4)).toEqual(['once']);
});

test('a link that takes half a minute to open is not given up for good, nor when somebody looks at the page', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const sockets: { readyState: number; OPEN: 1; onopen?: () => void; send: () => void; close: () => void }[] = [];
  const { link } = openLink({
    open: () => {
      const ignored = () => {};
      const socket: (typeof sockets)[number] = { readyState: 0, OPEN: 1, send: ignored, close: ignored };
      sockets.push(socket);
      setTimeout(() => {
        socket.readyState = 1;
        socket.onopen?.();
      }, 30_000);
      return socket as unknown as globalThis.WebSocket;
    },
  });
  const isOpen = () => sockets.at(-1)?.readyState === 1;
  // The first socket is given up after 10 seconds, the second after 20, and the third may take 40,
  // so it opens after its 30. The bound of nine ends the loop if the patience doesn't grow.
  while (!isOpen() && sockets.length < 9) vi.advanceTimersByTime(1000);
  expect(sockets).toHaveLength(3);
  link.retryNow();
  // The socket took 30 seconds to open, so the link now waits twice that for an answer. With the
  // usual 4 seconds it would be given up here, and a fourth socket would follow.
  vi.advanceTimersByTime(9000);
  expect(sockets).toHaveLength(3);
});

test('a link that has gone dead is given up, and a new one opened', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const { link, sockets } = openLink();
  await when(() => link.connected);
  sockets[0]?.pause();
  // After 20,000 of silence the link asks, and after 10,000 more without an answer it gives up: at
  // 29,000 it still waits, at 30,000 it is over.
  vi.advanceTimersByTime(29_000);
  expect(link.connected).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(link.connected).toBe(false);
  // The first pause lies between 250 and 750, whatever the random factor.
  vi.advanceTimersByTime(1000);
  await when(() => link.connected);
  expect(sockets).toHaveLength(2);

  // The device says that its network is gone. A server on the device itself answers, and may soon take its time again.
  const heard = () => new Promise((resolve) => sockets[1]?.once('message', resolve));
  link.retryNow(1000);
  // Questions go out at 0, 1000, 2000 and 3000. The last answer comes when the 3000 of doubt are
  // over, so the link returns to its usual 20,000 of silence and outlasts the 5000 that follow.
  for (let second = 0; second < 4; second++) {
    await heard();
    vi.advanceTimersByTime(1000);
  }
  sockets[1]?.pause();
  vi.advanceTimersByTime(5000);
  expect(link.connected).toBe(true);
  sockets[1]?.resume();

  // This time it is gone, and one more answer was already on its way.
  link.retryNow(1000);
  await heard();
  sockets[1]?.pause();
  // The one answer brings another question after 1000, and that question is given 1000 more: the
  // link ends at 2000, not before.
  vi.advanceTimersByTime(1000);
  expect(link.connected).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(link.connected).toBe(false);
});
