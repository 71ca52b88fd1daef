/*
 * Shows and edits one session of a past day, new or already stored, while the caller's `save`
 * decides how it is stored. What the coach enters is one `DayForm` value: the parts get it and
 * hand back changes, and the span of the session is derived from it. The day's load tells whether
 * there is data to tag; the minutes of the span are asked for only once tagging has begun, and
 * feed the drills. When `save` returns true the coach is taken back; a false answer or a throw
 * leaves the form open.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import useMediaQuery from '@mui/material/useMediaQuery';
import { lazy, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { useKeptListOf } from '../../../frame/kept-lists';
import { goTo, router, unlessLeft } from '../../../frame/navigation';
import { Region } from '../../../frame/region';
import type { MeanLoadPointRecord } from '../../../model/biometrics/mean-loads.server';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { sessionTypeNames, type TeamSessionDoc, wasIn } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { reasonOf } from '../../../platform/failure';
import { pageHistory } from '../../../platform/page-history.client';
import { textOfDay } from '../../../platform/time/calendar';
import { dayOf, endOfDay, startOfDay } from '../../../platform/time/zones';
import { BusyForm } from '../../../ui/busy-form';
import { colors } from '../../../ui/colors';
import { TypedArea } from '../../../ui/dialog';
import { Card } from '../../../ui/kit/card';
import { ActionBar } from '../../../ui/kit/form-page';
import { useLoaded } from '../../../ui/kit/loaded';
import { Radios } from '../../../ui/kit/radios';
import { Failed } from '../../../ui/kit/states';
import { closeNotice, notify } from '../../../ui/notice';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { viewerZone } from '../../../ui/zones';
import { toldOf } from '../run/lone-start';
import { DateTimeHelpGraphContainer } from './day-and-times';
import { type DayForm, getSelectedPlayerIds, withBars, withDay, withTimes } from './day-form';
import type { LoadSeries } from './player-load-graph';
import { PlayersInSession } from './players-in-session';
import { spanOfForm } from './saving';
import { SessionTaggingContainer } from './session-tagging';
import { labelOfBar, type TimeSpan } from './session-times';
import './recorded-day.css';

// Phones do without the calendar's code.
const SessionSchedule = lazy(async () => ({
  default: (await import('../calendar/session-schedule')).SessionSchedule,
}));

interface SessionInputs {
  teamId: string;
  playerData: readonly PlayerOptionRecord[];
  /**
   * Read on the first render only, as the start of the form's state. A later value changes nothing
   * unless the component is mounted anew.
   */
  initial: DayForm;
  /** What a newly picked day begins with. Without it the times stay. */
  timesOfNewDay?: TimeSpan;
  /** The session that is edited, and which devices were worn in it. */
  edited?: { teamSessionId: string; devices: ReactNode };
  /** What the filled button says, and what is said after a failure. */
  button: string;
  failure: string;
  /** Returns whether it was stored, or the coach has thought better of it. */
  save: (form: DayForm) => Promise<boolean>;
  /** Of the new session, once it is stored. */
  savedId?: () => string | undefined;
}

/**
 * The radios offer these five. A type added to `sessionTypeNames` doesn't appear in this form
 * until it is named here too.
 */
const { practice, game, lift, conditioning, scrimmage } = sessionTypeNames;
const types = { practice, game, lift, conditioning, scrimmage };

