/*
 * Lists the screens of the player's app with the sign-up and download pages around it, and turns
 * them into routes through `layoutRoute`. The table is built once at load, so the choice between
 * the phone app's layout and the plain one is made then and not on each visit. Two entries do more
 * than name a screen: one subscribes to a survey's data, the other takes its inputs from device
 * storage.
 */
import type { LayoutName } from '../../frame/page';
import type { Route } from '../../frame/router';
import { subscribeAhead } from '../../frame/subscriptions';
import { deviceStorage } from '../../platform/device.client';
import { phoneShell } from '../../platform/phone-shell';
import { type LayoutScreen, layoutRoute } from './layout-screens';
import { fromPath } from './main-steps';

/** In a browser a survey has only a plain bar: whoever follows the link of a text message needs no more. */
const inPhoneApp = (layout: LayoutName): LayoutName => (phoneShell.isPhoneApp ? layout : 'SimpleLayout');

/** The test that the player's list has chosen: JSON in Base64 that reads backwards. */
function handedOverGame() {
  // Only read here, not removed, so opening the game again finds the same test. With nothing
  // stored the game gets no `nextGame`.
  const kept = deviceStorage.getItem('next-game');
  if (!kept) return {};
  try {
    // Undoes the steps in order: reverse, decode, parse. A stored `==QfxojIhJye` becomes
    // `eyJhIjoxfQ==`, then `{"a":1}`.
    return { nextGame: JSON.parse(atob([...kept].reverse().join(''))) };
  } catch (error) {
    // Both `atob` and `JSON.parse` throw on damaged text. The game then opens as if nothing had
    // been stored.
    console.error(error);
    return {};
  }
}

export const playerScreens: readonly LayoutScreen[] = [
  { path: '/player/home', layout: 'PlayerHomeHeader', screen: 'PlayerHome' },
  { path: '/player/intro/surveys', layout: 'Welcome', screen: 'SurveysIntro', title: 'Surveys' },
  { path: '/player/intro/announcements', layout: 'Welcome', screen: 'AnnouncementsIntro', title: 'Announcements' },
  { path: '/player/surveys', layout: 'PlayerMainLayout', screen: 'PlayerSurveyList', title: 'My Surveys', tab: 0 },
  {
    path: '/survey/:_id/:_inst',
    layout: inPhoneApp('PlayerMainLayout'),
    screen: 'SurveyInput',
    title: 'BROVIK',
    tab: 0,
  },
  {
    path: '/player/take-survey/:_id/:_inst',
    layout: inPhoneApp('SecondaryLayoutPlayerSurvey'),
    screen: 'PlayerSurveyContainer',
    title: 'BROVIK',
    // The survey is asked for by the second part of the path: `/player/take-survey/a/b` loads with
    // `b`, not `a`.
    ahead: ({ parameters }) => subscribeAhead(['getAllQuestionTypes'], ['loadSurvey', parameters._inst]),
  },
  { path: '/survey/:_id/:_inst/done', layout: 'SimpleLayout', screen: 'SurveyInputDone' },
  {
    path: '/player/announcements',
    layout: 'PlayerMainLayout',
    screen: 'PlayerAnnouncementList',
    title: 'Announcements',
    tab: 1,
  },
  {
    path: '/player/list-weights',
    layout: 'PlayerMainLayout',
    screen: 'PlayerWeightsContainer',
    title: 'Weight',
    tab: 2,
  },
  {
    path: '/player/list-weights/:startDate/:endDate',
    layout: 'PlayerMainLayout',
    screen: 'PlayerWeightsContainer',
    title: 'Weight',
    tab: 2,
  },
  {
    path: '/player/announcements/:_id',
    layout: 'SecondaryLayoutPlayer',
    screen: 'PlayerAnnouncement',
    title: 'Coach Announcement',
  },
  { path: '/downloadapps', layout: 'Welcome', screen: 'DownloadApps', title: 'Download' },
  {
    path: '/player/verifynumber/:phoneNumber',
    layout: 'Welcome',
    screen: 'VerifyNumber',
    title: 'Security Code',
    inputs: fromPath('phoneNumber'),
  },
  { path: '/fn', layout: 'Welcome', screen: 'FinalizeNumber', title: 'Finalize Setup' },
  { path: '/pc', layout: 'Welcome', screen: 'PinCheck', title: 'Set Up' },
  {
    path: '/games/player-reaction-time',
    layout: 'Bare',
    screen: 'ReactionTimeGame',
    title: 'Reaction Time',
    inputs: handedOverGame,
  },
  {
    path: '/player/reaction-times',
    layout: 'PlayerMainLayout',
    screen: 'PlayerReactionTimesListContainer',
    title: 'My Reaction Times',
    tab: 3,
  },
];

/** The player's app, and the pages that lead into it. */
export const playerRoutes: readonly Route[] = playerScreens.map(layoutRoute);
