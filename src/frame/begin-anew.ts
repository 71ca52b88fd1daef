import { server } from '../platform/server.client';

/**
 * After an update of the server the code that an open page still lacks may be gone. The address says what the page is to
 * show, so it loads anew; but not again and again, as the fault may be another one.
 */
export function beginAnew(): boolean {
  const [came] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const hasJustBegunAnew = came?.type === 'reload' && performance.now() < 60_000;
  if (hasJustBegunAnew || !server().connected || !navigator.onLine) return false;
  window.location.reload();
  return true;
}
