/*
 * Lists the logged sessions of a team and adds or edits one of them. SessionList loads the records
 * and each row leads to the edit route; NewSessionDuration serves both adding and editing, and
 * loads a session only for the latter. DurationForm then keeps the typed values and either adds a
 * whole record or updates the changed parts. A day is held as year-month-day in the form and as
 * month/day/year text in the record, with dayIn turning the text back.
 */
import Button from '@mui/material/Button';
import { withTeam } from '../../frame/for-team';
import { goTo, Navigation, router, unlessLeft } from '../../frame/navigation';
import { sessionTypeNames } from '../../model/sessions/sessions';
import type { SessionDoc, SessionType } from '../../model/wellness/session-log';
import { Session } from '../../model/wellness/session-log.client';
import { textOfDay } from '../../platform/time/calendar';
import { zoneHere } from '../../platform/time/zone-names';
import { type Day, dayOf, startOfDay } from '../../platform/time/zones';
import { typedNumber } from '../../platform/typed-number';
import { NumberField } from '../../ui/kit/checked-field';
import { useTyped } from '../../ui/kit/following';
import { FormPage, WholeRow } from '../../ui/kit/form-page';
import { LoadedView, useLoaded, useLoadedOf } from '../../ui/kit/loaded';
import { DateField } from '../../ui/kit/moment-fields';
import { PlainTable } from '../../ui/kit/plain-table';
import { Radios } from '../../ui/kit/radios';
import { save } from '../../ui/kit/saving';
import { Empty } from '../../ui/kit/states';

/** The training that a coach logs by hand. Each record counts for the day that its text names, on any device. */

/** Of a text such as "03/05/2026". */
const dayIn = (text: string): Day => `${text.slice(6)}-${text.slice(0, 2)}-${text.slice(3, 5)}`;

export const SessionList = withTeam(function SessionList({ teamId }) {
  const sessions = useLoadedOf({ teamId }, Session.getSessionsForTeam);
  return (
    <LoadedView of={sessions} failure="The sessions could not be loaded.">
      {(found) =>
        found.length > 0 ? (
          <SessionTable sessions={found} />
        ) : (
          <Empty action={<Button onClick={() => goTo('SESSION_DURATION_ADD')}>New Session Duration</Button>}>
            No sessions are logged yet.
          </Empty>
        )
      }
    </LoadedView>
  );
});

/**
 * A load counts as missing only if it isn't a number, so a load of 0 is shown as 0 and not as
 * "N/A".
 */
const SessionTable = ({ sessions }: { sessions: readonly SessionDoc[] }) => (
  <div className="card card--flush card--page">
    <PlainTable
      columns={['Date', 'Type', 'Duration', 'Load']}
      figures={['Duration', 'Load']}
      rows={sessions.map(({ _id, localSessionDate, sessionType, sessionDuration, sessionTeamLoad: load }) => ({
        id: _id,
        cells: [localSessionDate, sessionType, sessionDuration, typeof load === 'number' ? load : 'N/A'],
        onTouchTap: () => goTo('SESSION_DURATION_EDIT', { sessionId: _id }),
      }))}
    />
  </div>
);

const { practice, game } = sessionTypeNames;
/**
 * The record type demands a label for each SessionType, so a type added to the model fails to
 * compile until it is named here.
 */
const types: Readonly<Record<SessionType, string>> = { practice, weights: 'Weights', game };

const durationIsGone = "This duration doesn't exist any more.";

export const NewSessionDuration = withTeam<{ mode?: 'edit' }>(function NewSessionDuration({ teamId, mode }) {
  const { sessionId = '' } = router.place.parameters;
  // Hooks must run on every render, so this stands before the return for adding, where it gets no
  // key. The key holds both ids, so another team or session means another load. A session that
  // isn't found becomes null, which is shown as gone.
  const session = useLoaded(
    mode === 'edit' ? `${teamId} ${sessionId}` : undefined,
    async () => (await Session.getSessionForTeamById({ teamId, sessionId })) ?? null,
  );
  // When editing, the form is mounted only once the session is there, because its starting values
  // are taken from it.
  if (mode !== 'edit') return <DurationForm teamId={teamId} />;
  return (
    <LoadedView of={session} failure="The session could not be loaded.">
      {(found) => (found ? <DurationForm teamId={teamId} session={found} /> : <Empty>{durationIsGone}</Empty>)}
    </LoadedView>
  );
});

function DurationForm({ teamId, session }: { teamId: string; session?: SessionDoc }) {
  // An existing session starts from the day in its text: "03/05/2026" becomes "2026-03-05". Its
  // stored moment isn't used, as that could fall on another day in this device's zone. A new
  // session starts with today in this zone, no duration and the type practice.
  const { values, changed, change } = useTyped({
    day: session ? dayIn(session.localSessionDate) : dayOf(new Date(), zoneHere()),
    duration: String(session?.sessionDuration ?? ''),
    sessionType: session?.sessionType ?? 'practice',
  });
  const { day, duration, sessionType } = values;

  const minutes = typedNumber(duration);
  // Both ends are allowed: 0 and 1440 pass, while 1441, 7.5 and -5 show the fault. An undefined
  // number fails first.
  const isDuration = minutes !== undefined && Number.isInteger(minutes) && minutes >= 0 && minutes <= 24 * 60;

  const submit = async () => {
    // The moment and the text are made from the same day and travel as one object, so that an
    // update never changes one without the other.
    const date = { sessionDate: startOfDay(day, zoneHere()), localSessionDate: textOfDay(day) };
    const sessionDuration = minutes ?? 0;
    // An unchanged part spreads false, which adds no key. If only the duration goes from 60 to 75,
    // the update is just { sessionDuration: 75 }, and a colleague's new date stays. A new session
    // gets all the fields and the team.
    await save(
      () =>
        session
          ? // Another coach may have changed the rest.
            Session.updateSessionById(
              { teamId, sessionId: session._id },
              {
                ...(changed.day && date),
                ...(changed.duration && { sessionDuration }),
                ...(changed.sessionType && { sessionType }),
              },
            )
          : Session.addSession({ ...date, sessionDuration, sessionType, teamId }),
      unlessLeft(Navigation.goBack),
      'The session could not be saved. Please try again.',
      durationIsGone,
    );
  };

  return (
    <FormPage button="Add Session Duration" onSubmit={submit}>
      <DateField
        id="sessionDate"
        label="When was the session?"
        value={day}
        change={(picked) => change({ day: picked })}
      />
      <NumberField
        id="practiceDuration"
        label="How long was the session (minutes)?"
        value={duration}
        change={(typed) => change({ duration: typed })}
        fault={!isDuration && 'Please enter the duration in whole minutes.'}
      />
      <WholeRow>
        <Radios
          label="Type of session:"
          options={types}
          value={sessionType}
          change={(chosen) => change({ sessionType: chosen })}
        />
      </WholeRow>
    </FormPage>
  );
}
