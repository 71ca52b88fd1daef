import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import PauseIcon from '@mui/icons-material/Pause';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import RepeatIcon from '@mui/icons-material/Repeat';
import Button from '@mui/material/Button';
import { memo, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import type { TagBiometricDataRecord } from '../../../model/results/summaries';
import { TimeUtils } from '../../../model/roster/time-utils.client';
import { isRunning } from '../../../model/sessions/drills';
import type { SessionTagRecord } from '../../../model/sessions/sessions';
import { Tap } from '../../../ui/kit/tap';
import { wholeMinutes } from '../plan/planned-tags';
import { Countdown } from './clocks';

interface ItemInputs {
  tag: SessionTagRecord;
  /** From 0. */
  place: number;
  /** Whether it is the one to start now. */
  canStart: boolean;
  biometricData: TagBiometricDataRecord | undefined;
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
  const folds = Boolean(completedAt && biometricData);
  const title = `${place + 1}. ${name}`;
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

const clockText = (seconds: number) => TimeUtils.displaySecondsAsClock({ seconds });

function DoneLines({
  tag,
  biometricData,
}: {
  tag: SessionTagRecord;
  biometricData: TagBiometricDataRecord | undefined;
}) {
  const { actualDurationSecs = 0, duration, defaultLoadPerMinute } = tag;
  const loadPerMinute = (biometricData?.traditionalPlayerLoad ?? 0) / (actualDurationSecs / 60);
  return (
    <p>
      time: {clockText(actualDurationSecs)} ({clockText(60 * (wholeMinutes(duration) ?? 0))} planned)
      <br />
      load / min: {loadPerMinute.toFixed(2)} ({defaultLoadPerMinute ?? 0} planned)
    </p>
  );
}

/** What the transmitters have measured in a drill so far: its totals, but the load of one player. */
export function getCalculatedBiometricData(data: TagBiometricDataRecord | undefined) {
  const {
    totalActiveTime = 0,
    traditionalPlayerLoad = 0,
    totalDistance: distance = 0,
    highExplosiveMovements: high = 0,
    mediumExplosiveMovements: medium = 0,
    lowExplosiveMovements: low = 0,
  } = data ?? {};
  const players = data?.playerIds?.length ?? 0;
  return {
    'active time': clockText(Math.round(totalActiveTime / 1000)),
    load: players > 0 ? traditionalPlayerLoad / players : 0,
    distance: BiometricsConversion.convertToTeamDistanceValue({ distance }) ?? distance,
    '# total exm': high + medium + low,
    '# high exm': high,
    '# medium exm': medium,
    '# low exm': low,
  };
}

const Figures = ({ of }: { of: TagBiometricDataRecord | undefined }) => (
  <dl className="facts drill__figures">
    {Object.entries(getCalculatedBiometricData(of)).map(([name, value]) => (
      <div key={name}>
        <dt>{name}:</dt>
        <dd title={String(value)}>{value}</dd>
      </div>
    ))}
  </dl>
);
