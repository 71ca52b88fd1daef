/*
 * Turns a session into a calendar event in two steps. createScheduleEventFromTeamSession settles
 * title, times and type in a plain record, and renderScheduleEvent maps that record to what
 * FullCalendar takes. The record alone also gives the session drawer its title and times.
 */
import type { EventInput } from '@fullcalendar/react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { colors } from '../../../ui/colors';

/** A session as calendars show it. */
export interface SessionScheduleEventRecord {
  Id: string;
  Subject: string;
  Description: string;
  StartTime: Date;
  EndTime: Date;
  IsAllDay: boolean;
  SessionType: string | null | undefined;
  isSelected: boolean | undefined;
}

type SessionLike = Pick<TeamSessionDoc, '_id' | 'type' | 'notes' | 'startedAt' | 'completedAt'> & {
  /**
   * Missing for a session that is still being put together in a form.
   */
  date?: Date;
  isSelected?: boolean;
};

export function createScheduleEventFromTeamSession(session: SessionLike): SessionScheduleEventRecord {
  const { _id, type, notes, startedAt, completedAt, date, isSelected } = session;
  // One that was stopped without having begun stands where it was planned.
  const start = startedAt ?? date ?? completedAt ?? new Date();
  // Without notes the type is the title, and without an end the event has no length: it starts and
  // ends at 09:00.
  return {
    Id: _id,
    Subject: notes || capitalized(type ?? ''),
    Description: '',
    StartTime: start,
    EndTime: completedAt ?? start,
    IsAllDay: false,
    SessionType: type,
    isSelected,
  };
}

/**
 * GAME and game both give Game.
 */
const capitalized = (word: string) => word.slice(0, 1).toUpperCase() + word.slice(1).toLowerCase();

/** How a calendar draws it. Games are green. */
export const renderScheduleEvent = (event: SessionScheduleEventRecord): EventInput => ({
  id: event.Id,
  title: event.Subject,
  start: event.StartTime,
  end: event.EndTime,
  allDay: event.IsAllDay,
  color: event.SessionType === 'game' ? colors.green : colors.blue,
  className: event.isSelected ? 'schedule__event schedule__event--selected' : 'schedule__event',
});
