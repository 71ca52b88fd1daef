/*
 * Lists transmitters with their state and lets each be given to a player. The container joins the
 * server's records with what this phone reads, adds which devices are worn by players the coach
 * doesn't see, and passes the result to a view with two tabs. A tapped row opens the dialog for
 * its transmitter. Who wears a device stands in the players' records and not in the device's, so
 * the players are loaded again after a move, whether it was made here or elsewhere.
 */
import BluetoothConnectedIcon from '@mui/icons-material/BluetoothConnected';
import DirectionsRunIcon from '@mui/icons-material/DirectionsRun';
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { useKeptList } from '../../frame/kept-lists';
import { useSubscriptions } from '../../frame/subscriptions';
import type { PlayerDoc } from '../../model/people/roster';
import { collectPackets, isServed, lastReadOf, localBLEDeviceList } from '../../model/readers/local-devices.client';
import { packetQueue } from '../../model/readers/packet-queue.client';
import { Player } from '../../model/roster/player.client';
import { CalyxaDevices } from '../../model/sensors/devices.client';
import { byTeam } from '../../model/sensors/sensors';
import { phoneShell } from '../../platform/phone-shell';
import { account } from '../../platform/server.client';
import { saidTime } from '../../platform/time/said-time';
import { BluetoothOff, useBluetoothOff } from '../../ui/bluetooth-off';
import { isLinkBroken } from '../../ui/broken-link';
import { LoadedView, useLoaded } from '../../ui/kit/loaded';
import { useNow } from '../../ui/kit/now';
import { Row } from '../../ui/kit/rows';
import { Empty } from '../../ui/kit/states';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { viewerZone } from '../../ui/zones';
import { AssignCalyxaDialog } from './assign-dialog';
import {
  type DeviceTabs,
  holderOf,
  type ListedDevice,
  listedDevices,
  type SeenDevice,
  statusOf,
} from './listed-devices';
import './device-listing.css';

interface ListingInputs {
  /** A coach may have no organisation. */
  orgId?: string;
  teamId: string;
}

/** The transmitters of a coach, with what they do at the moment. While a phone shows them it reads those around it. */
export const CalyxaDeviceListingContainer = observer(function CalyxaDeviceListingContainer(of: ListingInputs) {
  // With the empty list the effect starts once when the screen appears, and React calls what it
  // returned when the screen goes.
  useEffect(collectPackets, []);
  const isReady = useSubscriptions(['getTeamCalyxaDeviceData']);
  // What the phone's drivers have read last is nothing that could be followed.
  useNow(phoneShell.bluetooth !== undefined);
  const isBluetoothOff = useBluetoothOff();
  const seen = seenDevices(isBluetoothOff);
  // The key holds the user's id, which keeps the lists of two accounts apart.
  const players = useKeptList(`${account.userId} wearers`, Player.getPlayersInOrg);
  const { reload } = players;
  // Somebody else may have moved one.
  const moved = Math.max(0, ...seen.map(({ lastUpdatedAt }) => lastUpdatedAt?.getTime() ?? 0));
  // The newest change among the devices, in milliseconds, stands for all of them: when it grows,
  // the players loaded before may name a former wearer. 0 means that no device has a date, so
  // there is nothing to reload for.
  useEffect(() => {
    if (moved > 0) reload();
  }, [moved, reload]);
  // Until the subscription is ready the list is empty, so no question is put about devices that
  // are still coming in.
  const others = useOthers(moved, isReady ? seen.map(({ transmitterId }) => transmitterId) : []);
  const devices = seen.map((device) => ({ ...device, isOthers: others.includes(device.transmitterId) }));
  // Stands below all hooks, because React needs the same hooks in the same order at each render.
  if (!isReady) return <LoadingIndicator />;
  return (
    <LoadedView of={players} failure="The players could not be loaded.">
      {(playerData) => (
        <CalyxaDeviceListingView {...of} {...{ devices, isBluetoothOff, reload }} playerData={playerData ?? []} />
      )}
    </LoadedView>
  );
});

/** Those of these transmitters that players wear whom the coach doesn't see. With each one that moves it is asked anew. */
function useOthers(moved: number, transmitterIds: readonly string[]): readonly string[] {
  // The answer before this one, shown while a new one is on its way. Otherwise a device worn by a
  // hidden player would read "UNASSIGNED" for a moment. A ref fits, as writing to it causes no
  // further render.
  const last = useRef<readonly string[]>([]);
  // Sorted, so the same devices in another order make the same subject: a change at 5 with the ids
  // b and a gives "5 a b". A later change gives another text, even if the ids are the same.
  const subject = transmitterIds.length > 0 ? [moved, ...transmitterIds.toSorted()].join(' ') : undefined;
  const ask = () => CalyxaDevices.getTransmittersOfOthers({ transmitterIds: [...transmitterIds] });
  const { answer = last.current } = useLoaded(subject, ask);
  last.current = answer;
  return answer;
}

