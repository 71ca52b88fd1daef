import { randomInt } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import { counted } from '../../platform/accounts/counted.server';
import {
  countFirstCode,
  countNumber,
  countWrongCode,
  countWrongPasscode,
  mayTextTo,
} from '../../platform/accounts/guesses.server';
import { flag, id, optional, text } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { groupBy } from '../../platform/group-by';
import { sendText } from '../../platform/outgoing/text.server';
import { nationalDigits, unformat } from '../../platform/phone-number';
import { settings } from '../../platform/settings.server';
import { collection } from '../../platform/store/collection.server';
import { query, transaction } from '../../platform/store/database.server';
import type { Doc } from '../../platform/store/documents';
import { once } from '../../platform/store/once.server';
import { anyone } from '../people/access.server';
import { players, teams, users } from '../people/records.server';
import { coachNameOf, fullNameOf, type PlayerDoc, type TeamDoc } from '../people/roster';
import { teamsWithPasscode } from './passcodes.server';

/** One code that went to a phone. It works once, and on the device that has asked for it. */
export interface PlayerVerificationDoc extends Doc {
  phoneNumber: string;
  created: Date;
  status: 'active' | 'claimed';
  /** The code. */
  serverToken: number;
  /** The device that asked for it. */
  clientToken: string;
  /** How the code came back: "auto", by the link, or "manual". */
  validationType?: string;
  /** How often this device has sent codes since. */
  tries?: number;
  /** The team whose passcode came with the number, until a player has joined it. */
  teamId?: string;
  /** The head coach as whose player the phone has signed in. Codes of earlier versions may name several. */
  coaches?: string[];
}

const verifications = collection<PlayerVerificationDoc>('playerverification', { index: ['phoneNumber'] });

interface Wanted {
  phoneNumber: string;
  sendSMS?: boolean | undefined;
  clientToken: string;
  passcode?: string | undefined;
  teamId?: string | undefined;
}

interface Answer {
  phoneNumber: string;
  clientToken: string;
  serverToken: number;
  validationType?: string | undefined;
  /** Whether the page lets the player choose among several teams. Others get the first one. */
  choosesTeam?: boolean | undefined;
  /** Who was chosen. */
  playerId?: string | undefined;
}

/** One that has the number on its roster. Anybody can write any number there. */
export interface ClaimingTeamRecord {
  playerId: string;
  teamName: string;
  coachName: string;
  /** Where several players of a coach share the number, as brothers do. */
  playerName?: string;
}

/** After so many wrong codes from a device those that it has asked for no longer work. */
const mostTries = 5;

