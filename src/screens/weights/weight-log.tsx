/*
 * Shows one player's weights as a log with a chart, and lets them be recorded, corrected and
 * deleted. The two containers differ in where the player comes from and in how a range becomes a
 * path; both leave the rest to `WeightLog`. The range lives in the route, so choosing dates
 * navigates, and the records follow from the new parameters. Entries leave through `sendWeight`,
 * and `useRecords` reads them back together with those still unsent, so the log needs no copy of
 * its own.
 */
import Button from '@mui/material/Button';
import MenuItem from '@mui/material/MenuItem';
import Radio from '@mui/material/Radio';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { masterController } from '../../frame/master-controller';
import { router } from '../../frame/navigation';
import { NotSetUp } from '../../frame/not-set-up';
import { calledName } from '../../frame/player-name';
import { DevicePlayer } from '../../frame/player-session';
import { useSubscriptions } from '../../frame/subscriptions';
import { players } from '../../model/people/records.client';
import { Player } from '../../model/roster/player.client';
import { pathOf, ROUTES } from '../../model/routes';
import type { PlayerWeightDoc } from '../../model/weights/weights';
import { PlayerWeights } from '../../model/weights/weights.client';
import { newId } from '../../platform/ids';
import { server } from '../../platform/server.client';
import { saidTime } from '../../platform/time/said-time';
import { isLinkBroken } from '../../ui/broken-link';
import { PlayerWeightsGraph } from '../../ui/charts/player/trend-charts';
import { ConfirmDeleteDialog } from '../../ui/confirm-delete';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { LoggedFigure, PlayerLog } from '../../ui/player-log';
import { chosenDates, labelOf, presetRange, rangeLabels, upToNow, type WeightRange } from './ranges';
import { canRecord, sendWeight, weightsOfLastMonth, withUnsent } from './sending';
import { asText, weightOf } from './typed-weight';
import {
  type Entry,
  PlayerAddWeightDialog,
  PlayerCustomDatesWeightDialog,
  PlayerEditWeightDialog,
} from './weight-dialogs';
import './weights.css';

/** The log of the player whose device this is. */
export const PlayerWeightsContainer = observer(function PlayerWeightsContainer() {
  // A player in the path goes before the one stored for the device.
  const playerId = router.place.parameters.playerId ?? DevicePlayer.id();
  if (!playerId) return <NotSetUp />;
  return (
    <WeightLog
      playerId={playerId}
      pathOfRange={(range) => pathOf('/player/list-weights/:startDate/:endDate', { ...range })}
      hasScale
    />
  );
});

/** The same for a coach, of the player in the path. */
export const CoachPlayerWeightsContainer = observer(function CoachPlayerWeightsContainer() {
  const { playerId = '' } = router.place.parameters;
  useEffect(() => {
    // The answer may come after the coach has gone on to another player. The flag keeps a late one
    // from putting the wrong name in the header.
    let left = false;
    // Most often the page has the player already, also without a network.
    Promise.resolve(players().get(playerId) ?? Player.getPlayerById({ playerId }))
      .then((player) => {
        if (!player || left) return;
        masterController.playerId = playerId;
        masterController.plugins.header.title = calledName(player);
      })
      .catch((error) => console.error(error));
    return () => {
      left = true;
    };
  }, [playerId]);
  return (
    <WeightLog
      playerId={playerId}
      pathOfRange={(range) => pathOf(ROUTES.LIST_PLAYER_WEIGHTS_BETWEEN_DATES, { playerId, ...range })}
    />
  );
});

interface LogInputs {
  playerId: string;
  /**
   * Keeps the log free of whose route it is on: player and coach have different paths for the same
   * range.
   */
  pathOfRange: (range: WeightRange) => string;
  /** Whether a scale may be read, where the phone can. */
  hasScale?: boolean;
}

/**
 * Shared by every reset, so it must not be changed in place; entries are replaced by copies.
 */
const nothingEntered: Entry = { text: '', weightType: 'daily' };

/**
 * Joins the route's range, its records and the dialogs. With a broken link the view appears even
 * without records, so that a weight can still be recorded. The dates dialog is keyed by the start
 * date: React builds it anew when that changes, and no dates of the former range stay in its
 * state.
 */
