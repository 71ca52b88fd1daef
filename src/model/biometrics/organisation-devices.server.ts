/*
 * Works out which organisation each transmitter belongs to and answers two administrator methods
 * with it: sensors listed by organisation, and daily packet counts with the organisation's name.
 * Both build the map of organisationOf anew on each call and look transmitters up in it. A
 * transmitter missing from that map has no known organisation: the list gathers such sensors in an
 * extra entry, while the counts leave the name empty.
 */
import { methods } from '../../platform/ddp/contract.server';
import { administrator } from '../people/access.server';
import { orgs, players, teams, users } from '../people/records.server';
import { calyxaDevices } from '../sensors/records.server';
import type { CalyxaDeviceDoc } from '../sensors/sensors';
import { type DayCountRecord, getCounterPerDayByTransmitter } from './packet-days.server';

/** For operators: the motion sensors of all organisations, and how much they send. */

interface OrgDevicesRecord {
  _id: string;
  name: string;
  orgDeviceDocs: Pick<CalyxaDeviceDoc, '_id' | 'transmitterId' | 'lastSeenAt' | 'lastGatewayName'>[];
}

type OrgDayCountRecord = DayCountRecord & { orgName: string };

/** Sensors that belong to no organisation have one of their own, the last. */
const none = { _id: '', name: 'No organization' };

async function getAllOrgBiometricsByDevice(): Promise<OrgDevicesRecord[]> {
  const [known, orgOf, devices] = await Promise.all([
    orgs.find({}, { sort: { name: 1 } }),
    organisationOf(),
    calyxaDevices.find({}, { sort: { transmitterId: 1 } }),
  ]);
  const listed = known.map(({ _id, name }) => ({ _id, name, orgDeviceDocs: devicesIn(_id) }));
  // Looking up a transmitter that the map lacks gives undefined, so asking for undefined picks
  // just the sensors without an organisation.
  const others = devicesIn(undefined);
  // An organisation without sensors is still listed, with an empty list; the extra entry appears
  // only when it has sensors.
  return others.length > 0 ? [...listed, { ...none, orgDeviceDocs: others }] : listed;

  function devicesIn(orgId: string | undefined): OrgDevicesRecord['orgDeviceDocs'] {
    return devices
      .filter(({ transmitterId }) => orgOf.get(transmitterId) === orgId)
      .map(({ _id, transmitterId, lastSeenAt, lastGatewayName }) => ({
        _id,
        transmitterId,
        lastGatewayName,
        ...(lastSeenAt && { lastSeenAt }),
      }));
  }
}

/** By the days of the caller's calendar. */
async function getAllOrgBiometricsByDay(): Promise<OrgDayCountRecord[]> {
  // The counts are undefined for a caller who is no administrator, which becomes an empty list
  // below.
  const [counts, known, orgOf] = await Promise.all([getCounterPerDayByTransmitter(), orgs.find(), organisationOf()]);
  const names = new Map(known.map(({ _id, name }) => [_id, name]));
  return (counts ?? []).map((count) => ({
    ...count,
    orgName: names.get(orgOf.get(count._id.transmitterId ?? '') ?? '') ?? '',
  }));
}

/** The organisation that a transmitter is registered for, or that of the team whose player wears it. */
async function organisationOf(): Promise<ReadonlyMap<string, string>> {
  const [devices, wearers, allTeams, known] = await Promise.all([
    calyxaDevices.find({ orgId: { $exists: true } }),
    players.find({ transmitterId: { $nin: [null, ''] } }, { fields: { transmitterId: 1, teams: 1 } }),
    teams.find({}, { fields: { orgId: 1, coachId: 1 } }),
    orgs.find({}, { fields: { _id: 1 } }),
  ]);
  // This has to wait for the teams, whose coachId values it looks up.
  const coaches = await users.find({ _id: { $in: allTeams.map(({ coachId }) => coachId) } });
  const ofCoach = new Map(coaches.map(({ _id, profile }) => [_id, profile?.orgId]));
  // A team's own orgId goes first; its coach's profile counts only where the team has none.
  const ofTeam = new Map(allTeams.map(({ _id, orgId, coachId }) => [_id, orgId ?? ofCoach.get(coachId)]));
  const isKnown = new Set(known.map(({ _id }) => _id));
  const found: (readonly [string | null | undefined, string | null | undefined])[] = [
    ...wearers.map((player) => [player.transmitterId, player.teams.map((id) => ofTeam.get(id)).find(Boolean)] as const),
    ...devices.map(({ transmitterId, orgId }) => [transmitterId, orgId] as const),
  ];
  // Later pairs replace earlier ones, so a sensor's own registration wins over its wearer's team:
  // worn in A but registered for B gives B. Pairs with an unknown organisation drop out before
  // that, so if B doesn't exist, A stays.
  return new Map(
    found.flatMap(([transmitterId, orgId]) =>
      transmitterId && orgId && isKnown.has(orgId) ? [[transmitterId, orgId] as const] : [],
    ),
  );
}

export const organisationDeviceMethods = methods({
  getAllOrgBiometricsByDevice: {
    args: [],
    may: administrator,
    run: getAllOrgBiometricsByDevice,
    unblock: true,
    again: true,
  },
  getAllOrgBiometricsByDay: {
    args: [],
    may: administrator,
    run: getAllOrgBiometricsByDay,
    unblock: true,
    again: true,
  },
});
