/*
 * Shows a player's heart rate from three sources: packets from the server, the player's
 * transmitter linked to this phone, and a chest strap linked to it. Packets and transmitter write
 * into the same pending slot, which a beat empties once a second into the running figures. The
 * strap goes its own way into state and has its own line. Linking starts only when the header's
 * menu calls the function that connectOnRequest puts on globalThis.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { router } from '../../frame/navigation';
import { BluetoothPromises } from '../../model/readers/named-device.client';
import { heartRateIn, transmitterProfile } from '../../model/readers/transmitter-profile';
import { devicesWornBy } from '../../model/readers/worn-devices.client';
import { Team } from '../../model/roster/team.client';
import { followPackets } from '../../model/sensors/packet-feed.client';
import { demoPlayer } from '../../model/sensors/sensors';
import { isFault } from '../../platform/bluetooth/links';
import { bluetoothOff } from '../../platform/bluetooth/readiness';
import { phoneShell } from '../../platform/phone-shell';
import { Heart } from '../../ui/body/heart';
import { useBeat } from '../../ui/charts/live/live-chart';
import { useNow } from '../../ui/kit/now';
import { notify } from '../../ui/notice';
import { type HeartRates, noHeartRates, withHeartRate } from './heart-rates';
import './live-screens.css';

/**
 * The transmitter is internal, and a strap of another make is external.
 */
type Kind = 'internal' | 'external';

/** What the header's menu can ask for, as somebody reads it. */
const names: Readonly<Record<Kind, string>> = { internal: 'Brovik Puck', external: 'external HR device' };

/** Milliseconds without a word from a strap, after which it is gone. It sends each second. */
const strapSilence = 5000;

/** How fast the heart of the path's player beats, once a second. */
export const PlayerHeartPage = observer(function PlayerHeartPage() {
  const { playerId = '' } = router.place.parameters;
  // The key gives each player a new component, so the figures and the strap of the one before are
  // gone with it.
  return <OfPlayer key={playerId} playerId={playerId} teamId={Team.getCurrentTeamId() ?? ''} />;
});

function OfPlayer({ playerId, teamId }: { playerId: string; teamId: string }) {
  // Kept in a ref, so storing new figures does not draw by itself; the callback of the beat
  // returns true when there are some.
  const rates = useRef<HeartRates>(noHeartRates);
  /** The newest reading that isn't applied yet. */
  const pending = useRef<number | undefined>(undefined);
  const [strap, setStrap] = useState<{ heartRate: number; at: number }>();
  // The clock matters only once a strap has spoken. It lets the strap's line go away although no
  // further reading causes a render.
  const now = useNow(strap !== undefined);

  useEffect(() => {
    const asked = playerId === demoPlayer ? { transmitterId: 'all', teamId } : { playerIds: [playerId], teamId };
    // A packet without a heart rate leaves the waiting reading in place.
    return followPackets(asked, (packet) => {
      pending.current = packet.heart?.bpm ?? pending.current;
    });
  }, [playerId, teamId]);

  // Applies at most one reading per beat. If 80 and then 82 arrive within a second, only 82 counts
  // towards lowest, average and highest.
  useBeat(1000, () => {
    const { current: heartRate } = pending;
    // Emptied before use, so that the same reading is not counted again on the next beat.
    pending.current = undefined;
    if (heartRate === undefined) return false;
    rates.current = withHeartRate(rates.current, heartRate);
    return true;
  });

  useEffect(
    () =>
      connectOnRequest(playerId, {
        // Takes the same slot as the packets, so whichever source spoke last before the beat is
        // the one shown.
        internal: (heartRate) => {
          pending.current = heartRate;
        },
        // The time is kept with the rate. A strap last heard at 1000 ms is shown until the clock
        // reaches 6000 ms.
        external: (heartRate) => setStrap({ heartRate, at: Date.now() }),
      }),
    [playerId],
  );

  const { heartRate, minHeartRate, avgHeartRate, maxHeartRate, heartOpacity } = rates.current;
  return (
    <div className="card-column">
      <section className="card heart">
        <strong className="heart__rate">{heartRate}</strong>
        <div className="heart__beat">
          <Heart opacity={heartOpacity} />
          BPM
        </div>
        {strap && now - strap.at < strapSilence && (
          <div className="heart__other">
            Chest strap
            <strong>{strap.heartRate}</strong>
            BPM
          </div>
        )}
      </section>
      <dl className="card heart__span">
        {Object.entries({ MIN: minHeartRate, AVG: avgHeartRate, MAX: maxHeartRate }).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}

/** Lets the header's menu link this phone to the player's own devices, until the returned function is called. */
function connectOnRequest(playerId: string, hear: Readonly<Record<Kind, (heartRate: number) => void>>): () => void {
  // Holds one device for each kind, so a second request uses the same one again and leaving can
  // let go of them all.
  const devices = new Map<Kind, BluetoothPromises>();
  let isLeft = false;
  const connect = async ({ type = 'internal' }: { type?: Kind }) => {
    if (!phoneShell.bluetooth) return notify('Only the phone app can connect to devices.');
    // This may take a while, and the user may leave the screen meanwhile; the check after it
    // catches that.
    const worn = await devicesWornBy(playerId);
    // What is linked from now on nobody would let go.
    if (isLeft) return undefined;
    // An answer of undefined means that the devices could not be loaded. Nothing is added then,
    // but devices known from an earlier request can still be used.
    const found: Partial<Record<Kind, string | null>> = worn
      ? { internal: worn.transmitterId, external: worn.externalHRName }
      : {};
    // Prepares both kinds whichever was asked for; only the requested one is connected below. A
    // kind that is there already keeps its device.
    for (const kind of ['internal', 'external'] as const) {
      const deviceName = found[kind];
      if (!deviceName || devices.has(kind)) continue;
      const device = new BluetoothPromises({ deviceName });
      device.onDataSub = (report) => {
        // Other reports give false and unreadable values give no number, so the check below lets
        // only real rates through.
        const heartRate = report.status === 'subscribedResult' && heartRateIn(report.value);
        if (typeof heartRate === 'number') hear[kind](heartRate);
      };
      devices.set(kind, device);
    }
    const device = devices.get(type);
    // Sets a failed lookup apart from a player who has no such device, as only the first is worth
    // another try.
    if (!device && worn === undefined) return notify('The player’s devices could not be loaded. Please try again.');
    if (!device) return notify(`This player has no ${names[type]}.`);
    await device.connectAndSubscribe(transmitterProfile.heartRate).then(
      () => notify(`Connected to ${device.bleDeviceName}.`),
      (error) => {
        console.error(error);
        // Nobody is on the screen any more to whom the message would mean something, so the error
        // is only logged.
        if (isLeft) return;
        if (isFault(error, 'initialize')) return notify(`${bluetoothOff} Please turn it on and try again.`);
        notify(`There is no connection to ${device.bleDeviceName}. Please try again.`);
      },
    );
  };
  // Kept in a constant because the clean-up compares against this very function.
  const request = (asked: { type: Kind }) => void connect(asked);
  globalThis.watchForHRConnectRequest = request;
  return () => {
    // Set first, so that a request still waiting for the player's devices stops when its answer
    // comes.
    isLeft = true;
    // Removes only its own function; one that another screen has put there since stays.
    if (globalThis.watchForHRConnectRequest === request) globalThis.watchForHRConnectRequest = undefined;
    // Failures are dropped, since the screen is gone and each device should be let go whatever
    // happens to the others.
    for (const device of devices.values()) device.clearPreviousConnections().catch(() => {});
  };
}