/** The form of a session on a day that is over: when it was, who took part, and its drills. */
export function SessionOfDay({
  teamId,
  playerData,
  initial,
  timesOfNewDay,
  edited,
  save,
  savedId,
  ...texts
}: SessionInputs) {
  const zone = viewerZone();
  const [form, setForm] = useState(initial);
  // A stored session starts as tagged, so its minutes are wanted at once; a new one waits for the
  // Tag Session button. Nothing sets it back to false.
  const [isTaggedSession, setTaggedSession] = useState(Boolean(edited));
  const { day, hasSelection } = form;
  // With `noSsr` the first render already uses the real width, so a phone doesn't start loading
  // the lazy schedule. Together with the query below, a width of 700 pixels gives the graph alone,
  // 800 the schedule alone, and 1000 both.
  const hasSchedule = useMediaQuery('(min-width: 724px)', { noSsr: true });
  // Beside the schedule there is less room.
  const hasGraph = useMediaQuery('(min-width: 984px), (min-width: 664px) and (max-width: 723.9px)', { noSsr: true });

  const load = useDayLoad(teamId, form, zone);
  // Also false while there is no answer yet, which keeps the Tag Session button and the drills
  // away until the day's load is known.
  const hasData = load.answer?.hasData ?? false;
  // Undefined as long as either time is empty. An overnight form for 3 May from 22:00 to 01:00
  // gives a span that ends on 4 May at 01:00.
  const session = useMemo(() => spanOfForm(form, zone), [form, zone]);
  const minutes = useMinuteLoad(teamId, form, isTaggedSession && hasSelection ? session : undefined, zone);
  const previousSessions = useKeptListOf(
    'sessions of a day',
    // The schedule shows them, and a new session may not overlap one.
    { teamId: hasSchedule || !edited ? teamId : undefined, day },
    () =>
      TeamSession.getTeamSessionsForTeam({
        teamId,
        fromDate: startOfDay(day, zone),
        toDate: endOfDay(day, zone),
        filterOutIncomplete: true,
        fields: { tags: 0, playerData: 0 },
      }),
    { about: 'sessions' },
  );
  // A new session whose figures failed is stored already and would be found here as overlapping
  // itself, so its own id is left out. Before the first save `savedId` gives undefined, which
  // excludes no session.
  const other =
    !edited && hasSelection && session
      ? previousSessions.answer?.find((one) => one._id !== savedId?.() && wasIn(one, session))
      : undefined;

  // They come at the end of the form, perhaps out of sight.
  const tags = useRef<HTMLDivElement>(null);
  // A ref, since setting it needs no render of its own. It holds the wish to scroll until the
  // drills are on the page, which may be several renders later.
  const goesToTags = useRef(false);
  const showTags = () => {
    if (!goesToTags.current || !tags.current) return;
    goesToTags.current = false;
    tags.current.scrollIntoView();
  };
  // Has no dependency list on purpose: the drills appear in whichever render first has the
  // minutes, so each one has to look. `showTags` clears the wish before it scrolls, so later
  // renders don't pull the page down again.
  useEffect(showTags);
  const tagSession = () => {
    setTaggedSession(true);
    goesToTags.current = hasSelection;
    // Needed when the drills are there already: setting the state to true a second time brings no
    // render, so the effect wouldn't run.
    showTags();
  };

  const submit = async () => {
    // Made before the wait, while this page is still the one that the coach is on.
    const back = unlessLeft(router.back);
    try {
      // False means that the coach has thought better of it, so the form stays open without a
      // notice.
      if (!(await save(form))) return;
    } catch (error) {
      console.error(error);
      return notify(reasonOf(error, texts.failure));
    }
    // A notice from an earlier failed try would otherwise still be up after this one has
    // succeeded.
    closeNotice();
    back();
  };
  // Equal times are not backward, the same limit at which saving throws. A form without both times
  // isn't backward either; there `hasSelection` governs the save button.
  const isBackward = session !== undefined && session.to < session.from;
  return (
    <BusyForm className="recorded-day" onSubmit={submit}>
      <TypedArea>
        {/* Enter would press it: a drill's name and a search end so, when the session is far from done. */}
        <button type="submit" disabled hidden />
        <div className="recorded-day__columns">
          <div className="recorded-day__form">
            <DateTimeHelpGraphContainer
              form={form}
              isBackward={isBackward}
              zone={zone}
              load={load}
              hasGraph={hasGraph}
              pickDay={(picked) => setForm(withDay(form, picked, zone, timesOfNewDay))}
              pickTimes={(times) => setForm(withTimes(form, times))}
              saveBrush={(bars) => setForm(withBars(form, bars, zone))}
            />
            {other && <OtherSession session={other} />}
            <Card title="Type of Session:">
              <Radios
                row
                options={types}
                value={form.sessionType}
                change={(sessionType) => setForm({ ...form, sessionType })}
              />
            </Card>
            {edited ? (
              edited.devices
            ) : (
              <PlayersInSession
                {...form}
                playerData={playerData}
                change={(changes) => setForm({ ...form, ...changes })}
              />
            )}
            <Card title="Session Description:">
              <TextField
                id="notes"
                fullWidth
                placeholder="Game or practice details"
                value={form.notes}
                onChange={({ target }) => setForm({ ...form, notes: target.value })}
                slotProps={{ htmlInput: { 'aria-label': 'Session Description' } }}
              />
            </Card>
            {hasData && hasSelection && minutes.failed && (
              <Failed retry={minutes.reload}>The session's minutes could not be loaded.</Failed>
            )}
            {hasData && hasSelection && session && minutes.series && (
              <div ref={tags}>
                <SessionTaggingContainer
                  form={form}
                  setForm={setForm}
                  graphData={minutes.series}
                  session={session}
                  zone={zone}
                />
              </div>
            )}
          </div>
          {hasSchedule && (
            <aside className="recorded-day__schedule">
              <h2>{day === dayOf(Date.now(), zone) ? 'Today' : textOfDay(day)}</h2>
              <Region>
                <SessionSchedule
                  key={day}
                  day={day}
                  zone={zone}
                  previousSessions={previousSessions.answer ?? none}
                  teamSessionId={edited?.teamSessionId}
                  {...(session && !isBackward && { selection: session })}
                  sessionType={form.sessionType}
                  notes={form.notes}
                />
              </Region>
            </aside>
          )}
        </div>
        <ActionBar>
          <Button variant="outlined" onClick={router.back}>
            Cancel
          </Button>
          {hasData && hasSchedule && (
            <Button variant="outlined" disabled={edited ? form.tags.length > 0 : !hasSelection} onClick={tagSession}>
              Tag Session
            </Button>
          )}
          <Button type="submit" variant="contained" disabled={!hasSelection || isBackward}>
            {texts.button}
          </Button>
        </ActionBar>
      </TypedArea>
    </BusyForm>
  );
}

