/** Whether there is a time zone with this name, such as "America/New_York". */
export function isZone(name: unknown): name is string {
  if (typeof name !== 'string' || name === '') return false;
  try {
    return new Intl.DateTimeFormat('en', { timeZone: name }) !== undefined;
  } catch {
    return false;
  }
}

/** The zone of the clock on this side: of the server, or of the device that shows the page. */
export const zoneHere = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone;
