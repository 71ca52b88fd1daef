/*
 * Asks when a session took place: a date field, two time fields and, where the day has data and
 * the window has room, a graph on which the same stretch can be marked. No copy of the form is
 * kept here. A picked day, a typed time and marked bars go up through three callbacks and come
 * back as a new `form`, from which both the fields and the brush are drawn. The load arrives apart
 * from the form, so the fields can be used while it is still on its way or has failed.
 */
import TouchAppIcon from '@mui/icons-material/TouchApp';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useMemo, useState } from 'react';
import type { Day } from '../../../platform/time/zones';
import { Dialog } from '../../../ui/dialog';
import { Card } from '../../../ui/kit/card';
import { type Loaded, LoadedView } from '../../../ui/kit/loaded';
import { DateField, TimeField } from '../../../ui/kit/moment-fields';
import type { DayForm } from './day-form';
import { type LoadSeries, PlayerLoadGraph } from './player-load-graph';
import { getBrushExtentForTime, type IntervalPoint, type TimeSpan } from './session-times';

/** What the sensors recorded on a day. */
export interface RecordedDay {
  /** Also when nothing of it is worth a bar. */
  hasData: boolean;
  /**
   * Drawn if `hasData` is true; otherwise a sentence takes its place.
   */
  series: LoadSeries;
}

interface WhenInputs {
  form: DayForm;
  /** The times end before they start. */
  isBackward: boolean;
  zone: string;
  load: Loaded<RecordedDay>;
  /** Whether the window has room for the day's graph. */
  hasGraph: boolean;
  pickDay: (day: Day) => void;
  /**
   * Takes one time or none. Merged by `withTimes`, an empty object keeps both times and only works
   * out `hasSelection` again, which `withDay` has set to false.
   */
  pickTimes: (times: TimeSpan) => void;
  saveBrush: (bars: readonly IntervalPoint[]) => void;
}

/** The day and the times, which are picked or marked on the day's load. */
export function DateTimeHelpGraphContainer(inputs: WhenInputs) {
  const { form, isBackward, load, hasGraph, zone, pickDay, pickTimes, saveBrush } = inputs;
  const { day, startTime, endTime, hasSelection } = form;
  // On another day the old times may be right. A field doesn't tell when somebody picks the one that it has.
  const confirmTimes = () => pickTimes({});
  return (
    <Card title="When was the session?">
      <div className="recorded-day__when">
        <DateField label="Date:" value={day} change={pickDay} />
        <TimeField
          label="Start Time"
          value={startTime}
          change={(picked) => pickTimes({ startTime: picked })}
          onBlur={confirmTimes}
        />
        <TimeField
          label="End Time"
          value={endTime}
          change={(picked) => pickTimes({ endTime: picked })}
          onBlur={confirmTimes}
          error={isBackward}
          helperText={isBackward && 'The session ends before it starts.'}
        />
      </div>
      <LoadedView of={load} failure="The day's load could not be loaded.">
        {({ hasData, series }) =>
          hasData ? (
            <>
              {hasGraph && <GraphContainer {...{ series, form, zone, saveBrush }} />}
              <div className="recorded-day__help">{!hasSelection && <HelpContainer isMobile={!hasGraph} />}</div>
            </>
          ) : (
            <p className="recorded-day__text">No data found for {shortDate(day)}.</p>
          )
        }
      </LoadedView>
    </Card>
  );
}

/**
 * Turns a year-first day into month, day and two digits of the year: '2024-03-05' becomes
 * '03/05/24'. A text of another shape comes back unchanged.
 */
const shortDate = (day: Day) => day.replace(/^\d\d(\d\d)-(\d\d)-(\d\d)$/, '$2/$3/$1');

interface GraphInputs extends Pick<WhenInputs, 'form' | 'zone' | 'saveBrush'> {
  series: LoadSeries;
}

function GraphContainer({ series, form: { day, startTime, endTime, hasSelection }, zone, saveBrush }: GraphInputs) {
  // Without a selection there is no extent, so times left over from another day are not marked on
  // this day's bars. The memo hangs on the single times and not on `form`: typing notes makes a
  // new form, but the graph gets the same extent.
  const extent = useMemo(
    () => (hasSelection ? getBrushExtentForTime({ startTime, endTime }, series.values, day, zone) : undefined),
    [hasSelection, startTime, endTime, series, day, zone],
  );
  return (
    <PlayerLoadGraph
      chartId="playerLoadOverTime"
      graphData={series}
      showLabelsInBars
      extent={extent}
      onBrush={saveBrush}
    />
  );
}

/** How a selection is made, until there is one. */
function HelpContainer({ isMobile }: { isMobile: boolean }) {
  const [showTutorial, setShowTutorial] = useState(false);
  // Comes after `useState`, because React needs the same hooks on each render, also when the
  // window gains or loses room for the graph.
  if (isMobile) return 'Select the starting and ending times above.';
  return (
    <>
      Make a selection on the graph above to choose the starting and ending times.
      <Button endIcon={<TouchAppIcon />} onClick={() => setShowTutorial(true)}>
        Show me
      </Button>
      {showTutorial && <CreateSessionTutorial dismiss={() => setShowTutorial(false)} />}
    </>
  );
}

/**
 * Mounted only while it is shown, hence the fixed `open`. Both ways out call `dismiss`, which
 * takes it off the page.
 */
const CreateSessionTutorial = ({ dismiss }: { dismiss: () => void }) => (
  <Dialog open closesOutside close={dismiss} fullWidth slotProps={{ paper: { sx: { maxWidth: 800 } } }}>
    <DialogTitle>How to select session timeframe</DialogTitle>
    <DialogContent>
      <img className="recorded-day__tutorial" src="/images/create-session-tutorial-1.gif" alt="" />
      <p>Click and drag to make a selection. Drag a selection to move the selection.</p>
    </DialogContent>
    <DialogActions>
      <Button onClick={dismiss}>Dismiss</Button>
    </DialogActions>
  </Dialog>
);
