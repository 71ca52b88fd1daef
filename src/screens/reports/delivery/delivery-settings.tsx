/*
 * Shows and stores when a coach gets a kind of report by mail, and offers to send one at once. The
 * outer component loads the stored settings for the team and the coach, then mounts a form that
 * copies them into its own state. Changes to the fields wait for the submit button, whereas the
 * switch is stored immediately once a record exists. The part that sends at once keeps its own
 * days and does not touch the schedule. One exported container for each kind of report binds all
 * this to an entry of the deliveries table.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useId, useState } from 'react';
import { masterController } from '../../../frame/master-controller';
import { Navigation, router, unlessLeft } from '../../../frame/navigation';
import type { UserDoc } from '../../../model/people/roster';
import {
  AddReportSendTime,
  deleteManuallyScheduledReport,
  EditReportSendTime,
  GetReportSendTimesForTeam,
  getManuallyScheduledReportJobs,
  scheduleManualCoachReportSend,
} from '../../../model/report-delivery/data-access.client';
import { isClockTime, type ReportSendTimesDoc, switchOf, weeklyKinds } from '../../../model/report-delivery/send-times';
import { dayOf, instantOf } from '../../../platform/time/zones';
import { BusyForm } from '../../../ui/busy-form';
import { ChoiceField } from '../../../ui/kit/choice-field';
import { ActionBar, SwitchRow, WholeRow } from '../../../ui/kit/form-page';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import { OneOffSends } from '../../../ui/kit/one-off-sends';
import { OwnTimeField } from '../../../ui/kit/own-time-field';
import { save } from '../../../ui/kit/saving';
import { WeekdayField } from '../../../ui/kit/weekdays';
import { notify } from '../../../ui/notice';
import { viewerZone } from '../../../ui/zones';
import { type Delivery, deliveries } from './deliveries';
import { ReportsCalendar } from './report-dates';
import { SendNow } from './send-now-button';
import { whenItComes } from './when-it-comes';
import './delivery-settings.css';

/** When the signed-in coach gets one kind of report by mail; and one at once, of the days that the coach chooses. */
const DeliverySettings = observer(function DeliverySettings({ delivery }: { delivery: Delivery }) {
  const { userId: coachId, user } = masterController;
  const { teamId } = router.place.parameters;
  const { typeOfReport } = delivery;
  // The form below is keyed by the record's _id. A different record therefore mounts a new form,
  // whose useState calls take their starting values from it; without the key the old values would
  // stay.
  const stored = useLoadedOf({ teamId, coachId }, (of) => GetReportSendTimesForTeam({ ...of, typeOfReport }));
  return (
    <LoadedView of={stored} failure="The settings could not be loaded.">
      {({ teamName = '', ...record }) =>
        teamId && user && <DeliveryForm key={record._id} {...{ delivery, teamId, teamName, record, user }} />
      }
    </LoadedView>
  );
});

interface FormInputs {
  delivery: Delivery;
  teamId: string;
  teamName: string;
  /** Empty until the coach has saved the settings once. */
  record: Partial<ReportSendTimesDoc>;
  user: UserDoc;
}

/**
 * Whether the record has an _id divides the two cases: without one the form starts from defaults
 * and adds a record, with one it edits that record.
 */
