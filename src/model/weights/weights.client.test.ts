/*
 * Runs the browser's weight module against a real endpoint, from method calls to the documents
 * that a subscription brings back.
 */
import { when } from 'mobx';
import { beforeAll, expect, test, vi } from 'vitest';
import { useClubs } from '../../../test/clubs';
import { stubPage } from '../../../test/page';
import { useStore } from '../../../test/store';
import { useEndpoint } from '../../../test/wire';
import { weightMethods, weightPublications } from './weights.server';

const served = useEndpoint({ methods: [weightMethods], publications: [weightPublications] });
useStore();
useClubs();

// The function returned here is run by Vitest after the tests and removes the stubs.
beforeAll(() => {
  stubPage(served.url());
  return () => vi.unstubAllGlobals();
});

test("a page weighs a player, and finds the weight of the device's day in what it has been sent", async () => {
  // Imported only now, as a static import would run these modules before the page is stubbed.
  const { subscribe, server } = await import('../../platform/server.client');
  const { PlayerWeights } = await import('./weights.client');
  const leo = { playerId: 'leo' };
  const subscription = subscribe('getPlayerWeights', leo);
  await when(() => subscription.ready);

  await PlayerWeights.updatePlayerDailyWeight({ ...leo, uuid: 'a', dailyWeight: 181 });
  await PlayerWeights.updatePlayerDailyWeight({ ...leo, uuid: 'b', dailyWeight: 180 });
  await PlayerWeights.addPlayerWeight({ ...leo, uuid: 'c', weight: 182, weightType: 'preWeight' });
  // The second daily weight replaced the first, and the added one stands by itself, newest first.
  expect(PlayerWeights.getPlayerWeights(leo).map(({ dailyWeight }) => dailyWeight)).toEqual([182, 180]);

  const startDate = new Date(new Date().setHours(0, 0, 0, 0));
  // The day's weight keeps the uuid it was first stored with.
  expect(await PlayerWeights.getPlayerWeightsSinceToday({ ...leo, startDate })).toMatchObject({ uuid: 'a' });
  // Start and end are the same midnight, so no weight falls between them.
  expect(PlayerWeights.findByDateRange({ ...leo, startDate: startDate.toString(), endDate: `${startDate}` })).toEqual(
    [],
  );
  server().close();
});
