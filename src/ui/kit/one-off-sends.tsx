/*
 * Lists the single sends that are scheduled and lets a coach add or delete them. `OneOffSends`
 * loads the list, holds what the form contains and passes both down; `NewSend` turns the chosen
 * day and time into an instant and hands it to `plan`. Neither adding nor deleting touches the
 * list on show: both ask the server again through `reload`, and the old rows stay until the new
 * answer is here.
 */
import Button from '@mui/material/Button';
import Link from '@mui/material/Link';
import { useEffect, useRef, useState } from 'react';
import { reasonOf } from '../../platform/failure';
import { saidTime } from '../../platform/time/said-time';
import { zoneHere } from '../../platform/time/zone-names';
import { instantOf } from '../../platform/time/zones';
import { BusyForm } from '../busy-form';
import { DeleteIconWithConfirm } from '../confirm-delete';
import { notify } from '../notice';
import { LoadedView, useLoaded } from './loaded';
import { DateField, TimeField } from './moment-fields';
import { Row } from './rows';
import './form-page.css';

const minute = 60_000;

interface SendsInputs {
  heading: string;
  dateLabel: string;
  timeLabel: string;
  /** Whose clock is meant. Without it, this device's. */
  zone?: string;
  /** Names what is sent, such as by its ids. */
  of: string;
  sends: () => Promise<readonly { _id: string; after: Date }[] | undefined>;
  /** Returns `undefined` when it may not be. */
  plan: (date: Date) => Promise<unknown>;
  remove: (jobId: string) => Promise<unknown>;
  /** The form for a new one stays on show when that is scheduled. */
  staysOpen?: true;
}

/** What a coach has sent once, at a moment of the coach's choice, apart from the regular sends. */
export function OneOffSends({ heading, of, sends: load, remove: removeOne, staysOpen, ...form }: SendsInputs) {
  const [isAdding, setAdding] = useState(false);
  // This is kept here and not in `NewSend`, which is unmounted when the form closes. Day and time
  // are therefore still there when it opens again, after a cancel as well as after a successful
  // send.
  const [entry, setEntry] = useState<Entry>({});
  const sends = useLoaded(of, load);

  // Below the form, a new one would come in out of sight.
  const section = useRef<HTMLElement>(null);
  const count = sends.answer?.length;
  const before = useRef(count);
  useEffect(() => {
    // The count is undefined until the first answer, so the first list doesn't scroll the page.
    // From 2 to 3 rows it does, from 3 to 2 it doesn't. A count that has grown is at least 1, so
    // the section's last child is the card of rows.
    const isNew = before.current !== undefined && count !== undefined && count > before.current;
    if (isNew) section.current?.lastElementChild?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    before.current = count;
  }, [count]);

  const planned = () => {
    sends.reload();
    if (!staysOpen) setAdding(false);
  };
  const remove = async (jobId: string) => {
    // The error ends here, so the list is loaded again after a failure too. It then shows whether
    // the send still exists on the server.
    await removeOne(jobId).catch((error) => {
      console.error(error);
      notify('That could not be deleted. Please try again.');
    });
    sends.reload();
  };

  return (
    <section ref={section} className="form-section">
      <h2 className="form-card__heading">
        {heading}{' '}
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
      {isAdding && (
        <NewSend {...form} entry={entry} change={setEntry} planned={planned} close={() => setAdding(false)} />
      )}
      <LoadedView of={sends} failure="The schedule could not be loaded.">
        {(found) =>
          found.length > 0 && (
            <div className="card card--flush">
              {found.map(({ _id, after }) => {
                // The same `zone` goes to the form, so a send is listed by the clock it was
                // planned with.
                const time = saidTime(after, 'ddd MMM Do, YY @ h:mm a', form.zone);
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

/** What the form holds, also for the next time. */
interface Entry {
  /**
   * The day is kept as "YYYY-MM-DD" and the time as "HH:mm", as the fields tell them. Undefined
   * stands for an emptied field, which shows its fault and holds back the sending.
   */
  day?: string | undefined;
  time?: string | undefined;
}

interface NewSendInputs extends Pick<SendsInputs, 'dateLabel' | 'timeLabel' | 'zone' | 'plan'> {
  entry: Entry;
  change: (entry: Entry) => void;
  planned: () => void;
  close: () => void;
}

function NewSend({ dateLabel, timeLabel, zone, plan, entry, change, planned, close }: NewSendInputs) {
  const { day, time } = entry;

  const schedule = async () => {
    if (!day || !time) return;
    // Day and time are a reading of the clock in `zone`, so the same entry is another instant
    // elsewhere. The check below leaves two minutes of grace: 09:00 still passes at 09:01:30, and
    // is refused at 09:02:30 without asking the server.
    const at = instantOf(day, time, zone ?? zoneHere());
    // The minute that somebody has chosen may be over by the tap.
    if (at.getTime() < Date.now() - 2 * minute) return notify('Please specify a date and time to come');
    try {
      // A falsy answer counts as a refusal and gets the general text, while a thrown error may
      // bring its own reason. In both cases the form stays open with its entry, so that the coach
      // can try again.
      if (await plan(at)) return planned();
      notify(notPlanned);
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, notPlanned));
    }
  };

  return (
    <BusyForm className="card form-card" onSubmit={schedule}>
      <h3 className="form-card__heading form-card__whole">New Manual Survey Date/Time</h3>
      <DateField
        label={dateLabel}
        fault={!day && missing}
        value={day}
        change={(picked) => change({ ...entry, day: picked })}
        clear={() => change({ ...entry, day: undefined })}
      />
      <TimeField
        label={timeLabel}
        fault={!time && missing}
        hint="e.g. 9 am"
        value={time}
        change={(picked) => change({ ...entry, time: picked })}
        clear={() => change({ ...entry, time: undefined })}
      />
      <div className="form-buttons">
        <Button type="submit" variant="outlined">
          Schedule
        </Button>
        <Button onClick={close}>Cancel</Button>
      </div>
    </BusyForm>
  );
}

/**
 * Both texts are read when the form is drawn or sent, by which time the module has run to its end,
 * so they may stand below their use.
 */
const missing = 'Please specify date and time';
const notPlanned = 'That could not be scheduled. Please try again.';
