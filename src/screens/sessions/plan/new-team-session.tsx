/*
 * Loads a team's drill catalogue and, in edit mode, the stored session, and then shows one form
 * for three cases: run now, plan for later, or change what is stored. The form keeps what it was
 * opened with beside what is edited now, so that an update can send the differences only. On
 * submit, a stored session goes to `update`, while a new one goes through `start`, which tells
 * `add` whether it runs alone. Leaving the form and telling about the plan come after the save.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useRef, useState } from 'react';
import { withTeam } from '../../../frame/for-team';
import { Navigation, router, unlessLeft } from '../../../frame/navigation';
import { PlayerBiometrics } from '../../../model/biometrics/player-biometrics.client';
import { updateTagArray } from '../../../model/sessions/drill-edits';
import {
  sessionTypeNames,
  type TeamSessionDoc,
  type TeamSessionTagDoc,
  TeamSessionType,
} from '../../../model/sessions/sessions';
import { TeamSession } from '../../../model/sessions/team-session.client';
import { TeamSessionTag } from '../../../model/sessions/team-session-tag.client';
import { account } from '../../../platform/server.client';
import { toText } from '../../../platform/values';
import { FormPage, WholeRow } from '../../../ui/kit/form-page';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { DateField, TimeField } from '../../../ui/kit/moment-fields';
import { Radios } from '../../../ui/kit/radios';
import { save } from '../../../ui/kit/saving';
import { closeNotice, notify, tellProgress } from '../../../ui/notice';
import { viewerZone } from '../../../ui/zones';
import { SessionIsGone } from '../missing-session';
import { useLoneStart } from '../run/lone-start';
import { sessionIsGone } from '../session-gone';
import './new-team-session.css';
import { PlannedTags } from './planned-tag-list';
import { type PlannedTagRecord, plannedAgain, sentTags, withNewLoad } from './planned-tags';
import { momentOf, nextHour, pickedOf, runningSince, toldOfPlan } from './session-start';

interface FormInputs {
  showTagSessionOptions?: boolean;
  /** Shows the day and time of a session that is still to come. */
  showSaveForLaterOptions?: boolean;
  /** Asks when the session began. */
  alreadyStarted?: boolean;
  startTime?: Date;
  disableSaveAndRunLater?: boolean;
}

interface StoredPlan {
  teamId: string;
  catalogue: readonly TeamSessionTagDoc[];
  /** Of a stored session; `null` when it is gone. */
  session: TeamSessionDoc | null | undefined;
}

/** A session before it has run, one that runs from now on, or a stored one. */
export const NewTeamSession = withTeam<FormInputs & { mode?: 'edit' }>(function NewTeamSession({
  teamId,
  mode,
  ...inputs
}) {
  const { teamSessionId = '' } = router.place.parameters;
  const isEdit = mode === 'edit';
  const zone = viewerZone();
  // The session's id is part of the key in edit mode only; a new session needs just the catalogue
  // of its team.
  const plan = useLoaded<StoredPlan>(`${teamId} ${isEdit ? teamSessionId : ''}`, async () => {
    const [catalogue, session] = await Promise.all([
      TeamSessionTag.getTagsForTeam({ teamId }),
      isEdit ? TeamSession.getTeamSessionById({ teamId, teamSessionId }) : undefined,
    ]);
    // In edit mode `undefined` is no usable answer, so there is no plan at all. `null` must pass,
    // because the view below draws `SessionIsGone` for it.
    if (!catalogue || (isEdit && session === undefined)) return undefined;
    return { teamId, catalogue, session };
  });
  // The form holds day and time as text on the zone's clock. The key makes it start afresh when
  // the zone changes, as the same "16:30" would otherwise come to mean another moment.
  return (
    <LoadedView of={plan} failure="The session could not be loaded.">
      {({ session, ...stored }) =>
        session === null ? (
          <SessionIsGone />
        ) : (
          <SessionForm key={zone} {...inputs} {...stored} session={session} zone={zone} />
        )
      }
    </LoadedView>
  );
});

interface SessionInputs extends FormInputs, StoredPlan {
  session: TeamSessionDoc | undefined;
  zone: string;
}

