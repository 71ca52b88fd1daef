/**
 * Every screen of the coach's main interface, by a key and the pattern of its path. Screens navigate by key, and mails
 * link to the same paths. A colon begins a parameter; a question mark makes the last one optional.
 */
export const ROUTES = {
  HOME: '/main/',
  NEW_COACH_SETUP: '/main/new-coach-setup',
  TEAM_GROUPS_LIST: '/main/groups',
  TEAM_SUMMARY: '/main/team-summary',
  TEAM_AVERAGE_SCORES: '/main/team-average-scores',
  TEAM_SURVEYS_MISSED: '/main/team-surveys-missed',
  TEAM_RECENT_COMMENTS: '/main/team-recent-comments',
  TEAM_PLAYER_LIST: '/main/players',
  ADD_MULTIPLE_PLAYER_WEIGHTS: '/main/players/add-multiple-weights',
  PLAYER_LEVEL_ONE: '/main/player/:playerId',
  PLAYER_LEVEL_ONE_ONLY_WELLNESS: '/main/player/:playerId/wellness-only',
  LIST_PLAYER_COMMENTS: '/main/player-comments/:playerId',
  LIST_PLAYER_REACTION_TIMES: '/main/player-reaction-times/:playerId',
  PLAYER_LIVE_DATA: '/main/player/:playerId/live-data',
  PLAYER_LEVEL_TWO: '/main/player/:playerId/:itemzoom',
  PLAYER_SESSION_DATA: '/main/player/:playerId/session/:sessionId',
  ADD_PLAYER: '/main/coach/players/add',
  EDIT_PLAYER: '/main/coach/players/:playerId/edit',
  EDIT_PLAYER_WEIGHTS: '/main/coach/players/:playerId/edit-weights',
  ADD_PLAYER_WEIGHT: '/main/coach/players/:playerId/add-weight',
  LIST_PLAYER_WEIGHTS: '/main/coach/players/:playerId/list-weights',
  LIST_PLAYER_WEIGHTS_BETWEEN_DATES: '/main/coach/players/:playerId/list-weights/:startDate&:endDate',
  COACH_SETTINGS: '/main/coach/settings',
  COACH_SETTINGS_SURVEYS: '/main/coach/settings/surveys',
  COACH_SETTINGS_SURVEYS_EDIT: '/main/coach/settings/surveys/:surveyId/edit',
  COACH_SETTINGS_GROUPS: '/main/coach/settings/groups',
  COACH_SETTINGS_GROUPS_ADD: '/main/coach/settings/groups/add/',
  COACH_SETTINGS_GROUPS_EDIT: '/main/coach/settings/groups/:groupId/edit',
  COACH_SETTINGS_IMPORT_MULTIPLE_PLAYERS: '/main/coach/settings/importplayers',
  COACH_SETTINGS_IMPORT_SESSIONS_AND_TAGS: '/main/coach/settings/importsessions',
  COACH_SETTINGS_SURVEY_DELIVERY_REPORT: '/main/coach/settings/surveydelivery',
  COACH_SETTINGS_ADDITIONAL_COACHES: '/main/coach/settings/othercoaches',
  COACH_SETTINGS_ADDITIONAL_COACHES_ADD: '/main/coach/settings/othercoaches/add',
  COACH_SETTINGS_ADDITIONAL_COACHES_EDIT: '/main/coach/settings/othercoaches/:coachId/edit',
  COACH_SETTINGS_FORECAST: '/main/coach/settings/forecast',
  COACH_SETTINGS_REPORTS: '/main/coach/settings/reports',
  COACH_SETTINGS_REPORTS_CORRELATIONS: '/main/coach/settings/reports/correlations',
  COACH_SETTINGS_REPORTS_TRENDS: '/main/coach/settings/reports/trends',
  COACH_SETTINGS_REPORTS_WEEKLY_REPORTS: '/main/coach/settings/reports/weekly/:teamId',
  COACH_SETTINGS_REPORTS_MONTHLY_LOAD: '/main/coach/settings/reports/monthly-load/:teamId',
  COACH_SETTINGS_REPORTS_PLAYER_DISTRIBUTION: '/main/coach/settings/reports/player-distribution/:teamId',
  COACH_SETTINGS_REPORTS_DAILY_REPORTS: '/main/coach/settings/reports/daily/:teamId',
  COACH_SETTINGS_REPORTS_BIOMETRIC_REPORTS: '/main/coach/settings/reports/biometric/:teamId',
  COACH_SETTINGS_REPORTS_BIOMETRIC_WEEKLY_REPORTS: '/main/coach/settings/reports/biometric/weekly/:teamId',
  COACH_SETTINGS_REPORTS_BIOMETRIC_CSV_DATA: '/main/coach/settings/reports/biometric/csvexport/:teamId',
  COACH_SETTINGS_REPORTS_SURVEY_COMPLIANCE_REPORT: '/main/coach/settings/reports/survey-compliance-report/:teamId',
  COACH_SETTINGS_KIOSK_MODE: '/main/coach/settings/kiosk-mode/:teamId',
  COACH_SETTINGS_KIOSK_MODE_TAKE_PLAYER_SURVEY:
    '/main/coach/settings/kiosk-mode/:teamId/take-surveys/:playerId/:_id/:_inst',
  COACH_SETTINGS_REPORTS_CSV_WEEKLY_DATA_DUMP: '/main/coach/settings/reports/csv-weekly-dump/:teamId',
  COACH_SETTINGS_CALYXA_DEVICE_LISTING: '/main/coach/settings/calyxa-listing/:orgId/:teamId',
  GENERATED_TEAM_WEEKLY_REPORTS: '/main/coach/settings/reports/weekly/generated/:userId/:teamId/:teamName/:reportDate',
  GENERATED_TEAM_DAILY_WELLNESS_REPORTS:
    '/main/coach/settings/reports/daily/generated/:userId/:teamId/:teamName/:reportDate',
  GENERATED_TEAM_BIOMETRIC_WEEKLY_REPORTS:
    '/main/coach/settings/reports/biometric/generated/weekly/:reportType/:reportDate/:userId/:teamId/:teamName/:teamSessionId?',
  GENERATED_TEAM_BIOMETRIC_REPORTS:
    '/main/coach/settings/reports/biometric/generated/:reportType/:reportDate/:userId/:teamId/:teamName/:teamSessionId?',
  COACH_SETTINGS_EDIT_REACTION_TIMES: '/main/coach/settings/editreactiontimes/',
  ANNOUNCEMENTS: '/main/coach/announcements',
  ANNOUNCEMENTS_ADD: '/main/coach/announcements/add',
  ANNOUNCEMENTS_STATUS: '/main/coach/announcements/:announcementId',
  FEEDBACK: '/main/coach/feedback',
  LOGIN: '/main/coach/login',
  EDIT_PROFILE: '/main/coach/editprofile',
  SURVEY_PREVIEW: '/main/coach/settings/surveys/:surveyId/preview',
  ADD_TEAM: '/main/coach/teams/add',
  EDIT_TEAM: '/main/coach/teams/:teamId/edit',
  GROUP_SUMMARY: '/main/groups/:groupId/group-summary',
  GROUP_AVERAGE_SCORES: '/main/groups/:groupId/group-average-scores',
  GROUP_SURVEYS_MISSED: '/main/groups/:groupId/group-surveys-missed',
  GROUP_PLAYER_LIST: '/main/groups/:groupId/group-players',
  SESSION_DURATION_ADD: '/main/coach/sessiondurations/add',
  SESSION_DURATION_EDIT: '/main/coach/sessiondurations/edit/:sessionId',
  SESSION_LIST: '/main/coach/sessiondurations/list',
  TAG_ADD: '/main/coach/tags/add',
  TAG_EDIT: '/main/coach/tags/edit/:tagId',
  TAG_LIST: '/main/coach/tags/list',
  TEAM_SESSION_ADD: '/main/coach/teamsession/add',
  TEAM_SESSION_EDIT: '/main/coach/teamsession/edit/:teamSessionId',
  TEAM_SESSION_LIST: '/main/coach/teamsession/list',
  TEAM_SESSION_ACTIVE: '/main/coach/teamsession/active/:teamSessionId',
  ADD_NEW_SESSION_PAST: '/main/coach/teamanalysis/createsession',
  ADD_NEW_SESSION_NOW: '/main/coach/teamsession/addnow',
  ADD_NEW_SESSION_FUTURE: '',
  EXPLORE_DATA: '/main/coach/teamanalysis/dynamicview',
  TEAM_SESSION_EDIT_WITH_TAGS: '/main/coach/teamanalysis/editsession/:teamSessionId',
  TEAM_REPORTS: '/main/coach/teamreports',
  TEAM_SESSION_CALENDAR: '/main/coach/teamsession/calendar',
} as const;

