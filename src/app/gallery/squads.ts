import { names } from './figures';

/** Made-up teams for the gallery's reports: a usual one, and those that are hard to print. */

export interface MadePlayer {
  _id: string;
  lastName: string;
  /** Tells players apart where figures are made up. */
  seed: number;
}

export interface Squad {
  teamName: string;
  players: readonly MadePlayer[];
  /** None for a team that isn't divided. */
  groups: readonly { _id: string; groupName: string; players: readonly MadePlayer[] }[];
}

const playersOf = (count: number, name: (seed: number) => string): MadePlayer[] =>
  Array.from({ length: count }, (_, seed) => ({ _id: `player${seed}`, lastName: name(seed), seed }));

const divided = (players: readonly MadePlayer[], sizes: Readonly<Record<string, number>>): Squad['groups'] => {
  let from = 0;
  return Object.entries(sizes).map(([groupName, size]) => {
    const group = { _id: groupName, groupName, players: players.slice(from, from + size) };
    from += size;
    return group;
  });
};

const usual = playersOf(25, (seed) => names[seed] ?? '');
const most = playersOf(60, (seed) =>
  seed % 3 === 0 ? `Featherstonehaugh-Cholmondeley ${seed}` : (names[seed % names.length] ?? ''),
);

export const squads = {
  usual: {
    teamName: 'Harbor City',
    players: usual,
    groups: divided(usual, { Backs: 9, Forwards: 6, 'Other Players': 10 }),
  },
  large: {
    teamName: 'Verbandsgemeinde Oberammergau-Unterwössen Ladies II',
    players: most,
    groups: divided(most, {
      Defence: 10,
      Goalkeepers: 4,
      Midfield: 21,
      'Rehabilitation & Rückkehrerinnen-Programm': 8,
      'Other Players': 17,
    }),
  },
  /** As many groups as players: nothing else needs as much room on a page. */
  scattered: {
    teamName: 'Relay',
    players: most.slice(0, 15),
    groups: divided(most.slice(0, 15), Object.fromEntries(most.slice(0, 15).map(({ lastName }) => [lastName, 1]))),
  },
  small: { teamName: 'U18 #1', players: usual.slice(0, 3), groups: [] },
} as const satisfies Record<string, Squad>;
