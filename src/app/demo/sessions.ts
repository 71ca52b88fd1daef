import { Session } from '../../model/wellness/session-log.server';
import { TeamStats } from '../../model/wellness/team-stats.server';
import { textOfDay } from '../../platform/time/calendar';
import { addDays, dayOf, startOfDay } from '../../platform/time/zones';
import { hardness } from './answers';
import type { DemoTeam } from './roster';

/** What the coach logs: the minutes of every training, as hard as the players find the day, with a game on Saturdays. */
export async function addSessions(team: DemoTeam, days = 28) {
  const { teamId, coachId: recordedBy, timezone } = team;
  const today = dayOf(new Date(), timezone);
  for (let ago = days; ago > 0; ago--) {
    const day = addDays(today, -ago);
    const weekday = new Date(day).getUTCDay();
    const hard = hardness[weekday] ?? 0;
    if (hard === 0) continue;
    await Session.addSession({
      teamId,
      recordedBy,
      sessionType: weekday === 6 ? 'game' : 'practice',
      sessionDate: startOfDay(day, timezone),
      localSessionDate: textOfDay(day),
      sessionDuration: 45 + Math.round(hard * 5) * 10,
    });
    // Only the last week's loads are kept up to date.
    await TeamStats.calculateTeamLoadForLatestSession({ teamId, coachId: recordedBy });
  }
}
