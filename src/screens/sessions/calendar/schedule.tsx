import FullCalendar, { type CalendarOptions, type CalendarRef, type MountInfo } from '@fullcalendar/react';
import dayGrid from '@fullcalendar/react/daygrid';
import interaction from '@fullcalendar/react/interaction';
import theme from '@fullcalendar/react/themes/classic';
import timeGrid from '@fullcalendar/react/timegrid';
import { memo, type Ref } from 'react';
import '@fullcalendar/react/skeleton.css';
import '@fullcalendar/react/themes/classic/theme.css';
import './schedule.css';

const plugins = [dayGrid, timeGrid, interaction, theme];
const time = { hour: 'numeric', minute: '2-digit', meridiem: 'short' } as const;

interface ScheduleInputs extends CalendarOptions {
  ref?: Ref<CalendarRef>;
  /** Tells whether something is being dragged. News wait as long: the calendar would take it for dropped on another one. */
  isDragging?: () => boolean;
}

const Drawn = ({ ref, isDragging: _, ...options }: ScheduleInputs) => (
  <FullCalendar
    ref={ref ?? null}
    className="schedule"
    toolbarTitleClass="schedule__title"
    buttonClass="schedule__button"
    columnEventInnerClass="schedule__lines"
    plugins={plugins}
    height="100%"
    allDaySlot={false}
    eventDisplay="block"
    eventMinHeight={20}
    eventContrastColor="var(--ink)"
    eventTimeFormat={time}
    eventDidMount={nameOnHover}
    {...options}
  />
);

/** A calendar of sessions in the app's own look. Whatever they are called stays text. */
export const Schedule = memo(Drawn, (_, { isDragging }) => isDragging?.() ?? false);

const nameOnHover = ({ el, event, timeText }: MountInfo<{ event: { title: string }; timeText: string }>) => {
  el.title = `${timeText} ${event.title}`.trim();
};
