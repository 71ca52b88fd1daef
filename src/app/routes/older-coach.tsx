/*
 * Describes the coach's older screens as plain data and makes routes of them with `coachRoute`.
 * Two routes stand outside the table: the login, which goes through `layoutRoute` and has a check
 * of its own on entering, and `/coach/players`, which has no screen and only sends the visitor on
 * to the team summary. Titles come as strings, as elements made when the module loads, or as
 * functions that receive the place and can therefore name the player in the path.
 */
import { type Place, pathWithin, type Route } from '../../frame/router';
import { logserver } from '../../model/messages/support.client';
import { ROUTES } from '../../model/routes';
import { account } from '../../platform/server.client';
import { coachRoute, type LayoutScreen, layoutRoute } from './layout-screens';
import { editedCoach } from './main-steps';
import { GroupsTitle, heartMenu, liveTitle, muscleMenu, playerTitle, withAddLink } from './older-coach-bars';

/** Who is signed in already goes on to where the login leads. */
function pastLogin({ query }: Place): string | undefined {
  // Sent on entering the login page whether or not somebody is signed in, and before that is
  // checked. The result is not used, so the decision below does not wait for it.
  logserver({ status: 'loading coach home' });
  // Signed out, the result is `undefined` and the login screen opens. Signed in, the target in
  // `gt` wins if `pathWithin` returns one, and the team summary takes over when it gives null or
  // undefined. The query is text from the address, so it serves as a destination only in the form
  // that `pathWithin` hands back. For example, a signed-in coach who opens `/coach/login` without
  // any query has no `gt` and lands on `ROUTES.TEAM_SUMMARY`.
  return account.userId ? (pathWithin(query.get('gt')) ?? ROUTES.TEAM_SUMMARY) : undefined;
}

/**
 * Fixed paths stand above the patterns that would fit them too. `/coach/players/add` also fits
 * `/coach/players/:playerId` with the id "add", and `/coach/players/42/heart` also fits
 * `/coach/players/:playerId/:itemzoom` with "heart" as the item, so a new page of a player belongs
 * above the `:itemzoom` entry. Where one screen serves two paths, `inputs` tells them apart:
 * `PlayerForm` gets `edit: true` only on the edit path, and `AddOtherCoachesForm` gets
 * `editedCoach` only there. A `tab` goes together with `CoachMainLayout`; the entries with other
 * layouts have none.
 */
