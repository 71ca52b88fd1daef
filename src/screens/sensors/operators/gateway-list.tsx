/*
 * Lists the gateways of all clubs in one table that operators can filter. The gateways are
 * filtered and sorted first, then each entry of the columns object turns a gateway into the lines
 * of one cell. Much of what a gateway reports is of no certain type, so most of it passes through
 * said before it is shown.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { useSubscriptions } from '../../../frame/subscriptions';
import { User } from '../../../model/coaches/user.client';
import { Gateway } from '../../../model/sensors/devices.client';
import type { GatewayDoc } from '../../../model/sensors/sensors';
import { account } from '../../../platform/server.client';
import { saidTime } from '../../../platform/time/said-time';
import { Search } from '../../../ui/kit/choices';
import { Lines, PlainTable } from '../../../ui/kit/plain-table';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { viewerZone } from '../../../ui/zones';
import { Mark } from '../mark';
import './gateway-list.css';

/** Gateways write of themselves what they like: anything but a text or a number stays away. */
const said = (value: unknown): string => (['string', 'number'].includes(typeof value) ? String(value) : '');

/** What is absent comes last. */
const places = [
  ({ info }: GatewayDoc) => info?.org,
  ({ info }: GatewayDoc) => info?.location,
  ({ info }: GatewayDoc) => info?.receiver,
  ({ name }: GatewayDoc) => name,
];

/**
 * Compares place by place and lets the first difference decide. Two gateways of the same club and
 * location are told apart by receiver, then by name.
 */
function byPlace(one: GatewayDoc, other: GatewayDoc): number {
  for (const placeOf of places) {
    const [a, b] = [placeOf(one), placeOf(other)];
    // Two absent values are equal as well, so the next place decides.
    if (a === b) continue;
    if (a === undefined || b === undefined) return a === undefined ? 1 : -1;
    // Compares by character code, so capitals come before small letters: "Zoo" stands before "ape
    // house".
    return a < b ? -1 : 1;
  }
  return 0;
}

/**
 * Looks in club, name and receiver without regard to case, but not in location or details. An
 * empty filter matches every gateway, also one without info. filter makes a new array, so sorting
 * leaves the caller's list as it was.
 */
export const sortedAndFiltered = (gateways: readonly GatewayDoc[], filter: string): GatewayDoc[] =>
  gateways
    .filter(({ name, info }) =>
      [info?.org, name, info?.receiver].some((text) => said(text).toLowerCase().includes(filter.toLowerCase())),
    )
    .sort(byPlace);

/** Up to the gateway's own address. */
export const forwardAddresses = (addresses: unknown): string[] => {
  const all = said(addresses)
    .split(',')
    .map((address) => address.trim());
  // The loopback address marks the gateway itself. If it is second of three, only the first stays;
  // if it is missing, all stay. An absent value gives a single empty text.
  const own = all.indexOf('127.0.0.1');
  return own < 0 ? all : all.slice(0, own);
};

/**
 * 90 seconds are 1.5 minutes and read "2 min", while 20 seconds round to 0 and read "< 1 min". An
 * absent uptime gives NaN, which is not >= 1 either and also reads "< 1 min".
 */
export function uptimeText(seconds: unknown): string {
  const minutes = Math.round(Number(seconds) / 60);
  return `${minutes >= 1 ? minutes : '< 1'} min`;
}

const seenText = (at: Date) => saidTime(at, 'MMM D @ HH:mm:ss', viewerZone());

/**
 * Each key is the heading and each function gives the lines of the cell beneath it. Headings and
 * cells are both taken from this object in its own order, so a column is added or moved here
 * alone.
 */
const columns: Readonly<Record<string, (gateway: GatewayDoc) => readonly ReactNode[]>> = {
  'School / Location': ({ info }) => [<strong key="org">{said(info?.org)}</strong>, said(info?.location)],
  'Receiver / Gateway': ({ info, name }) => [info?.receiver && `Receiver: ${info.receiver}`, name, said(info?.details)],
  // A gateway that has never reported its state counts as disconnected.
  Connectivity: ({ isConnected, lastSeenAt }) => [
    <Mark key="state" good={isConnected}>
      {isConnected ? 'CONNECTED' : 'DISCONNECTED'}
    </Mark>,
    lastSeenAt && seenText(lastSeenAt),
  ],
  'Gateway / Live / API': ({ gatewaysHost, ddpLiveHost, apiUrl }) => [
    said(gatewaysHost),
    ddpLiveHost !== gatewaysHost && said(ddpLiveHost),
    said(apiUrl),
  ],
  // The labels stay even where a gateway gives no value, so the lines keep their meaning.
  Version: ({ config, gatewayVersion }) => [
    `env: ${said(config?.env)}`,
    `current: ${said(gatewayVersion)}`,
    `target: ${said(config?.targetCodeVersion)}`,
  ],
  // Free disk space comes in megabytes, so 20480 reads "20 GB". An absent value gives NaN, which
  // is replaced by an empty text.
  Stats: ({ server }) => [
    `CPU: ${said(server?.cpu)} %`,
    `memory: ${said(server?.memoryMB)} MB`,
    `disk free: ${Math.round(Number(server?.disk?.freeMB) / 1024) || ''} GB`,
  ],
  // The list of transmitters is checked to be an array before it is spread, since map on anything
  // else could break the whole table.
  Transmitters: ({ config, transmitterIds }) => [
    `prefix: ${said(config?.transmitterPrefix) || 'Brovik'}`,
    ...(Array.isArray(transmitterIds) ? transmitterIds.map(said) : []),
  ],
  'IP / External': ({ ipAddressVpn, ipAddress, httpForwardAddress }) => [
    ipAddressVpn && `vpn:\u00a0\u00a0 ${said(ipAddressVpn)}`,
    said(ipAddress),
    ...forwardAddresses(httpForwardAddress),
  ],
  // The line with the mark is an element in an array, hence its key.
  Environment: ({ nodeUptimeSecs, nodeVersion, hasAWS }) => [
    `uptime: ${uptimeText(nodeUptimeSecs)}`,
    `ver: ${said(nodeVersion)}`,
    <span key="aws">
      aws? <Mark good={hasAWS}>{hasAWS ? 'YES' : 'NO'}</Mark>
    </span>,
  ],
};

/** The gateways of all clubs, as they are right now. For operators. */
export const GatewayList = observer(function GatewayList() {
  const isReady = useSubscriptions(['getGateways']);
  const [filter, setFilter] = useState('');
  if (!isReady) return <LoadingIndicator />;
  // Asked only once the subscription is ready, since until then the role of the user may not have
  // arrived.
  const isOperator = User.isBrovikAdmin(account.userId);
  // Without the operator role the gateways are not even read, and the page shows only its title,
  // the search and the refusal.
  const shown = isOperator ? sortedAndFiltered(Gateway.getGateways(), filter) : [];
  return (
    <div className="gateway-list">
      <h1>Brovik Gateways</h1>
      <Search placeholder="Filter by School, Receiver or Gateway" value={filter} change={setFilter} />
      {!isOperator && <h2>Not Authorized</h2>}
      {isOperator && shown.length === 0 && (
        <Empty>{filter ? 'No gateway matches.' : 'No gateway has reported yet.'}</Empty>
      )}
      {shown.length > 0 && (
        <section className="card card--flush">
          <PlainTable
            columns={Object.keys(columns)}
            rows={shown.map((gateway) => ({
              id: gateway._id,
              cells: Object.entries(columns).map(([name, linesOf]) => <Lines key={name} of={linesOf(gateway)} />),
            }))}
          />
        </section>
      )}
    </div>
  );
});
