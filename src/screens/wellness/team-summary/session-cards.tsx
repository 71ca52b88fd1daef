/*
 * Draws the home screen's session cards: a load chart of recent sessions, the list of upcoming
 * ones with their controls, and a table of days that lack a session. The chart card turns its
 * points into one bar series and two line series. In the list, each row hands its session up to
 * TeamSessionCard, which starts it through useLoneStart and useOnce and then opens the monitor.
 * Stopping is done from the row itself and ends with a fresh load of the home page.
 */
import GameIcon from '@mui/icons-material/ConfirmationNumber';
import EditIcon from '@mui/icons-material/Edit';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import VisibilityIcon from '@mui/icons-material/Visibility';
import Button from '@mui/material/Button';
import { useMemo, useState } from 'react';
import { goTo, router, unlessLeft } from '../../../frame/navigation';
import type { MissingSessionDayRecord } from '../../../model/biometrics/packet-days.server';
import { pathOf, ROUTES } from '../../../model/routes';
import {
  type AcuteChronicLoadPointRecord,
  otherSessionThere,
  type TeamSessionDoc,
} from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { Failure } from '../../../platform/failure';
import { saidTime } from '../../../platform/time/said-time';
import type { ChartSeriesRecord } from '../../../ui/charts/core/series';
import { ReportAcuteChronicLoadGraph } from '../../../ui/charts/report/load-chart';
import { Card } from '../../../ui/kit/card';
import { useOnce } from '../../../ui/kit/once';
import { useWide } from '../../../ui/kit/tap';
import { notify } from '../../../ui/notice';
import { useLoneStart } from '../../sessions/run/lone-start';
import { StopSessionButton } from '../../sessions/run/stop-button';
import { stopSession } from '../../sessions/run/stop-session';
import { sessionIsGone } from '../../sessions/session-gone';
import './team-summary.css';

/** What the team did and what comes next. */

/** From this width on there is room for a third button. */
const widthForCalendar = 724;

export function TeamSessionCardWithLoad({
  loadForRecentSessions,
}: {
  loadForRecentSessions: readonly AcuteChronicLoadPointRecord[];
}) {
  const isWide = useWide();
  // The series are rebuilt only when the list itself changes, so a render for another reason, such
  // as a new window width, hands the chart the same objects.
  const data = useMemo(() => seriesOf(loadForRecentSessions), [loadForRecentSessions]);
  const title = 'Recent Team Average';
  // This return has to stay below the hooks above: React needs the same hooks in the same order on
  // each render, whether or not there are sessions.
  if (loadForRecentSessions.length === 0) {
    return <Card className="home__wide" title={title} note="No Sessions Available" />;
  }
  return (
    <section className="card home__wide home__chart">
      <ReportAcuteChronicLoadGraph
        chartId="playerForRecentSessions"
        title={<h2 className="card__title">{title}</h2>}
        data={data}
        height={isWide ? 240 : 160}
      />
      <div className="home__buttons">
        <Button onClick={() => goTo('EXPLORE_DATA')}>Explore Data</Button>
        <Button onClick={() => goTo('TEAM_SESSION_LIST')}>View All Sessions</Button>
        {window.innerWidth >= widthForCalendar && (
          <Button onClick={() => goTo('TEAM_SESSION_CALENDAR')}>Session Calendar</Button>
        )}
      </div>
    </section>
  );
}

function seriesOf(points: readonly AcuteChronicLoadPointRecord[]) {
  // Makes one line over all points, with the point's index as x, so the third session stands at x
  // = 2 in the bars and in both lines. The average replaces the point's own value, which the
  // spread has just copied; y and value therefore agree. A null or undefined average is passed on
  // and not turned into 0.
  const line = (
    key: string,
    average: (point: AcuteChronicLoadPointRecord) => number | null | undefined,
  ): ChartSeriesRecord => ({
    key,
    type: 'line',
    yAxis: 2,
    color: 'red',
    values: points.map((point, x) => ({ ...point, x, y: average(point), value: average(point) })),
  });
  // Uses the first axis while the averages use the second. The spread leaves value as the point's
  // own load, which is also the bar's height.
  const bar: ChartSeriesRecord = {
    key: 'recent-session-player-load',
    type: 'bar',
    yAxis: 1,
    values: points.map((point, x) => ({ ...point, x, y: point.value })),
  };
  return {
    bar,
    acute: line('recent-session-player-load-acute', ({ acuteAvgLoad }) => acuteAvgLoad),
    chronic: line('recent-session-player-load-chronic', ({ chronicAvgLoad }) => chronicAvgLoad),
  };
}

const monitor = ({ _id }: TeamSessionDoc) => router.go(`/liveteamstats/session/${_id}`);

const edit = ({ _id: teamSessionId }: TeamSessionDoc) => goTo('TEAM_SESSION_EDIT', { teamSessionId });

/** Where the start fails the monitor opens all the same. That of a session that is gone would stay empty. */
async function start({ teamId, _id: teamSessionId }: TeamSessionDoc, alone: boolean): Promise<boolean> {
  try {
    // An answer of 0 means that the session is gone: the coach is told, and false keeps the
    // monitor closed. Any other answer gives true.
    const found = await TeamSession.startTeamSessioinById({ teamId, teamSessionId, alone });
    if (found === 0) notify(sessionIsGone);
    return found !== 0;
  } catch (error) {
    // This one failure is passed on to the caller, startAlone, without a notice. It must be
    // checked before the general handling below, which would swallow it and return true.
    if (error instanceof Failure && error.error === otherSessionThere) throw error;
    console.error(error);
    notify('The session could not be started. Please try again.');
    return true;
  }
}

