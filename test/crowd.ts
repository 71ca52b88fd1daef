/*
 * Fills a stored team up to sixty players and puts long names and texts into the records around
 * it. `crowd` reads the roster first, because the number of new players and their numbering follow
 * from it, then lengthens the names already there and adds the copies. `writeMuch` comes last and
 * does the same for drills, sessions, announcements and survey comments. Nearly all of it changes
 * records that exist, so the team and its sessions have to be stored before the call.
 */
import { announcements } from '../src/model/messages/records.server';
import { groups, players, teams } from '../src/model/people/records.server';
import { teamSessions, teamSessionTags } from '../src/model/sessions/records.server';
import { surveyInstances } from '../src/model/surveys/records.server';

/** As many players as the largest squads have, and names and texts that don't fit. */
export async function crowd(teamId: string, coachId: string): Promise<void> {
  const roster = await players.find({ teams: teamId });
  await teams.updateOne({ _id: teamId }, { $set: { teamName: 'Verbandsgemeinde Oberammergau-Unterwössen Ladies II' } });
  await groups.updateMany({ teams: teamId }, { $set: { groupName: 'Rehabilitation & Rückkehrerinnen-Programm' } });
  await Promise.all(roster.map(({ _id }, index) => players.updateOne({ _id }, { $set: longName(index) })));
  // A roster of 4 gets 56 more. With 60 or more the length is zero or negative, and `Array.from`
  // gives an empty list.
  await players.insertMany(
    Array.from({ length: 60 - roster.length }, (_, index) => {
      // The copies go round the roster: with 4 players, index 5 copies the second one. The `_id`
      // is taken out so that no copy carries that of its model. An empty roster makes the index
      // NaN, and the plain player after `??` serves instead.
      const { _id, ...like } = roster[index % roster.length] ?? { _id: '', coach: coachId, teams: [teamId] };
      const nth = roster.length + index;
      const own = { playerNumber: `${nth + 40}`, transmitterId: `Brovik-${nth + 1}` };
      // What is spread later wins. Names, number and transmitter replace those of the model, while
      // `created` counts only if the model has none.
      return { created: new Date(), ...like, ...longName(nth), ...own };
    }),
  );
  await writeMuch(teamId);
}

/**
 * The index at the end keeps the last names apart.
 */
const longName = (index: number) => ({
  firstName: 'Maximiliana-Konstantina',
  lastName: `Featherstonehaugh-Cholmondeley ${index}`,
});

const message =
  'The bus leaves at 6:45 from the car park behind the swimming pool, not from the stadium. Bring both kits, the recovery boots, your passport and something warm: https://clubs.example/ladies/away/oberammergau-unterwoessen/meeting-point';

/** Coaches call drills as they explain them, and players tell what kept them awake. */
async function writeMuch(teamId: string): Promise<void> {
  const long = <T extends { name?: string | undefined }>(drill: T) => ({
    ...drill,
    name: `${drill.name}: Umschaltspiel sechs gegen vier mit Torabschluss nach Ballgewinn`,
  });
  const [drills, sessions] = await Promise.all([
    teamSessionTags.find({ teamId }),
    teamSessions.find({ teamId }, { sort: { date: -1 }, limit: 10 }),
  ]);
  const notes = 'Preparation for the away game: pressing, set pieces from the left, and forty minutes in small groups';
  // All updates can run at once, since the drills and sessions they build on have been read
  // before. The one for surveys asks for no team: each instance with a comment gets the long one,
  // and those without stay so.
  await Promise.all([
    ...drills.map((drill) => teamSessionTags.updateOne({ _id: drill._id }, { $set: { name: long(drill).name } })),
    // What a drill has brought is found by its name.
    ...sessions.map(({ _id, completedAt, tags = [] }) =>
      teamSessions.updateOne({ _id }, { $set: { notes, tags: completedAt ? tags : tags.map(long) } }),
    ),
    announcements.updateMany({ teamId }, { $set: { message } }),
    surveyInstances.updateMany({ playerComments: { $gt: '' } }, { $set: { playerComments: message } }),
  ]);
}
