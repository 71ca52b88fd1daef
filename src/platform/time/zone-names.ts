/** Whether there is a time zone with this name, such as "America/New_York". */
export function isZone(name: unknown): name is string {
  if (typeof name !== 'string' || name === '') return false;
  try {
    return new Intl.DateTimeFormat('en', { timeZone: name }) !== undefined;
  } catch {
    return false;
  }
}

/** What this side calls the zone of its clock. Some devices can't tell, and name one that doesn't exist. */
export const ownZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone;

let last = { name: 'UTC', zone: 'UTC' };

/** The zone of the clock on this side: of the server, or of the device that shows the page. One that isn't known is UTC. */
export function zoneHere(): string {
  const name = ownZone();
  if (name !== last.name) last = { name, zone: isZone(name) ? name : 'UTC' };
  return last.zone;
}
