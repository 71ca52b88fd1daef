/*
 * Gives pages the devices and gateways that they may show, and the calls with which they change
 * them. Lookups are synchronous and run on the local documents, so a result depends on which
 * players, teams and devices have arrived by then. Changes go over the connection as remote
 * methods.
 */
import { documents, remote } from '../../platform/server.client';
import type { FindOptions, Selector } from '../../platform/store/documents';
import { players, teams, users } from '../people/records.client';
import { transmitterOf } from '../people/roster';
import type { deviceMethods } from './devices.server';
import type { gatewayMethods } from './gateway.server';
import { byTeam, type CalyxaDeviceDoc, devicesOf, type GatewayDoc } from './sensors';

/** Sensors and gateways, read from what the server has sent of them. */

const { reassignTransmitter, getTransmittersOfOthers } = remote<typeof deviceMethods>();
const { getGatewaysForOrg, disableDeviceConnection, reenableDeviceConnection } = remote<typeof gatewayMethods>();

const devices = () => documents<CalyxaDeviceDoc>('calyxaDevices');
const gateways = () => documents<GatewayDoc>('gateways');

/**
 * A player without a transmitter adds nothing, since `flatMap` drops the empty list: wearers of
 * "a", none and "b" give ["a", "b"].
 */
const wornIn = (teamIds: readonly string[]): string[] =>
  players()
    .find({ teams: { $in: teamIds } })
    .flatMap((player) => transmitterOf(player) ?? []);

export const CalyxaDevices = {
  reassignTransmitter,
  getTransmittersOfOthers,
  getDb: devices,

  getTeamCalyxaDeviceData(coachId: string | null): CalyxaDeviceDoc[] | null {
    if (!coachId) return null;
    const orgId = users().get(coachId)?.profile?.orgId;
    // These are all teams that the page holds. The coach's id only leads to the organisation.
    const teamIds = teams()
      .find()
      .map(({ _id }) => _id);
    return devices().find(devicesOf({ orgId, teamIds, worn: wornIn(teamIds) }), byTeam);
  },

  /** Those that the team's players wear. */
  getTeamCalyxaDeviceDataForTeam(coachId: string | null, teamId: string): CalyxaDeviceDoc[] | null {
    // Null means that there is no coach, an empty list that no device matches.
    return coachId ? devices().find({ transmitterId: { $in: wornIn([teamId]) } }, byTeam) : null;
  },

  getCalyxaDevices: (selector: Selector<CalyxaDeviceDoc> = {}, options: FindOptions<CalyxaDeviceDoc> = {}) =>
    devices().find(selector, options),
};

export const Gateway = {
  getGatewaysForOrg,
  disableDeviceConnection,
  reenableDeviceConnection,
  getGateways: () => gateways().find(),
  // An unknown name and a gateway without a configuration both give null.
  getGatewayConfigByName: ({ name }: { name: string }) => gateways().find({ name })[0]?.config ?? null,
  getGatewaysForOrgCursor: ({ orgId }: { orgId: string }) => gateways().find({ orgId }),
};
