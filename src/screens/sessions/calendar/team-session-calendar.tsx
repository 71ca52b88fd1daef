/*
 * Draws a team's finished sessions on a week or month calendar, where they can be selected,
 * edited, copied, moved or deleted. The loaded list goes through a hook that hands back the
 * sessions to draw, and each becomes a calendar event. A single tap selects a session and opens
 * its drawer, or asks about empty cells, while a quick second tap leads to an edit page. A drag
 * changes nothing by itself: the event is put back, and only an entry of the menu copies or moves
 * it. The view and day are kept on the device for the next visit.
 */
import type { CalendarOptions } from '@fullcalendar/react';
import BlockIcon from '@mui/icons-material/Block';
import CopyIcon from '@mui/icons-material/ContentCopy';
import MoveIcon from '@mui/icons-material/DriveFileMove';
import NoteAddIcon from '@mui/icons-material/NoteAdd';
import useMediaQuery from '@mui/material/useMediaQuery';
import { useMemo, useRef, useState } from 'react';
import { withTeam } from '../../../frame/for-team';
import { useKeptListOf } from '../../../frame/kept-lists';
import { goTo } from '../../../frame/navigation';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { startOf, type TeamSessionDoc } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { deviceStorage } from '../../../platform/device.client';
import { addDays, dayOf, endOfDay, startOfDay } from '../../../platform/time/zones';
import { LoadedView } from '../../../ui/kit/loaded';
import { onSecondHalf } from '../../../ui/kit/settling';
import { viewerZone } from '../../../ui/zones';
import { type Drop, useCalendarSessions } from './calendar-sessions';
import { CellMenu, type Spot, spotOf } from './cell-menu';
import { Schedule } from './schedule';
import { createScheduleEventFromTeamSession, renderScheduleEvent } from './schedule-events';
import { SessionDrawer } from './session-drawer';
import { SessionMenu } from './session-menu';
import './team-session-calendar.css';

/** The team's sessions that are over, from the start of the year to the end of this month; in January those of December too. */
export const TeamSessionCalendar = withTeam(function TeamSessionCalendar({ teamId }) {
  // The span is worked out inside the loader, so a load after midnight or in a new month asks for
  // the dates that hold then.
  const sessions = useKeptListOf(
    'calendar',
    { teamId },
    (of) => TeamSession.getTeamSessionsForTeam({ ...of, ...shownSpan(), filterOutIncomplete: true, fields }),
    { about: 'sessions' },
  );
  // The key gives each team a Calendar with its own state, so no selection, open menu or drag of
  // one team is carried over to the next.
  return (
    <LoadedView of={sessions} failure="The sessions could not be loaded.">
      {(loaded) => <Calendar key={teamId} loaded={loaded} reload={sessions.reload} />}
    </LoadedView>
  );
});

/** What drills and players did is loaded for the session that is looked at. */
const fields = { tags: 0, playerData: 0 } as const;

/**
 * Days are counted as "YYYY-MM-DD" texts in the viewer's zone and turned into instants only at the
 * end. No month is longer than 31 days, so the 1st plus 31 days falls in the next month: on
 * 2026-02-10 that is 2026-03-04, cut to "2026-03", and the day before 2026-03-01 gives February
 * 28th. In January, New Year's Day less 31 days is December 1st.
 */
function shownSpan(): { fromDate: Date; toDate: Date } {
  const zone = viewerZone();
  const today = dayOf(new Date(), zone);
  const nextMonth = addDays(`${today.slice(0, 7)}-01`, 31).slice(0, 7);
  const newYear = `${today.slice(0, 4)}-01-01`;
  return {
    fromDate: startOfDay(today.slice(5, 7) === '01' ? addDays(newYear, -31) : newYear, zone),
    toDate: endOfDay(addDays(`${nextMonth}-01`, -1), zone),
  };
}

/** Of the week, in milliseconds. */
const cellLength = 30 * 60_000;

