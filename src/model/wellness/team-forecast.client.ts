import { remote } from '../../platform/server.client';
import type { teamForecastMethods } from './team-forecast.server';

/** What the team's last days let expect. */
export const TeamForecast = remote<typeof teamForecastMethods>();
