import { type SessionTagRecord, TeamSessionType } from '../../../model/sessions/sessions';
import { newId } from '../../../platform/ids';
import { dayLength } from '../../../platform/time/spans';
import type { Day } from '../../../platform/time/zones';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { type AskedDay, daysLater, type IntervalPoint, type TimeSpan, timesOfBars } from './session-times';

/** A drill, with what the form has done to it. */
export interface FormTag extends SessionTagRecord {
  isNewTag?: boolean;
  hasUpdates?: boolean;
  flaggedForDeletion?: boolean;
}

/** What the coach says of a session that a recorded day holds. */
export interface DayForm extends TimeSpan {
  day: Day;
  /** Whether times are chosen on this day, and not left over from another. */
  hasSelection: boolean;
  /** The stored session went on after midnight: an early end is one of the next day. */
  isOvernight?: boolean;
  sessionType: string;
  notes: string;
  playerOpt: 'all' | 'custom';
  selectedPlayers: readonly PlayerOptionRecord[];
  /** Those that are taken away stay in the list, so that the server hears of it. */
  tags: readonly FormTag[];
}

export const emptyForm = ({ day, startTime, endTime }: AskedDay): DayForm => ({
  day,
  startTime,
  endTime,
  hasSelection: Boolean(startTime && endTime),
  sessionType: TeamSessionType.PRACTICE,
  notes: '',
  playerOpt: 'all',
  selectedPlayers: [],
  tags: [],
});

export const withTimes = (form: DayForm, times: TimeSpan): DayForm => {
  const next = { ...form, ...times };
  return { ...next, hasSelection: Boolean(next.startTime && next.endTime) };
};

export const withBars = (form: DayForm, bars: readonly IntervalPoint[], zone: string): DayForm =>
  withTimes(form, timesOfBars(bars, zone));

/** Drills go to the other day with their times. So does a stored session, once somebody has confirmed its own there. */
export function withDay(form: DayForm, day: Day, zone: string, preset: TimeSpan | undefined): DayForm {
  if (day === form.day) return form;
  const days = (Date.parse(day) - Date.parse(form.day)) / dayLength;
  const tags = form.tags.map((tag) => (tag.startedAt ? { ...daysLater(tag, days, zone), hasUpdates: true } : tag));
  const moved = { ...form, day, tags, hasSelection: false };
  return preset ? withTimes(moved, preset) : moved;
}

export const withNewTag = (form: DayForm): DayForm => ({
  ...form,
  tags: [
    ...form.tags,
    {
      _id: newId(),
      tagId: newId(),
      name: `Tag ${form.tags.length + 1}`,
      notes: '',
      duration: 10,
      defaultLoadPerMinute: 3,
      isNewTag: true,
    },
  ],
});

/** Old drills have no `tagId`, and two of them can share an `_id`. */
export const withTag = (form: DayForm, place: number, changes: Partial<FormTag>): DayForm => ({
  ...form,
  tags: form.tags.map((tag, index) => (index === place ? { ...tag, ...changes } : tag)),
});

export const withoutTags = (form: DayForm): DayForm => ({
  ...form,
  tags: form.tags.map((tag) => ({ ...tag, flaggedForDeletion: true })),
});

/** Whose transmitters count. Nobody chosen means everybody. */
export const getSelectedPlayerIds = ({ playerOpt, selectedPlayers }: DayForm): string[] =>
  playerOpt === 'all' ? [] : selectedPlayers.map(({ _id }) => _id);

/** They are long, and the server has them. */
export const withoutFigures = <Tag extends SessionTagRecord>({ sessionData: _, playerData: __, ...tag }: Tag) => tag;

/** What the server has to hear of the drills of a stored session. */
export const changedTags = (tags: readonly FormTag[]): FormTag[] =>
  tags.map(withoutFigures).flatMap(({ isNewTag, hasUpdates, flaggedForDeletion, ...tag }) => {
    if (flaggedForDeletion) return isNewTag ? [] : { ...tag, flaggedForDeletion };
    if (isNewTag) return { ...tag, isNewTag };
    return hasUpdates ? { ...tag, hasUpdates } : [];
  });
