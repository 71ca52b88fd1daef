import { isDeepStrictEqual } from 'node:util';
import { id } from '../../platform/ddp/arguments.server';
import { publications } from '../../platform/ddp/contract.server';
import { log } from '../../platform/log.server';
import { watch } from '../../platform/store/changes.server';
import { Revisions } from '../../platform/store/revisions.server';
import { dayLength, startOfUtcDay } from '../../platform/time/spans';
import { coachOfTeam } from '../people/access.server';
import { players } from '../people/records.server';
import { teamSessions, teamSessionTags } from '../sessions/records.server';
import type { TeamSessionDoc, TeamSessionTagDoc } from '../sessions/sessions';
import { surveyInstances, surveys } from '../surveys/records.server';
import type { SurveyInstanceDoc } from '../surveys/surveys';
import { playerWeights } from '../weights/records.server';
import type { PlayerWeightDoc } from '../weights/weights';
import type { TeamNews } from './team-news';

/** Tells the open pages of a team's coaches that one of their lists is no longer what it was. They ask for it themselves. */

const news = new Revisions<TeamNews>('teamNews');

/** What lists show of a session. The drills of a running one change all the time, and those of others with its figures. */
const shown = ['date', 'startedAt', 'completedAt', 'type', 'notes', 'dataCachedOn'] as const;
const shownOf = (session: TeamSessionDoc | undefined) => session && shown.map((name) => session[name]);

watch({
  collection: teamSessions.name,
  changed(change) {
    const [before, after] = [change.before, change.after] as (TeamSessionDoc | undefined)[];
    const { teamId } = after ?? before ?? {};
    if (teamId && !isDeepStrictEqual(shownOf(before), shownOf(after))) news.changed(teamId, 'sessions');
  },
});

watch({
  collection: teamSessionTags.name,
  changed({ before, after }) {
    const { teamId } = (after ?? before) as TeamSessionTagDoc;
    news.changed(teamId, 'tags');
  },
});

/** Milliseconds. A whole team gets its survey at once, answers within minutes, and is weighed in one go. */
const pause = 1000;

/** Tells the teams that records belong to, once for all that change within the pause. */
function gathered(about: TeamNews, teamsOf: (ids: string[]) => Promise<readonly string[]>): (id: string) => void {
  const ids = new Set<string>();
  const tell = () => {
    const changed = [...ids];
    ids.clear();
    teamsOf(changed)
      .then((teamIds) => {
        for (const teamId of new Set(teamIds)) news.changed(teamId, about);
      })
      .catch((error) => log.error(`Open lists of ${about} stay as they are`, error));
  };
  return (id) => {
    if (ids.size === 0) setTimeout(tell, pause).unref();
    ids.add(id);
  };
}

const tellOfSurvey = gathered('surveys', async (ids) =>
  (await surveys.find({ _id: { $in: ids } }, { fields: { teamId: 1 } })).flatMap(({ teamId }) => teamId ?? []),
);

watch({
  collection: surveyInstances.name,
  changed({ before, after }) {
    const [old, now] = [before, after] as (SurveyInstanceDoc | undefined)[];
    const surveyId = (now ?? old)?.surveyId;
    if (surveyId && !(old && old.complete === now?.complete)) tellOfSurvey(surveyId);
  },
});

const tellOfWeight = gathered('weights', async (ids) =>
  (await players.find({ _id: { $in: ids } }, { fields: { teams: 1 } })).flatMap(({ teams }) => teams),
);

watch({
  collection: playerWeights.name,
  changed({ before, after }) {
    const { playerId } = (after ?? before) as PlayerWeightDoc;
    tellOfWeight(playerId);
  },
});

/** Those that were begun since the day before this one: the same for all who ask, and without those that were long forgotten. */
const running = (teamId: string) =>
  teamSessions.live(
    { teamId, completedAt: null, startedAt: { $gt: new Date(startOfUtcDay(Date.now()) - dayLength) } },
    { fields: { teamId: 1, type: 1, notes: 1, startedAt: 1 } },
  );

export const teamNewsPublications = publications({
  /** Also the sessions that run: nobody begins another one without knowing of them. */
  teamNews: {
    args: [id],
    may: (teamId) => coachOfTeam({ teamId }),
    run: (teamId) => [news.live(teamId), running(teamId)],
  },
});