const WeightLog = observer(function WeightLog({ playerId, pathOfRange, hasScale = false }: LogInputs) {
  const range = rangeOfRoute();
  const records = useRecords(playerId, range);
  // One value for all four dialogs, so two can't be open at once: asking to delete closes the edit
  // dialog by itself.
  const [dialog, setDialog] = useState<'add' | 'edit' | 'remove' | 'dates'>();
  const [entry, setEntry] = useState(nothingEntered);
  // The record opened last. Editing and deleting both send it, so it has to outlive the switch
  // from one dialog to the other.
  const [uuid, setUuid] = useState('');

  const close = () => setDialog(undefined);
  const weight = weightOf(entry.text);
  const { weightType } = entry;

  const onAddWeight = () => {
    // Comes before `close`, so that a refused weight leaves the dialog open with what was typed.
    // Text that gives no weight isn't refused: the dialog closes and nothing is sent.
    if (weight && !canRecord(playerId, weightType)) return;
    close();
    if (!weight) return;
    sendWeight({ what: 'add', uuid: newId(), playerId, weight, weightType });
    setEntry(nothingEntered);
    // A new weight would fall outside a range that ended earlier. The comparison is by identity
    // and counts on `upToNow` handing back the same object when nothing has to move. `replace`
    // leaves no extra step for the back button.
    if (range && upToNow(range) !== range) router.replace(pathOfRange(upToNow(range)));
  };
  const onEditWeight = () => {
    close();
    if (!weight) return;
    sendWeight({ what: 'edit', uuid, playerId, weight, weightType });
    setEntry(nothingEntered);
  };
  const openRecord = (record: PlayerWeightDoc) => {
    setUuid(record.uuid);
    setEntry({ ...entry, text: asText(record.dailyWeight) });
    setDialog('edit');
  };
  // Merges into the latest entry, not the one of this render, so that text and type can change in
  // quick succession without undoing each other.
  const entering = { entry, change: (news: Partial<Entry>) => setEntry((before) => ({ ...before, ...news })), close };

  return (
    <>
      {records || isLinkBroken() ? (
        <PlayerWeightsView
          playerWeights={records}
          graphDateRange={labelOf(range)}
          onRecord={() => setDialog('add')}
          onOpen={openRecord}
          handleGraphDateRangeChange={(label) =>
            label === chosenDates ? setDialog('dates') : router.go(pathOfRange(presetRange(label)))
          }
        />
      ) : (
        <LoadingIndicator />
      )}
      <PlayerAddWeightDialog open={dialog === 'add'} onOk={onAddWeight} hasScale={hasScale} {...entering} />
      <PlayerEditWeightDialog
        open={dialog === 'edit'}
        onOk={onEditWeight}
        firstConfirmBeforeRemove={() => setDialog('remove')}
        {...entering}
      />
      <PlayerCustomDatesWeightDialog
        key={range?.startDate}
        open={dialog === 'dates'}
        close={close}
        range={range}
        onCustomDatesWeight={(days) => router.go(pathOfRange(days))}
      />
      <ConfirmDeleteDialog
        dialogTitle="Player Weight"
        dialogBodyText="Are you sure you want to delete this player weight?"
        showConfirmDelete={dialog === 'remove'}
        updateConfirmDialog={close}
        onConfirmDelete={() => sendWeight({ what: 'remove', uuid, playerId })}
      />
    </>
  );
});

/**
 * One date alone counts as no range, which means the last month.
 */
function rangeOfRoute(): WeightRange | undefined {
  const { startDate, endDate } = router.place.parameters;
  return startDate && endDate ? { startDate, endDate } : undefined;
}

/** The newest first; `undefined` until they are here. While another range is on its way, the last one stays. */
function useRecords(playerId: string, range: WeightRange | undefined): readonly PlayerWeightDoc[] | undefined {
  // The last month is always here: a weight after practice completes one of it.
  const ready = useSubscriptions(
    ['getPlayerWeights', { playerId }],
    ...(range ? [['findByDateRange', { playerId, ...range }] as const] : []),
  );
  // Kept with its player, so that after a change of player the former one's weights don't show. On
  // the way from the last month to three months, `ready` is false and the month stays until the
  // longer list is complete.
  const shown = useRef<{ playerId: string; records: readonly PlayerWeightDoc[] }>(undefined);
  const records = range
    ? withUnsent(playerId, PlayerWeights.findByDateRange({ playerId, ...range }))
    : weightsOfLastMonth(playerId);
  // Without a network, what is still here will do, with what has just been recorded.
  if (ready || (records.length > 0 && !server().connected)) shown.current = { playerId, records };
  return shown.current?.playerId === playerId ? shown.current?.records : undefined;
}

