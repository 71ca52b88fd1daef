/*
 * Checks that looking up a document by its id makes an observer depend on that id alone.
 */
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import type { Doc } from '../store/documents';
import { Documents } from './documents.client';

interface Note extends Doc {
  text: string;
}

test('a page that watches one document by its id isn’t told of changes to others', () => {
  const notes = new Documents<Note>('notes', async () => {});
  const add = (id: string, text: string) => notes.apply({ msg: 'added', collection: 'notes', id, fields: { text } });
  const seen: unknown[] = [];
  // Runs once at the start, which gives the first `undefined`. `b` and `c` don't run it again, and
  // the text `gone` fails the `$and`, which gives the last.
  const stop = autorun(() => seen.push(notes.findOne({ _id: 'a', $and: [{ text: { $ne: 'gone' } }] })?.text));
  add('b', 'other');
  add('a', 'first');
  add('c', 'another');
  add('a', 'gone');
  stop();
  expect(seen).toEqual([undefined, 'first', undefined]);
  expect(notes.find({ _id: 'c' }, { fields: { text: 1 } })).toEqual([{ _id: 'c', text: 'another' }]);
});