/**
 * These are FullCalendar's own names for the views. They are also written to the device's storage,
 * where openingOf compares them.
 */
const week = 'timeGridWeek';
const month = 'dayGridMonth';

/**
 * Events can be dragged but not stretched, since a drop only shifts a session. A finger must rest
 * for 300 ms before it drags or selects, so that a swipe still scrolls. Without scrollTimeReset
 * set to false, going to another week would throw away the hour that was scrolled to.
 */
const options = {
  headerToolbar: { start: 'prev,next today', center: 'title', end: `${week},${month}` },
  buttons: { [week]: { text: 'Week' }, [month]: { text: 'Month' }, today: { text: 'Today' } },
  views: { [week]: { dayHeaderContent: ({ weekdayText, dayNumberText }) => `${weekdayText} ${dayNumberText}` } },
  editable: true,
  eventDurationEditable: false,
  eventLongPressDelay: 300,
  selectLongPressDelay: 300,
  scrollTimeReset: false,
} satisfies CalendarOptions;

/**
 * Writes "10:30a" in place of "10:30am".
 */
const narrowTime = { hour: 'numeric', minute: '2-digit', meridiem: 'narrow' } as const;

/** A session that was dropped somewhere, or empty cells that were chosen. */
type Asked = { at: Spot; start: Date; end: Date; drop: Drop } | { at: Spot; start: Date; end: Date; drop?: undefined };

/**
 * Holds the state of the screen. The selection and the place asked about are apart from each
 * other, so the drawer can stay open while the menu asks where its session should go.
 */