/** Stands in a path for the organisation of a coach who has none. */
export const noOrganisation = 'none';

/**
 * Follows the table by itself, so a screen that names a key which was removed or renamed there no
 * longer compiles.
 */
export type RouteKey = keyof typeof ROUTES;

/**
 * Null and `undefined` are allowed so that callers can hand over what they have; `pathOf` decides
 * what becomes of a missing value.
 */
type Values = Readonly<Record<string, string | null | undefined>>;

/** What a path says where the pattern has parameters; `undefined` when it doesn't fit. */
export function parametersIn(pattern: string, path: string): Values | undefined {
  // Turns a parameter and the slash before it into a named group: '/main/player/:playerId' becomes
  // '/main/player(?:/(?<playerId>[^/]+))'. The question mark of an optional one lands behind the
  // outer group, so its slash may be absent too. The rest of the pattern enters the expression as
  // it stands, and characters with a meaning there would change what it matches.
  const parts = pattern.replace(
    /\/:(\w+)(\?)?/g,
    (_, name: string, optional = '') => `(?:/(?<${name}>[^/]+))${optional}`,
  );
  // The whole path has to fit, and a value ends at the next slash, so '/main/player/7/live-data'
  // doesn't fit '/main/player/:playerId'. It does fit '/main/player/:playerId/:itemzoom' as well
  // as the pattern of the live data, so whoever tries several patterns must try the more specific
  // one first.
  const found = new RegExp(`^${parts}$`).exec(path)?.groups;
  // An optional parameter that the path leaves out keeps its name with the value `undefined` and
  // isn't decoded. Decoding comes after the match, so an encoded slash, '%2F', can't split a value
  // in two.
  return found && Object.fromEntries(Object.entries(found).map(([name, value]) => [name, value && decoded(value)]));
}

