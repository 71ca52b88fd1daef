/*
 * Draws one drill of a session as a row whose controls follow from the drill's own times: a play
 * button while it waits, a countdown and a break button while it runs, a resume button once it is
 * done. The row changes no drill itself. A tap or a finished countdown hands the drill to a
 * callback, and the new state comes back as another `tag`. Only whether the row is unfolded is
 * kept here. The figures arrive as totals of a drill's players and are divided by their number
 * before they are shown.
 */
import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import PauseIcon from '@mui/icons-material/Pause';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import RepeatIcon from '@mui/icons-material/Repeat';
import Button from '@mui/material/Button';
import { memo, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import type { TagBiometricDataRecord } from '../../../model/results/summaries';
import { wholeMinutes } from '../../../model/sessions/drill-edits';
import { isRunning } from '../../../model/sessions/drills';
import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { rounded } from '../../../platform/statistics';
import { Tap } from '../../../ui/kit/tap';
import { Countdown, clockText } from './clocks';

interface ItemInputs {
  tag: SessionTagRecord;
  /** From 0. */
  place: number;
  /** Whether it is the one to start now. */
  canStart: boolean;
  /**
   * Absent while there are no figures: a running drill then shows zeros, and a done one neither
   * unfolds nor shows the block of figures.
   */
  biometricData: TagBiometricDataRecord | undefined;
  /**
   * `memo` compares these callbacks by identity, so one that is made anew at each drawing of the
   * list redraws every row.
   */
  onStartTag: (tag: SessionTagRecord) => void;
  onStopTag: (tag: SessionTagRecord) => void;
  onResumeTag: (tag: SessionTagRecord) => void;
  onCountdownComplete: (tag: SessionTagRecord) => void;
}

/** One drill while the session is run: to be started, running, or done. */
export const TeamSessionTagsItem = memo(function TeamSessionTagsItem(inputs: ItemInputs) {
  const { tag, place, canStart, biometricData } = inputs;
  const { name, notes, startedAt, completedAt, actualDurationSecs } = tag;
  const runs = isRunning(tag);
  const [isOpen, setOpen] = useState(false);
  // Without this, `Tap` gets no handler and no arrow is drawn.
  const folds = Boolean(completedAt && biometricData);
  const title = `${place + 1}. ${name}`;
  // Running goes before done, and only a done drill can carry `is-open`. A waiting one gets an
  // empty string, whose leftover space `trim` takes away below.
  const state = runs ? 'drill--running' : completedAt ? `drill--done${isOpen ? ' is-open' : ''}` : '';
  return (
    <section className={`drill ${state}`.trim()} aria-label={title}>
      {runs && startedAt && (
        <Countdown
          startedAt={startedAt}
          duration={wholeMinutes(tag.duration) ?? 0}
          onComplete={() => inputs.onCountdownComplete(tag)}
        />
      )}
      {!startedAt && !completedAt && (
        <button
          type="button"
          className="play"
          disabled={!canStart}
          aria-label={`Start ${name}`}
          onClick={() => inputs.onStartTag(tag)}
        >
          <PlayArrowIcon />
        </button>
      )}
      <Tap className="drill__text" isOpen={isOpen} onTouchTap={folds ? () => setOpen(!isOpen) : undefined}>
        <h3>
          {title}
          {folds && (isOpen ? <ExpandLessIcon /> : <ExpandMoreIcon />)}
        </h3>
        {Boolean(actualDurationSecs) && <DoneLines tag={tag} biometricData={biometricData} />}
        {notes && <p className="drill__notes">{notes}</p>}
      </Tap>
      {runs && (
        <button type="button" className="pause" onClick={() => inputs.onStopTag(tag)}>
          <PauseIcon />
          Break
        </button>
      )}
      {completedAt && (
        <Button startIcon={<RepeatIcon />} onClick={() => inputs.onResumeTag(tag)}>
          Resume
        </Button>
      )}
      {(runs || biometricData) && <Figures of={biometricData} />}
    </section>
  );
});

/**
 * Must only be drawn with a time other than zero, which the caller checks: the default of 0 would
 * make the load per minute a division by zero.
 */
function DoneLines({
  tag,
  biometricData,
}: {
  tag: SessionTagRecord;
  biometricData: TagBiometricDataRecord | undefined;
}) {
  const { actualDurationSecs = 0, duration, defaultLoadPerMinute } = tag;
  // Seconds become minutes first. A total load of 1200 for 4 players in 600 seconds is 300 each
  // over 10 minutes, shown as 30.0.
  const loadPerMinute = meanOf(biometricData, biometricData?.traditionalPlayerLoad) / (actualDurationSecs / 60);
  return (
    <p>
      time: {clockText(actualDurationSecs)} ({clockText(60 * (wholeMinutes(duration) ?? 0))} planned)
      <br />
      load / min: {loadPerMinute.toFixed(1)} ({defaultLoadPerMinute ?? 0} planned)
    </p>
  );
}

/** What is planned for a drill is for one player, and so is what is shown of it. */
const meanOf = (data: TagBiometricDataRecord | undefined, total = 0): number => total / (data?.playerIds?.length || 1);

/** What a player has done in a drill so far, on average. */
export function getCalculatedBiometricData(data: TagBiometricDataRecord | undefined) {
  // A missing total counts as 0, and a missing or empty list of players divides by 1, so the
  // result is 0 and not NaN.
  const mean = (total: number | undefined) => meanOf(data, total);
  // Kept unrounded, because the total below is rounded after adding. With one movement of each
  // kind among 7 players, each mean is about 0.14 and the total about 0.43, so the total can
  // differ from the sum of the rounded parts.
  const [high, medium, low] = [
    mean(data?.highExplosiveMovements),
    mean(data?.mediumExplosiveMovements),
    mean(data?.lowExplosiveMovements),
  ];
  const distance = mean(data?.totalDistance);
  // The keys are the labels on the page, and their order here is the order in which they appear.
  return {
    'active time': clockText(Math.round(mean(data?.totalActiveTime) / 1000)),
    load: mean(data?.traditionalPlayerLoad).toFixed(1),
    distance: BiometricsConversion.convertToTeamDistanceValue({ distance }) ?? distance,
    '# total exm': rounded(high + medium + low, 1),
    '# high exm': rounded(high, 1),
    '# medium exm': rounded(medium, 1),
    '# low exm': rounded(low, 1),
  };
}

const Figures = ({ of }: { of: TagBiometricDataRecord | undefined }) => (
  <dl className="facts drill__figures">
    {Object.entries(getCalculatedBiometricData(of)).map(([name, value]) => (
      <div key={name}>
        <dt>{name}:</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);