async function stop({ _id: teamSessionId, teamId }: TeamSessionDoc): Promise<void> {
  // unlessLeft is called before the wait, while the coach is still on this screen. The returned
  // function runs only after stopSession has succeeded; if that rejects, the home page is not
  // loaded again.
  const home = unlessLeft(() => router.load('/'));
  await stopSession({ teamId, teamSessionId });
  home();
}

/**
 * React calls this ref with the element when it appears and with null when it goes, hence the
 * optional call. As a function outside the component it stays the same between renders; an inline
 * one would be called again, and scroll again, on each render.
 */
function showWhole(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}

/**
 * The labels also serve as React keys, so they must differ from each other.
 */
const ways = [
  { label: 'Already Happened', go: () => router.go(ROUTES.ADD_NEW_SESSION_PAST) },
  { label: 'Happening Now', go: () => goTo('ADD_NEW_SESSION_NOW') },
  { label: 'Future Event', go: () => goTo('TEAM_SESSION_ADD') },
];

interface SessionsInputs {
  teamSessions: readonly TeamSessionDoc[] | undefined;
  timezone: string;
}

/**
 * While teamSessions is undefined the card reads as if the list were empty and shows the note
 * about no scheduled sessions.
 */
export function TeamSessionCard({ teamSessions = [], timezone }: SessionsInputs) {
  const [isAdding, setAdding] = useState(false);
  // Not in the row of the session: that may go while the question is open.
  const [startAlone, question] = useLoneStart();
  const [run, isStarting] = useOnce(async (session: TeamSessionDoc) => {
    // Prepared before the start is awaited, for the same reason as in stop. It is called only when
    // startAlone resolves to a truthy result.
    const open = unlessLeft(() => monitor(session));
    if (await startAlone(session.teamId, (alone) => start(session, alone))) open();
  });
  return (
    <Card className="home__wide" title="Upcoming Sessions">
      {teamSessions.length === 0 && <p className="card__note">No future team sessions scheduled</p>}
      <div className="home__sessions">
        {teamSessions.map((session) => (
          <Session key={session._id} {...{ session, timezone, run, isStarting }} />
        ))}
      </div>
      {question}
      <Button variant="contained" onClick={() => setAdding(true)}>
        New Session
      </Button>
      {isAdding && (
        <div ref={showWhole} className="home__new">
          <p>This New Session:</p>
          {ways.map(({ label, go }) => (
            <Button key={label} variant="outlined" onClick={go}>
              {label}
            </Button>
          ))}
        </div>
      )}
    </Card>
  );
}

interface SessionInputs {
  session: TeamSessionDoc;
  timezone: string;
  run: (session: TeamSessionDoc) => void;
  /**
   * One flag for the whole list: while a start is under way, the Start button of each row is
   * disabled, not just the one that was pressed.
   */
  isStarting: boolean;
}

/**
 * The two times decide the buttons. Without startedAt there are Start and Edit; with startedAt but
 * no completedAt there are View and Stop; with both there is neither pair. The heading is a button
 * to the edit screen in all three cases. It shows the actual start once there is one: a session
 * planned for 3:00 and started at 3:10 reads 3:10.
 */
function Session({ session, timezone, run, isStarting }: SessionInputs) {
  const { date, startedAt, completedAt, type, notes } = session;
  return (
    <div className="home__session">
      <button type="button" className="home__when" onClick={() => edit(session)}>
        <strong>{saidTime(startedAt ?? date, 'MMM Do @ h:mm a', timezone)}</strong>
        <span className="card__note">
          {type === 'game' && <GameIcon titleAccess="Game" />}
          <span className="two-lines">{notes}</span>
        </span>
      </button>
      {startedAt && !completedAt && (
        <>
          <Button startIcon={<VisibilityIcon />} onClick={() => monitor(session)}>
            View
          </Button>
          <StopSessionButton iconColor="error" stop={() => stop(session)} />
        </>
      )}
      {!startedAt && (
        <>
          <Button startIcon={<PlayArrowIcon color="success" />} disabled={isStarting} onClick={() => run(session)}>
            Start
          </Button>
          <Button startIcon={<EditIcon color="success" />} onClick={() => edit(session)}>
            Edit
          </Button>
        </>
      )}
    </div>
  );
}

/** Days on which players trained, but nobody made a session of it. */
export const TeamDataWithoutSessionCard = (inputs: { daysWithMissingSessions: readonly MissingSessionDayRecord[] }) => (
  <Card title="Days Without Sessions">
    <table className="home__days">
      <thead>
        <tr>
          <th>Date</th>
          <th colSpan={2}>Details</th>
        </tr>
      </thead>
      <tbody>
        {inputs.daysWithMissingSessions.map(({ dateStr, dateMMDDYYYY, numPlayers, traditionalPlayerLoad }) => (
          <tr key={dateMMDDYYYY}>
            <th>{dateStr}</th>
            <td>
              {numPlayers.length} Players
              <br />
              {traditionalPlayerLoad} Avg Load
            </td>
            <td>
              <Button onClick={() => router.go(pathOf(ROUTES.ADD_NEW_SESSION_PAST, {}, { dateStr: dateMMDDYYYY }))}>
                Create Session
              </Button>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  </Card>
);