export const olderCoachScreens: readonly LayoutScreen[] = [
  { path: '/coach/home', layout: 'CoachMainLayout', screen: 'CoachHome', title: 'Home', tab: 0 },
  { path: '/coach/editprofile', layout: 'SecondaryLayout', screen: 'EditProfile', title: 'Edit Profile' },
  { path: '/coach/players/add', layout: 'SecondaryLayout', screen: 'PlayerForm', title: 'Add New Player' },
  {
    path: '/coach/players/:playerId',
    layout: 'SecondaryLayout',
    screen: 'PlayerLevelOne',
    title: playerTitle('head coach'),
  },
  {
    path: '/coach/players/:playerId/overview',
    layout: 'SecondaryLayout',
    screen: 'PlayerOverview',
    title: liveTitle('Player Overview'),
  },
  {
    path: '/coach/players/:playerId/heart',
    layout: 'SecondaryLayout',
    screen: 'PlayerHeartPage',
    title: liveTitle('Player Heart'),
    right: heartMenu,
  },
  {
    path: '/coach/players/:playerId/muscle',
    layout: 'SecondaryLayout',
    screen: 'PlayerMuscle',
    title: liveTitle('Player Muscle'),
    right: muscleMenu,
  },
  {
    path: '/coach/players/:playerId/livemuscle',
    layout: 'SecondaryLayout',
    screen: 'LivePlayerMuscle',
    title: liveTitle('Player Muscle'),
  },
  {
    path: '/coach/players/:playerId/livemuscledistribution',
    layout: 'SecondaryLayout',
    screen: 'LivePlayerMuscleDistribution',
    title: liveTitle('Muscle Distribution'),
  },
  {
    path: '/coach/players/:playerId/motion',
    layout: 'SecondaryLayout',
    screen: 'PlayerMotion',
    title: liveTitle('Player Motion'),
  },
  {
    path: '/coach/players/:playerId/edit',
    layout: 'SecondaryLayout',
    screen: 'PlayerForm',
    title: 'Edit Player',
    inputs: { edit: true },
  },
  {
    path: '/coach/players/:playerId/listweights',
    layout: 'SecondaryLayout',
    screen: 'CoachPlayerWeightsContainer',
    title: 'List Player Weights',
  },
  {
    path: '/coach/players/:playerId/listweights/addweight',
    layout: 'SecondaryLayout',
    screen: 'PlayerAddWeightForm',
    title: 'Add Player Weight',
  },
  {
    path: '/coach/players/:playerId/:itemzoom',
    layout: 'SecondaryLayout',
    screen: 'PlayerLevelTwo',
    title: playerTitle('everybody'),
  },
  { path: '/coach/settings', layout: 'CoachMainLayout', screen: 'CoachSettings', title: 'Settings', tab: 3 },
  { path: '/coach/settings/surveys', layout: 'SecondaryLayout', screen: 'CoachSettingsSurveys', title: 'Team Surveys' },
  { path: '/coach/settings/surveys/add', layout: 'SecondaryLayout', screen: 'AddSurveyForm', title: 'Add New Survey' },
  {
    path: '/coach/settings/surveys/:surveyId/edit',
    layout: 'SecondaryLayout',
    screen: 'SurveyForm',
    title: 'Edit Survey',
  },
  {
    path: '/coach/settings/surveys/:surveyId/preview',
    layout: 'SecondaryLayout',
    screen: 'SurveyPreview',
    title: 'Survey Preview',
  },
  {
    path: '/coach/settings/groups',
    layout: 'SecondaryLayout',
    screen: 'CoachSettingsGroups',
    title: <GroupsTitle />,
  },
  { path: '/coach/settings/groups/add', layout: 'SecondaryLayout', screen: 'AddGroupForm', title: 'Add Group' },
  {
    path: '/coach/settings/groups/:groupId/edit',
    layout: 'SecondaryLayout',
    screen: 'EditGroupForm',
    title: 'Edit Group',
  },
  {
    path: '/coach/settings/importplayers',
    layout: 'SecondaryLayout',
    screen: 'ImportPlayers',
    title: 'Import Your Players',
  },
  {
    path: '/coach/settings/surveydelivery',
    layout: 'SecondaryLayout',
    screen: 'SurveyDelivery',
    title: 'Survey Delivery',
  },
  {
    path: '/coach/settings/othercoaches',
    layout: 'SecondaryLayout',
    screen: 'OtherCoachesList',
    title: withAddLink('Additional Coaches', '/coach/settings/othercoaches/add'),
  },
  {
    path: '/coach/settings/othercoaches/add',
    layout: 'SecondaryLayout',
    screen: 'AddOtherCoachesForm',
    title: 'Add Coach',
  },
  {
    path: '/coach/settings/othercoaches/:coachId/edit',
    layout: 'SecondaryLayout',
    screen: 'AddOtherCoachesForm',
    title: 'Edit Coach',
    inputs: editedCoach,
  },
  { path: '/coach/analysis', layout: 'SecondaryLayout', screen: 'PlayerAnalysis', title: 'Brovik Analysis' },
  {
    path: '/coach/announcements',
    layout: 'CoachMainLayout',
    screen: 'AnnouncementHome',
    title: 'Announcements',
    tab: 2,
  },
  { path: '/coach/announcements/add', layout: 'SecondaryLayout', screen: 'NewAnnouncement', title: 'New Announcement' },
  {
    path: '/coach/announcements/:announcementId',
    layout: 'SecondaryLayout',
    screen: 'AnnouncementStatus',
    title: 'Announcement',
  },
  { path: '/coach/teams/add', layout: 'SecondaryLayout', screen: 'AddTeam', title: 'Add New Team' },
  { path: '/coach/teams/:teamId/edit', layout: 'SecondaryLayout', screen: 'EditTeam', title: 'Edit Team' },
  {
    path: '/main/coach/settings/reports/weekly/generated/:userId/:teamId/:teamName/:reportDate',
    layout: 'CoachReportLayout',
    screen: 'GeneratedWeeklyReportsContainer',
    title: 'Weekly Report',
  },
  {
    path: '/main/coach/settings/reports/daily/generated/:userId/:teamId/:teamName/:reportDate',
    layout: 'CoachReportLayout',
    screen: 'GeneratedDailyReportsContainer',
    title: 'Daily Report',
  },
  {
    path: '/main/coach/teamanalysis/overview',
    layout: 'SecondaryLayout',
    screen: 'TeamOverview',
    title: 'Team Overview',
  },
  {
    path: '/admin/viewallbiometrics',
    layout: 'SecondaryLayout',
    screen: 'ViewAllBiometrics',
    wide: true,
    title: 'All Biometric Data',
  },
  {
    path: '/admin/viewallbiometrics/:transmitterId',
    layout: 'SecondaryLayout',
    screen: 'ViewAllBiometricsForDevice',
    wide: true,
    title: 'All Biometric Data For Device',
  },
  {
    path: '/admin/viewallbiometricsbyday',
    layout: 'SecondaryLayout',
    screen: 'ViewAllBiometricsByDay',
    wide: true,
    title: 'All Biometric Data',
  },
];

/** The coach's older screens, with bars of their own. */
export const olderCoachRoutes: readonly Route[] = [
  layoutRoute({ path: '/coach/login', layout: 'Welcome', screen: 'Login', title: 'Login', enter: pastLogin }),
  { path: '/coach/players', enter: () => ROUTES.TEAM_SUMMARY },
  ...olderCoachScreens.map(coachRoute),
];
