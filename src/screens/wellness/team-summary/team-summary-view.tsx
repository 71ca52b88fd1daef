/*
 * Chooses what the home screen shows and lays out its cards. Administrators get a list of links in
 * place of a team, and a team without players gets only a card for adding one. Otherwise the
 * summary decides card by card: wellness cards depend on active surveys and on past answers, while
 * the device and session cards are there regardless. The cards receive their data and touch
 * handlers from here, except for the devices card, which reads its own records.
 */
import { goTo, router } from '../../../frame/navigation';
import { NoTeam } from '../../../frame/no-team';
import { User } from '../../../model/coaches/user.client';
import { account } from '../../../platform/server.client';
import { ConnectedDevicesCard } from './devices-card';
import { TeamDataWithoutSessionCard, TeamSessionCard, TeamSessionCardWithLoad } from './session-cards';
import type { TeamSummaryRecord } from './team-summary-data';
import {
  GroupsCard,
  MentalVsPhysicalCard,
  NoPlayerDataCard,
  NoPlayersCard,
  OrgViewBiometricsCard,
  RecentComments,
  SurveyCompletionCard,
} from './wellness-cards';
import './team-summary.css';

/**
 * The texts are shown on the cards in this order, and each path is also the card's React key, so
 * no path may appear twice.
 */
const forAdministrators = {
  'View All Biometrics Data': '/admin/viewallbiometrics',
  'View All Biometrics Data By Day': '/admin/viewallbiometricsbyday',
  'View Player Load Live Stream': '/liveplayerload/all',
  'View Player Muscle Live Stream': '/liveplayermuscle/all',
};

const AdministratorsHome = () => (
  <div className="home">
    {Object.entries(forAdministrators).map(([text, path]) => (
      <OrgViewBiometricsCard key={path} text={text} onTouchTap={() => router.go(path)} />
    ))}
  </div>
);

/** What there is to see for somebody without a team. */
export const HomeWithoutTeam = () => (User.isBrovikAdmin(account.userId) ? <AdministratorsHome /> : <NoTeam />);

/** How the team is this morning, what it did, what comes next. */
export function TeamSummaryView({ summary }: { summary: TeamSummaryRecord }) {
  // Checked here as well as in HomeWithoutTeam, so an administrator who does have a team selected
  // still gets the links and not the summary.
  if (User.isBrovikAdmin(account.userId)) return <AdministratorsHome />;
  const { surveyCompletion, mentalVsPhysical, recentTeamComments = [], daysWithMissingSessions } = summary;
  // Only an exact 0 counts as a team without players. When surveyCompletion is absent the
  // comparison is false and the page goes on without the wellness cards.
  if (surveyCompletion?.totalPlayerCount === 0) {
    return (
      <div className="home">
        <NoPlayersCard onTouchTap={() => goTo('ADD_PLAYER')} />
      </div>
    );
  }
  // Without players or surveys there is nothing to say about wellness, and before the first survey not yet.
  const surveyed = summary.activeTeamSurveys.length > 0 ? surveyCompletion : undefined;
  // With an active survey and totalPlayerIdsAlltime at 0, surveyed is set but answering is not, so
  // NoPlayerDataCard shows and the page takes the early layout. From 1 on, the groups card (if
  // there are groups) and the two wellness cards take its place.
  const answering = surveyed && surveyed.totalPlayerIdsAlltime > 0 ? surveyed : undefined;
  return (
    <div className={answering ? 'home' : 'home home--early'}>
      {answering && summary.teamGroups.totalCount > 0 && (
        <GroupsCard totalCount={summary.teamGroups.totalCount} onTouchTap={() => goTo('TEAM_GROUPS_LIST')} />
      )}
      {surveyed && !answering && <NoPlayerDataCard />}
      {recentTeamComments.length > 0 && <RecentComments onTouchTap={() => goTo('TEAM_RECENT_COMMENTS')} />}
      <ConnectedDevicesCard />
      <TeamSessionCardWithLoad loadForRecentSessions={summary.loadForRecentSessions} />
      {answering && (
        <>
          <MentalVsPhysicalCard {...mentalVsPhysical} onTouchTap={() => goTo('TEAM_AVERAGE_SCORES')} />
          <SurveyCompletionCard {...answering} onTouchTap={() => goTo('TEAM_SURVEYS_MISSED')} />
        </>
      )}
      <TeamSessionCard teamSessions={summary.upcomingTeamSessions} timezone={summary.timezone} />
      {daysWithMissingSessions.length > 0 && (
        <TeamDataWithoutSessionCard daysWithMissingSessions={daysWithMissingSessions} />
      )}
    </div>
  );
}