/** How players sign in: a phone gets a code, and whoever sends it back is the player with the phone's number. */
export const playerverification = {
  /**
   * Sends a code to a number that is on a roster, or whose owner knows a team's passcode. Returns `false` when the
   * number has got enough of them for now, and fails when the text service takes none.
   */
  async createToken({ phoneNumber, sendSMS, clientToken, passcode, teamId }: Wanted): Promise<false | undefined> {
    countNumber(clientToken);
    const [listed, team] = await Promise.all([
      players.findOne({ cellPhone: phoneNumber }, { fields: { coach: 1 } }),
      passcode && teamId ? teamWithPasscode(teamId, passcode) : undefined,
    ]);
    const digits = unformat(phoneNumber);
    if (!digits || !(team || listed)) {
      throw new Failure('error-number-not-found', `Number ${phoneNumber} not found`, 'Cannot create player token');
    }
    const claimed = await verifications.find({ phoneNumber, status: 'claimed' });
    const device = claimed.some((code) => code.clientToken === clientToken) ? clientToken : undefined;
    const coachId = team?.coachId ?? listed?.coach ?? '';
    const isFirst = !claimed.some(({ coaches }) => coaches?.includes(coachId));
    const takeFirstBack = isFirst ? countFirstCode(clientToken, coachId) : undefined;
    const takeTextBack = mayTextTo({ phone: digits, device });
    const takeBack = () => {
      takeFirstBack?.();
      if (takeTextBack) takeTextBack();
    };
    if (!takeTextBack) {
      takeBack();
      return false;
    }
    const { rootUrl, testNumber } = settings();
    const knownCode = testNumber?.phoneNumber === digits ? testNumber.code : undefined;
    const serverToken = knownCode ?? randomInt(100_000, 1_000_000);
    await verifications.insert({
      phoneNumber,
      created: new Date(),
      status: 'active',
      serverToken,
      clientToken,
      ...(team && { teamId: team._id }),
    });
    if (sendSMS && !knownCode) {
      const link = `${rootUrl}/fn?c=${serverToken}`;
      const body = `Brovik security code: ${serverToken} - Click link to verify: ${link}`;
      const whose = listed ? `player ${listed._id}` : `a new player of team ${team?._id}`;
      await counted(takeBack, () => sendSecurityCode(`+1${digits}`, body, whose));
    }
    return undefined;
  },

  /**
   * The id of the player whose number this is; `false` for a wrong code, and when the number is on no roster yet. Where teams of
   * several head coaches have the number, or several players, these: the code stays good until one is chosen.
   */
  async validateToken({
    validationType,
    serverToken,
    choosesTeam,
    playerId,
    phoneNumber,
    clientToken,
  }: Answer): Promise<string | false | ClaimingTeamRecord[]> {
    const wasRight = countWrongCode();
    const issued = { phoneNumber, clientToken, status: 'active' } as const;
    const answer = await transaction(async () => {
      // Counted before the code is looked at, so that many tries at once gain nothing.
      await verifications.updateMany(issued, { $inc: { tries: 1 } });
      const code = await verifications.findOne({ ...issued, serverToken }, { sort: { created: -1 } });
      if (!code) {
        await verifications.remove({ ...issued, tries: { $gte: mostTries } });
        return undefined;
      }
      const found = await expectedBy(code.teamId, await playersWithNumber(unformat(phoneNumber)));
      const claiming = choosesTeam ? await teamsClaiming(found) : [];
      const chosen = claiming.find((team) => team.playerId === playerId);
      // The chosen one may have gone since: then nobody else is taken in its place.
      if (!chosen && claiming.length > (playerId ? 0 : 1)) return claiming;
      const foundId = (chosen ?? claiming[0])?.playerId ?? found[0]?._id;
      const coaches = found.flatMap(({ _id, coach }) => (_id === foundId ? coach : []));
      const claimed = { status: 'claimed', coaches, ...(validationType && { validationType }) } as const;
      await verifications.updateOne({ _id: code._id }, { $set: claimed });
      return foundId ?? false;
    });
    if (answer !== undefined) wasRight();
    return answer ?? false;
  },

  /** The newest code that the player hasn't used yet. */
  async getTokenForPlayer(playerId: string, phoneNumber: string): Promise<PlayerVerificationDoc | null | undefined> {
    if ((await players.get(playerId))?.cellPhone !== phoneNumber) return null;
    return verifications.findOne({ phoneNumber, status: 'active' }, { sort: { created: -1 } });
  },
};

/** Sign-in codes reach their phones from every server. Somebody waits, so that one which is refused is tried again at once. */
async function sendSecurityCode(to: string, body: string, whose: string): Promise<void> {
  const end = performance.now() + 10_000;
  for (let wait = 500; ; wait *= 2) {
    try {
      return await sendText({ to, body, kind: 'account', whose });
    } catch (error) {
      if (performance.now() + wait < end) await pause(wait);
      else throw new Failure('no-text', noText, undefined, error instanceof Error ? error : undefined);
    }
  }
}

const noText = 'The text with your code could not be sent. Please try again in a few minutes.';

interface Proof {
  phoneNumber: string | undefined;
  clientToken: string | undefined;
  team: TeamDoc;
}

/** Whether the device has proved its number with the team's passcode. A proof counts once. */
export async function takeProof({ phoneNumber, clientToken, team }: Proof): Promise<boolean> {
  if (!phoneNumber || !clientToken) return false;
  const proof = { phoneNumber, clientToken, teamId: team._id, status: 'claimed' } as const;
  const taken = { $unset: { teamId: true }, $set: { coaches: [team.coachId] } } as const;
  return (await verifications.updateMany(proof, taken)) > 0;
}

