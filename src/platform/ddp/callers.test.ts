/*
 * Floods a served endpoint over real wire clients and counts how many calls and subscription runs
 * get a place at once. Calls to the work methods record their caller in `running` and then hang on
 * a promise whose resolver waits in `ends`, so a test can look at a standstill before `answersOf`
 * releases them. Publication runs end by themselves and are counted in `deciding`. These variables
 * are shared by the tests, so the tests can't run side by side.
 */
import { setImmediate } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { becoming, clientOf } from '../../../test/people';
import { useEndpoint, WireClient } from '../../../test/wire';
import { log } from '../log.server';
import { publish } from '../store/changes.server';
import { noteRead } from '../store/reads.server';
import { caller, callerId } from './caller.server';
import { makeWay } from './callers.server';
import { methods, publications } from './contract.server';

const anyone = () => true;
let running: string[] = [];
const deciding = { now: 0, most: 0, ended: 0 };
const ends: (() => void)[] = [];

/** Runs until the test ends it. */
const work = () => {
  // Noted at the start and not removed at the end: the list first shows how many got a place, and
  // later how many ran in all.
  running.push(callerId() ?? 'nobody');
  return new Promise<void>((end) => ends.push(end));
};

const served = useEndpoint({
  methods: [
    becoming,
    methods({
      work: { args: [], may: anyone, run: work, unblock: true },
      workOutside: {
        args: [],
        may: anyone,
        run: () => {
          // Gives the place back before the wait begins; after it, the call would keep its place
          // until the test ends it.
          makeWay();
          return work();
        },
        unblock: true,
      },
      showKey: {
        args: [],
        may: anyone,
        run: () => {
          Object.assign(caller() ?? {}, { isGateway: true });
        },
      },
    }),
  ],
  publications: [
    publications({
      /** Decides by something that may change, and takes a moment. */
      forecast: {
        args: [],
        may: anyone,
        run: async () => {
          noteRead({ collection: { name: 'weather' }, selector: { _id: 'today' } });
          deciding.now++;
          deciding.most = Math.max(deciding.most, deciding.now);
          // Lets other runs begin before this one ends; without a wait in between, `most` would
          // stay at 1.
          await setImmediate();
          deciding.now--;
          deciding.ended++;
          return [];
        },
      },
    }),
  ],
});
const told = vi.spyOn(log, 'info').mockImplementation(() => {});

beforeEach(() => {
  running = [];
});

/** Ends all work, also what only begins then, until the calls are answered. */
async function answersOf<T>(calls: readonly Promise<T>[]): Promise<T[]> {
  // Once isn't enough: calls that wait for a place add their `end` only after earlier ones have
  // left.
  const ending = setInterval(() => {
    for (const end of ends.splice(0)) end();
  }, 1);
  return Promise.all(calls).finally(() => clearInterval(ending));
}

const linksOf = (userId: string, count: number) =>
  Promise.all(Array.from({ length: count }, () => clientOf(served.url(), userId)));
const callOn = (links: readonly WireClient[], method: string, each: number) =>
  links.flatMap((link) => Array.from({ length: each }, () => link.call(method)));

test('an account has ten calls running on all its links together, others begin at once, and all are answered', async () => {
  const flood = callOn(await linksOf('eve', 30), 'work', 5);
  const call = (await clientOf(served.url(), 'ann')).call('work');
  await vi.waitFor(() => expect(running).toContain('ann'));
  // Of 30 × 5 = 150 calls 10 run and 140 wait, though each link alone has fewer than ten.
  expect(running.filter((name) => name === 'eve')).toHaveLength(10);
  expect(told.mock.calls).toEqual([['The user eve has more than 20 calls waiting']]);
  for (const { error } of await answersOf([...flood, call])) expect(error).toBeUndefined();
  expect(running).toHaveLength(151);
});

test('the calls of sixty phones in one network take turns, and a gateway among them counts by itself', async () => {
  const phones = await Promise.all(Array.from({ length: 60 }, () => WireClient.connect(served.url())));
  const gateway = phones[0] as WireClient;
  // Must be answered first, as the owner is worked out anew for each call from `isGateway`.
  await gateway.call('showKey');
  const calls = callOn(phones.slice(1), 'work', 1);
  // 59 phones call, 40 get a place and 19 wait; the gateway's call then makes 41.
  await vi.waitFor(() => expect(running).toHaveLength(40));
  const own = gateway.call('work');
  await vi.waitFor(() => expect(running).toHaveLength(41));
  await answersOf([...calls, own]);
  expect(running).toHaveLength(60);
});

test('calls that wait for a mail server or the like keep none of their account’s others waiting', async () => {
  const links = await linksOf('ann', 2);
  const outside = callOn(links, 'workOutside', 10);
  await vi.waitFor(() => expect(running).toHaveLength(20));
  const others = callOn(links, 'work', 1);
  await vi.waitFor(() => expect(running).toHaveLength(22));
  await answersOf([...outside, ...others]);
});

test('of hundreds of subscriptions that one change is about some decide again at a time, and all in the end', async () => {
  const [ann] = (await linksOf('ann', 1)) as [WireClient];
  await Promise.all(Array.from({ length: 500 }, (_, id) => ann.subscribe(`${id}`, 'forecast')));
  // Subscribing has already run each publication once, so those 500 runs must not count.
  Object.assign(deciding, { most: 0, ended: 0 });
  publish([{ collection: 'weather', id: 'today', after: { _id: 'today' } }]);
  await vi.waitFor(() => expect(deciding.ended).toBe(500));
  expect(deciding.most).toBe(50);
});
