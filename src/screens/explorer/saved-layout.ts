import { LocalStorageUtils } from '../../frame/local-storage';
import { Team } from '../../model/roster/team.client';
import { account } from '../../platform/server.client';

/** Whose arrangement of a table, or of the panes below it, this device keeps, and under which name. */
export interface LayoutPlace {
  saveId: string;
  userId: string;
  teamId: string;
  /** Tells tables and panes of one name apart. */
  ending: 'teamreports.cfg' | 'cp.cfg';
}

/** That of the coach and the team of this moment: what is changed later is saved for them, whoever has come meanwhile. */
export function placeOf(saveId: string, ending: LayoutPlace['ending']): LayoutPlace | undefined {
  const [userId, teamId] = [account.userId, Team.getCurrentTeamId()];
  return userId && teamId ? { saveId, userId, teamId, ending } : undefined;
}

const keyOf = ({ saveId, userId, teamId, ending }: LayoutPlace) => `${saveId}${userId}${teamId}${ending}`;

/** `undefined` where nothing is kept. What can't be used is a failure that says why. */
export function readLayout(place: LayoutPlace): Partial<Record<string, unknown>> | undefined {
  const text = LocalStorageUtils.getItem(keyOf(place));
  if (!text) return undefined;
  const saved = decoded(text);
  if (typeof saved !== 'object' || saved === null) throw new Error('nothing decoded');
  const { userId, teamId } = saved as Record<string, unknown>;
  if (userId !== place.userId || teamId !== place.teamId) throw new Error('wrong user or team');
  return saved as Record<string, unknown>;
}

export function writeLayout(place: LayoutPlace, layout: Readonly<Record<string, unknown>>): void {
  const { userId, teamId } = place;
  LocalStorageUtils.setItem(keyOf(place), LocalStorageUtils.encode({ ...layout, userId, teamId }));
}

function decoded(text: string): unknown {
  try {
    return LocalStorageUtils.decode(text);
  } catch {
    return undefined;
  }
}
