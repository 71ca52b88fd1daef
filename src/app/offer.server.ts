import { assessmentMethods } from '../model/assessments/assessments.server';
import { organisationDeviceMethods } from '../model/biometrics/organisation-devices.server';
import { playerBiometricsMethods } from '../model/biometrics/player-biometrics.server';
import { teamBiometricsMethods } from '../model/biometrics/team-biometrics.server';
import { coachMethods } from '../model/coaches/coach.server';
import { orgMethods, orgPublications } from '../model/coaches/org.server';
import { otherCoachesMethods, otherCoachesPublications } from '../model/coaches/other-coaches.server';
import { userPublications } from '../model/coaches/user.server';
import { announcementMethods, announcementPublications } from '../model/messages/announcement.server';
import { supportMethods } from '../model/messages/support.server';
import { surveyCommentsMethods } from '../model/messages/survey-comments.server';
import { reactionTimeMethods, reactionTimePublications } from '../model/reaction/reaction-time.server';
import { reactionTimeTestMethods } from '../model/reaction/reaction-time-tests.server';
import { reportSendMethods } from '../model/report-delivery/report-sends.server';
import { reportSendTimeMethods } from '../model/report-delivery/send-times.server';
import { biometricReportMethods } from '../model/reports/biometric-report.server';
import { biometricWeeklyReportMethods } from '../model/reports/biometric-weekly-report.server';
import { wellnessReportMethods } from '../model/reports/wellness-report.server';
import { wellnessWeeklyReportMethods } from '../model/reports/wellness-weekly-report.server';
import { exploreDataMethods } from '../model/results/explore-data.server';
import { sessionResultMethods } from '../model/results/session-results.server';
import { teamSessionDataMethods } from '../model/results/team-session-data.server';
import { filteredPlayersMethods } from '../model/roster/filtered-players.server';
import { groupMethods, groupPublications } from '../model/roster/group.server';
import { playerMethods, playerPublications } from '../model/roster/player.server';
import { playerVerificationMethods } from '../model/roster/player-verification.server';
import { teamMethods, teamPublications } from '../model/roster/team.server';
import { deviceMethods, devicePublications } from '../model/sensors/devices.server';
import { gatewayMethods, gatewayPublications } from '../model/sensors/gateway.server';
import { gatewayReadingMethods } from '../model/sensors/gateway-readings.server';
import { gatewaySignalMethods, gatewaySignalPublications } from '../model/sensors/gateway-signals.server';
import { liveFeedMethods, liveFeedPublications } from '../model/sensors/live-feeds.server';
import { recordingMethods, recordingPublications } from '../model/sensors/recordings.server';
import { sessionPacketMethods } from '../model/sessions/session-packets.server';
import { teamSessionMethods } from '../model/sessions/team-session.server';
import { teamSessionTagMethods } from '../model/sessions/team-session-tag.server';
import { surveyPublications } from '../model/surveys/publications.server';
import { questionMethods, questionPublications } from '../model/surveys/question.server';
import { questionTypePublications } from '../model/surveys/question-types.server';
import { surveyMethods } from '../model/surveys/survey.server';
import { surveySendMethods } from '../model/surveys/survey-sends.server';
import { questionWrites, surveyWrites } from '../model/surveys/writes.server';
import { weightMethods, weightPublications } from '../model/weights/weights.server';
import { groupScoresMethods } from '../model/wellness/group-scores.server';
import { playerDetailsMethods } from '../model/wellness/player-details.server';
import { playerScoresMethods } from '../model/wellness/player-scores.server';
import { sessionMethods } from '../model/wellness/session-log.server';
import { surveyExportMethods } from '../model/wellness/survey-exports.server';
import { teamForecastMethods } from '../model/wellness/team-forecast.server';
import { teamNewsPublications } from '../model/wellness/team-news.server';
import { teamScoresMethods } from '../model/wellness/team-scores.server';
import { teamStatsMethods } from '../model/wellness/team-stats.server';
import { accountMethods, ownRecord } from '../platform/accounts/accounts.server';
import type { EndpointOptions } from '../platform/ddp/endpoint.server';

/** Everything that clients may ask of the server: the tables of all subjects. */
export const offer: EndpointOptions = {
  methods: [
    accountMethods,
    announcementMethods,
    assessmentMethods,
    biometricReportMethods,
    biometricWeeklyReportMethods,
    coachMethods,
    deviceMethods,
    filteredPlayersMethods,
    exploreDataMethods,
    gatewayMethods,
    gatewayReadingMethods,
    gatewaySignalMethods,
    groupMethods,
    groupScoresMethods,
    liveFeedMethods,
    orgMethods,
    organisationDeviceMethods,
    otherCoachesMethods,
    playerBiometricsMethods,
    playerDetailsMethods,
    playerMethods,
    playerScoresMethods,
    playerVerificationMethods,
    questionMethods,
    questionWrites,
    reactionTimeMethods,
    reactionTimeTestMethods,
    recordingMethods,
    reportSendMethods,
    reportSendTimeMethods,
    sessionMethods,
    sessionPacketMethods,
    sessionResultMethods,
    supportMethods,
    surveyCommentsMethods,
    surveyExportMethods,
    surveyMethods,
    surveySendMethods,
    surveyWrites,
    teamBiometricsMethods,
    teamForecastMethods,
    teamMethods,
    teamScoresMethods,
    teamSessionDataMethods,
    teamSessionMethods,
    teamSessionTagMethods,
    teamStatsMethods,
    weightMethods,
    wellnessReportMethods,
    wellnessWeeklyReportMethods,
  ],
  publications: [
    announcementPublications,
    devicePublications,
    gatewayPublications,
    gatewaySignalPublications,
    groupPublications,
    liveFeedPublications,
    orgPublications,
    otherCoachesPublications,
    playerPublications,
    questionPublications,
    questionTypePublications,
    reactionTimePublications,
    recordingPublications,
    surveyPublications,
    teamNewsPublications,
    teamPublications,
    userPublications,
    weightPublications,
  ],
  always: [ownRecord],
};
