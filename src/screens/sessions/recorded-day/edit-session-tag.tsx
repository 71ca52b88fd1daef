/*
 * Edits one drill, whose times can be typed or marked on its graph. Typed times are first matched
 * to bars, marked ones are bars already, and both pass through `timesOfTag` to the parent's
 * `onChange`. The drill itself lives with the parent; the state here only remembers which time
 * field is in use and what the drill covered before. The brush is worked out from the drill's
 * times, so it follows either way of changing them.
 */
import TextField from '@mui/material/TextField';
import { useMemo, useState } from 'react';
import { DeleteIconWithConfirm } from '../../../ui/confirm-delete';
import { TimeField } from '../../../ui/kit/moment-fields';
import type { FormTag } from './day-form';
import { type LoadSeries, PlayerLoadGraph } from './player-load-graph';
import {
  barsOfTag,
  clockAt,
  type Extent,
  type IntervalPoint,
  outsideSession,
  timeInSession,
  timesOfTag,
} from './session-times';

interface TagInputs {
  tag: FormTag;
  /** The session's load, minute by minute. */
  graphData: LoadSeries;
  session: { from: Date; to: Date };
  zone: string;
  chartId: string;
  onChange: (changes: Partial<FormTag>) => void;
  deleteTagCallback: () => void;
}

/** Into which of the two times somebody is typing, and the bars that the drill had before. */
interface Typing {
  field: 'start' | 'end';
  before: Extent | undefined;
}

/** One drill of a recorded session: what it is called, and when it was. */
export function EditSessionTag(inputs: TagInputs) {
  const { tag, graphData, session, zone, chartId, onChange, deleteTagCallback } = inputs;
  const { values } = graphData;
  const [typing, setTyping] = useState<Typing>();
  const { startedAt, completedAt } = tag;
  // Depends on the two moments and not on `tag`, so a new name or note doesn't give the graph a
  // new extent.
  const extent = useMemo(() => barsOfTag({ startedAt, completedAt }, values), [startedAt, completedAt, values]);
  const warning = outsideSession(tag, session);

  // Without `hasUpdates`, `changedTags` would leave a stored drill out of what the server hears.
  const change = (changes: Partial<FormTag>) => onChange({ ...changes, hasUpdates: true });
  const pick = (field: Typing['field'], text: string) => {
    // An hour comes before its minutes; each counts from where the drill was.
    const before = typing?.field === field ? typing.before : extent;
    setTyping({ field, before });
    // The two fields differ where a bar ends at the very moment typed: a start then takes the next
    // bar, an end takes that one.
    const picked = barAt(values, field, timeInSession(text, session, zone));
    // A moment after the last bar finds none, and the drill keeps its times.
    if (picked < 0) return;
    const [first, last] = before ?? [picked, picked];
    // The other end gives way rather than letting the drill run backwards. Say it had bars 10 to
    // 20 and a half-typed start finds bar 40: it shrinks to 40 alone. When the finished start
    // finds bar 15, the remembered 20 makes it 15 to 20; counted from the shrunken drill it would
    // be 15 to 40.
    const [from, to] = field === 'start' ? [picked, Math.max(picked, last)] : [Math.min(first, picked), picked];
    change(timesOfTag(values[from], values[to]));
  };
  const timeField = (field: Typing['field'], label: string, time: Date | undefined) => (
    <TimeField
      label={label}
      value={time && clockAt(zone, time)}
      change={(text) => pick(field, text)}
      onBlur={() => setTyping(undefined)}
    />
  );
  return (
    <section className="recorded-tag" aria-label={tag.name}>
      <div className="recorded-tag__fields">
        <TextField
          label="Name"
          placeholder="e.g. Period 1"
          value={tag.name}
          onChange={({ target }) => change({ name: target.value })}
        />
        <TextField
          label="Notes"
          placeholder="Enter notes on period or activity"
          value={tag.notes ?? ''}
          onChange={({ target }) => change({ notes: target.value })}
        />
        {timeField('start', 'Start Time', startedAt)}
        {timeField('end', 'End Time', completedAt)}
        <DeleteIconWithConfirm
          title="Session Tag"
          message="Are you sure you want to delete this session tag"
          deleteIconColor="var(--red-deep)"
          onConfirmDelete={deleteTagCallback}
        />
      </div>
      <PlayerLoadGraph
        chartId={chartId}
        graphData={graphData}
        extent={extent}
        disabled={warning !== undefined}
        onBrush={(bars) => change(timesOfTag(bars[0], bars.at(-1)))}
      />
      {warning && (
        <p className="recorded-day__warning" role="status">
          {warning}
        </p>
      )}
    </section>
  );
}

/** Where a drill that begins or ends then has its first or its last bar. */
const barAt = (values: readonly IntervalPoint[], field: Typing['field'], time: Date): number =>
  values.findIndex(({ endIntervalTime }) => (field === 'start' ? endIntervalTime > time : endIntervalTime >= time));
