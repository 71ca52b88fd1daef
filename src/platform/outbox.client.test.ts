/*
 * Checks that an outbox sends parcels in order, keeps them until they are settled, and decides
 * rightly between trying again, refusing and letting others pass. Each test gives it a storage in
 * memory and a sender whose answers it controls, then compares what was sent with what still
 * waits. Where pauses matter, fake timers run through them.
 */
import { expect, test, vi } from 'vitest';
import { Failure } from './failure';
import { Outbox } from './outbox.client';

/**
 * Two outboxes on the same one act like a page before and after a restart.
 */
function device() {
  const kept = new Map<string, string>();
  return {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
}

test('entries of a phone that a restart cut off are sent afterwards, in order, and kept until the server has them', async () => {
  const storage = device();
  const before = new Outbox(storage, 'outbox');
  // Never answers, as when the page is closed midway, so both parcels stay in storage.
  before.handle('answer', { send: () => new Promise(() => {}), refused: () => {} });
  // 4 goes before 2 so that sorting couldn't pass for keeping the order. The date has to survive
  // being stored as text.
  for (const answer of [4, 2]) before.put('answer', { answer, at: new Date(1000) });

  const after = new Outbox(storage, 'outbox');
  expect(after.waiting('answer')).toHaveLength(2);
  const arrived: unknown[] = [];
  after.handle('answer', { send: async (content) => void arrived.push(content), refused: () => {} });
  await vi.waitFor(() => expect(after.parcels).toEqual([]));
  expect(arrived).toEqual([
    { answer: 4, at: new Date(1000) },
    { answer: 2, at: new Date(1000) },
  ]);
  // A fresh outbox reads the storage itself, which shows that the parcels are gone there too.
  expect(new Outbox(storage, 'outbox').parcels).toEqual([]);
});

test('an entry that fails is sent again, and one that is refused is told and holds up no other', async () => {
  vi.useFakeTimers();
  try {
    const outbox = new Outbox(device(), 'outbox');
    // One end for each call of `send`: 'a' is interrupted and later refused with a reason, 'b'
    // arrives, and 'c' is refused by `false`, which carries no reason.
    const ends = [new Failure('interrupted'), new Failure('not-allowed', 'No'), undefined, false];
    const sent: string[] = [];
    const refused: unknown[] = [];
    outbox.handle<string>('tap', {
      send: async (name) => {
        sent.push(name);
        const end = ends.shift();
        if (end instanceof Failure) throw end;
        return end;
      },
      refused: (name, reason) => refused.push([name, reason]),
    });
    for (const name of ['a', 'b', 'c']) outbox.put('tap', name);
    await vi.advanceTimersByTimeAsync(0);
    expect(sent).toEqual(['a']);
    expect(outbox.waiting('tap')).toHaveLength(3);
    // The first pause. Then 'a' is sent again, and as its refusal settles it, 'b' and 'c' follow
    // without another pause.
    await vi.advanceTimersByTimeAsync(2000);
    expect(sent).toEqual(['a', 'a', 'b', 'c']);
    expect(refused).toEqual([
      ['a', 'No'],
      ['c', undefined],
    ]);
    expect(outbox.parcels).toEqual([]);
  } finally {
    vi.useRealTimers();
  }
});

test('an entry on which the server always fails is kept, and holds up the others for some minutes at most', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  try {
    const outbox = new Outbox(device(), 'outbox');
    const arrived: string[] = [];
    outbox.handle<string>('tap', {
      send: async (name) => {
        if (name === 'bad') throw new Failure(500, 'Internal server error');
        arrived.push(name);
      },
      refused: () => {},
    });
    for (const name of ['bad', 'a', 'b']) outbox.put('tap', name);
    // With pauses that double from 2 seconds, 'bad' is tried at 0, 2, 6, 14, 30 and 62 seconds,
    // and the others wait behind it.
    await vi.advanceTimersByTimeAsync(120_000);
    expect(arrived).toEqual([]);
    // The eighth failure, at 254 seconds, puts 'bad' last. After a pause of 256 seconds 'a' and
    // 'b' go out, at 510 seconds, well before the 600 reached here.
    await vi.advanceTimersByTimeAsync(480_000);
    expect(arrived).toEqual(['a', 'b']);
    expect(outbox.waiting('tap').map(({ content }) => content)).toEqual(['bad']);
  } finally {
    vi.useRealTimers();
    vi.restoreAllMocks();
  }
});

test('what one coach did on a shared device waits for that coach, and holds up nobody else', async () => {
  let userId = 'ann';
  const outbox = new Outbox(device(), 'outbox', () => userId);
  const sent: unknown[] = [];
  const refused = () => {};
  // No sender is known yet, so it only waits, marked with 'ann'.
  outbox.put('weight', 'of ann');
  userId = 'bob';
  outbox.handle('weight', { isPersonal: true, send: async (weight) => void sent.push(weight), refused });
  outbox.put('weight', 'of bob');
  await vi.waitFor(() => expect(outbox.parcels).toMatchObject([{ content: 'of ann' }]));
  expect(sent).toEqual(['of bob']);
  userId = 'ann';
  // Needed because this outbox asks for the user only when it works, and isn't told of a change.
  outbox.retryNow();
  await vi.waitFor(() => expect(sent).toEqual(['of bob', 'of ann']));
});
