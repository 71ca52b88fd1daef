import { zoneHere } from '../../platform/time/zone-names';
import { viewerZone } from '../zones';
import { TimeField } from './moment-fields';

interface OwnTimeInputs {
  label: string;
  /** Such as "18:00", on the clocks of the coach's own zone. */
  value: string | undefined;
  change: (time: string | undefined) => void;
}

/** A time by which something comes to or from the coach. It names the zone where that isn't the device's. */
export function OwnTimeField({ label, value, change }: OwnTimeInputs) {
  const zone = viewerZone();
  const note = zone === zoneHere() ? undefined : { helperText: `Time zone: ${zone.replaceAll('_', ' ')}` };
  return (
    <TimeField
      label={label}
      hint="e.g. 9 am"
      {...note}
      canClear
      value={value}
      change={change}
      clear={() => change(undefined)}
    />
  );
}
