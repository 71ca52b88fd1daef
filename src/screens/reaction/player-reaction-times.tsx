/*
 * Shows a coach how one player did in the reaction tests of the last month.
 * `GetPlayerReactionTimesData` fetches the tests once and derives three things from them: the
 * average of the last week, the points of the graph and the rows of the log. The container waits
 * for the user's own record before it loads, then hands the three to `PlayerLog`.
 */
import ClockIcon from '@mui/icons-material/WatchLater';
import { observer } from 'mobx-react-lite';
import { answerOf } from '../../frame/answers';
import { router } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import type { ReactionTimeDoc } from '../../model/reaction/reaction';
import { getPlayerReactionTimes } from '../../model/wellness/player-details.client';
import { sum } from '../../platform/statistics';
import { timeAgo } from '../../platform/time/said-time';
import { daysLater } from '../../platform/time/zones';
import { PlayerReactionTimeGraph } from '../../ui/charts/player/trend-charts';
import { colors } from '../../ui/colors';
import { LoadedView, useLoaded } from '../../ui/kit/loaded';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoggedFigure, PlayerLog } from '../../ui/player-log';
import { headCoachZone } from '../../ui/zones';

/** The same clock time so many days ago, in the zone of the player's coach. */
const ago = (days: number, zone: string) => daysLater(Date.now(), -days, zone);

/**
 * A test that was not taken has no recorded date and goes by the day it was created.
 */
const recordedOn = ({ recordedDate, created }: ReactionTimeDoc) => recordedDate ?? created;

/** A month of tests; the average is that of the last week. */
export async function GetPlayerReactionTimesData({
  playerId,
  zone = headCoachZone(),
}: {
  playerId: string;
  zone?: string;
}) {
  const answer = await answerOf(getPlayerReactionTimes({ playerId, startRange: ago(30, zone) }));
  const tests = answer.reactionTimeDocs;
  const since = ago(7, zone);
  // Open tests have to stay out of the average, as they would count as 0 ms: 240 and 300 make 270,
  // but with an open one beside them only 180. The week is measured by when a test was created,
  // not by when it was taken.
  const recent = tests.filter(({ completed, created }) => completed && created >= since);
  // Sorted as a copy, because `sort` works in place and the rows below keep the order of the
  // answer.
  const inOrder = [...tests].sort((a, b) => recordedOn(a).getTime() - recordedOn(b).getTime());
  // With no recent test the division would be 0 / 0, so the average is `undefined` instead. In the
  // graph `x` is the place in the order of dates, which spaces the points evenly however many days
  // lie between them.
  return {
    averageMs: recent.length > 0 ? sum(recent.map((test) => test.averageMs ?? 0)) / recent.length : undefined,
    graphData: [
      {
        key: 'player-reaction-times',
        color: colors.blue,
        values: inOrder.map((test, x) => ({ x, y: test.averageMs ?? 0, date: recordedOn(test) })),
      },
    ],
    reactionTimes: tests.map((test) => ({
      _id: test._id,
      date: timeAgo(recordedOn(test)),
      averageMs: test.averageMs,
    })),
  };
}

export const ListPlayerReactionTimesContainer = observer(function ListPlayerReactionTimesContainer() {
  const { playerId = '' } = router.place.parameters;
  // The zone is that of the head coach, which comes with the own record.
  const ready = useSubscriptions(['userData']);
  // With `undefined` as its key the loading waits. It must, since the default zone is worked out
  // at the moment of the call.
  const times = useLoaded(ready ? playerId : undefined, () => GetPlayerReactionTimesData({ playerId }));
  return (
    <LoadedView of={times} failure="The reaction times could not be loaded.">
      {({ averageMs, graphData, reactionTimes }) => (
        <PlayerLog
          name="AVERAGE REACTION TIME"
          average={averageMs === undefined ? undefined : Math.round(averageMs)}
          unit="ms"
          chart={<PlayerReactionTimeGraph graphData={graphData} />}
          heading="RECENT REACTION TIMES"
          count={reactionTimes.length}
        >
          {reactionTimes.length === 0 && <Empty>No test was taken in the last 30 days.</Empty>}
          {reactionTimes.map(({ _id, date, averageMs: time }) => (
            <Row
              key={_id}
              icon={<ClockIcon color="disabled" fontSize="large" />}
              side={<LoggedFigure value={time} unit="ms" />}
            >
              {date}
            </Row>
          ))}
        </PlayerLog>
      )}
    </LoadedView>
  );
});