function SessionForm({ teamId, catalogue, session: loaded, zone, ...inputs }: SessionInputs) {
  // As the form was filled from it, also when it is loaded again: what others add meanwhile isn't taken away from here.
  const [session] = useState(loaded);
  const { showTagSessionOptions, alreadyStarted, disableSaveAndRunLater } = inputs;
  // A stored session counts as "for later" even if it is running or completed: saving it must not
  // start it again.
  const isForLater = Boolean(inputs.showSaveForLaterOptions ?? false) || session !== undefined;
  const [type, setType] = useState(session?.type ?? TeamSessionType.PRACTICE);
  const [notes, setNotes] = useState(session?.notes ?? '');
  // The state as opened, fixed for the life of the form. `update` compares with it, so the tags in
  // here keep their stored loads, also where the form below takes new ones from the catalogue.
  const [opened] = useState(() => ({
    picked: pickedOf(session?.date ?? inputs.startTime ?? nextHour(new Date(), zone), zone),
    tags: (session?.tags ?? []).map(plannedAgain),
  }));
  const [picked, setPicked] = useState(opened.picked);
  const [tags, setTags] = useState<readonly PlannedTagRecord[]>(() =>
    // What runs keeps the loads with which it was planned.
    session?.startedAt ? opened.tags : opened.tags.map((tag) => withNewLoad(tag, catalogue)),
  );
  const [start, question] = useLoneStart();
  // Set by the click on "Save for Later" and read by the submit that follows from the same click.
  // A ref has its new value at once, whereas state would have to wait for the next render.
  const isOnlyPlanned = useRef(false);

  const startOf = (isRunNow: boolean): Date => {
    if (!isRunNow) return momentOf(picked, zone);
    // With 23:30 picked at 00:10, this gives 23:30 of the day before; without a picked time the
    // session starts at this very moment.
    return alreadyStarted ? runningSince(picked, new Date(), zone) : new Date();
  };

  /** Only what was changed here: another coach may have changed the rest meanwhile. */
  const update = async ({ _id: teamSessionId, completedAt, ...stored }: TeamSessionDoc) => {
    // Both lists take the same way through `sentTags`, so that a difference in their text comes
    // from the drills and not from their form.
    const [edited, shown] = [sentTags(tags), sentTags(opened.tags)];
    // The picked texts are compared, not the moments, because they hold no seconds: a stored
    // 16:30:25 is picked as "16:30" and would otherwise be moved to 16:30:00 by an edit of the
    // notes. Tags of a completed session aren't sent.
    return TeamSession.updateTeamSessionById(
      { teamId, teamSessionId },
      {
        partialUpdate: true,
        ...(type !== (stored.type ?? TeamSessionType.PRACTICE) && { type }),
        ...(notes !== (stored.notes ?? '') && { notes }),
        ...(toText(picked) !== toText(opened.picked) && { date: momentOf(picked, zone) }),
        ...(!completedAt && toText(edited) !== toText(shown) && { tags: edited, shownTags: shown }),
      },
    );
  };

  const add = async (date: Date, isRunNow: boolean, alone: boolean) => {
    tellProgress('Preparing Session...');
    // The sums are taken from the same tags that are sent below, so the stored totals fit the
    // stored drills.
    const { plannedDuration, plannedLoad } = updateTagArray(tags);
    const teamSessionId = await TeamSession.addTeamSession({
      teamId,
      type,
      notes,
      date,
      plannedDuration,
      plannedLoad,
      tags: sentTags(tags),
      createdBy: account.userId ?? undefined,
      ...(isRunNow && { startedAt: date, taggingStartedAt: date, alone }),
    });
    // Packets are tagged only for a session that runs now and has an id. A failure of the tagging
    // is logged and swallowed, so the id still comes back and the save counts as done.
    if (!teamSessionId || !isRunNow) return teamSessionId;
    // The monitor stamps packets itself: it opens whatever comes of this.
    await PlayerBiometrics.tagTeamSession({ teamId, teamSessionId }).catch((error) => console.error(error));
    return teamSessionId;
  };

  const submit = async () => {
    const isRunNow = !isForLater && !isOnlyPlanned.current;
    // Cleared as soon as it is read: after a failed save, the main button must mean "run" again.
    isOnlyPlanned.current = false;
    // Stays `undefined` when a stored session is updated, becomes `null` when the coach decides
    // against the start, and otherwise holds what `add` returned.
    let added: string | null | undefined;
    const send = async () => {
      if (session) return update(session);
      // Taken before `start` is called, so the time spent on answering its question doesn't move
      // the beginning of the session.
      const from = startOf(isRunNow);
      added = await start(teamId, (alone) => add(from, isRunNow, alone), { from });
      return added;
    };
    const leave = unlessLeft(() => {
      // The form must not come back: a step back from the monitor would offer to start the session once more.
      if (isRunNow && added) router.replace(`/liveteamstats/session/${added}`);
      else Navigation.goBack();
    });
    const done = () => {
      // The coach has decided otherwise, or left and reads of it.
      if (added === null) return;
      // Comes before `notify`, so that it is the progress notice that goes and not the new one.
      closeNotice();
      leave();
      // Only a plan can be out of sight on the home screen, so nothing is told of a session that
      // runs now or has started. `told` is `false` or `undefined` when there is nothing to say.
      const told = !isRunNow && !session?.startedAt && toldOfPlan(picked.date, new Date(), zone);
      if (told) notify(told, { duration: 10_000 });
    };
    await save(send, done, 'The session could not be saved. Please try again.', sessionIsGone);
  };

  const time = (label: string) => (
    <TimeField id="sessionTime" label={label} value={picked.time} change={(time) => setPicked({ ...picked, time })} />
  );
  const saveForLater = !isForLater && !disableSaveAndRunLater && (
    <Button
      type="submit"
      variant="outlined"
      onClick={() => {
        isOnlyPlanned.current = true;
      }}
    >
      Save for Later
    </Button>
  );
  return (
    <FormPage button={isForLater ? 'Save' : 'Save & Run Session'} beside={saveForLater} onSubmit={submit}>
      {alreadyStarted && <WholeRow>{time('When did the session start?')}</WholeRow>}
      {isForLater && !session?.startedAt && (
        <>
          <DateField
            id="sessionDate"
            label="Team Session Date"
            value={picked.date}
            change={(date) => setPicked({ ...picked, date })}
          />
          {time('Start Time')}
        </>
      )}
      <WholeRow>
        <Radios row label="Type of Session" options={sessionTypeNames} value={type} change={setType} />
      </WholeRow>
      <WholeRow>
        <TextField
          id="sessionNotes"
          label="Session Notes"
          placeholder="Game or practice details"
          multiline
          value={notes}
          onChange={({ target }) => setNotes(target.value)}
        />
      </WholeRow>
      {showTagSessionOptions && !session?.completedAt && (
        <WholeRow>
          <PlannedTags catalogue={catalogue} type={type} tags={tags} change={setTags} />
        </WholeRow>
      )}
      {question}
    </FormPage>
  );
}
