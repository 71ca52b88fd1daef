/*
 * Renders the buttons under a muscle view and the slider that steers its replay. The view's
 * bottomNav picks the set: live and recording buttons, those of a stored assessment, or the replay
 * controls. Clicks reach methods of the view, its recording or the replay, and as these change
 * observables, the observer components render again with the buttons that fit the new state. Save
 * As and Email first open a dialog, which then works through the recording.
 */
import ClearIcon from '@mui/icons-material/Clear';
import CloudDownloadIcon from '@mui/icons-material/CloudDownload';
import EmailIcon from '@mui/icons-material/Email';
import FiberManualRecordIcon from '@mui/icons-material/FiberManualRecord';
import PauseIcon from '@mui/icons-material/Pause';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import ReplayIcon from '@mui/icons-material/Replay';
import Replay5Icon from '@mui/icons-material/Replay5';
import SaveIcon from '@mui/icons-material/Save';
import StopIcon from '@mui/icons-material/Stop';
import VisibilityIcon from '@mui/icons-material/Visibility';
import VisibilityOffIcon from '@mui/icons-material/VisibilityOff';
import Slider from '@mui/material/Slider';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { phoneShell } from '../../platform/phone-shell';
import { save } from '../../ui/kit/saving';
import { EmailDialog, RenameDialog, useAddress } from './assessment-dialogs';
import type { MuscleReplay } from './muscle-replay';
import type { MuscleView } from './muscle-view';

interface BarInputs {
  view: MuscleView;
  replay: MuscleReplay;
  onPaneClose?: (() => void) | undefined;
  onRenameFile?: (() => void) | undefined;
}

interface Control {
  text: string;
  icon: ReactNode;
  /**
   * Given to onClick as it is, so it also gets the click event. The view and replay methods put
   * here are arrow fields without parameters, so they keep their `this` and ignore the event.
   */
  run: () => unknown;
  isShown?: boolean;
}

/** What can be done with the muscles on show, always in reach of a thumb. */
export const MuscleBar = observer(function MuscleBar({ view, replay, onPaneClose, onRenameFile }: BarInputs) {
  // One value for both dialogs, so they can't be open together; undefined means neither is.
  const [dialog, setDialog] = useState<'name' | 'email'>();
  const address = useAddress();
  // False while samples are still being taken, and when there are none. After a recording stopped
  // with 50 samples the file buttons appear, and the next start hides them again.
  const isStanding = view.pauseDataFeed && view.hasSamples;
  const isViewer = view.bottomNav === 'viewAssessment';
  // For a stored assessment in a browser, where phoneShell.files is undefined, only Replay and
  // Close Assessment remain. In the main bar the platform makes no difference.
  const hasFile = isStanding && (!isViewer || phoneShell.files !== undefined);

  const play = () => {
    // The body stands above the graphs.
    if (isViewer) document.querySelector('.muscles')?.scrollIntoView();
    // This only prepares the replay and sets bottomNav to replayNav, which swaps these buttons for
    // ReplayControls. Nothing plays until Play is pressed there.
    replay.replayContent();
  };
  const withFile: readonly Control[] = [
    { text: 'View', icon: <CloudDownloadIcon />, run: () => view.recording.view(), isShown: hasFile },
    { text: 'Replay', icon: <ReplayIcon />, run: play, isShown: isStanding },
    { text: 'Save As', icon: <SaveIcon />, run: () => setDialog('name'), isShown: hasFile },
    { text: 'Email', icon: <EmailIcon />, run: () => setDialog('email'), isShown: hasFile },
  ];
  const isLive = view.mode === 'liveView';
  // The mode alone isn't enough: it stays recordingData when the view is closed in the middle of a
  // recording, while pauseDataFeed turns true.
  const isRecording = !view.pauseDataFeed && view.mode === 'recordingData';
  const bars: Readonly<Record<'mainNav' | 'viewAssessment', readonly Control[]>> = {
    mainNav: [
      isLive
        ? { text: 'Pause View Live', icon: <VisibilityOffIcon />, run: view.pauseLiveView }
        : { text: 'View Live', icon: <VisibilityIcon />, run: view.startLiveView },
      isRecording
        ? { text: 'Stop Recording', icon: <StopIcon />, run: view.stopRecording }
        : { text: 'Start New Recording', icon: <FiberManualRecordIcon />, run: view.startRecording },
      ...withFile,
    ],
    viewAssessment: [...withFile, { text: 'Close Assessment', icon: <ClearIcon />, run: () => onPaneClose?.() }],
  };

  // A recording that has no file yet is stored under this name by the same call.
  const rename = (name: string) =>
    save(
      () => view.recording.rename(name),
      () => onRenameFile?.(),
      'The assessment could not be renamed. Please try again.',
    );

  return (
    <div className="muscle-bar">
      {view.bottomNav === 'replayNav' ? (
        <ReplayControls replay={replay} />
      ) : (
        bars[view.bottomNav]
          .filter(({ isShown = true }) => isShown)
          .map(({ text, icon, run }) => (
            <button key={text} type="button" onClick={run}>
              {icon}
              {text}
            </button>
          ))
      )}
      {dialog === 'name' && <RenameDialog close={() => setDialog(undefined)} rename={rename} />}
      {dialog === 'email' && (
        <EmailDialog close={() => setDialog(undefined)} address={address} table={() => view.recording.table()} />
      )}
    </div>
  );
});

const ReplayControls = observer(function ReplayControls({ replay }: { replay: MuscleReplay }) {
  // Read here and not in MuscleBar, so that a played sample doesn't render the whole bar again.
  const { replayInProgress, replayPosition, maxReplayPosition } = replay;
  const controls = [
    replayInProgress
      ? { name: 'Pause', icon: <PauseIcon />, run: replay.pauseReplay }
      : { name: 'Play', icon: <PlayArrowIcon />, run: replay.startReplay },
    { name: 'Rewind', icon: <Replay5Icon />, run: replay.replayGoBack5 },
    { name: 'Leave', icon: <ClearIcon />, run: replay.exitReplay },
  ];
  return (
    <>
      {controls.map(({ name, icon, run }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the first one keeps the focus when it changes what it does
        <button key={index} type="button" aria-label={name} onClick={run}>
          {icon}
        </button>
      ))}
      <Slider
        aria-label="Position"
        min={0}
        max={maxReplayPosition}
        value={replayPosition}
        onChange={(_, position) => replay.setReplayLocation(Math.round(Number(position)))}
      />
    </>
  );
});
