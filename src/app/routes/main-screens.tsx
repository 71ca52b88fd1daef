/*
 * Holds the table from which the coach's screens are entered: each row joins a route's key to a
 * named screen and to what the header, tab and layout show around it. Its values come ready-made
 * from two neighbours: header icons from `main-icons`, and inputs and later steps from
 * `main-steps`. A row gives what is known at once, and its `afterwards` step may then replace the
 * title or add an icon when records arrive. Calls such as `add(…)` and `deletes(…)` run while the
 * table is built, so `main-icons` takes back only a type from here; importing a value would close
 * a circle between the modules.
 */
import type { ReactNode } from 'react';
import type { HeaderThemeName } from '../../frame/header-themes';
import type { Place } from '../../frame/router';
import type { ScreenRow } from '../../frame/screens';
import type { RouteKey } from '../../model/routes';
import { add, addGroup, deletes, groupsMore, liveDataMenu, more, playerListMenu, todaysWeights } from './main-icons';
import {
  devicesOf,
  editedCoach,
  nameGroup,
  namePlayer,
  offerCoachDeletion,
  offerGroupDeletion,
  offerPlayerDeletion,
  restoreTheme,
  sorted,
  startingNow,
} from './main-steps';

/** How one of the coach's screens is entered. */
interface MainRow {
  /**
   * Names the route, and so tells rows apart where the screen can't: PLAYER_LEVEL_ONE and
   * PLAYER_LEVEL_TWO both show `TeamPlayerContainer`. Since the first fitting path wins, a row
   * whose path has a parameter must stand below a row with a fixed path that it would also fit.
   * The route's parameters must also carry the names that the row's steps read: `deletes('tag')`
   * takes `tagId` from the place, `deletes('teamSession')` takes `teamSessionId`, and `nameGroup`
   * takes `groupId`. The compiler doesn't notice a renamed parameter; the deletion would then be
   * sent with an undefined id, and `nameGroup` would look for the group ''.
   */
  key: RouteKey;
  /** A main screen, with the drawer of teams and this tab below it: 1 Home, 2 Reports, 3 Players, 4 Settings. */
  tab?: 1 | 2 | 3 | 4;
  /** Without it the screen sets its own once it knows it. */
  title?: ReactNode | (() => ReactNode);
  /** The header keeps the last theme until another screen chooses one. */
  theme?: HeaderThemeName;
  /** What stands at the right of the header: nothing, unless it is said here. */
  right?: HeaderIcon | ((place: Place) => HeaderIcon);
  /** A page for print. */
  report?: true;
  /** The screen uses all of a wide window; every other stands in a column. */
  wide?: true;
  /** Players see it on a shared device, which only the coach takes back. */
  kiosk?: true;
  /**
   * Gets no place, and its type offers nothing to wait for, so a step that reads the path or asks
   * the server belongs in `afterwards`. What mustn't wait for an answer can still come early
   * there, ahead of the first `await`: `nameGroup` sets the group's id at once and only then looks
   * for its record. After a wait such a step has to ask `isStillAt` again before it touches the
   * header, or a slow answer would put one screen's title or delete icon on the next. `nameGroup`
   * asks twice, after finding the group and after a possible change of team.
   */
  before?: () => void;
  /** Runs once the screen is shown, and may ask the server. */
  afterwards?: (place: Place) => void | Promise<void>;
  /**
   * Needed where a row's look must not outlast it, because a row without `theme` leaves the header
   * as it is. From PLAYER_LIVE_DATA the coach may go to TEAM_SUMMARY, which names no theme:
   * without `restoreTheme` the header would stay 'live' there. The group rows have no `exit`, and
   * deleting a player relies on that. Coming from GROUP_PLAYER_LIST, the header is still 'dark' at
   * EDIT_PLAYER, and `deletePlayer` takes 'dark' together with a `groupId` that isn't null as the
   * sign to return to the group's list; otherwise it returns to the team's. Restoring the theme on
   * leaving a group's screen would send the coach to the wrong list.
   */
  exit?: () => void;
}

/**
 * `ScreenRow` brings the screen's name and its `inputs`, and `LayoutScreen` and `HeaderIcon` are
 * built on it too, so a change to it reaches those as well. Inputs that are the same at every
 * visit can be a plain object, such as `{ edit: true }`. What depends on the address or the moment
 * has to be a function: `startingNow` makes its `startTime` when it is called, whereas an object
 * written in the table would keep the time at which the module was loaded. `sorted` reads `sort`
 * from the query, and a missing or empty one gives 'alphaNumeric'; `playerListMenu` uses the same
 * `sortOf`, so menu and list agree on the order.
 */