/**
 * One shared list, so the schedule gets the same object in each render while there is no answer,
 * not a new empty one.
 */
const none: readonly never[] = [];

/** Perhaps another coach has made it already, and this one need not be. */
function OtherSession({ session }: { session: TeamSessionDoc }) {
  const { title, text } = toldOf(session);
  const open = () => goTo('TEAM_SESSION_EDIT_WITH_TAGS', { teamSessionId: session._id });
  return (
    <Card title={title}>
      <p className="card__note" role="status">
        {text}
      </p>
      <Button variant="outlined" onClick={() => pageHistory.leave(open)}>
        Open It
      </Button>
    </Card>
  );
}

/**
 * A missing value counts as 0. So 0.9 and null get no bar, while 1 does.
 */
const isWorthBar = ({ value }: MeanLoadPointRecord) => (value ?? 0) >= 1;

/**
 * The interval serves the labels alone; it doesn't regroup the points, so it has to match the
 * length of the intervals that were asked for.
 */
const seriesOf = (points: readonly MeanLoadPointRecord[], minuteInterval: number, zone: string): LoadSeries => ({
  key: 'Load',
  color: colors.blue,
  values: points.map(({ value, color, startIntervalTime, endIntervalTime }) => ({
    label: labelOfBar(startIntervalTime, minuteInterval, zone),
    value: value ?? 0,
    color,
    startIntervalTime,
    endIntervalTime,
  })),
});

/** The day in intervals of five minutes. */
function useDayLoad(teamId: string, form: DayForm, zone: string) {
  const { day } = form;
  return useLoaded(`${teamId} ${day}`, async () => {
    // Read from the address when the load runs. Any non-empty `includeAllTeams` counts as yes, and
    // a `queryMode` other than `transmitterId` falls back to players.
    const { query } = router.place;
    const points = await PlayerBiometrics.getRpeLoadForTeamByInterval({
      teamId,
      startDate: startOfDay(day, zone),
      endDate: endOfDay(day, zone),
      selectedPlayerIds: getSelectedPlayerIds(form),
      includeAllTeams: Boolean(query.get('includeAllTeams')),
      queryMode: query.get('queryMode') === 'transmitterId' ? 'transmitterId' : 'playerId',
    });
    // Whether there is data is decided before the small values are dropped: a day with only 0.4
    // and 0.7 has data but no bars, and can still be tagged. The request names no interval, so the
    // 5 must agree with what the server uses by itself.
    return points && { hasData: points.length > 0, series: seriesOf(points.filter(isWorthBar), 5, zone) };
  });
}

/** The session minute by minute. Its drills keep their graphs until those of other times are here. */
function useMinuteLoad(teamId: string, form: DayForm, span: { from: Date; to: Date } | undefined, zone: string) {
  const selectedPlayerIds = getSelectedPlayerIds(form);
  // Start, end and players together name what is loaded, so changing one of them asks for new
  // minutes. Without a span there is no subject, as before tagging has begun.
  const subject = span && `${span.from.getTime()} ${span.to.getTime()} ${selectedPlayerIds}`;
  const { answer, failed, reload } = useLoaded(subject, async () => {
    const points =
      span &&
      (await PlayerBiometrics.getRpeLoadForTeamByInterval({
        teamId,
        startDate: span.from,
        endDate: span.to,
        selectedPlayerIds,
        minuteInterval: 1,
      }));
    return points && seriesOf(points, 1, zone);
  });
  // Keeps the last series through renders without an answer. If the end moves from 10:00 to 10:30,
  // the graphs for 10:00 stay until the new minutes arrive, and the drill editor isn't unmounted
  // in between. After a failure the old series is still returned, beside `failed`.
  const latest = useRef<LoadSeries>(undefined);
  if (answer) latest.current = answer;
  return { series: latest.current, failed, reload };
}
