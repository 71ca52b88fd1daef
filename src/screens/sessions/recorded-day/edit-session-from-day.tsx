/*
 * Loads one stored session and opens it in the form of a recorded day. Control goes inwards in
 * steps: the id from the address, the session, the team's players, and only then `EditedSession`,
 * which can count on having them all. That component turns the session into a `DayForm` and hands
 * `SessionOfDay` the devices and the way to save. Saving gets the form together with the session
 * that it was filled from, so that the two can be compared.
 */
import { useEffect, useState } from 'react';
import { forTeam } from '../../../frame/for-team';
import { router } from '../../../frame/navigation';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { fullNameOf } from '../../../model/people/roster';
import { type TeamSessionDoc, TeamSessionType } from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { dayOf } from '../../../platform/time/zones';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { tellProgress } from '../../../ui/notice';
import type { PlayerOptionRecord } from '../../../ui/player-chooser';
import { viewerZone } from '../../../ui/zones';
import { SessionIsGone } from '../missing-session';
import { WithPlayers } from './create-session-from-day';
import { type DayForm, emptyForm } from './day-form';
import { updateTeamSession } from './saving';
import { SessionDevicesContainer } from './session-devices';
import { SessionOfDay } from './session-of-day';
import { clockAt } from './session-times';

/** Corrects a session that is over, on what the sensors recorded that day. */
export const EditSessionFromDay = forTeam(function EditSessionFromDay({ teamId }) {
  const { teamSessionId } = router.place.parameters;
  useEffect(() => {
    if (!teamSessionId) router.replace('/');
  }, [teamSessionId]);
  // Both ids make up the key, so a change of either is another thing to load.
  const session = useLoaded(teamSessionId && `${teamId} ${teamSessionId}`, () =>
    TeamSession.getTeamSessionById({ teamId, teamSessionId: teamSessionId ?? '' }),
  );
  return (
    <LoadedView of={session} failure="The session could not be loaded.">
      {(found) =>
        found ? (
          <WithPlayers teamId={teamId}>
            {(playerData) => <EditedSession key={found._id} session={found} playerData={playerData} />}
          </WithPlayers>
        ) : (
          <SessionIsGone />
        )
      }
    </LoadedView>
  );
});

interface EditedInputs {
  session: TeamSessionDoc;
  playerData: readonly PlayerOptionRecord[];
}

/**
 * The caller keys this by `_id`: another session starts with a fresh form, while the same one
 * loaded again keeps the component and what was typed into it.
 */
function EditedSession({ session: loaded, playerData }: EditedInputs) {
  // As the form was filled from it, also when it is loaded again: only what is changed here is stored.
  const [session] = useState(loaded);
  const { _id: teamSessionId, teamId } = session;
  // One zone serves for filling the form and for saving it. A clock time written in one zone and
  // read in another would be a different moment.
  const zone = viewerZone();
  const devices = useLoaded(teamSessionId, () =>
    PlayerBiometrics.getPlayersAndTransmittersForSession({ teamId, teamSessionId }),
  );
  return (
    <SessionOfDay
      teamId={teamId}
      playerData={playerData}
      initial={formOf(session, playerData, zone)}
      edited={{
        teamSessionId,
        devices: (
          <LoadedView of={devices} failure="The devices of this session could not be loaded.">
            {(sessionTransmittersAndPlayers) => (
              <SessionDevicesContainer
                teamId={teamId}
                teamSessionId={teamSessionId}
                sessionTransmittersAndPlayers={sessionTransmittersAndPlayers}
                playerData={playerData}
                fetchDevicesForSession={devices.reload}
              />
            )}
          </LoadedView>
        ),
      }}
      button="Update Session"
      failure="The session could not be updated. Please try again."
      save={async (form) => {
        tellProgress('Updating session...');
        await updateTeamSession(form, session, zone);
        // Reached only when the update went through; a failure leaves the function before this and
        // goes to the caller.
        return true;
      }}
    />
  );
}

/**
 * Where `startedAt` is missing, `date` gives both the day and the start. Without `completedAt` the
 * end stays open, and `emptyForm` then leaves `hasSelection` false.
 */
function formOf(session: TeamSessionDoc, team: readonly PlayerOptionRecord[], zone: string): DayForm {
  const { date, startedAt, completedAt, type, notes, tags, playerData = [] } = session;
  // Compared with the present team to choose between 'all' and 'custom'. If Ann and Bo are the
  // team and Ann, Bo and Cy took part, the choice is 'all': somebody who has left since doesn't
  // change it.
  const took = new Set(playerData.map(({ playerId }) => playerId));
  // Days are year-first texts, so `>` puts them in order of time. A session that starts on
  // '2024-03-05' and ends at 00:30 on '2024-03-06' is overnight.
  const day = dayOf(startedAt ?? date, zone);
  return {
    ...emptyForm({
      day,
      startTime: clockAt(zone, startedAt ?? date),
      endTime: completedAt ? clockAt(zone, completedAt) : undefined,
    }),
    isOvernight: completedAt ? dayOf(completedAt, zone) > day : false,
    sessionType: type ?? TeamSessionType.PRACTICE,
    notes: notes ?? '',
    tags: tags ?? [],
    playerOpt: team.every(({ _id }) => took.has(_id)) ? 'all' : 'custom',
    selectedPlayers: playerData.map(({ playerId, playerFirstName, playerLastName }) => ({
      _id: playerId,
      fullName: fullNameOf({ firstName: playerFirstName, lastName: playerLastName }),
    })),
  };
}
