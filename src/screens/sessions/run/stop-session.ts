import { when } from 'mobx';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { outbox } from '../../../platform/outbox.client';
import { closeNotice, notify } from '../../../ui/notice';

interface SessionStop {
  teamId: string;
  teamSessionId: string;
  endDate: Date;
}

const kind = 'session-stop';

outbox.handle<SessionStop>(kind, {
  isPersonal: true,
  async send(stop) {
    await TeamSession.stopTeamSessionById(stop);
    // The answer of a refused call is the same. A session that is gone doesn't run either.
    const { teamId, teamSessionId } = stop;
    const session = await TeamSession.getTeamSessionById({ teamId, teamSessionId });
    const isOver = session === null || Boolean(session?.completedAt);
    if (isOver) closeNotice();
    return isOver;
  },
  refused: () => notify('The session could not be stopped and is still running.', { duration: 15_000 }),
});

/** How many sessions were stopped here that still run for the server. Observable. */
export const stopsToSend = (): number => outbox.waiting(kind).length;

/** Milliseconds. */
const patience = 10_000;

/**
 * Ends a session at this moment, or at an earlier one. Where the server can't be told for a while, it hears of it later, and the
 * next page says that the session still runs.
 */
export async function stopSession({
  endDate = new Date(),
  ...of
}: Omit<SessionStop, 'endDate'> & { endDate?: Date }): Promise<void> {
  notify('Stopping Session', { duration: 2 * patience });
  outbox.put(kind, { ...of, endDate } satisfies SessionStop);
  const isWaiting = () =>
    outbox.waiting<SessionStop>(kind).some(({ content }) => content.teamSessionId === of.teamSessionId);
  await when(() => !isWaiting(), { timeout: patience }).catch(() =>
    notify('The session is still running. It will be stopped as soon as the server can be reached.'),
  );
}
