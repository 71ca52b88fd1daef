/*
 * Draws one player's live figures as a card: a short lead list, a longer list that can be folded
 * away, and a row of buttons. The card observes the totals record, and plain functions turn that
 * record into pairs of label and value. `FigureList` prints such pairs in the order in which they
 * were put in. The fold is the only state held here; the buttons are memoised apart from the
 * figures, so they need props that stay the same between updates.
 */
import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import { observer } from 'mobx-react-lite';
import { memo, useState } from 'react';
import { saidTime } from '../../../platform/time/said-time';
import { Card } from '../../../ui/kit/card';
import { headCoachZone } from '../../../ui/zones';
import { figureOf, unitOf } from './live-figures';
import type { LiveTransmitterTotalsRecord } from './transmitter-totals';

type ShowEmg = (playerId: string | undefined, playerName: string | undefined) => void;

interface CardInputs {
  totals: LiveTransmitterTotalsRecord;
  /** The record changes in place: the card is drawn when this has changed. */
  revision: number;
  /**
   * Shows the longer list whatever the fold says, and takes the fold button away.
   */
  isWide: boolean;
  /**
   * Decides two things: with it the card offers the EMG button, without it the longer list ends
   * with a "Right Glute" row. Hand in the same function on each draw, as a fresh one would make
   * the memoised buttons draw again.
   */
  showEMGForPlayer?: ShowEmg | undefined;
}

/**
 * The key is the label as shown, unit or percentage included, and the insertion order is the row
 * order. Two equal labels would fall together into one row.
 */
type Figures = Readonly<Record<string, string | number>>;

/** What one player does. On a phone all but four figures are folded away. */
export const WearerCard = observer(function WearerCard({ totals, isWide, showEMGForPlayer }: CardInputs) {
  const [isOpen, setOpen] = useState(false);
  // The buttons get these values rather than the record, so the shallow comparison of `memo` finds
  // nothing new while only figures move.
  const { playerId, playerName, transmitterId, lastUpdate } = totals;
  return (
    <Card
      className="wearer"
      title={playerName ?? transmitterId}
      note={lastUpdate ? saidTime(lastUpdate, 'MM/DD/YY hh:mm:ss', headCoachZone()) : 'No data yet'}
    >
      <FigureList className="wearer__lead" of={leadOf(totals)} />
      {(isWide || isOpen) && (
        <FigureList
          className="wearer__rest"
          of={{ ...restOf(totals), ...(!showEMGForPlayer && { 'Right Glute: ': rightGluteOf(totals) }) }}
        />
      )}
      <Ways {...{ playerId, playerName, showEMGForPlayer }} isOpen={isOpen} setOpen={isWide ? undefined : setOpen} />
    </Card>
  );
});

interface WaysInputs {
  playerId: string | undefined;
  playerName: string | undefined;
  showEMGForPlayer: ShowEmg | undefined;
  isOpen: boolean;
  /** Absent where there is room for everything. */
  setOpen: ((isOpen: boolean) => void) | undefined;
}

/** Buttons cost more to draw than all figures: they are left alone while those change. */
const Ways = memo(({ playerId, playerName, showEMGForPlayer, isOpen, setOpen }: WaysInputs) => (
  <div className="wearer__ways">
    {showEMGForPlayer && <Button onClick={() => showEMGForPlayer(playerId, playerName)}>EMG Summary</Button>}
    {setOpen && (
      <IconButton aria-label="All figures" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {isOpen ? <ExpandLessIcon /> : <ExpandMoreIcon />}
      </IconButton>
    )}
  </div>
));

function leadOf(totals: LiveTransmitterTotalsRecord): Figures {
  const [distance, speed] = [unitOf('distance'), unitOf('speed')];
  return {
    'Total Player Load: ': totals.traditionalPlayerLoad.toFixed(2),
    [`Total Distance: (${distance})`]: figureOf('distance', totals.totalDistance),
    [`Distance z3,4,5: (${distance})`]: figureOf('distance', totals.distanceSpeed345),
    [`Max Speed: (${speed})`]: figureOf('speed', totals.maxSpeed),
  };
}

/** Without muscle sensors there is none. */
const shareText = (percent: number | undefined) => (percent === undefined ? 'N/A' : `${percent}%`);

/**
 * The last reading decides whether there is a value, not the load: a load of 0 with a reading
 * shows 0, and without a reading it shows "N/A".
 */
const rightGluteOf = ({ lastRightGlute, rightGluteLoad }: LiveTransmitterTotalsRecord) =>
  lastRightGlute === undefined ? 'N/A' : rightGluteLoad;

/**
 * Percentages are part of the labels, so a label can change with each update. Jumps of 31.5 and 28
 * read "31.5, 28.0"; with no jumps the joined text is empty and `||` turns it into "N/A".
 */
const restOf = (totals: LiveTransmitterTotalsRecord): Figures => ({
  '# Total Exp Movements:': totals.totalNumberExplosiveMovements,
  [`# High Movements (${totals.highMovePercent}%):`]: totals.numHighMovement,
  [`# Medium Movements (${totals.mediumMovePercent}%):`]: totals.numMediumMovement,
  [`# Low Movements (${totals.lowMovePercent}%):`]: totals.numLowMovement,
  'Last 3 Jumps: ': totals.prevJumps.map((height) => height.toFixed(1)).join(', ') || 'N/A',
  'Quad %: ': shareText(totals.percentQuad),
  'Hamstring %: ': shareText(totals.percentHamstring),
  'Glute %: ': shareText(totals.percentGlute),
  'Left %: ': shareText(totals.percentLeftMuscle),
  'Right %: ': shareText(totals.percentRightMuscle),
});

const FigureList = ({ of, className }: { of: Figures; className: string }) => (
  <dl className={className}>
    {Object.entries(of).map(([label, value], index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place, its label changes
      <div key={index}>
        <dt>{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);