function Calendar({ loaded, reload }: { loaded: readonly TeamSessionDoc[]; reload: () => void }) {
  const zone = viewerZone();
  // In a phone's columns there is none for both times, nor for "10:30am".
  const hasRoom = useMediaQuery('(min-width: 700px)', { noSsr: true });
  const { sessions, copy, move, remove } = useCalendarSessions(loaded, reload);
  // Worked out once, on the first render. Later loads don't move the calendar away from where the
  // coach has gone, and `latest` stays the hour that the week scrolls to.
  const [{ latest, ...opening }] = useState(() => openingOf(loaded, zone));
  const [view, setView] = useState(opening.initialView);
  const [selectedId, select] = useState<string>();
  const [asked, ask] = useState<Asked>();
  const [busy, setBusy] = useState(false);
  const tap = useTaps();
  // A ref, because the handlers of one drag pass these on among themselves and must read the
  // newest values at once, without a render in between.
  const drag = useRef({ from: { top: 0, left: 0 }, isOn: false, wasDropped: false, shownStart: new Date() });
  const [, drawNews] = useState({});

  // Looked up by id on each render, so the drawer shows the present state of the session and
  // closes by itself when the session is no longer in the list.
  const selected = sessions.find(({ _id }) => _id === selectedId);
  const events = useMemo(() => {
    const drawn = sessions.map((session) =>
      renderScheduleEvent(createScheduleEventFromTeamSession({ ...session, isSelected: session._id === selectedId })),
    );
    // A place that is asked about goes before the selection. The selected session is marked only
    // on the month, where its whole day is coloured.
    const marked = asked ?? (selected && view === month ? { start: startOf(selected), end: startOf(selected) } : null);
    if (!marked) return drawn;
    const mark = { id: 'mark', display: 'background', color: '#00a3da', ...marked };
    return [...drawn, view === month ? { ...mark, ...wholeDay(marked.start, zone) } : mark];
  }, [sessions, selectedId, selected, asked, view, zone]);

  // The page takes the day as month, day, year: "2026-03-05" becomes "03-05-2026".
  const editFromDay = (start: Date, more: Record<string, string> = {}) => {
    const [year, monthOfYear, day] = dayOf(start, zone).split('-');
    goTo('ADD_NEW_SESSION_PAST', {}, { dateStr: `${monthOfYear}-${day}-${year}`, ...more });
  };

  return (
    <div className={busy ? 'session-calendar session-calendar--busy' : 'session-calendar'} inert={busy}>
      <div className="session-calendar__pane">
        <Schedule
          {...options}
          {...opening}
          scrollTime={clockAt(view === month ? new Date() : latest, zone)}
          timeZone={zone}
          events={events}
          isDragging={() => drag.current.isOn}
          displayEventEnd={hasRoom}
          {...(!hasRoom && { eventTimeFormat: narrowTime })}
          selectable={view === week}
          datesSet={({ view: shown }) => {
            // FullCalendar changes its view itself, through its own buttons. This copy follows it,
            // because the marks, the selecting of cells and the scroll time depend on the view.
            setView(shown.type);
            keepOpening(shown.type, shown.calendar.getDate(), zone);
          }}
          eventClick={({ event: { id: teamSessionId } }) =>
            tap(
              () => select(teamSessionId),
              () => goTo('TEAM_SESSION_EDIT_WITH_TAGS', { teamSessionId }),
            )
          }
          dateClick={({ date, jsEvent, view: { type } }) => {
            const deselect = () => select(undefined);
            // On the month a single tap only clears the selection, and the second one opens the
            // page for a new session on that day.
            if (type === month) return tap(deselect, () => editFromDay(date));
            // A finger's tap selects no cell, and the click that follows it would close the menu.
            jsEvent.preventDefault();
            deselect();
            // A click names one cell and has no end, so one is added: a click at 10:00 asks about
            // 10:00 to 10:30.
            ask({ at: spotOf(jsEvent), start: date, end: new Date(date.getTime() + cellLength) });
          }}
          select={({ start, end, jsEvent }) => ask({ at: spotOf(jsEvent), start, end })}
          eventDragStart={({ event, jsEvent }) => {
            // The start is taken from the list before anything moves, and goes along with the drop
            // to copy or move.
            const session = sessions.find(({ _id }) => _id === event.id);
            drag.current = {
              from: spotOf(jsEvent),
              isOn: true,
              wasDropped: false,
              shownStart: session ? startOf(session) : new Date(),
            };
          }}
          eventDragStop={({ event, jsEvent, view: shown }) => {
            const { start, end, id: teamSessionId } = event;
            const { from, shownStart } = drag.current;
            drag.current.isOn = false;
            // Changing the ref draws nothing. A new object as state makes the component render
            // again, now that isDragging answers false.
            drawNews({});
            const at = spotOf(jsEvent);
            // Where a finger has dragged the session before, its taps are drags too.
            const isTap = !(jsEvent instanceof MouseEvent) && Math.hypot(at.top - from.top, at.left - from.left) < 10;
            if (isTap) return select(teamSessionId);
            // Where nothing has moved no drop is told. On the week a copy may still be wanted there.
            setTimeout(() => {
              // FullCalendar calls eventDragStop before eventDrop, so the check waits for the
              // timeout. By then wasDropped tells whether eventDrop has already asked, and the
              // menu isn't asked for twice.
              if (drag.current.wasDropped || shown.type !== week || !start || !isOverCells(at)) return;
              ask({ at, start, end: end ?? start, drop: { teamSessionId, shownStart, deltaTime: 0 } });
            });
          }}
          eventDrop={({ event, oldEvent, jsEvent, revert }) => {
            drag.current.wasDropped = true;
            const { start, end, id: teamSessionId } = event;
            // The shift in milliseconds: from Tuesday 10:00 to Wednesday 10:30 it is 88,200,000,
            // which is 24.5 hours.
            const deltaTime = Number(start) - Number(oldEvent.start);
            // Puts the event back where it was. The session hasn't changed yet, and Cancel then
            // has nothing to undo.
            revert();
            const drop = { teamSessionId, shownStart: drag.current.shownStart, deltaTime };
            if (start) ask({ at: spotOf(jsEvent), start, end: end ?? start, drop });
          }}
        />
      </div>
      {selected && (
        <SessionDrawer
          key={selected._id}
          session={selected}
          close={() => select(undefined)}
          menu={<SessionMenu session={selected} setBusy={setBusy} onDeleted={() => remove(selected._id)} />}
        />
      )}
      {asked && <CellMenu at={asked.at} close={() => ask(undefined)} entries={entriesFor(asked)} />}
    </div>
  );

  // Without a drop the place is empty cells and only a new session is offered. The page takes its
  // times as whole seconds since 1970, not milliseconds.
  function entriesFor(place: Asked) {
    const cancel = [{ text: 'Cancel', icon: <BlockIcon /> }];
    const { drop } = place;
    if (!drop) {
      const seconds = (date: Date) => String(Math.floor(date.getTime() / 1000));
      const create = () => editFromDay(place.start, { startTime: seconds(place.start), endTime: seconds(place.end) });
      return [[{ text: 'Create New Session Here', icon: <NoteAddIcon />, choose: create }], cancel];
    }
    return [
      [
        { text: 'Copy Session Here', icon: <CopyIcon />, choose: () => copy(drop, false) },
        { text: 'Copy Session With Tags Here', icon: <CopyIcon />, choose: () => copy(drop, true) },
      ],
      [{ text: 'Move Session Here', icon: <MoveIcon />, choose: () => move(drop) }],
      cancel,
    ];
  }
}

