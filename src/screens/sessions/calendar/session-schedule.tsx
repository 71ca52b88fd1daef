import { memo, useMemo } from 'react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import type { Day } from '../../../platform/time/zones';
import { Schedule } from './schedule';
import { createScheduleEventFromTeamSession, renderScheduleEvent } from './schedule-events';

interface ScheduleInputs {
  day: Day;
  zone: string;
  /** The sessions of that day. */
  previousSessions: readonly TeamSessionDoc[];
  /** Of the session that is being edited. It stands where the form says, not where it is stored. */
  teamSessionId?: string | undefined;
  selection?: { from: Date; to: Date };
  sessionType: string;
  notes: string;
}

/** A day with its sessions, and where the new or changed one falls among them. It only shows. */
export const SessionSchedule = memo(function SessionSchedule(inputs: ScheduleInputs) {
  const { day, zone, previousSessions, teamSessionId, selection, sessionType: type, notes } = inputs;
  const [from, to] = [selection?.from.getTime(), selection?.to.getTime()];
  const events = useMemo(() => {
    const others = previousSessions.filter(({ _id }) => _id !== teamSessionId);
    const chosen = from !== undefined &&
      to !== undefined && {
        _id: teamSessionId ?? 'new',
        startedAt: new Date(from),
        completedAt: new Date(to),
        type,
        notes,
        isSelected: true,
      };
    return [...others, ...(chosen ? [chosen] : [])].map((session) =>
      renderScheduleEvent(createScheduleEventFromTeamSession(session)),
    );
  }, [previousSessions, teamSessionId, from, to, type, notes]);
  return (
    <Schedule
      initialView="timeGridDay"
      initialDate={day}
      timeZone={zone}
      headerToolbar={false}
      slotMinTime="06:00"
      slotMaxTime="22:00"
      slotDuration="01:00"
      expandRows
      events={events}
    />
  );
});
