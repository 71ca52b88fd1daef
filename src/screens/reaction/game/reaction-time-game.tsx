/*
 * Plays the reaction game on a page of its own. The outer component holds one `ReactionGame` for
 * as long as it is mounted, and `GameView` picks the page by the `view` in the game's state. Taps
 * go back to the game's own methods, and since both components are observers, a changed state
 * draws the next page. The back arrow and the DONE button leave by the same `onExitGame`.
 */
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { BackArrow, Bar } from '../../../frame/bar';
import { router } from '../../../frame/navigation';
import { DevicePlayer } from '../../../frame/player-session';
import { useSubscriptions } from '../../../frame/subscriptions';
import { settleScreen } from '../../../ui/kit/settling';
import { ReactionGame, type ReactionGameStateRecord } from './game';
import './reaction-time-game.css';

/** How quickly a player taps a circle that turns blue. */
export const ReactionTimeGame = observer(function ReactionTimeGame({ nextGame }: { nextGame?: { _id: string } }) {
  // The function form makes the game once, on the first render. A different `nextGame` handed in
  // later is not taken up until the component is mounted anew.
  const [game] = useState(() => new ReactionGame(nextGame));
  // `stop` is returned here, not called: React runs it when the page goes away. It is called
  // without the game as its receiver, so it must work detached.
  useEffect(() => game.stop, [game]);
  // The list of tests, to which the player comes back, may have no network by then.
  const playerId = DevicePlayer.id();
  useSubscriptions(['getPlayerReactionTimes', playerId ? { playerId } : null]);
  // Both ways out end here. The game forgets before the router goes back, while `stop` follows
  // with the unmounting.
  const onExitGame = () => {
    settleScreen();
    game.forget();
    router.back();
  };
  return (
    <main className="reaction-game" tabIndex={-1}>
      <GameView game={game} onExitGame={onExitGame} />
    </main>
  );
});

const GameView = observer(function GameView({ game, onExitGame }: { game: ReactionGame; onExitGame: () => void }) {
  const { state } = game;
  switch (state.view) {
    case 'home':
      return (
        <>
          <Bar title="GAME" left={<BackArrow backFunc={onExitGame} />} />
          <GameHomeView onStartButtonTouchTap={game.startGame} />
        </>
      );
    case 'play':
      return <GamePlayView {...state} onTargetTouchTap={game.onTargetTouchTap} onDismissPopup={game.onDismissPopup} />;
    case 'done':
      return <GameDoneView {...state} onDoneButtonTouchTap={onExitGame} />;
    default:
      // A view without a page of its own shows the raw state instead of a blank screen.
      return <pre>Bad Game State {JSON.stringify(state, null, 2)}</pre>;
  }
});

/**
 * The two circles are only pictures and take no taps. Their 0/5 is plain text, whereas the play
 * page counts up to `requiredTargets`, so another number of targets has to be changed here too.
 */
const GameHomeView = ({ onStartButtonTouchTap }: { onStartButtonTouchTap: () => void }) => (
  <Page button="START" onTouchTap={onStartButtonTouchTap}>
    <h2>Reaction Time Game</h2>
    <p>
      This game will test how quickly you can react once the circle changes colors. When the circle in the middle of
      your screen turns blue, tap it as fast as possible.
    </p>
    <div className="reaction-game__examples">
      <figure>
        <figcaption>WAIT</figcaption>
        0/5
        <i className="reaction-game__circle" />
      </figure>
      <figure className="reaction-game__tap">
        <figcaption>TAP</figcaption>
        0/5
        <i className="reaction-game__circle reaction-game__circle--active" />
      </figure>
    </div>
  </Page>
);

interface PlayInputs extends ReactionGameStateRecord {
  /**
   * `at` is the time stamp of the event, in milliseconds on the clock of `performance.now()`,
   * which `ReactionStopwatch` also uses by default.
   */
  onTargetTouchTap: (at?: number) => void;
  onDismissPopup: () => void;
}

function GamePlayView({
  invalidTime,
  waiting,
  targets,
  requiredTargets,
  onTargetTouchTap,
  onDismissPopup,
}: PlayInputs) {
  // This takes the place of the circle, so no target can be tapped until the player dismisses it.
  if (invalidTime) {
    return (
      <div className="reaction-game__invalid" role="alert">
        <Page button="Try Again" onTouchTap={onDismissPopup}>
          <p>Your reaction time was not within an acceptable range.</p>
        </Page>
      </div>
    );
  }
  // Without a click handler the button needs its keys handled by hand. A key held down repeats its
  // event, and `!repeat` keeps that from counting as several taps.
  return (
    <div className="reaction-game__play">
      <p>
        <strong>{targets}</strong>/{requiredTargets}
      </p>
      <button
        type="button"
        aria-label={waiting ? 'Wait' : 'Tap'}
        className={`reaction-game__circle${waiting ? '' : ' reaction-game__circle--active'}`}
        // The finger's touch counts, not when it leaves.
        onPointerDown={({ timeStamp }) => onTargetTouchTap(timeStamp)}
        onKeyDown={({ key, repeat, timeStamp }) =>
          (key === ' ' || key === 'Enter') && !repeat && onTargetTouchTap(timeStamp)
        }
      />
    </div>
  );
}

interface DoneInputs {
  /**
   * Shown as it comes, without rounding.
   */
  averageReactionTimeMs: number;
  onDoneButtonTouchTap: () => void;
}

const GameDoneView = ({ averageReactionTimeMs, onDoneButtonTouchTap }: DoneInputs) => (
  <Page button="DONE" onTouchTap={onDoneButtonTouchTap}>
    <CheckCircleIcon className="reaction-game__check" />
    <h2>You Completed the Game!</h2>
    <p>Average Reaction Time:</p>
    <p className="reaction-game__average">
      {averageReactionTimeMs}
      <small>ms</small>
    </p>
  </Page>
);

interface PageInputs {
  children: ReactNode;
  button: string;
  onTouchTap: () => void;
}

/** Something to read, and at the bottom the one way on. */
const Page = ({ children, button, onTouchTap }: PageInputs) => (
  <div className="reaction-game__page">
    <div>{children}</div>
    <Button variant="contained" fullWidth onClick={onTouchTap}>
      {button}
    </Button>
  </div>
);
