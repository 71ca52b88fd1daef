import { pathOf, ROUTES, type RouteKey } from '../model/routes';
import { server } from '../platform/server.client';
import { Router } from './router';

export const router = new Router();

/** Leaves a live screen for the start. Everything is loaded anew, where there is a network to load it. */
export const startAnew = (): void => (server().connected ? router.load('/') : router.go('/'));

/** Goes to a screen by its key. */
export const goTo = (key: RouteKey, parameters?: Parameters<typeof pathOf>[1], query?: Parameters<typeof pathOf>[2]) =>
  router.go(pathOf(ROUTES[key], parameters, query));

/** The way on from a form, once the server has it: none for whoever has left the form meanwhile. */
export function unlessLeft(leave: () => void): () => void {
  const { place } = router;
  return () => {
    if (router.place === place) leave();
  };
}

/** The ways that many screens take. */
export const Navigation = {
  goBack: () => router.back(),
  goToTeamSummary: () => goTo('TEAM_SUMMARY'),
  goToTeamPlayerList: () => goTo('TEAM_PLAYER_LIST'),
  goToPlayerL1: (playerId: string) => goTo('PLAYER_LEVEL_ONE', { playerId }),
  goToPlayerLiveData: (playerId: string) => goTo('PLAYER_LIVE_DATA', { playerId }),
  goToPlayerL2: (playerId: string, itemzoom: string) => goTo('PLAYER_LEVEL_TWO', { playerId, itemzoom }),
  goToTeamAverageScores: () => goTo('TEAM_AVERAGE_SCORES'),
  goToTeamSurveysMissed: () => goTo('TEAM_SURVEYS_MISSED'),
};