function DeliveryForm({ delivery, teamId, teamName, record, user }: FormInputs) {
  const { typeOfReport } = delivery;
  const { _id: recordId } = record;
  const isWeekly = weeklyKinds.includes(typeOfReport);
  const zone = viewerZone();
  // The submit button stands outside the form element, in the action bar, and is tied to it by
  // this id.
  const form = useId();
  // Each kind has its own switch field; for the weekly report it is enableWeeklyReportSending.
  const [isOn, setOn] = useState(record[switchOf[typeOfReport]] ?? false);
  // A first schedule can be saved with the defaults untouched, so it starts as changed. Stored
  // settings start as unchanged, which disables the button.
  const [dirty, setDirty] = useState(!recordId);
  // Sunday is stored as 0. The ?? keeps it, where || would turn it into 1.
  const [dayOfWeek, setDayOfWeek] = useState(record.dayOfWeek ?? 1);
  const [formType, setFormType] = useState(record.typeOfBiometricReport ?? 0);
  // Stored text that is no clock time leaves the field unset, so the default of 18:00 is not shown
  // as if the coach had chosen it.
  const [time, setTime] = useState(() => {
    if (!recordId) return '18:00';
    return isClockTime(record.localTimeOfDay) ? record.localTimeOfDay : undefined;
  });

  // Wraps a state setter into a handler that also enables the submit button, as in
  // changed(setDayOfWeek).
  const changed =
    <T,>(set: (value: T) => void) =>
    (value: T) => {
      set(value);
      setDirty(true);
    };

  /** Where there are settings, the switch counts at once. */
  const toggle = async (on: boolean) => {
    // The switch moves before the answer is there, and the fields below it appear or vanish with
    // it.
    setOn(on);
    setDirty(true);
    // With no record there is nothing to edit yet. The switch stays in the form's state until
    // submit adds a record with it.
    if (!recordId) return on && notify('Save the schedule to get the reports.');
    const isStored = await save(
      () => EditReportSendTime(recordId, { [switchOf[typeOfReport]]: on }),
      () => notify(on ? `Reports will be sent ${isWeekly ? 'weekly' : 'daily'}` : 'Reports are disabled'),
      'That could not be changed. Please try again.',
    );
    // Puts the switch back where it was, so that it shows what is stored.
    if (!isStored) setOn(!on);
  };

  const submit = () => {
    // The time is kept twice: as an instant, worked out for today in the viewer's zone, and as the
    // clock text itself. In Tokyo 07:30 becomes 22:30 UTC of the day before. Without a time the
    // instant is null and the text is "Invalid date", which the form reads as unset when it opens
    // again.
    const fields = {
      typeOfReport,
      [switchOf[typeOfReport]]: isOn,
      ...(isWeekly && { dayOfWeek }),
      ...(delivery.hasForm && { typeOfBiometricReport: formType }),
      timeOfDay: time ? instantOf(dayOf(new Date(), zone), time, zone) : null,
      localTimeOfDay: time ?? 'Invalid date',
    };
    // The team and the coach are written when the record is added; an edit leaves them as they
    // are. After a success the form leads back to the screen before.
    return save(
      () =>
        recordId ? EditReportSendTime(recordId, fields) : AddReportSendTime({ ...fields, teamId, coachId: user._id }),
      unlessLeft(Navigation.goBack),
      'The settings could not be saved. Please try again.',
    );
  };

  const address = user.emails?.[0]?.address;
  // Switching off hides the fields and the submit button but keeps their values in state, so
  // switching on again brings them back.
  return (
    <div className="form-page">
      <OneNow {...{ delivery, teamId, teamName, user }} />
      <BusyForm id={form} onSubmit={submit}>
        <div className="card form-card">
          <p className="delivery__guide form-card__whole">{delivery.guide}</p>
          <WholeRow>
            <SwitchRow label={delivery.toggle} checked={isOn} change={toggle} />
          </WholeRow>
          {isOn && (
            <>
              {delivery.hasForm && (
                <ChoiceField
                  label="Type of Biometric Report"
                  choices={['Motion Only']}
                  value={formType}
                  change={changed(setFormType)}
                />
              )}
              {isWeekly && (
                <WeekdayField
                  label="Report Delivery Day of the Week"
                  value={dayOfWeek}
                  change={changed(setDayOfWeek)}
                />
              )}
              <OwnTimeField
                label="Report Delivery Time (Local Time)"
                value={time}
                change={(picked) => (picked ? changed(setTime)(picked) : setTime(undefined))}
              />
              <p className="delivery__summary form-card__whole" role="status">
                {whenItComes({ typeOfReport, dayOfWeek, localTimeOfDay: time }, address)}
              </p>
            </>
          )}
        </div>
      </BusyForm>
      {delivery.hasOneOffSends && (
        <OneOffSends
          heading="Scheduled Report Times"
          dateLabel="Report Date"
          timeLabel="Report Time"
          zone={zone}
          of={teamId}
          sends={() => getManuallyScheduledReportJobs({ teamId })}
          plan={(date) => scheduleManualCoachReportSend({ teamId, date })}
          remove={(jobId) => deleteManuallyScheduledReport({ jobId, teamId })}
        />
      )}
      {isOn && (
        <ActionBar>
          <Button type="submit" form={form} variant="contained" disabled={!dirty}>
            {recordId ? 'Save Data' : 'Schedule Report'}
          </Button>
        </ActionBar>
      )}
    </div>
  );
}

/** One report at once, of the days that the coach chooses. */
function OneNow({ delivery, teamId, teamName, user }: Omit<FormInputs, 'record'>) {
  const { typeOfReport, dates, sendNow } = delivery;
  // A kind without dates shows no calendar, yet the order needs a range, so it gets yesterday from
  // the daily entry. The function form works the days out on the first render alone, so later
  // renders keep the coach's choice.
  const [dateRange, setDateRange] = useState(() => dates?.start() ?? deliveries.daily.dates.start());
  // Everything a sender needs except tell, which the button adds to report progress.
  const order = { teamId, teamName, userId: user._id, lastName: nameOf(user), zone: viewerZone(), dateRange };
  return (
    <div className="card form-card">
      {dates && <ReportsCalendar dateRange={dateRange} setDateRange={setDateRange} {...dates} />}
      <WholeRow>
        <SendNow typeOfReport={typeOfReport} label={sendNow} order={order} />
      </WholeRow>
    </div>
  );
}

/**
 * With || an empty last name also gives way to the username, which ?? would keep.
 */
const nameOf = ({ profile, username }: UserDoc): string => profile?.lastName || username || '';

/**
 * Called once for each kind while the module loads. A component made during rendering would be a
 * new type each time, and React would mount it anew and lose the form's state.
 */
const settingsOf = (delivery: Delivery) => () => <DeliverySettings delivery={delivery} />;

export const DailyReportsContainer = settingsOf(deliveries.daily);
export const WeeklyReportsContainer = settingsOf(deliveries.weekly);
export const CSVWeeklyDumpContainer = settingsOf(deliveries.CSVWeeklyDump);
export const SurveyComplianceReportsContainer = settingsOf(deliveries.surveyCompliance);
export const BiometricReportsContainer = settingsOf(deliveries.biometric);
export const BiometricWeeklyReportsContainer = settingsOf(deliveries.biometricWeekly);
