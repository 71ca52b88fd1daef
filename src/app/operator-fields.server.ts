/*
 * Maps the name of a field to the way its words are read and its value is stored. A caller passes
 * the words to `read`, takes `undefined` as a refusal, and gives the value to `write` with the id
 * of a record. `null` skips `read` and removes the field.
 */
import { orgs, players, teams } from '../model/people/records.server';
import type { Collection } from '../platform/store/collection.server';
import type { Doc, Modifier, Selector } from '../platform/store/documents';

/** What stands in a record, and neither a screen nor a device writes there. */
interface Field {
  usage: string;
  /** What the words mean, and nothing when they mean nothing. */
  read: (words: string) => unknown;
  /** Returns how many records have the id. `null` takes the field away. */
  write: (id: string, value: unknown) => Promise<number>;
}

/**
 * Binds a collection and a dotted path, and leaves the id and the value for later.
 * 'externalDevices.hr' reaches into a nested object and leaves its neighbours alone.
 */
const writing =
  <T extends Doc>(records: Collection<T>, path: string): Field['write'] =>
  (_id, value) => {
    const modifier = value === null ? { $unset: { [path]: 1 } } : { $set: { [path]: value } };
    return records.updateOne({ _id } as Selector<T>, modifier as Modifier<T>);
  };

/**
 * Number('') is 0, so blank words are sorted out first: '4.5' gives 4.5, while ' ', 'high' and
 * 'Infinity' give undefined.
 */
const numberIn = (words: string) => (words.trim() && Number.isFinite(Number(words)) ? Number(words) : undefined);

export const fields: Readonly<Record<string, Field>> = {
  'heart-strap': {
    usage: "the name that a player's heart strap gives itself",
    read: (words) => words.trim() || undefined,
    write: writing(players, 'externalDevices.hr'),
  },
  'cadence-curve': {
    usage: "a,b,c: a player's speed in centimetres a second is a + b·x + c·x² at x steps a minute",
    read: (words) => {
      // Exactly three numbers pass: '1,2' leaves `three` undefined, and '1,2,3,4' leaves one in
      // `others`. Comparing with undefined lets a coefficient be 0.
      const [one, two, three, ...others] = words.split(',').map(numberIn);
      const isWhole = one !== undefined && two !== undefined && three !== undefined && others.length === 0;
      return isWhole ? { one, two, three } : undefined;
    },
    write: writing(players, 'biometrics.coefficients'),
  },
  'links-only': {
    usage: "true or false: an organization's reports go out as links, without files",
    read: (words) => ({ true: true, false: false })[words],
    write: writing(orgs, 'enforceReportLinksOnly'),
  },
  'team-order': {
    usage: "a number: where a team stands among its coach's teams",
    read: numberIn,
    write: writing(teams, 'teamOrder'),
  },
};
