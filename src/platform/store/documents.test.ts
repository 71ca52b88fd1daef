/*
 * Checks that `arrange` clones documents before a dotted exclusion such as `stats.risk` cuts into
 * their nested objects.
 */
import { expect, test } from 'vitest';
import { arrange } from './documents';

test('leaving out a part of a document changes nothing for others who hold it', () => {
  const team = { _id: 'lions', stats: { load: 4, risk: 2 } };
  expect(arrange([team], { fields: { 'stats.risk': 0 } })).toEqual([{ _id: 'lions', stats: { load: 4 } }]);
  expect(team.stats).toEqual({ load: 4, risk: 2 });
});