/** `undefined` where a percent sign is broken. */
function decoded(value: string): string | undefined {
  try {
    // Throws on a percent sign without two hex digits after it, as in '50%'. Catching it here
    // costs only that one value; the other parameters of the path are still read.
    return decodeURIComponent(value);
  } catch {
    return undefined;
  }
}

/** The path of a pattern with its parameters filled in, and with a query of the values that are there. */
export function pathOf(pattern: string, parameters: Values = {}, query: Values = {}): string {
  // The slash before a parameter is matched along with it, so that it can vanish together with an
  // optional value. It needn't be there: in ':startDate&:endDate' the second parameter follows an
  // ampersand.
  const path = pattern.replace(/\/?:(\w+)(\?)?/g, (part, name: string, optional: string | undefined) => {
    const value = parameters[name];
    // With no `teamSessionId`, a pattern ending in '/:teamName/:teamSessionId?' gives a path that
    // ends with the team's name and has no slash after it.
    if (!value && optional) return '';
    // Encoding keeps a value within its part of the path: a team called 'A/B' becomes 'A%2FB',
    // which `parametersIn` turns back. A required value that is missing leaves its part empty, and
    // such a path no longer fits the pattern, which wants at least one character there. That is
    // why a coach without an organisation needs the word in `noOrganisation`.
    return `${part.startsWith('/') ? '/' : ''}${encodeURIComponent(value ?? '')}`;
  });
  // Null, `undefined` and empty text are left out of the query, while the text '0' stays. The type
  // in the filter tells the compiler that only strings remain.
  const asked = new URLSearchParams(
    Object.entries(query).filter((entry): entry is [string, string] => Boolean(entry[1])),
  );
  // Without any values there is no question mark either. A query of { from: 'a b', to: null } adds
  // '?from=a+b', as `URLSearchParams` writes a space as a plus sign.
  return asked.size > 0 ? `${path}?${asked}` : path;
}