/** Whether the player's phone has ever signed in as a player of this head coach. Anybody can put any number on a roster. */
export async function hasSignedIn({ cellPhone, coach }: Pick<PlayerDoc, 'cellPhone' | 'coach'>): Promise<boolean> {
  const phoneNumber = nationalDigits(cellPhone ?? '');
  return (await verifications.count({ phoneNumber, coaches: coach })) > 0;
}

/** Earlier versions didn't note as whose players phones had signed in: all coaches who have them by now know them. */
export const noteCoachesOfPhones = (): Promise<void> =>
  once('phones are known to their coaches', async () => {
    const listed = await query<{ phone: string; coach: string }>(
      `select distinct "cellPhone" #>> '{}' as phone, doc ->> 'coach' as coach from players
       where "cellPhone" is not null and doc ->> 'coach' is not null`,
    );
    const byPhone = groupBy(listed, ({ phone }) => nationalDigits(phone));
    await verifications.updateMany({ status: 'claimed', coaches: null }, ({ phoneNumber }) => ({
      $set: { coaches: (byPhone.get(phoneNumber) ?? []).map(({ coach }) => coach) },
    }));
  });

async function teamWithPasscode(_id: string, passcode: string): Promise<TeamDoc | undefined> {
  const wasRight = countWrongPasscode();
  const team = (await teamsWithPasscode(passcode)).find((one) => one._id === _id);
  if (team) wasRight();
  return team;
}

/** Those with these digits, however the number was written, the first one first. */
async function playersWithNumber(digits: string): Promise<PlayerDoc[]> {
  const rows = await query<{ _id: string }>(
    `select _id from players where regexp_replace("cellPhone" #>> '{}', '[^0-9]', '', 'g') = $1 order by place`,
    [digits],
  );
  return players.find({ _id: { $in: rows.map(({ _id }) => _id) } });
}

/** Who comes with a team's passcode wants to go there, whoever else has written the number on a roster. */
async function expectedBy(teamId: string | undefined, found: PlayerDoc[]): Promise<PlayerDoc[]> {
  const team = teamId && (await teams.get(teamId));
  return team ? found.filter((player) => player.coach === team.coachId || player.teams.includes(team._id)) : found;
}

/** One for each head coach, or for each of that coach's players: who has the same name was entered twice. */
async function teamsClaiming(found: readonly PlayerDoc[]): Promise<ClaimingTeamRecord[]> {
  const [known, coaches] = await Promise.all([
    teams.find({ _id: { $in: found.flatMap((player) => player.teams) } }),
    users.find({ _id: { $in: found.map(({ coach }) => coach) } }),
  ]);
  const claiming = found.flatMap((player) => {
    const { _id: playerId, coach } = player;
    const names = known.filter(({ _id }) => player.teams.includes(_id)).map(({ teamName }) => teamName);
    const head = coaches.find(({ _id }) => _id === coach);
    const teamName = names.join(', ');
    const coachName = head ? coachNameOf(head) : '';
    return names.length > 0 ? { coach, playerId, teamName, coachName, playerName: fullNameOf(player) } : [];
  });
  return [...groupBy(claiming, ({ coach }) => coach).values()].flatMap((ofCoach) => {
    const persons = [...groupBy(ofCoach, ({ playerName }) => playerName).values()].flatMap(([first]) => first ?? []);
    return persons.map(({ coach, playerName, ...team }) => (persons.length > 1 ? { ...team, playerName } : team));
  });
}

/** Phones call these before anybody is signed in. */
export const playerVerificationMethods = methods({
  createToken: {
    args: {
      phoneNumber: text.max(50),
      sendSMS: optional(flag),
      clientToken: id,
      passcode: optional(text),
      teamId: optional(id),
    },
    may: anyone,
    run: playerverification.createToken,
    unblock: true,
  },
  validateToken: {
    args: {
      phoneNumber: text.nullish().transform((number) => number ?? ''),
      clientToken: text.nullish().transform((token) => token ?? ''),
      // A code that is no number is a wrong one.
      serverToken: z.union([z.number(), text]).transform((code) => Number.parseInt(String(code), 10) || 0),
      validationType: optional(text),
      choosesTeam: optional(flag),
      playerId: optional(id),
    },
    may: anyone,
    run: playerverification.validateToken,
  },
});
