/*
 * Carries out one command given as words, such as those of a command line, and returns a sentence
 * about what was done. `operate` finds the command by the first word, counts the remaining words
 * against its usage text and passes them to its `run`. Where an address is given, `coachWith`
 * turns it into an account before anything is written. Wrong words end in `Misused`, whose message
 * tells the operator what would have been accepted.
 */
import { Org } from '../model/coaches/org.server';
import { isAssistant } from '../model/people/access';
import { orgs, teams, users } from '../model/people/records.server';
import type { UserDoc } from '../model/people/roster';
import * as sessionExports from '../model/results/session-exports.server';
import { getStatsPerSession } from '../model/results/session-tables.server';
import { byTeamOrder } from '../model/roster/team';
import { Accounts } from '../platform/accounts/accounts.server';
import { settings } from '../platform/settings.server';
import { fields } from './operator-fields.server';

/** What only whoever runs the program may change, and no screen offers. */
interface Command {
  /** As the operator reads it. */
  usage: string;
  /** Returns what has been done. */
  run: (...words: string[]) => Promise<string>;
}

/**
 * A class of its own lets a caller tell wrong words from a failure of the program.
 */
export class Misused extends Error {}

/** Tables of a team's sessions: one of all, or a file for each. */
const exports: Readonly<Record<string, (of: { teamId: string }) => Promise<void>>> = {
  summary: sessionExports.exportAllTeamSessionsSummary,
  players: sessionExports.exportAllTeamSessionsSummaryByPlayer,
  'players-by-session': sessionExports.exportMultipleSessionsToSummaryCSV,
  'drills-by-session': sessionExports.exportMultipleSessionsToSummaryWithTagsCSV,
  packets: sessionExports.exportMultipleSessionsToCSV,
  'last-week': async (of) => {
    // The result is dropped, since an entry of this table promises nothing but to finish.
    await getStatsPerSession({ ...of, includePlayerName: true });
  },
};

