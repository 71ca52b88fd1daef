/*
 * Shows the muscles of the player in the path, live or from a stored assessment, beside graphs and
 * a bar of controls. One `MuscleView` holds the state, and a `MuscleReplay` built upon it plays a
 * recording; both last as long as the component for that player. The parts read the view as
 * observers, so each is drawn again only for what it uses itself. Which of body, take-aways and
 * graphs appear follows from the view's mode, its feed and whether it has samples.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { router } from '../../frame/navigation';
import { takeAwaysOf } from '../../model/assessments/take-aways';
import { players } from '../../model/people/records.client';
import { transmitterOf } from '../../model/people/roster';
import { MuscleMap } from '../../ui/body/body';
import { SixChannelEMGGraph } from '../../ui/charts/live/six-channel-emg-graph';
import { Empty } from '../../ui/kit/states';
import { MuscleBar } from './muscle-bar';
import { MuscleReplay } from './muscle-replay';
import { MuscleView, type Stored } from './muscle-view';
import './live-player-muscle.css';

interface Inputs {
  /** An assessment that is only looked at. */
  stored?: Stored;
  /**
   * Handed on to the bar as it is, like `onRenameFile`; nothing else here uses the two.
   */
  onPaneClose?: () => void;
  /** Told the name of a file that has a new one. */
  onRenameFile?: () => void;
}

/** The muscles of the path's player: live, recorded, and played once more. */
export function LivePlayerMuscle({ stored, ...viewer }: Inputs) {
  const { playerId = '' } = router.place.parameters;
  // The key makes another player a new component. Without it the view and the replay of the last
  // player would be kept, as they are made only once.
  return <OfPlayer key={playerId} playerId={playerId} stored={stored} {...viewer} />;
}

const OfPlayer = observer(function OfPlayer({ playerId, stored, ...viewer }: Inputs & { playerId: string }) {
  // Made in the first render alone: a later change of `stored` for the same player has no effect.
  const [view] = useState(() => new MuscleView(playerId, stored));
  const [replay] = useState(() => new MuscleReplay(view));
  useEffect(() => {
    // Who closes the page in the middle of a recording has it all the same.
    const leave = () => view.mode === 'recordingData' && view.stopRecording();
    window.addEventListener('pagehide', leave);
    return () => {
      window.removeEventListener('pagehide', leave);
      // The replay works on the view, so it is stopped before the view is closed.
      replay.pauseReplay();
      view.close();
    };
  }, [view, replay]);
  // True once the feed is paused with samples at hand and the body outline is not asked for. The
  // body then gives way, and the take-aways appear only if `showTakeAways` is set too, so both can
  // be absent.
  const hasTakeAways = view.pauseDataFeed && !view.showBodyOutline && view.hasSamples;
  return (
    <div className="muscles">
      <div className={`muscles__content muscles__content--${view.graphMode ?? 'none'}`}>
        {!hasTakeAways && (
          <section className="card">
            <Muscles view={view} />
          </section>
        )}
        {hasTakeAways && view.showTakeAways && <TakeAways view={view} />}
        <Graphs view={view} replay={replay} />
      </div>
      <MuscleBar view={view} replay={replay} {...viewer} />
    </div>
  );
});

/** Drawn with each reading, alone. */
const Muscles = observer(({ view }: { view: MuscleView }) => <MuscleMap shares={view.shares} />);

/** In vain while nobody has given the player one. */
const WaitingForSensor = observer(function WaitingForSensor() {
  // Read from the observed records, so the words change as soon as the player is given a
  // transmitter.
  const player = players().get(router.place.parameters.playerId);
  if (!player || transmitterOf(player)) return <Empty>Waiting for the player’s device …</Empty>;
  return <Empty>This player has no device yet. You can assign one in the settings, under Devices.</Empty>;
});

const Graphs = observer(function Graphs({ view, replay }: { view: MuscleView; replay: MuscleReplay }) {
  const { graphMode, turn, hasSamples, pauseDataFeed } = view;
  if (!graphMode) return null;
  // Without samples there is something to wait for only while the feed runs; a paused one shows
  // nothing.
  if (!hasSamples) {
    return pauseDataFeed ? null : (
      <section className="card">
        <WaitingForSensor />
      </section>
    );
  }
  // Shared by the three charts. The preview passes a limit of 100, the full chart the recording's
  // own length. With `turn` as its key the preview is built anew whenever `turn` changes, which
  // drops what it had drawn.
  const of = { emgDataArray: view.emgDataArray };
  return (
    <section className="card">
      {graphMode === 'previewGraphs' && (
        <SixChannelEMGGraph key={turn} {...of} chartId="previewCharts" graphLimit={100} chartUpdateMS={250} />
      )}
      {graphMode === 'fullGraphs' && (
        <SixChannelEMGGraph
          key="full"
          {...of}
          chartId="fullCharts"
          graphLimit={of.emgDataArray.length}
          chartUpdateMS={-1}
        />
      )}
      {graphMode === 'replayGraphs' && (
        <SixChannelEMGGraph
          key="replay"
          {...of}
          chartId="replayCharts"
          chartUpdateMS={-1}
          childActions={replay.childActions}
        />
      )}
    </section>
  );
});

/**
 * Not an observer itself: the sums over all samples are worked out when `OfPlayer` renders, and
 * not for a change that only another part reads.
 */
function TakeAways({ view }: { view: MuscleView }) {
  const { muscles, ratios } = takeAwaysOf(view.emgDataArray);
  return (
    <section className="card take-aways">
      <table>
        <thead>
          <tr>
            <th>Muscle</th>
            <th>Left</th>
            <th>Right</th>
          </tr>
        </thead>
        <tbody>
          {muscles.map(([name, left, right]) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              <td>{left}</td>
              <td>{right}</td>
            </tr>
          ))}
        </tbody>
      </table>
      <table>
        <thead>
          <tr>
            <th>Ratios</th>
            <td />
          </tr>
        </thead>
        <tbody>
          {ratios.map(([name, ratio]) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              <td>{ratio}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
