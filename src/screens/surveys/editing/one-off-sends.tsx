/*
 * Lets a coach plan single sends of one survey, see those still listed and delete them. Both
 * changes go to the server first and then reload the list, so the rows come from the server's
 * answer and not from edits made here. The form for a new send opens on demand and stays open
 * after a success, until its Cancel button closes it. Whatever keeps a send from being planned is
 * told to the coach through `tell`.
 */
import Button from '@mui/material/Button';
import Link from '@mui/material/Link';
import { DateTime } from 'luxon';
import { useEffect, useRef, useState } from 'react';
import {
  deleteManuallyScheduledSurvey,
  getManuallyScheduledJobs,
  scheduleManualSurveySend,
} from '../../../model/surveys/survey-sends.client';
import { Failure } from '../../../platform/failure';
import { BusyForm } from '../../../ui/busy-form';
import { DeleteIconWithConfirm } from '../../../ui/confirm-delete';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { DateField, TimeField } from '../../../ui/kit/moment-fields';
import { Row } from '../../../ui/kit/rows';
import { saidTime } from '../../../ui/said-time';
import './survey-editing.css';

interface SendsInputs {
  surveyId: string;
  teamId: string;
  /** Says something to the coach. */
  tell: (message: string) => void;
}

/** Sends of a survey that the coach has planned for one day, apart from the daily ones. */
export function OneOffSends({ tell, ...survey }: SendsInputs) {
  const [isAdding, setAdding] = useState(false);
  const sends = useLoaded(`${survey.teamId} ${survey.surveyId}`, () => getManuallyScheduledJobs(survey));

  // Below the form, a new one would come in out of sight.
  const section = useRef<HTMLElement>(null);
  const count = sends.answer?.length;
  // A ref, because remembering the last count must not cause another render.
  const before = useRef(count);
  useEffect(() => {
    // Both counts must be known: the first load, from undefined to 3, scrolls nothing, nor does a
    // delete from 4 to 3. Only a growth such as 3 to 4 does.
    const isNew = before.current !== undefined && count !== undefined && count > before.current;
    // With 'nearest' the page moves only as far as it must, and not at all if the element is
    // already in full view.
    if (isNew) section.current?.lastElementChild?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    before.current = count;
  }, [count]);

  const remove = async (jobId: string) => {
    // The catch turns a failure into a normal end, so the reload below runs either way and the
    // list shows whether the send still exists.
    await deleteManuallyScheduledSurvey({ jobId, teamId: survey.teamId }).catch((error) => console.error(error));
    sends.reload();
  };

  return (
    <section ref={section} className="survey-section">
      <h2 className="form-card__heading">
        Scheduled Surverys:{' '}
        {!isAdding && (
          <small>
            (
            <Link component="button" type="button" onClick={() => setAdding(true)}>
              Add New Survey Tiime
            </Link>
            )
          </small>
        )}
      </h2>
      {isAdding && <NewSend {...survey} tell={tell} planned={sends.reload} close={() => setAdding(false)} />}
      <LoadedView of={sends} failure="The scheduled surveys could not be loaded.">
        {(found) =>
          found.length > 0 && (
            <div className="card card--flush">
              {found.map(({ _id, after }) => {
                // Made once for both the row and the question, so the coach confirms the very
                // words that were in the list.
                const time = runTime(after);
                const question = (
                  <>
                    Are you sure you want to delete this scheduled survey:
                    <br />
                    <br />
                    {time}
                  </>
                );
                return (
                  <Row
                    key={_id}
                    side={
                      <DeleteIconWithConfirm
                        title="Scheduled Survey"
                        message={question}
                        onConfirmDelete={() => remove(_id)}
                      />
                    }
                  >
                    {time}
                  </Row>
                );
              })}
            </div>
          )
        }
      </LoadedView>
    </section>
  );
}

/** Such as "Tue Mar 6th, 18 @ 9:30 am", on this device's clock. */
const runTime = (at: Date): string => saidTime(at, 'ccc MMM do, yy @ h:mm aa');

interface NewSendInputs extends SendsInputs {
  /**
   * Called once the server has accepted the send; it reloads the list but doesn't close the form.
   */
  planned: () => void;
  close: () => void;
}

function NewSend({ tell, planned, close, ...survey }: NewSendInputs) {
  const [day, setDay] = useState<string>();
  const [time, setTime] = useState<string>();

  const schedule = async () => {
    // Covers fields never filled, which are undefined, as well as emptied ones. Nothing is sent in
    // that case.
    if (!day || !time) return tell('Please specify date and time');
    try {
      // The text names no zone, so Luxon reads it in its default one, normally the device's:
      // "2030-01-02" and "09:30" give half past nine on the coach's own clock.
      const date = DateTime.fromISO(`${day}T${time}`).toJSDate();
      if (await scheduleManualSurveySend({ ...survey, date })) return planned();
      tell(notPlanned);
    } catch (error) {
      console.error(error);
      // Only a Failure that carries a text has words meant for the coach; anything else gets the
      // general sentence.
      tell(error instanceof Failure && typeof error.error === 'string' ? error.error : notPlanned);
    }
  };

  return (
    <BusyForm className="card form-card" onSubmit={schedule}>
      <h3 className="form-card__heading form-card__whole">New Manual Survey Date/Time</h3>
      <DateField label="Survey Date" value={day} change={setDay} />
      <TimeField label="Survey Delivery Time (Local Time)" hint="e.g. 9 am" value={time} change={setTime} />
      <div className="form-buttons">
        <Button type="submit" variant="outlined">
          Schedule
        </Button>
        <Button onClick={close}>Cancel</Button>
      </div>
    </BusyForm>
  );
}

const notPlanned = 'The survey could not be scheduled. Please try again.';