const commands: Readonly<Record<string, Command>> = {
  administrator: {
    usage: 'administrator <email>',
    run: async (email) => {
      const { _id, ...user } = await coachWith(email);
      // `role` holds a single value, so making an assistant an administrator would overwrite the
      // assistant's role, and `coach` could not bring it back.
      if (isAssistant({ _id, ...user })) throw new Misused(`${email} is an assistant coach`);
      await users.updateOne({ _id }, { $set: { role: 'brovik-admin' } });
      return `${email} is an administrator, whose pages are about devices. "coach" gives back those about teams`;
    },
  },
  coach: {
    usage: 'coach <email>',
    run: async (email) => {
      const { _id, role } = await coachWith(email);
      // Without this check the command would strip the role of an assistant as well.
      if (role !== 'brovik-admin') throw new Misused(`${email} is no administrator`);
      // A coach like others has no role at all, so the field is removed and not set to another
      // word.
      await users.updateOne({ _id }, { $unset: { role: 1 } });
      return `${email} is a coach like others`;
    },
  },
  'new-organisation': {
    usage: 'new-organisation <name>',
    run: async (name = '') => {
      // `organisation` finds an organization by its name alone, so two of the same name could not
      // be told apart.
      if (await orgs.findOne({ name })) throw new Misused(`There is an organization "${name}" already`);
      await Org.addOrg({ name });
      return `There is an organization "${name}" now`;
    },
  },
  organisation: {
    usage: 'organisation <email> <name>',
    run: async (email, name) => {
      const { _id } = await coachWith(email);
      const org = await orgs.findOne({ name });
      if (!org) throw new Misused(`There is no organization "${name}", only: ${(await names()).join(', ') || 'none'}`);
      // The dotted path changes the organization only and keeps the rest of the profile. An
      // earlier organization is replaced.
      await users.updateOne({ _id }, { $set: { 'profile.orgId': org._id } });
      return `${email} belongs to ${name}`;
    },
  },
  id: {
    usage: 'id <email>',
    run: async (email) => {
      const { _id, profile } = await coachWith(email);
      const own = await teams.find({ coachId: _id }, byTeamOrder);
      const org = await orgs.get(profile?.orgId ?? '');
      return [
        `The log calls ${email} ${_id}`,
        ...(org ? [`Organization ${org.name}: ${org._id}`] : []),
        ...own.map((team) => `Team ${team.teamName}: ${team._id}`),
      ].join('\n');
    },
  },
  set: {
    usage: 'set <id> <field> <value>',
    run: async (id = '', name = '', words = '') => {
      // Only the table's own keys count. A plain lookup would also find what every object
      // inherits, such as 'constructor'.
      const field = Object.hasOwn(fields, name) ? fields[name] : undefined;
      // 'none' becomes null for every field without being read, so no field can hold that word as
      // its value. `false` and 0 are proper values, which is why the next check compares with
      // undefined.
      const value = words === 'none' ? null : field?.read(words);
      if (!field || value === undefined) {
        const known = Object.entries(fields).map(([known, { usage }]) => `  ${known}: ${usage}`);
        throw new Misused(['These can be set. "none" takes one away:', ...known].join('\n'));
      }
      // The id is looked for only in the collection that the field belongs to: 'team-order' with
      // the id of a player finds no team and returns 0.
      if ((await field.write(id, value)) === 0) {
        throw new Misused(
          `Nothing with the id ${id} has a ${name}. An address shows a player's id, "id <email>" others`,
        );
      }
      return `The ${name} of ${id} is ${words}`;
    },
  },
  kiosk: {
    usage: 'kiosk <email> <locked | open>',
    run: async (email, how) => {
      const { _id } = await coachWith(email);
      if (how !== 'locked' && how !== 'open') throw new Misused('The kiosk is locked or open');
      await users.updateOne({ _id }, { $set: { isKioskModeProtected: how === 'locked' } });
      return `${email} leaves the kiosk ${how === 'locked' ? 'only with the password' : 'without a password'}`;
    },
  },
  thresholds: {
    usage:
      'thresholds <email of the head coach> <team> <player load of active time, in hundredths> <highest jump, in inches>',
    run: async (email, teamName, ...limits) => {
      const { _id: coachId } = await coachWith(email);
      // Words that are no number become NaN, which the next line turns down together with 0: '4.5'
      // and '40' pass, '4' and 'high' do not.
      const [activeTimePlayerLoad, teamMaxJumpHeight] = limits.map(Number);
      if (!activeTimePlayerLoad || !teamMaxJumpHeight || activeTimePlayerLoad < 0 || teamMaxJumpHeight < 0) {
        throw new Misused('Thresholds are numbers above 0');
      }
      const thresholds = { activeTimePlayerLoad, teamMaxJumpHeight };
      // Both limits are written as one object, so neither can be set alone. If the coach has
      // several teams of this name, all of them get the limits.
      const found = await teams.updateMany({ coachId, teamName }, { $set: { thresholds } });
      if (found === 0) throw new Misused(`${email} has no team "${teamName}"`);
      return `For ${teamName}, time is active from ${activeTimePlayerLoad} on, and jumps count up to ${teamMaxJumpHeight} inches`;
    },
  },
  export: {
    usage: `export <email of the head coach> <team> <${Object.keys(exports).join(' | ')}>`,
    run: async (email, teamName, what = '') => {
      const { _id: coachId } = await coachWith(email);
      const team = await teams.findOne({ coachId, teamName });
      if (!team) throw new Misused(`${email} has no team "${teamName}"`);
      const write = Object.hasOwn(exports, what) ? exports[what] : undefined;
      if (!write) throw new Misused(`There are these files: ${Object.keys(exports).join(', ')}`);
      await write({ teamId: team._id });
      return `The files of ${teamName} are in ${settings().exportDir}`;
    },
  },
};

export async function operate([name = '', ...words]: readonly string[]): Promise<string> {
  const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
  // The usage text also sets how many words are needed: 'kiosk <email> <locked | open>' splits at
  // '<' into three parts, so two words must follow. Each argument therefore needs exactly one '<',
  // and a name of two words without quotes counts as two.
  const isWhole = command && words.length === command.usage.split('<').length - 1;
  if (isWhole) return command.run(...words);
  const known = Object.values(commands).map(({ usage }) => `  npm run operate -- ${usage}`);
  throw new Misused(['Say what to change, and put a name of several words in quotes:', ...known].join('\n'));
}

/**
 * Throws when there is no such account, so the commands can use the result without checking it.
 */
async function coachWith(email = ''): Promise<UserDoc> {
  const user = await Accounts.findByEmail(email);
  if (!user) throw new Misused(`Nobody has the address ${email}`);
  return user;
}

const names = async (): Promise<string[]> => (await orgs.find({}, { sort: { name: 1 } })).map(({ name }) => name);
