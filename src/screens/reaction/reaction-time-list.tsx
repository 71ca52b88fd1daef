/*
 * Offers a player the next reaction test and lists the ones that are over. The tests of the
 * subscription first pass through `withUnsentResults`, so a game just finished counts as done even
 * before the server knows. `split` then separates the open test from the past ones, and starting
 * it leaves the test in the device's storage for the game's page.
 */
import CancelIcon from '@mui/icons-material/Cancel';
import { observer } from 'mobx-react-lite';
import { router } from '../../frame/navigation';
import { NotSetUp } from '../../frame/not-set-up';
import { DevicePlayer } from '../../frame/player-session';
import { useSubscriptions } from '../../frame/subscriptions';
import type { ReactionTimeDoc } from '../../model/reaction/reaction';
import { ReactionTime } from '../../model/reaction/reaction-time.client';
import { deviceStorage } from '../../platform/device.client';
import { saidTime } from '../../platform/time/said-time';
import { useLate } from '../../ui/kit/late';
import { Row, SectionBar } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { PlayerReactionTimeIcon } from '../../ui/player-icons';
import { PlayerTask, PlayerTasks } from '../../ui/player-tasks';
import { withUnsentResults } from './sending';

/** Milliseconds in which the first test usually arrives. */
const patience = 2000;

/** A player's tests: the one to take now, and how the last ones went. */
export const PlayerReactionTimesListContainer = observer(function PlayerReactionTimesListContainer() {
  const playerId = DevicePlayer.id();
  const ready = useSubscriptions(['getPlayerReactionTimes', playerId ? { playerId } : null]);
  // The hooks stand before the first `return`, because React needs them in the same order on each
  // render.
  const isLate = useLate(patience);
  if (!playerId) return <NotSetUp />;
  const all = withUnsentResults(ReactionTime.getReactionTimesForUser({ playerId }));
  if (all.length === 0) {
    // An empty list may only mean that nothing has arrived yet, so the player is not told at once
    // that there are no tests. Even the later message keeps the loading indicator while the
    // subscription isn't ready.
    if (!isLate) return <LoadingIndicator />;
    return <Empty action={!ready && <LoadingIndicator />}>You have no previous or current reaction times.</Empty>;
  }
  return <PlayerReactionTimesListView {...split(all)} onStartTestTouchTap={onStartTestTouchTap} />;
});

/** The oldest open test is the next one. At the very second of its deadline it is still open. */
export function split(all: readonly ReactionTimeDoc[], now = new Date()) {
  // Whole seconds are compared: with a deadline at 12:00:00.100 a test is still open at
  // 12:00:00.900, and over at 12:00:01.000.
  const second = (date: Date) => Math.floor(date.getTime() / 1000);
  const isDone = (test: ReactionTimeDoc) => test.completed || second(now) > second(test.completeByDate);
  // `findLast` yields the oldest open test only if `all` runs from newest to oldest. Further open
  // tests are in neither part of the result.
  return { times: all.filter(isDone), test: all.findLast((one) => !isDone(one)) };
}

/** Hands the test to the game, which has a page of its own. */
function onStartTestTouchTap(test: ReactionTimeDoc): void {
  // Whoever reads this has to undo the steps backwards: reverse, `atob`, then parse. The dates
  // come out of the JSON as strings. It is stored before the router moves, so that the game's page
  // finds it.
  deviceStorage.setItem('next-game', [...btoa(JSON.stringify(test))].reverse().join(''));
  router.go('/games/player-reaction-time');
}

interface ViewInputs {
  times: readonly ReactionTimeDoc[];
  test: ReactionTimeDoc | undefined;
  onStartTestTouchTap: (test: ReactionTimeDoc) => void;
}

const dayOf = (date: Date) => saidTime(date, 'ddd, MMMM D, YYYY');

/**
 * `times` holds missed tests as well as taken ones. The recorded date tells them apart: without it
 * the row shows the cross and goes by the day of the deadline.
 */
const PlayerReactionTimesListView = ({ times, test, onStartTestTouchTap: start }: ViewInputs) => (
  <PlayerTasks>
    {test && (
      <PlayerTask
        icon={<PlayerReactionTimeIcon color="var(--accent)" />}
        button="START NOW"
        onTouchTap={() => start(test)}
      >
        <strong>{dayOf(test.created)}</strong>
        <span>Reaction Time Game</span>
        <span className="player-task__deadline">Complete by {saidTime(test.completeByDate, 'h:mma ddd, MMM D')}</span>
      </PlayerTask>
    )}
    {times.length > 0 && (
      <section className="card card--flush">
        <SectionBar count={`(${times.length})`}>RECENT REACTION TIMES</SectionBar>
        {times.map(({ _id, recordedDate, completeByDate, averageMs }) => (
          <Row
            key={_id}
            icon={<PlayerReactionTimeIcon color="#BFBFC1" />}
            side={recordedDate ? <strong>{averageMs} ms</strong> : <CancelIcon color="error" titleAccess="Missed" />}
          >
            {dayOf(recordedDate ?? completeByDate)}
          </Row>
        ))}
      </section>
    )}
  </PlayerTasks>
);
