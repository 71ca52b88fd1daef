import { documents } from '../../platform/server.client';
import type { Doc } from '../../platform/store/documents';
import { players } from '../roster/records.client';
import type { CalyxaDeviceDoc } from './sensors';

/** Sensors and gateways, read from what the server has sent of them. */

const devices = () => documents<CalyxaDeviceDoc>('calyxaDevices');
const gateways = () => documents<Doc & { orgId?: string; isConnected?: boolean }>('gateways');

export const CalyxaDevices = {
  /** Those that the team's players wear; "n/a" on a player stands for none. */
  getTeamCalyxaDeviceDataForTeam(coachId: string | null, teamId: string): CalyxaDeviceDoc[] | null {
    if (!coachId) return null;
    const worn = players()
      .find({ teams: teamId })
      .flatMap(({ transmitterId }) => (transmitterId && transmitterId !== 'n/a' ? transmitterId : []));
    return devices().find({ transmitterId: { $in: worn } }, { sort: { teamId: 1, isConnected: -1 } });
  },
};

export const Gateway = {
  getGatewaysForOrgCursor: ({ orgId }: { orgId: string }) => gateways().find({ orgId }),
};
