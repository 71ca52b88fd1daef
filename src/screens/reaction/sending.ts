import { reactionResult as kind, type ReactionTimeDoc } from '../../model/reaction/reaction';
import { ReactionTime } from '../../model/reaction/reaction-time.client';
import { outbox } from '../../platform/outbox.client';
import { notify } from '../../ui/notice';

/** The result of a game waits on the device until the server has it. */

interface Result {
  id: string;
  averageMs: number;
}

outbox.handle<Result>(kind, {
  // A refused call returns `undefined`.
  send: async (result, { at }) => (await ReactionTime.complete({ ...result, recordedDate: at })) ?? false,
  refused: () => notify('Your reaction time could not be saved. Please tell your coach.', { duration: 15_000 }),
});

export const sendResult = (result: Result): void => outbox.put(kind, result);

/** The tests as they will be when the server has all results. Observable. */
export function withUnsentResults(tests: readonly ReactionTimeDoc[]): readonly ReactionTimeDoc[] {
  const results = new Map(outbox.waiting<Result>(kind).map(({ content, at }) => [content.id, { ...content, at }]));
  return tests.map((test) => {
    const result = results.get(test._id);
    return result ? { ...test, completed: true, averageMs: result.averageMs, recordedDate: result.at } : test;
  });
}