export type MainScreen = MainRow & ScreenRow;

/** A screen by its name, any other element, or a blank that holds the place. */
export type HeaderIcon = ScreenRow | { icon: ReactNode; onTouchTap?: () => void } | 'place';

/** The coach's screens. The first row whose path fits is the one that is shown. */
export const mainScreens: readonly MainScreen[] = [
  { key: 'TEAM_SUMMARY', screen: 'TeamSummaryContainer', tab: 1, title: 'Team Summary' },
  {
    key: 'TEAM_PLAYER_LIST',
    screen: 'TeamPlayerListContainer',
    tab: 3,
    title: 'My Players',
    right: playerListMenu('team'),
    inputs: sorted,
    wide: true,
  },
  {
    key: 'PLAYER_LEVEL_ONE_ONLY_WELLNESS',
    screen: 'TeamPlayerOnlyWellnessContainer',
    right: { screen: 'PlayerLevelOneOverflowMenu' },
  },
  {
    key: 'PLAYER_LEVEL_ONE',
    screen: 'TeamPlayerContainer',
    right: { screen: 'PlayerLevelOneOverflowMenu' },
  },
  {
    key: 'PLAYER_LIVE_DATA',
    screen: 'LivePlayerDataContainer',
    title: 'LIVE DATA',
    theme: 'live',
    right: liveDataMenu,
    exit: restoreTheme,
  },
  { key: 'PLAYER_LEVEL_TWO', screen: 'TeamPlayerContainer' },
  { key: 'TEAM_SURVEYS_MISSED', screen: 'TeamSurveysMissedContainer', title: 'Surveys Missed' },
  { key: 'TEAM_RECENT_COMMENTS', screen: 'TeamRecentComments', title: 'Recent Comments' },
  { key: 'TEAM_AVERAGE_SCORES', screen: 'TeamAverageScoresContainer', title: 'Team Average Scores' },
  {
    key: 'ADD_MULTIPLE_PLAYER_WEIGHTS',
    screen: 'TeamAddMultiplePlayerWeightsContainer',
    title: todaysWeights,
    right: 'place',
  },
  { key: 'COACH_SETTINGS', screen: 'CoachSettings', tab: 4, title: 'Settings' },
  { key: 'COACH_SETTINGS_SURVEYS', screen: 'CoachSettingsSurveys', title: 'Team Surveys' },
  { key: 'COACH_SETTINGS_SURVEYS_EDIT', screen: 'SurveyForm', title: 'Edit Survey' },
  { key: 'SURVEY_PREVIEW', screen: 'SurveyPreview', title: 'Survey Preview', right: 'place' },
  {
    key: 'COACH_SETTINGS_CALYXA_DEVICE_LISTING',
    screen: 'CalyxaDeviceListingContainer',
    title: 'Devices',
    inputs: devicesOf,
  },
  {
    key: 'COACH_SETTINGS_GROUPS',
    screen: 'CoachSettingsGroups',
    title: 'My Groups',
    right: addGroup,
  },
  { key: 'COACH_SETTINGS_GROUPS_ADD', screen: 'GroupForm', title: 'Add Group' },
  {
    key: 'COACH_SETTINGS_GROUPS_EDIT',
    screen: 'GroupForm',
    title: 'Edit Group',
    inputs: { edit: true },
    afterwards: offerGroupDeletion,
  },
  {
    key: 'COACH_SETTINGS_ADDITIONAL_COACHES',
    screen: 'OtherCoachesList',
    title: 'Additional Coaches',
    right: add('COACH_SETTINGS_ADDITIONAL_COACHES_ADD'),
  },
  { key: 'COACH_SETTINGS_ADDITIONAL_COACHES_ADD', screen: 'AddOtherCoachesForm', title: 'Add New Coach' },
  {
    key: 'COACH_SETTINGS_ADDITIONAL_COACHES_EDIT',
    screen: 'AddOtherCoachesForm',
    title: 'Edit Coach',
    inputs: editedCoach,
    afterwards: offerCoachDeletion,
  },
  { key: 'COACH_SETTINGS_IMPORT_MULTIPLE_PLAYERS', screen: 'ImportPlayers', title: 'Import Your Players' },
  { key: 'COACH_SETTINGS_IMPORT_SESSIONS_AND_TAGS', screen: 'ImportSessions', title: 'Import Your Sessions' },
  { key: 'COACH_SETTINGS_SURVEY_DELIVERY_REPORT', screen: 'SurveyDelivery', title: 'Survey Delivery' },
  { key: 'ANNOUNCEMENTS', screen: 'AnnouncementHome', tab: 2, title: 'My Announcements' },
  { key: 'ANNOUNCEMENTS_ADD', screen: 'NewAnnouncement', title: 'New Announcement' },
  { key: 'ANNOUNCEMENTS_STATUS', screen: 'AnnouncementStatus', title: 'Status' },
  { key: 'COACH_SETTINGS_EDIT_REACTION_TIMES', screen: 'EditReactionTimesContainer', title: 'Edit Reaction Times' },
  { key: 'FEEDBACK', screen: 'Feedback', title: 'Feedback' },
  { key: 'EDIT_PROFILE', screen: 'EditProfile', title: 'Edit Profile' },
  { key: 'ADD_PLAYER', screen: 'PlayerForm', title: 'Add New Player' },
  {
    key: 'EDIT_PLAYER',
    screen: 'PlayerForm',
    title: 'Edit Player',
    inputs: { edit: true },
    afterwards: offerPlayerDeletion,
  },
  { key: 'ADD_TEAM', screen: 'AddTeam', title: 'Add Team' },
  { key: 'EDIT_TEAM', screen: 'EditTeam', title: 'Edit Team' },
  {
    key: 'GROUP_PLAYER_LIST',
    screen: 'GroupPlayerListContainer',
    title: 'Group Players',
    theme: 'dark',
    right: playerListMenu('group'),
    inputs: sorted,
    wide: true,
    afterwards: nameGroup('PLAYERS'),
  },
  {
    key: 'GROUP_SUMMARY',
    screen: 'GroupSummaryContainer',
    theme: 'dark',
    right: 'place',
    afterwards: nameGroup('GROUP SUMMARY'),
  },
  {
    key: 'GROUP_SURVEYS_MISSED',
    screen: 'GroupSurveysMissedContainer',
    title: 'Group Surveys Missed',
    theme: 'dark',
    right: groupsMore,
    afterwards: nameGroup('SURVEYS MISSED'),
  },
  {
    key: 'GROUP_AVERAGE_SCORES',
    screen: 'GroupAverageScoresContainer',
    title: 'Group Average Scores',
    theme: 'dark',
    right: groupsMore,
    afterwards: nameGroup('7 DAY AVERAGES'),
  },
  {
    key: 'TEAM_GROUPS_LIST',
    screen: 'GroupsListContainer',
    title: 'Groups',
    theme: 'light',
    right: groupsMore,
  },
  { key: 'LIST_PLAYER_WEIGHTS', screen: 'CoachPlayerWeightsContainer', right: 'place' },
  { key: 'LIST_PLAYER_WEIGHTS_BETWEEN_DATES', screen: 'CoachPlayerWeightsContainer', right: 'place' },
  { key: 'ADD_PLAYER_WEIGHT', screen: 'PlayerAddWeightForm', title: 'Record New Weight' },
  { key: 'COACH_SETTINGS_FORECAST', screen: 'CoachSettingsForecast', title: 'Team 3-DAY Forecast' },
  { key: 'COACH_SETTINGS_REPORTS', screen: 'ReportList', title: 'Team Reports' },
  { key: 'COACH_SETTINGS_REPORTS_CORRELATIONS', screen: 'Correlations', title: 'Team Correlations' },
  { key: 'COACH_SETTINGS_REPORTS_TRENDS', screen: 'Trends', title: 'Team Trends' },
  { key: 'LIST_PLAYER_COMMENTS', screen: 'ListPlayerCommentsContainer', title: 'Comments' },
  { key: 'LIST_PLAYER_REACTION_TIMES', screen: 'ListPlayerReactionTimesContainer', title: 'Reaction Times' },
  {
    key: 'COACH_SETTINGS_REPORTS_WEEKLY_REPORTS',
    screen: 'WeeklyReportsContainer',
    title: 'Weekly Reports',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_DAILY_REPORTS',
    screen: 'DailyReportsContainer',
    title: 'Daily Reports',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_PLAYER_DISTRIBUTION',
    screen: 'PlayerDistContainer',
    title: 'Player Distribution',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_REPORTS',
    screen: 'BiometricReportsContainer',
    title: 'Biometric Reports',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_WEEKLY_REPORTS',
    screen: 'BiometricWeeklyReportsContainer',
    title: 'Bio Weekly Reports',
    right: 'place',
  },
  { key: 'COACH_SETTINGS_REPORTS_MONTHLY_LOAD', screen: 'MonthlyLoadContainer', title: 'Monthly Load', right: 'place' },
  {
    key: 'COACH_SETTINGS_REPORTS_CSV_WEEKLY_DATA_DUMP',
    screen: 'CSVWeeklyDumpContainer',
    title: 'CSV Weekly Data',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_KIOSK_MODE',
    screen: 'KioskModeContainer',
    title: 'Surveys (Kiosk Mode)',
    kiosk: true,
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_KIOSK_MODE_TAKE_PLAYER_SURVEY',
    screen: 'PlayerSurveyContainer',
    title: 'Take Survey',
    kiosk: true,
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_SURVEY_COMPLIANCE_REPORT',
    screen: 'SurveyComplianceReportsContainer',
    title: 'Survey Compliance',
    right: 'place',
  },
  {
    key: 'COACH_SETTINGS_REPORTS_BIOMETRIC_CSV_DATA',
    screen: 'BiometricsCSVExportContainer',
    title: 'Biometrics CSV Export',
    right: 'place',
  },
  { key: 'SESSION_LIST', screen: 'SessionList', title: 'Recent Sessions', right: add('SESSION_DURATION_ADD') },
  { key: 'SESSION_DURATION_ADD', screen: 'NewSessionDuration', title: 'New Session Duration' },
  {
    key: 'SESSION_DURATION_EDIT',
    screen: 'NewSessionDuration',
    title: 'Update Duration',
    right: deletes('session'),
    inputs: { mode: 'edit' },
  },
  { key: 'TAG_LIST', screen: 'TagList', title: 'Team Session Tags', right: add('TAG_ADD') },
  { key: 'TAG_ADD', screen: 'NewTag', title: 'New Team Session Tag' },
  {
    key: 'TAG_EDIT',
    screen: 'NewTag',
    title: 'Update Team Session Tag',
    right: deletes('tag'),
    inputs: { mode: 'edit' },
  },
  {
    key: 'TEAM_SESSION_LIST',
    screen: 'TeamSessionList',
    tab: 2,
    title: 'Team Sessions',
    right: add('ADD_NEW_SESSION_PAST'),
  },
  {
    key: 'TEAM_SESSION_ADD',
    screen: 'NewTeamSession',
    title: 'New Team Session',
    inputs: { showTagSessionOptions: true, showSaveForLaterOptions: true },
  },
  {
    key: 'TEAM_SESSION_EDIT',
    screen: 'NewTeamSession',
    title: 'Update Team Session',
    right: deletes('teamSession'),
    inputs: { mode: 'edit', showTagSessionOptions: true },
  },
  {
    key: 'TEAM_SESSION_EDIT_WITH_TAGS',
    screen: 'EditSessionFromDay',
    title: 'Edit Team Session',
    right: deletes('recordedSession'),
  },
  { key: 'TEAM_SESSION_ACTIVE', screen: 'ActiveTeamSession', title: 'Active Team Session', wide: true },
  { key: 'PLAYER_SESSION_DATA', screen: 'PlayerSessionData', title: 'Player Session Data', afterwards: namePlayer },
  { key: 'EXPLORE_DATA', screen: 'DynamicBiometricView', title: 'Explore Data', wide: true },
  { key: 'ADD_NEW_SESSION_PAST', screen: 'CreateSessionFromDay', title: 'Create Session' },
  { key: 'ADD_NEW_SESSION_NOW', screen: 'NewTeamSession', title: 'Create Session', inputs: startingNow },
  {
    key: 'GENERATED_TEAM_BIOMETRIC_REPORTS',
    screen: 'GeneratedBiometricReportsContainer',
    title: 'Session Report',
    report: true,
  },
  { key: 'TEAM_REPORTS', screen: 'TeamReports', tab: 2, title: 'Team Reports', right: more, wide: true },
  {
    key: 'TEAM_SESSION_CALENDAR',
    screen: 'TeamSessionCalendar',
    title: 'Team Sessions Calendar',
    right: { screen: 'TeamSessionCalendarHeaderMenu' },
    wide: true,
  },
];