interface ViewInputs {
  /** `undefined` where they can't be loaded: a new one can be recorded all the same. */
  playerWeights: readonly PlayerWeightDoc[] | undefined;
  graphDateRange: string;
  onRecord: () => void;
  onOpen: (record: PlayerWeightDoc) => void;
  handleGraphDateRangeChange: (label: string) => void;
}

/**
 * Three cases with the same button: not loaded, loaded but empty, and a list. The first two must
 * stay apart, or a missing connection would look like an empty log.
 */
export function PlayerWeightsView({
  playerWeights,
  graphDateRange,
  onRecord,
  onOpen,
  handleGraphDateRangeChange,
}: ViewInputs) {
  const record = (
    <Button variant="contained" onClick={onRecord}>
      RECORD NEW WEIGHT
    </Button>
  );
  if (!playerWeights) return <Empty action={record}>Earlier weights load as soon as there is a connection.</Empty>;
  if (playerWeights.length === 0) return <Empty action={record}>No weights recorded.</Empty>;
  const chart = (
    <>
      <TextField
        select
        value={graphDateRange}
        onChange={({ target }) => handleGraphDateRangeChange(target.value)}
        slotProps={{
          select: {
            // Without this the closed field would show the chosen item whole, radio button
            // included.
            renderValue: () => <strong>{graphDateRange}</strong>,
            SelectDisplayProps: { 'aria-label': 'Dates' },
          },
        }}
      >
        {rangeLabels.map((label) => (
          <MenuItem key={label} value={label} sx={{ '&.Mui-selected': { color: 'var(--accent-deep)' } }}>
            <Radio checked={label === graphDateRange} tabIndex={-1} />
            {label}
          </MenuItem>
        ))}
      </TextField>
      <PlayerWeightsGraph displayWeights={playerWeights} />
    </>
  );
  return (
    <PlayerLog
      name="Average Weekly Weight"
      average={averageWeight(playerWeights)}
      unit="lbs"
      action={record}
      chart={chart}
      heading="RECENT PLAYER WEIGHTS"
      count={playerWeights.length}
    >
      {playerWeights.map((one) => (
        <Row key={one.uuid} onTouchTap={() => onOpen(one)} side={<WeightText record={one} />}>
          {saidTime(one.date, 'MMM D, YYYY')}
        </Row>
      ))}
    </PlayerLog>
  );
}

/** Of the seven newest, whatever their days. */
export function averageWeight(records: readonly Pick<PlayerWeightDoc, 'dailyWeight'>[]): number | undefined {
  // An empty array vanishes in `flatMap`, so records without a daily weight drop out before the
  // seven are taken and use up no place. The order is the caller's. For 182.5, null and 180 the
  // result is 362.5 / 2 = 181.25, rounded to 181. Without weights it is `undefined`, not a
  // division by zero.
  const weights = records.flatMap(({ dailyWeight }) => dailyWeight || []).slice(0, 7);
  return weights.length > 0 ? Math.round(weights.reduce((sum, weight) => sum + weight, 0) / weights.length) : undefined;
}

/**
 * A daily weight goes first, also where the practice weights are there too. Otherwise the parts
 * are spelled out: with 184 before practice and nothing after, it reads "pre: 184 lbs, post: n/a,
 * n/a lbs".
 */
function WeightText({ record: { dailyWeight, preWeight, postWeight, difference } }: { record: PlayerWeightDoc }) {
  if (dailyWeight) return <LoggedFigure value={dailyWeight} unit="lbs" />;
  // Carries its own unit, so that "n/a" stands without one.
  const post = postWeight ? `${postWeight}lbs` : 'n/a';
  return (
    <span>
      pre: {preWeight ?? 'n/a'} lbs, post: {post}, {(postWeight && difference) ?? 'n/a'} lbs
    </span>
  );
}
