import { server } from '../platform/server.client';

/**
 * After an update of the server the code that an open page still lacks may be gone. The address says what the page is to
 * show, so it loads anew; but not again and again, as the fault may be another one. Tells whether it does.
 */
export async function beginAnew(): Promise<boolean> {
  const [came] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const hasJustBegunAnew = came?.type === 'reload' && performance.now() < 60_000;
  return !hasJustBegunAnew && server().connected && loadAnew();
}

/** Loads the page anew, unless that would lose it. Tells whether it does. */
export async function loadAnew(): Promise<boolean> {
  if (!(await isServerThere())) return false;
  window.location.reload();
  return true;
}

/**
 * A link that has just gone seems to stand for a moment, and a device without a network may be the server's own. In a weak
 * network the answer takes its time, and a proxy answers with a failure while the server behind it is gone.
 */
export const isServerThere = (): Promise<boolean> =>
  fetch('/', { method: 'HEAD', cache: 'no-store', signal: AbortSignal.timeout(30_000) }).then(
    ({ ok }) => ok,
    () => false,
  );
