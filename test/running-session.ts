import { addSessionPackets } from '../src/app/demo/sensors';
import { SimulatedWearer } from '../src/model/packets/simulated-wearer';
import { players } from '../src/model/people/records.server';
import { closeDrill } from '../src/model/sessions/drills';
import { teamSessions } from '../src/model/sessions/records.server';
import type { SessionTagRecord } from '../src/model/sessions/sessions';
import { newLogin } from '../src/platform/accounts/logins.server';
import { newId } from '../src/platform/ids';
import { train } from './training';

/** Has the team train until the program ends, three quarters of an hour into its session. */
export async function runSession(
  url: string,
  { coachId, teamId }: { coachId: string; teamId: string },
): Promise<string> {
  const startedAt = new Date(Date.now() - 45 * 60_000);
  const drills = ['Warm-up', 'Shooting', 'Transition 3 on 2', 'Full court 5 on 5'];
  const tags = drills.map((name, sequence): SessionTagRecord => {
    const tag = { _id: newId(), name, sequence, duration: 15, defaultLoadPerMinute: 2 };
    const start = new Date(startedAt.getTime() + sequence * 16 * 60_000);
    const drill = start < new Date() ? { ...tag, startedAt: start } : tag;
    return sequence < 2 ? closeDrill(drill, new Date(start.getTime() + 15 * 60_000)) : drill;
  });
  const session = { _id: newId(), teamId, type: 'practice', notes: 'Final third', date: startedAt, startedAt, tags };
  await teamSessions.insert({ ...session, isActive: true });
  const roster = await players.find({ teams: teamId });
  const wearers = roster.flatMap(({ _id: playerId, transmitterId }, index) =>
    transmitterId ? { playerId, wearer: new SimulatedWearer(transmitterId, index + 1) } : [],
  );
  const over = tags.map((tag) => (tag.startedAt ? { ...tag, completedAt: tag.completedAt ?? new Date() } : tag));
  await addSessionPackets(wearers, { ...session, tags: over, completedAt: new Date() }, 'few packets');
  void train({ url, login: { resume: (await newLogin(coachId)).token } });
  return session._id;
}
