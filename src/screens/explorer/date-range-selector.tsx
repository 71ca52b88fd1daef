import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import ArrowForwardIcon from '@mui/icons-material/ArrowForward';
import FastForwardIcon from '@mui/icons-material/FastForward';
import FastRewindIcon from '@mui/icons-material/FastRewind';
import IconButton from '@mui/material/IconButton';
import type { ReactNode } from 'react';
import { textOfDay } from '../../platform/time/calendar';
import { type Day, dayOf, endOfDay, startOfDay } from '../../platform/time/zones';
import { lastDay, useTypedMoment } from '../../ui/kit/moment-fields';
import { type DateRange, daysIn, firstDay, movedBy } from './periods';

interface SelectorInputs extends DateRange {
  /** Whose calendar counts. */
  zone: string;
  onChange: (range: DateRange) => void;
  /** The range was picked here, and is none of the periods. */
  isCustom: boolean;
}

/** Moves a range by a day or by its own length, and picks its first and last day. */
export function DateRangeSelector({ startDate, endDate, zone, onChange, isCustom }: SelectorInputs) {
  const range = { startDate, endDate };
  const days = daysIn(range, zone);
  const [first, last] = [dayOf(startDate, zone), dayOf(endDate, zone)];
  const step = (by: number, label: string, icon: ReactNode) => (
    <IconButton
      color="inherit"
      aria-label={label}
      title={label}
      disabled={Math.abs(by) > 365}
      onClick={() => onChange(movedBy(by, range, zone))}
    >
      {icon}
    </IconButton>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a <fieldset> can't be a row.
    <div role="group" aria-label="Dates" className={isCustom ? 'date-range date-range--custom' : 'date-range'}>
      {step(-days, 'Previous range', <FastRewindIcon />)}
      {step(-1, 'Previous day', <ArrowBackIcon />)}
      <DayPicker
        hint="Start Date"
        day={first}
        min={firstDay}
        pick={(day) => onChange({ startDate: startOfDay(day, zone), endDate })}
      />
      to
      <DayPicker
        hint="End Date"
        day={last}
        min={first}
        pick={(day) => onChange({ startDate, endDate: endOfDay(day, zone) })}
      />
      {step(1, 'Next day', <ArrowForwardIcon />)}
      {step(days, 'Next range', <FastForwardIcon />)}
    </div>
  );
}

interface PickerInputs {
  hint: string;
  day: Day;
  /** The first that can be picked. */
  min: Day;
  pick: (day: Day) => void;
}

/** A day as all coaches read it, whatever the device's own way to write it, over the field that opens its calendar. */
function DayPicker({ hint, day, min, pick }: PickerInputs) {
  const change = (picked: Day) => picked >= min && pick(picked);
  const { ref, field, text } = useTypedMoment({ type: 'date', value: day, change });
  return (
    <label className="date-range__day">
      {textOfDay(day)}
      <input
        {...field}
        ref={ref}
        className={text === day ? undefined : 'is-half-typed'}
        aria-label={hint}
        title={hint}
        min={min}
        max={lastDay}
        onClick={({ currentTarget }) => currentTarget.showPicker?.()}
      />
    </label>
  );
}
