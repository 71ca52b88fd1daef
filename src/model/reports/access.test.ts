/*
 * Runs `readerOf` as various callers and compares the id of the reader, or undefined for no
 * access. Signed-in people are told by `userId`; the server's printing browser has none and needs
 * both its user agent and the signature.
 */
import { expect, test } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { useSettingsOf } from '../../../test/settings';
import { useStore } from '../../../test/store';
import { runAs } from '../../platform/ddp/caller.server';
import { printerFor, readerOf } from './access.server';

useStore();
useClubs();
useSettingsOf({ PDF_SIGNATURE: 'a long secret' });

/**
 * Equals the `PDF_SIGNATURE` set above, so a case without it or with another value fails on the
 * signature alone.
 */
const pdfSig = 'a long secret';
const ofAnn = { teamId: 'lions', coachId: 'ann' };

// The printer gets no more than the person it names: bob is refused despite the right signature.
// If it names nobody, the coach of the report is the reader, hence "ann".
test.each([
  ['the coach', { userId: 'ann' }, ofAnn, 'ann'],
  ['an assistant, the head coach’s report', { userId: 'grouped' }, ofAnn, 'grouped'],
  ['an assistant, its own report', { userId: 'grouped' }, { ...ofAnn, coachId: 'grouped' }, 'grouped'],
  ['an assistant, another assistant’s report', { userId: 'grouped' }, { ...ofAnn, coachId: 'all' }, undefined],
  ['an assistant without access', { userId: 'none' }, ofAnn, undefined],
  ["another club's coach", { userId: 'bob' }, ofAnn, undefined],
  ["another club's coach, who calls the report its own", { userId: 'bob' }, { ...ofAnn, coachId: 'bob' }, undefined],
  ["the coach, a report of another club's team", { userId: 'ann' }, { ...ofAnn, teamId: 'dogs' }, undefined],
  ['nobody', {}, ofAnn, undefined],
  ['the printer for an assistant', { userAgent: printerFor('grouped') }, { ...ofAnn, pdfSig }, 'grouped'],
  ['the printer for somebody else', { userAgent: printerFor('bob') }, { ...ofAnn, pdfSig }, undefined],
  ['a printer that names nobody', { userAgent: 'Electron' }, { ...ofAnn, pdfSig }, 'ann'],
  ['a printer without the signature', { userAgent: printerFor('ann') }, ofAnn, undefined],
  ['a printer with an empty signature', { userAgent: printerFor('ann') }, { ...ofAnn, pdfSig: '' }, undefined],
  ['a printer with a wrong signature', { userAgent: printerFor('ann') }, { ...ofAnn, pdfSig: 'a long' }, undefined],
  ['another browser with the signature', { userAgent: 'Mozilla/5.0' }, { ...ofAnn, pdfSig }, undefined],
])('who may read a report: %s', async (_, who, report, reader) => {
  // Nobody is signed in unless `who` sets a `userId`, so the printer's cases get as far as the
  // check of the user agent.
  const caller = { userId: null, session: null, connectionId: 'any', address: '', signIn: () => {} };
  expect(await runAs({ ...caller, ...who }, () => readerOf(report))).toBe(reader);
});
