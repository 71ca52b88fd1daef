/*
 * Brings the server up in a fixed order: settings, store, work on what is stored, the web server
 * with its clients, then scheduled work. Closers go onto one stack as things open. Both the
 * returned `stop` and a failed start empty that stack from the top, so what depends on the store
 * closes before the store does.
 */
import '../platform/utc.server';
import { stampArrivals } from '../model/packets/upload.server';
import { initializeScheduledTests } from '../model/reaction/reaction-time-tests.server';
import { initializeScheduledReports } from '../model/report-delivery/report-schedules.server';
import { mendOldSessions } from '../model/results/old-sessions.server';
import { scheduleTeamSessionDataRefresh } from '../model/results/session-cache.server';
import '../model/report-delivery/session-reports.server';
import { moveTokens } from '../model/roster/phones.server';
import { noteCoachesOfPhones } from '../model/roster/player-verification.server';
import { startPassingDays } from '../model/scores/passing-days.server';
import { Gateway } from '../model/sensors/gateway.server';
import { endOldStreams, startKeepingStreams } from '../model/sensors/muscle-streams.server';
import { runningStamps } from '../model/sessions/arrivals.server';
import { scheduleForgottenSessions } from '../model/sessions/forgotten-sessions.server';
import { noteDaysOfWearers } from '../model/sessions/named-wearers.server';
import { initializeScheduledSends } from '../model/surveys/delivery.server';
import { noteDeliveries } from '../model/surveys/old-deliveries.server';
import { QuestionTypes } from '../model/surveys/question-types.server';
import { watchLogins } from '../platform/accounts/logins.server';
import { stopPrinting } from '../platform/browser/browser.server';
import { serveClients } from '../platform/ddp/endpoint.server';
import { addressOf, isOwnPage } from '../platform/http/address.server';
import { openWeb } from '../platform/http/web.server';
import { startJobs, stopJobs } from '../platform/jobs/jobs.server';
import { log } from '../platform/log.server';
import { oversights, readSettings, useSettings } from '../platform/settings.server';
import type { DatabaseOptions } from '../platform/store/database.server';
import { closeStore, openStore } from '../platform/store/store.server';
import { prepareFolders, startUpkeep } from '../platform/upkeep.server';
import { offer } from './offer.server';

export interface ServerOptions extends Pick<DatabaseOptions, 'dumpFile' | 'running'> {
  /** The built client. Without it the server follows each change of the sources. */
  clientDir?: string;
}

export interface RunningServer {
  /** The address to open. */
  url: string;
  /** Lets running calls finish, then closes everything. */
  stop: () => Promise<void>;
}

/** Starts the whole server. What was opened last is closed first, also when the start fails. */
export async function startServer(
  environment: NodeJS.ProcessEnv,
  { clientDir, ...database }: ServerOptions = {},
): Promise<RunningServer> {
  // Settings are read before the `try`: when this throws, nothing is open yet and nothing has to
  // be closed.
  const set = useSettings(readSettings(environment));
  const { databaseUrl, dataDir, host, port, rootUrl } = set;
  for (const oversight of oversights(set)) log.info(oversight);
  // After a full start the stack closes in this order: jobs, printing, the web server with its
  // clients and login watch, the store. As each closer is taken off before it runs, a second
  // `stop` doesn't run it again.
  const opened: (() => Promise<unknown>)[] = [];
  const stop = async () => {
    for (let close = opened.pop(); close; close = opened.pop()) await close();
  };

  try {
    await prepareFolders();
    await openStore({ url: databaseUrl, dataDir, ...database });
    // Pushed only once the store is open, so a failed opening doesn't call `closeStore`.
    opened.push(closeStore);
    await QuestionTypes.loadFixture();
    // These five run side by side, so none may count on the outcome of another. The step after
    // them waits for all five.
    await Promise.all([moveTokens(), noteDaysOfWearers(), endOldStreams(), mendOldSessions(), noteDeliveries()]);
    await noteCoachesOfPhones();
    stampArrivals(runningStamps);

    const web = await openWeb(clientDir);
    const clients = serveClients(web.server, { ...offer, addressOf, isOwnPage });
    const stopWatching = watchLogins(clients.signOut);
    // Pushed before `listen`: if the port is taken, the start fails and this closer still runs,
    // followed by `closeStore`.
    opened.push(() => Promise.all([web.close(), clients.close(), stopWatching()]));
    // Listening comes after the clients' endpoint and the login watch are set up, so no request
    // arrives before them.
    await web.listen({ host, port });
    opened.push(stopPrinting);

    // What is due at a copy of the database isn't to run before they have looked at it.
    await Promise.all([initializeScheduledSends(), initializeScheduledTests(), initializeScheduledReports()]);
    startJobs();
    // On top of the stack, so jobs are stopped while the store is still open.
    opened.push(stopJobs);
    scheduleTeamSessionDataRefresh();
    scheduleForgottenSessions();
    Gateway.scheduleGatewayDeviceCleanup();
    startKeepingStreams();
    startUpkeep();
    await startPassingDays();
    // The address comes from the settings' `rootUrl`, not from the host and port listened on.
    return { url: rootUrl, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
