/*
 * Maps the names used in routes and by `Screen` to functions that fetch the components, and
 * derives the types of their inputs from the same table. A component's module is loaded when its
 * function is first called, so a visitor does not download screens that were never asked for; the
 * survey page is the exception and is imported at the top. At the end the derived inputs are
 * merged into `ScreenInputs` of the frame, which lets the compiler know the names and props
 * without a second list.
 */
import type { ComponentProps } from 'react';
// Most people open this one, from a link in a message and often in a weak network: it comes with the page itself.
import { PlayerSurveyContainer } from '../screens/surveys/taking/player-survey-container';

/** Where each screen's code is, by the name that the routes know it by. A new screen is one line here. */
export const screens = {
  // The `import()` has to stay inside the function: at the top level it would start loading with
  // this module. Its path is a literal so that a bundler can find the file and split it off. The
  // result is the whole module, from which the named export is picked; a misspelled export is a
  // compile error.
  AddSurveyForm: async () => (await import('../screens/surveys/editing/add-survey-form')).AddSurveyForm,
  CreateSessionFromDay: async () =>
    (await import('../screens/sessions/recorded-day/create-session-from-day')).CreateSessionFromDay,
  EditSessionFromDay: async () =>
    (await import('../screens/sessions/recorded-day/edit-session-from-day')).EditSessionFromDay,
  TeamSessionCalendar: async () =>
    (await import('../screens/sessions/calendar/team-session-calendar')).TeamSessionCalendar,
  // Key and export carry the same name, but the file may be called something else, here
  // `calendar-menu`. Search for the export when looking for a screen's code. The compiler does not
  // compare key and export, so a wrong but existing export would pass.
  TeamSessionCalendarHeaderMenu: async () =>
    (await import('../screens/sessions/calendar/calendar-menu')).TeamSessionCalendarHeaderMenu,
  ActiveTeamSession: async () => (await import('../screens/sessions/run/active-team-session')).ActiveTeamSession,
  // Shares its module with `EditTeam`. Whichever opens first loads the code of both, and the other
  // then finds the module already there, because a module is evaluated once.
  AddTeam: async () => (await import('../screens/roster/team-forms')).AddTeam,
  EditTeam: async () => (await import('../screens/roster/team-forms')).EditTeam,
  AddGroupForm: async () => (await import('../screens/roster/group-form')).AddGroupForm,
  // Serves adding and editing: the route for editing hands it `editedCoach`, the one for adding
  // hands it nothing. It must therefore work without inputs.
  AddOtherCoachesForm: async () => (await import('../screens/roster/other-coach-form')).AddOtherCoachesForm,
  CalyxaDeviceListingContainer: async () =>
    (await import('../screens/sensors/device-listing')).CalyxaDeviceListingContainer,
  CoachHome: async () => (await import('../screens/settings/coach-home')).CoachHome,
  CoachSettings: async () => (await import('../screens/settings/coach-settings')).CoachSettings,
  // The lists of groups, surveys, other coaches and survey delivery live in one module, so moving
  // between these settings loads code only the first time.
  CoachSettingsGroups: async () => (await import('../screens/settings/lists')).CoachSettingsGroups,
  CoachSettingsSurveys: async () => (await import('../screens/settings/lists')).CoachSettingsSurveys,
  EditGroupForm: async () => (await import('../screens/roster/group-form')).EditGroupForm,
  EditProfile: async () => (await import('../screens/settings/edit-profile')).EditProfile,
  GroupPlayerListContainer: async () =>
    (await import('../screens/roster/player-list/player-list-containers')).GroupPlayerListContainer,
  PlayerListOverflowMenu: async () =>
    (await import('../screens/roster/player-list/player-list-overflow-menu')).PlayerListOverflowMenu,
  PlayerLevelOneOverflowMenu: async () =>
    (await import('../screens/wellness/player/player-menu')).PlayerLevelOneOverflowMenu,
  TeamPlayerContainer: async () =>
    (await import('../screens/wellness/player/team-player-container')).TeamPlayerContainer,
  TeamPlayerOnlyWellnessContainer: async () =>
    (await import('../screens/wellness/player/team-player-container')).TeamPlayerOnlyWellnessContainer,
  GroupAverageScoresContainer: async () =>
    (await import('../screens/wellness/scores/average-scores')).GroupAverageScoresContainer,
  GroupSummaryContainer: async () => (await import('../screens/wellness/groups/group-summary')).GroupSummaryContainer,
  GroupSurveysMissedContainer: async () =>
    (await import('../screens/wellness/missed/surveys-missed')).GroupSurveysMissedContainer,
  GroupsListContainer: async () => (await import('../screens/wellness/groups/groups-list')).GroupsListContainer,
  ListPlayerCommentsContainer: async () => (await import('../screens/messages/comments')).ListPlayerCommentsContainer,
  ListPlayerReactionTimesContainer: async () =>
    (await import('../screens/reaction/player-reaction-times')).ListPlayerReactionTimesContainer,
  AnnouncementHome: async () => (await import('../screens/messages/announcements')).AnnouncementHome,
  AnnouncementStatus: async () => (await import('../screens/messages/announcements')).AnnouncementStatus,
  NewAnnouncement: async () => (await import('../screens/messages/new-announcement')).NewAnnouncement,
  AnnouncementsIntro: async () => (await import('../screens/messages/player-announcements')).AnnouncementsIntro,
  PlayerAnnouncement: async () => (await import('../screens/messages/player-announcements')).PlayerAnnouncement,
  PlayerAnnouncementList: async () => (await import('../screens/messages/player-announcements')).PlayerAnnouncementList,
  // Comes from the module of the player's announcements, so going on from the home page to the
  // announcements needs no further download.
  PlayerHome: async () => (await import('../screens/messages/player-announcements')).PlayerHome,
  PlayerReactionTimesListContainer: async () =>
    (await import('../screens/reaction/reaction-time-list')).PlayerReactionTimesListContainer,
  // Its route passes on what `handedOverGame` returns, an empty object when nothing usable is
  // stored, so the game has to manage without `nextGame`. When there is one, it comes from
  // `JSON.parse` and has the type `any`: the compiler does not check its shape.
  ReactionTimeGame: async () => (await import('../screens/reaction/game/reaction-time-game')).ReactionTimeGame,
  // Opened with and without `:startDate` and `:endDate` in the path, so the dates cannot be taken
  // for granted.
  PlayerWeightsContainer: async () => (await import('../screens/weights/weight-log')).PlayerWeightsContainer,
  CoachPlayerWeightsContainer: async () => (await import('../screens/weights/weight-log')).CoachPlayerWeightsContainer,
  PlayerAddWeightForm: async () => (await import('../screens/weights/add-weight-form')).PlayerAddWeightForm,
  TeamAddMultiplePlayerWeightsContainer: async () =>
    (await import('../screens/weights/todays-weights')).TeamAddMultiplePlayerWeightsContainer,
  TeamAverageScoresContainer: async () =>
    (await import('../screens/wellness/scores/average-scores')).TeamAverageScoresContainer,
  TeamRecentComments: async () => (await import('../screens/messages/comments')).TeamRecentComments,
  TeamSurveysMissedContainer: async () =>
    (await import('../screens/wellness/missed/surveys-missed')).TeamSurveysMissedContainer,
  // Already loaded by the import at the top, yet still wrapped in an async function. Callers can
  // then treat it like the others, and the types below can unwrap a promise here too. The bare
  // component would be called as if it were a loader. Writing `import()` here would save nothing
  // as long as the import at the top remains.
  PlayerSurveyContainer: async () => PlayerSurveyContainer,
  PlayerSurveyList: async () => (await import('../screens/surveys/taking/player-survey-list')).PlayerSurveyList,
  // In one module with `SurveyInputDone`, so the closing page of a survey needs no second
  // download, which helps if the network drops in the meantime.
  SurveyInput: async () => (await import('../screens/surveys/taking/survey-input')).SurveyInput,
  SurveyInputDone: async () => (await import('../screens/surveys/taking/survey-input')).SurveyInputDone,
  SurveysIntro: async () => (await import('../screens/surveys/taking/player-survey-list')).SurveysIntro,
  TeamReports: async () => (await import('../screens/explorer/team-reports')).TeamReports,
  TeamSessionList: async () => (await import('../screens/sessions/results/team-session-list')).TeamSessionList,
  TeamSummaryContainer: async () =>
    (await import('../screens/wellness/team-summary/team-summary-container')).TeamSummaryContainer,
  TeamPlayerListContainer: async () =>
    (await import('../screens/roster/player-list/player-list-containers')).TeamPlayerListContainer,
  // The `Generated` containers of the biometric and the wellness reports come from two files that
  // are both called `containers`, in different folders. The keys without `Generated` further down
  // lead to the delivery settings instead.
  GeneratedBiometricReportsContainer: async () =>
    (await import('../screens/reports/biometric/containers')).GeneratedBiometricReportsContainer,
  GeneratedBiometricWeeklyReportsContainer: async () =>
    (await import('../screens/reports/biometric/containers')).GeneratedBiometricWeeklyReportsContainer,
  GeneratedDailyReportsContainer: async () =>
    (await import('../screens/reports/wellness/containers')).GeneratedDailyReportsContainer,
  GeneratedWeeklyReportsContainer: async () =>
    (await import('../screens/reports/wellness/containers')).GeneratedWeeklyReportsContainer,
  // Third export of the module that also holds `AddGroupForm` and `EditGroupForm`. Renaming or
  // splitting that file means changing all three keys.
  GroupForm: async () => (await import('../screens/roster/group-form')).GroupForm,
  ImportPlayers: async () => (await import('../screens/settings/import-pages')).ImportPlayers,
  ImportSessions: async () => (await import('../screens/settings/import-pages')).ImportSessions,
  NewSessionDuration: async () => (await import('../screens/settings/session-durations')).NewSessionDuration,
  OtherCoachesList: async () => (await import('../screens/settings/lists')).OtherCoachesList,
  // Kept in a module apart from `LiveTeamStatsForSession`. The routes differ as well: this one is
  // opened by a transmitter's id, the other by a session's.
  LiveTeamStats: async () => (await import('../screens/sessions/live/live-team-stats')).LiveTeamStats,
  LiveTeamStatsForSession: async () =>
    (await import('../screens/sessions/live/live-team-stats-for-session')).LiveTeamStatsForSession,
  NewTag: async () => (await import('../screens/sessions/catalogue')).NewTag,
  NewTeamSession: async () => (await import('../screens/sessions/plan/new-team-session')).NewTeamSession,
  PlayerSessionData: async () => (await import('../screens/sessions/results/player-session-data')).PlayerSessionData,
  // One form for two paths. `/coach/players/add` hands over no inputs and
  // `/coach/players/:playerId/edit` hands over `edit: true`, so a missing `edit` has to mean a new
  // player.
  PlayerForm: async () => (await import('../screens/roster/player-form')).PlayerForm,
  TagList: async () => (await import('../screens/sessions/catalogue')).TagList,
  // Comes from the settings for session durations. It is easily confused with `TeamSessionList`,
  // which belongs to the session results.
  SessionList: async () => (await import('../screens/settings/session-durations')).SessionList,
  SurveyForm: async () => (await import('../screens/surveys/editing/survey-form')).SurveyForm,
  SurveyPreview: async () => (await import('../screens/surveys/survey-preview')).SurveyPreview,
  KioskModeContainer: async () => (await import('../screens/surveys/kiosk')).KioskModeContainer,
  // Not a page but a button, and the only entry whose code is in the frame's folder. `routeOf`
  // puts it in the header as the left icon on kiosk screens, so the table also serves parts of the
  // bars.
  KioskBackButton: async () => (await import('../frame/kiosk-back-buttons')).KioskBackButton,
  SurveyDelivery: async () => (await import('../screens/settings/lists')).SurveyDelivery,
  DeviceData: async () => (await import('../screens/sensors/module-screens')).DeviceData,
  DeviceList: async () => (await import('../screens/sensors/module-screens')).DeviceList,
  LivePlayerDataContainer: async () => (await import('../screens/sensors/live-player-data')).LivePlayerDataContainer,
  // Another component than `LivePlayerMuscleStream`. This one is shown under a player's id at
  // `/coach/players/:playerId/livemuscle`, the stream under a transmitter's id at
  // `/liveplayermuscle/:transmitterId`.
  LivePlayerMuscle: async () => (await import('../screens/assessments/live-player-muscle')).LivePlayerMuscle,
  LivePlayerMuscleDistribution: async () =>
    (await import('../screens/sensors/muscle-distribution')).LivePlayerMuscleDistribution,
  PlayerHeartPage: async () => (await import('../screens/sensors/player-heart')).PlayerHeartPage,
  PlayerMotion: async () => (await import('../screens/sensors/player-modules')).PlayerMotion,
  PlayerMuscle: async () => (await import('../screens/sensors/player-modules')).PlayerMuscle,
  PlayerOverview: async () => (await import('../screens/sensors/player-modules')).PlayerOverview,
  GatewayList: async () => (await import('../screens/sensors/operators/gateway-list')).GatewayList,
  // The three views of all biometrics share one module: the overall one, the one by day and the
  // one for a single device.
  ViewAllBiometrics: async () => (await import('../screens/sensors/operators/sensor-counts')).ViewAllBiometrics,
  ViewAllBiometricsByDay: async () =>
    (await import('../screens/sensors/operators/sensor-counts')).ViewAllBiometricsByDay,
  ViewAllBiometricsForDevice: async () =>
    (await import('../screens/sensors/operators/sensor-counts')).ViewAllBiometricsForDevice,
  // Shares `packet-consoles` with the muscle stream and both tap feeds, while
  // `LivePlayerLoadGraphs` has a module of its own that loads only when the graphs are opened.
  LivePlayerLoad: async () => (await import('../screens/sensors/consoles/packet-consoles')).LivePlayerLoad,
  LivePlayerLoadGraphs: async () => (await import('../screens/sensors/consoles/load-graphs')).LivePlayerLoadGraphs,
  LivePlayerMuscleStream: async () =>
    (await import('../screens/sensors/consoles/packet-consoles')).LivePlayerMuscleStream,
  TapLiveFeed: async () => (await import('../screens/sensors/consoles/packet-consoles')).TapLiveFeed,
  TapLiveFeedMetric: async () => (await import('../screens/sensors/consoles/packet-consoles')).TapLiveFeedMetric,
  DebugCharts: async () => (await import('../screens/sensors/debug/debug-charts')).DebugCharts,
  EmgDebugCharts: async () => (await import('../screens/sensors/debug/debug-charts')).EmgDebugCharts,
  GatewayData: async () => (await import('../screens/sensors/debug/gateway-data')).GatewayData,
  GwEmgArms: async () => (await import('../screens/sensors/debug/emg-arms')).GwEmgArms,
  LiveEmgGraph: async () => (await import('../screens/sensors/debug/live-graphs')).LiveEmgGraph,
  LiveHrGraph: async () => (await import('../screens/sensors/debug/live-graphs')).LiveHrGraph,
  PreviousRecordings: async () => (await import('../screens/sensors/debug/previous-recordings')).PreviousRecordings,
  ProcessData: async () => (await import('../screens/sensors/debug/process-data')).ProcessData,
  TestHome: async () => (await import('../screens/sensors/debug/test-home')).TestHome,
  TestNotify: async () => (await import('../screens/sensors/debug/notify-test')).TestNotify,
  DemoHome: async () => (await import('../screens/sensors/demonstration/demo-home')).DemoHome,
  PlayerDemo: async () => (await import('../screens/sensors/demonstration/player-demo')).PlayerDemo,
  // The four `PlayerDetails` screens are in one module, so switching between them after the first
  // needs no loading.
  PlayerDetailsHome: async () => (await import('../screens/sensors/demonstration/player-details')).PlayerDetailsHome,
  PlayerDetailsHrTrends: async () =>
    (await import('../screens/sensors/demonstration/player-details')).PlayerDetailsHrTrends,
  PlayerDetailsMovement: async () =>
    (await import('../screens/sensors/demonstration/player-details')).PlayerDetailsMovement,
  PlayerDetailsMovementTrends: async () =>
    (await import('../screens/sensors/demonstration/player-details')).PlayerDetailsMovementTrends,
  TeamStatus: async () => (await import('../screens/sensors/demonstration/team-status')).TeamStatus,
  DownloadApps: async () => (await import('../screens/signin/download-apps')).DownloadApps,
  Feedback: async () => (await import('../screens/signin/feedback')).Feedback,
  FinalizeNumber: async () => (await import('../screens/signin/finalize-number')).FinalizeNumber,
  Login: async () => (await import('../screens/signin/login')).Login,
  NewCoachSetupContainer: async () => (await import('../screens/onboarding/new-coach-setup')).NewCoachSetupContainer,
  PinCheck: async () => (await import('../screens/signin/pin-check')).PinCheck,
  DynamicBiometricView: async () => (await import('../screens/explorer/season/explore-data')).DynamicBiometricView,
  TeamOverview: async () => (await import('../screens/explorer/season/team-overview')).TeamOverview,
  // The two levels of the player page and `PlayerAnalysis` come together from the module of older
  // pages; `TeamPlayerContainer` has its code elsewhere.
  PlayerLevelOne: async () => (await import('../screens/wellness/player/older-player-pages')).PlayerLevelOne,
  PlayerLevelTwo: async () => (await import('../screens/wellness/player/older-player-pages')).PlayerLevelTwo,
  PlayerAnalysis: async () => (await import('../screens/wellness/player/older-player-pages')).PlayerAnalysis,
  ReportList: async () => (await import('../screens/reports/report-list')).ReportList,
  Correlations: async () => (await import('../screens/reports/analysis/correlations')).Correlations,
  Trends: async () => (await import('../screens/reports/analysis/trends')).Trends,
  PlayerDistContainer: async () =>
    (await import('../screens/reports/analysis/player-distribution')).PlayerDistContainer,
  MonthlyLoadContainer: async () => (await import('../screens/reports/analysis/monthly-load')).MonthlyLoadContainer,
  CoachSettingsForecast: async () =>
    (await import('../screens/reports/forecast/coach-settings-forecast')).CoachSettingsForecast,
  BiometricsCSVExportContainer: async () =>
    (await import('../screens/reports/biometrics-csv-export')).BiometricsCSVExportContainer,
  EditReactionTimesContainer: async () =>
    (await import('../screens/reaction/edit-reaction-times')).EditReactionTimesContainer,
  // Six keys lead to `delivery-settings`. A change to that module's imports affects the loading of
  // all of them.
  DailyReportsContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).DailyReportsContainer,
  WeeklyReportsContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).WeeklyReportsContainer,
  CSVWeeklyDumpContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).CSVWeeklyDumpContainer,
  SurveyComplianceReportsContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).SurveyComplianceReportsContainer,
  BiometricReportsContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).BiometricReportsContainer,
  BiometricWeeklyReportsContainer: async () =>
    (await import('../screens/reports/delivery/delivery-settings')).BiometricWeeklyReportsContainer,
  ResetPassword: async () => (await import('../screens/signin/reset-password')).ResetPassword,
  VerifyNumber: async () => (await import('../screens/signin/verify-number')).VerifyNumber,
  WelcomePage: async () => (await import('../screens/signin/welcome')).WelcomePage,
};

/**
 * Works because `screens` has no type annotation. Annotated as a `Record<string, ...>`, it would
 * lose its exact keys, and with them the check of names and inputs.
 */
type Screens = typeof screens;

/** What they are handed, for the tables of routes. */
type InputsOfScreens = { [Name in keyof Screens]: ComponentProps<Awaited<ReturnType<Screens[Name]>>> };

/**
 * Adds to an interface that the frame's module declares, so the frame gets the types without
 * importing this table. The path has to resolve to that same module, or there is nothing to merge
 * with.
 */
declare module '../frame/screens' {
  // An interface and not a type alias, because only interfaces merge. The body is empty since the
  // members come from the mapped type: for `PlayerForm`, `ReturnType` gives the loader's promise,
  // `Awaited` the component, and `ComponentProps` its props. A new line in `screens` thus appears
  // here by itself.
  interface ScreenInputs extends InputsOfScreens {}
}
