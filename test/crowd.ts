import { groups, players, teams } from '../src/model/people/records.server';

/** As many players as the largest squads have, with names that don't fit. */
export async function crowd(teamId: string, coachId: string): Promise<void> {
  const roster = await players.find({ teams: teamId });
  await teams.updateOne({ _id: teamId }, { $set: { teamName: 'Verbandsgemeinde Oberammergau-Unterwössen Ladies II' } });
  await groups.updateMany({ teams: teamId }, { $set: { groupName: 'Rehabilitation & Rückkehrerinnen-Programm' } });
  await Promise.all(roster.map(({ _id }, index) => players.updateOne({ _id }, { $set: longName(index) })));
  await players.insertMany(
    Array.from({ length: 60 - roster.length }, (_, index) => {
      const { _id, ...like } = roster[index % roster.length] ?? { _id: '', coach: coachId, teams: [teamId] };
      const nth = roster.length + index;
      const own = { playerNumber: `${nth + 40}`, transmitterId: `Brovik-${nth + 1}` };
      return { created: new Date(), ...like, ...longName(nth), ...own };
    }),
  );
}

const longName = (index: number) => ({
  firstName: 'Maximiliana-Konstantina',
  lastName: `Featherstonehaugh-Cholmondeley ${index}`,
});