/** What the server knows, with what this phone does. One that only the phone has found can be given to a player, too. */
function seenDevices(isBluetoothOff: boolean): SeenDevice[] {
  const known = CalyxaDevices.getCalyxaDevices({}, byTeam);
  // Keyed by the device's name, which is compared with the server's transmitterId. Of two entries
  // with one name the later counts.
  const local = new Map(localBLEDeviceList.get().map((entry) => [entry.device.name, entry]));
  // Names the server has no record of; they become devices that have nothing but their id.
  const found = [...local.keys()].filter((name) => !known.some(({ transmitterId }) => transmitterId === name));
  return [...known, ...found.map((transmitterId): SeenDevice => ({ transmitterId }))].map((device) => {
    const entry = local.get(device.transmitterId);
    // The last reading is added even to a device that the phone no longer reads, so its time and
    // battery stay when the link ends.
    const seen = { ...withLastRead(device), waiting: packetQueue.countOf(device.transmitterId) };
    // Without a link to the server nobody knows what gateways and other phones still hear.
    if (!entry || isBluetoothOff || !isServed(entry)) return isLinkBroken() ? { ...seen, isConnected: false } : seen;
    // Set just for a device this phone is reading. From its age statusOf sees whether the phone is
    // still catching up; without it the status rests on isConnected.
    const { lastPacketDate } = entry.device.api;
    return { ...seen, isConnected: true, locallyConnected: true, lastPacketDate };
  });
}

/** The server hears of it later, or not before there is a network. */
function withLastRead(device: SeenDevice): SeenDevice {
  // The battery falls back to the server's value if the phone has read none.
  const { lastPacketDate, batteryLevel = device.batteryLevel } = lastReadOf(device.transmitterId) ?? {};
  // Without a time from the server the reading is compared with itself and so counts as newer. If
  // the server has 10:00:00, a packet of 10:00:05 replaces time and battery; if it has 10:00:10,
  // the device stays as it is.
  const isNewer = lastPacketDate && lastPacketDate >= (device.lastDateStamp ?? lastPacketDate);
  return isNewer ? { ...device, lastDateStamp: lastPacketDate, batteryLevel } : device;
}

interface ViewInputs extends ListingInputs {
  devices: readonly SeenDevice[];
  playerData: readonly PlayerDoc[];
  isBluetoothOff: boolean;
  reload: () => void;
}

/**
 * The keys are also those of what listedDevices returns, and the type check demands an entry for
 * each of them.
 */
const tabs = {
  assigned: { label: 'Assigned', empty: 'No player of this team wears a device. Choose one under "Other".' },
  other: { label: 'Other', empty: 'There are no other devices.' },
} as const satisfies Record<keyof DeviceTabs, object>;

function CalyxaDeviceListingView({ orgId, teamId, devices, playerData, isBluetoothOff, reload }: ViewInputs) {
  const [tab, setTab] = useState<keyof DeviceTabs>('assigned');
  // Holds the id and not the device, so the open dialog gets current values at each render.
  const [transmitterId, setTransmitterId] = useState<string>();
  const shown = listedDevices(devices, playerData, teamId)[tab];
  return (
    <div className="card-column devices">
      {isBluetoothOff && <BluetoothOff />}
      <Tabs value={tab} variant="fullWidth" onChange={(_, chosen) => setTab(chosen)}>
        {Object.entries(tabs).map(([name, { label }]) => (
          <Tab key={name} value={name} label={label} />
        ))}
      </Tabs>
      {shown.length === 0 ? (
        <Empty>
          {devices.length > 0
            ? tabs[tab].empty
            : 'There are no devices yet. The phone app lists the devices nearby here, so that you can assign them to players.'}
        </Empty>
      ) : (
        <div className="card card--flush devices__list">
          {shown.map((device) => (
            <DeviceRow
              key={device.transmitterId}
              {...{ device, tab }}
              open={() => setTransmitterId(device.transmitterId)}
            />
          ))}
        </div>
      )}
      {transmitterId && (
        <AssignCalyxaDialog
          {...{ orgId, transmitterId, playerData }}
          isOthers={devices.find((device) => device.transmitterId === transmitterId)?.isOthers}
          // Another one may be open when a slow move is done.
          onClose={() => setTransmitterId((open) => (open === transmitterId ? undefined : open))}
          onMoved={reload}
        />
      )}
    </div>
  );
}

function DeviceRow({ device, tab, open }: { device: ListedDevice; tab: keyof DeviceTabs; open: () => void }) {
  // A missing battery level becomes 0, and 0 is shown as "N/A".
  const { transmitterId, player, isOthers, isConnected, locallyConnected, batteryLevel = 0, lastDateStamp } = device;
  const holder = holderOf(player, isOthers);
  // Being connected outranks being worn. The mark for a worn device is kept to the other tab,
  // since under "Assigned" each device has a wearer anyway.
  const mood = isConnected ? 'is-well' : tab === 'other' && holder ? 'is-worn' : '';
  return (
    <Row
      onTouchTap={open}
      icon={<DirectionsRunIcon className={`devices__badge ${mood}`} />}
      side={locallyConnected ? <BluetoothConnectedIcon titleAccess="Connected to this phone" /> : undefined}
      note={
        <>
          <span className="devices__holder">{holder || 'UNASSIGNED'}</span>
          <span>Status: {statusOf(device, Date.now())}</span>
          <span>Battery: {batteryLevel > 0 ? `${batteryLevel}%` : 'N/A'}</span>
          <span>
            {lastDateStamp
              ? `Data from ${saidTime(lastDateStamp, 'h:mm:ss a on MM/DD/YY', viewerZone())}`
              : 'No data yet'}
          </span>
        </>
      }
    >
      {transmitterId}
    </Row>
  );
}
