/*
 * Pins down what stands in for a missing name: the phone number for players, shortened where
 * others read along, and the sign-in address for coaches.
 */
import { expect, test } from 'vitest';
import { reportedPlayer } from '../reports/reported-player';
import { coachNameOf, fullNameOf, listedNameOf, shortNames, withNumberEnd } from './roster';

const created = new Date();

test('a player without a name is shown by phone number, or by its last digits where others read along', () => {
  const player = { _id: 'leo', cellPhone: '2025550107', coach: 'ann', teams: [], created };
  const named = { ...player, lastName: 'Young' };
  // `shortNames` is built from both players, yet the nameless one still falls through to the
  // number.
  for (const called of [fullNameOf, listedNameOf, shortNames([player, named])]) {
    expect([called(player), called(named)]).toEqual(['(202) 555-0107', 'Young']);
  }
  expect(fullNameOf({ cellPhone: '+1 (202) 555-0107' })).toBe('(202) 555-0107');
  expect([player, named].map((one) => fullNameOf(withNumberEnd(one)))).toEqual(['…0107', 'Young']);
  // Searching the whole serialised record catches the full number in any field.
  expect(JSON.stringify(reportedPlayer(player))).not.toContain('2025550107');
  expect(fullNameOf(reportedPlayer(player))).toBe('…0107');
});

test('a coach who was invited without a name is shown by email address', () => {
  const coach = { _id: 'eve', created, username: 'eve@club.example', profile: { firstName: '' } };
  // The profile holds no phone either, so `fullNameOf` must yield an empty string before
  // `username` counts.
  expect(coachNameOf(coach)).toBe('eve@club.example');
  expect(coachNameOf({ ...coach, profile: { firstName: 'Eve' } })).toBe('Eve');
});
