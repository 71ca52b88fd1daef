/*
 * Registers the screens for sensors, gateways and live figures as coach routes, and supplies the
 * header button that ends a running session. Pressing it brackets the call to `stopSession`
 * between the start and the stop of one named event, which is how the screen below the header
 * learns of it.
 */
import { EventUtils } from '../../frame/events';
import { startAnew } from '../../frame/navigation';
import type { Place, Route } from '../../frame/router';
import { Team } from '../../model/roster/team.client';
import { StopSessionButton } from '../../screens/sessions/run/stop-button';
import { stopSession } from '../../screens/sessions/run/stop-session';
import { coachRoute, type LayoutScreen } from './layout-screens';

/** Stops the session that the screen shows. The screen hears of it by the event. */
const stopButton = ({ parameters: { teamSessionId } }: Place) => {
  // Start and stop are tied together by this id, and a listener has to use the same string.
  const eventId = 'session-stopped-by-header-button';
  const stop = async () => {
    // Read at the press, not when the button is drawn, so a change of team in between counts.
    const teamId = Team.getCurrentTeamId();
    // Without a team or a session id it ends before the event starts, so no listener is left
    // waiting for a stop.
    if (!teamId || !teamSessionId) return;
    EventUtils.startEvent({ eventId });
    // Awaited so that the event stops only after the session has been stopped.
    await stopSession({ teamId, teamSessionId });
    EventUtils.stopEvent({ eventId });
  };
  return <StopSessionButton color="inherit" stop={stop} />;
};

/**
 * Only the stats of one session carry the stop button, because it needs `teamSessionId` from the
 * path. Their path has three parts, so `/liveteamstats/:transmitterId` with two does not fit it.
 */
export const sensorScreens: readonly LayoutScreen[] = [
  { path: '/testhome', layout: 'Layout', screen: 'TestHome' },
  { path: '/availabledevices', layout: 'Layout', screen: 'DeviceList' },
  { path: '/moduleDetails/:deviceId', layout: 'Layout', screen: 'DeviceData' },
  { path: '/previousrecordings', layout: 'Layout', screen: 'PreviousRecordings' },
  { path: '/testnotify', layout: 'Layout', screen: 'TestNotify' },
  { path: '/gatewaylist', layout: 'Layout', screen: 'GatewayList', wide: true },
  { path: '/gatewaydata', layout: 'Layout', screen: 'GatewayData' },
  { path: '/gw/emgarms', layout: 'Layout', screen: 'GwEmgArms' },
  { path: '/debug/charts', layout: 'Layout', screen: 'DebugCharts' },
  { path: '/debug/emgcharts', layout: 'Layout', screen: 'EmgDebugCharts' },
  { path: '/debug/:playerId/processdata', layout: 'Layout', screen: 'ProcessData' },
  { path: '/taplivefeed/:transmitterId', layout: 'Layout', screen: 'TapLiveFeed', wide: true },
  { path: '/taplivefeedmetric/:transmitterId', layout: 'Layout', screen: 'TapLiveFeedMetric', wide: true },
  { path: '/liveplayerload/:transmitterId', layout: 'Layout', screen: 'LivePlayerLoad', wide: true },
  { path: '/liveplayerloadgraphs/:transmitterId', layout: 'Layout', screen: 'LivePlayerLoadGraphs', wide: true },
  { path: '/liveplayermuscle/:transmitterId', layout: 'Layout', screen: 'LivePlayerMuscleStream', wide: true },
  {
    path: '/liveteamstats/session/:teamSessionId',
    layout: 'SecondaryLayout',
    screen: 'LiveTeamStatsForSession',
    title: 'Current Session Stats',
    back: startAnew,
    wide: true,
    theme: 'live',
    right: stopButton,
  },
  {
    path: '/liveteamstats/:transmitterId',
    layout: 'SecondaryLayout',
    screen: 'LiveTeamStats',
    title: 'Live Team Stats',
    back: startAnew,
    wide: true,
    theme: 'live',
  },
  { path: '/livehrgraph', layout: 'SecondaryLayout', screen: 'LiveHrGraph', title: 'Current HR' },
  { path: '/liveemggraph', layout: 'SecondaryLayout', screen: 'LiveEmgGraph', title: 'Current EMG' },
];

/** Sensors, gateways and what operators look at. */
export const sensorRoutes: readonly Route[] = sensorScreens.map(coachRoute);
