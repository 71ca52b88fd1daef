/*
 * Draws the home card that counts a team's devices by state and tells whether the organisation has
 * a gateway online. It subscribes to the gateway and device records, then works out the figures
 * anew on each render from what the client holds. A touch on the card opens the device list.
 */
import BatteryAlertIcon from '@mui/icons-material/BatteryAlert';
import CellTowerIcon from '@mui/icons-material/CellTower';
import DirectionsRunIcon from '@mui/icons-material/DirectionsRun';
import PersonIcon from '@mui/icons-material/Person';
import { observer } from 'mobx-react-lite';
import { masterController } from '../../../frame/master-controller';
import { goTo } from '../../../frame/navigation';
import { useSubscriptions } from '../../../frame/subscriptions';
import { noOrganisation } from '../../../model/routes';
import { CalyxaDevices, Gateway } from '../../../model/sensors/devices.client';
import { account } from '../../../platform/server.client';
import { Card } from '../../../ui/kit/card';

const lowBattery = 50;

/** Whether the sensors send, while the coach looks. */
export const ConnectedDevicesCard = observer(function ConnectedDevicesCard() {
  const { orgId, teamId } = masterController;
  useSubscriptions(['gatewayConnectionsForOrg', orgId && teamId && { orgId, teamId }]);
  // Which devices are the team's, its players' records tell.
  const known = useSubscriptions(['getTeamCalyxaDeviceData'], ['getMyPlayers', teamId]);
  const devices = (teamId && CalyxaDevices.getTeamCalyxaDeviceDataForTeam(account.userId, teamId)) || [];
  const gateways = orgId ? Gateway.getGatewaysForOrgCursor({ orgId }) : [];
  const isOnline = gateways.some(({ isConnected }) => isConnected === true);
  // Connected and offline are exact matches, so a device whose isConnected is undefined is in
  // neither. Of 10 devices with 6 true, 3 false and 1 undefined, the card says 6 and 3.
  const connected = devices.filter(({ isConnected }) => isConnected === true).length;
  const offline = devices.filter(({ isConnected }) => isConnected === false).length;
  // A device without a battery level is left out. The limit itself is not low: 49 counts, 50 does
  // not. A low device is also counted above as connected or offline.
  const low = devices.filter(({ batteryLevel }) => batteryLevel !== undefined && batteryLevel < lowBattery).length;
  // The gateway entry has no count, so its figure stays blank. The other figures stay blank until
  // known is truthy, and from then on a 0 is a real 0.
  const items = [
    { word: `Gateway ${isOnline ? 'online' : 'offline'}`, Icon: CellTowerIcon, mood: isOnline && 'is-well' },
    { word: 'Connected', Icon: DirectionsRunIcon, count: connected, mood: connected > 0 && 'is-well' },
    { word: 'Offline', Icon: PersonIcon, count: offline },
    { word: 'Low battery', Icon: BatteryAlertIcon, count: low, mood: low > 0 && 'is-bad' },
  ];
  return (
    <Card
      title="Device Status:"
      onTouchTap={() => goTo('COACH_SETTINGS_CALYXA_DEVICE_LISTING', { orgId: orgId ?? noOrganisation, teamId })}
    >
      <dl className="home__devices">
        {items.map(({ word, Icon, count, mood }) => (
          <div key={word} className={mood || undefined}>
            <dt>{word}</dt>
            <Icon />
            <dd>{known && count}</dd>
          </div>
        ))}
      </dl>
    </Card>
  );
});