/**
 * The end of an all-day event is exclusive, so the mark for 2026-03-05 ends on 2026-03-06.
 */
function wholeDay(date: Date, zone: string) {
  const day = dayOf(date, zone);
  return { start: day, end: addDays(day, 1), allDay: true };
}

/** Nothing is dropped on the calendar's header or beside it. */
const isOverCells = ({ top, left }: Spot): boolean =>
  document.elementFromPoint(left, top)?.closest('.session-calendar__pane') !== null;

const storageKey = 'teamSessionCalendar';

/** Where the calendar was left on this device, or else the week of the latest session. */
function openingOf(sessions: readonly TeamSessionDoc[], zone: string) {
  // Expects what keepOpening writes, such as "dayGridMonth 2026-03-05". When nothing is kept or
  // the text has another form, both parts are undefined and the fallbacks below apply.
  const [, keptView, keptDay] = /^(\w+) (\d{4}-\d\d-\d\d)$/.exec(deviceStorage.getItem(storageKey) ?? '') ?? [];
  // The last entry counts as the latest, which holds only while the list is in order of start.
  const last = sessions.at(-1);
  const latest = last ? startOf(last) : new Date();
  // Any kept view other than the month opens the week.
  return { latest, initialView: keptView === month ? month : week, initialDate: keptDay ?? dayOf(latest, zone) };
}

const clockAt = (dateObj: Date, timezone: string): string =>
  TimeUtils.getDateStringForTimezone({ timezone, dateObj, dateFormatStr: 'HH:mm' });

/**
 * The form must match the pattern in openingOf, or the kept place is ignored.
 */
const keepOpening = (view: string, date: Date, zone: string): void =>
  deviceStorage.setItem(storageKey, `${view} ${dayOf(date, zone)}`);

/** Milliseconds. */
const doubleTap = 400;

/** A second quick tap opens what the first one was on, wherever that is by now: the drawer takes room, or lies over it. */
function useTaps(): (first: () => void, second: () => void) => void {
  // Starts at minus infinity, so that the very first tap can't pass for a second one.
  const last = useRef({ at: Number.NEGATIVE_INFINITY, open: () => {} });
  return (first, second) => {
    const at = performance.now();
    // Runs what the first tap left, not the `second` of this call. With taps at 1000 and 1300 ms
    // the gap is 300, so the target of the first one opens even if the second landed elsewhere.
    if (at - last.current.at < doubleTap) return last.current.open();
    last.current = { at, open: second };
    onSecondHalf({ run: second, within: doubleTap, unlessOn: '.schedule__event' });
    first();
  };
}
