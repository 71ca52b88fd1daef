/*
 * Offers a form for a session from a recorded day, filled in advance from the path's query. The
 * players are loaded first, and `SessionOfDay` then draws the form and calls `save`. That goes
 * through `startAlone`, whose question is drawn beside the form, and on to a single `NewSession`,
 * from which the form also reads the saved id.
 */
import { type ReactNode, useState } from 'react';
import { forTeam } from '../../../frame/for-team';
import { router } from '../../../frame/navigation';
import { fullNameOf } from '../../../model/people/roster';
import { Player } from '../../../model/roster/player.client';
import { account } from '../../../platform/server.client';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { tellProgress } from '../../../ui/notice';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { viewerZone } from '../../../ui/zones';
import { useLoneStart } from '../run/lone-start';
import { type DayForm, emptyForm } from './day-form';
import { NewSession } from './saving';
import { SessionOfDay } from './session-of-day';
import { getDayFromQuery } from './session-times';

/** Makes a session out of what the sensors recorded on a day. */
export const CreateSessionFromDay = forTeam(function CreateSessionFromDay({ teamId }) {
  const zone = viewerZone();
  // Read once, so a later change of the query doesn't overwrite what the coach has entered. The
  // day is split off because `timesOfNewDay` takes the preset without it.
  const [{ day, ...preset }] = useState(() => getDayFromQuery(router.place.query, zone));
  // One object for the life of the screen: a second try goes to the same one as the first, and
  // `savedId` is read from it at the moment of the call.
  const [session] = useState(() => new NewSession());
  const [startAlone, question] = useLoneStart({ isOver: true });
  const save = async (form: DayForm) => {
    const send = (alone: boolean) => {
      tellProgress('Creating session...');
      return session.save(form, { teamId, zone, alone });
    };
    // Only `null` counts as not saved here; `undefined` would give `true`. A failure that throws
    // passes through to the caller.
    return (await startAlone(teamId, send)) !== null;
  };
  return (
    <WithPlayers teamId={teamId}>
      {(playerData) => (
        <>
          <SessionOfDay
            teamId={teamId}
            playerData={playerData}
            initial={emptyForm({ day, ...preset })}
            timesOfNewDay={preset}
            button="Create Session"
            failure="The session could not be created. Please try again."
            save={save}
            savedId={() => session.savedId}
          />
          {question}
        </>
      )}
    </WithPlayers>
  );
});

interface PlayersInputs {
  teamId: string;
  children: (players: readonly PlayerOptionRecord[]) => ReactNode;
}

/** Loads the players that can be chosen. */
export function WithPlayers({ teamId, children }: PlayersInputs) {
  // An empty team id becomes an `undefined` key. A missing answer stays `undefined` through `?.`
  // instead of turning into an empty list, which would look like a team without players.
  const players = useLoaded(teamId || undefined, async () =>
    (await Player.getMyPlayersCS(account.userId, teamId))?.map((player) => ({
      _id: player._id,
      fullName: fullNameOf(player),
    })),
  );
  return (
    <LoadedView of={players} failure="The players could not be loaded.">
      {children}
    </LoadedView>
  );
}
