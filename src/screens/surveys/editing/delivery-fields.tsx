import TextField from '@mui/material/TextField';
import type { SurveyDoc } from '../../../model/surveys/surveys';
import { isZone, zoneHere } from '../../../platform/time/zone-names';
import { dayOf, instantOf } from '../../../platform/time/zones';
import { clockTime } from '../../../ui/kit/clock-time';
import { BrovikTimePicker } from '../../../ui/kit/moment-fields';

/** When a survey goes out by itself, and with which words. */
export type Delivery = Pick<
  SurveyDoc,
  'surveyDeliveryTime' | 'surveyReminderTime' | 'surveySecondReminderTime' | 'surveyCoachUpdateTime'
> & { smsGreeting: string };

/** Each time as the form holds it, a moment, and as the server sends by it. */
const localTimes = {
  surveyDeliveryTime: 'localSurveyDeliveryTime',
  surveyReminderTime: 'localSurveyReminderTime',
  surveySecondReminderTime: 'localSurveySecondReminderTime',
  surveyCoachUpdateTime: 'localSurveyCoachUpdateTime',
} as const;
type TimeField = keyof typeof localTimes;
type Times = Pick<Delivery, TimeField>;

const isKept = (field: TimeField, delivery: Times, survey: SurveyDoc | undefined) =>
  Number(delivery[field] ?? 0) === Number(survey?.[field] ?? 0);

/** When it comes today. A time that nobody has changed goes by the survey's clocks, wherever its coach is. */
function todays(field: TimeField, delivery: Times, survey: SurveyDoc | undefined): Date | null | undefined {
  const { [localTimes[field]]: at, localTimeZone: zone } = survey ?? {};
  if (!at || !isZone(zone) || !isKept(field, delivery, survey)) return delivery[field];
  return instantOf(dayOf(new Date(), zone), at, zone);
}

/** Who comes back to the stored time has changed nothing, though the field says it as a moment of today. */
function timeSet(field: TimeField, set: Date, survey: SurveyDoc | undefined): Date | null | undefined {
  const before = survey && todays(field, survey, survey);
  return before && clockTime(before) === clockTime(set) ? survey[field] : set;
}

/** The times as clocks show them. The survey keeps its own zone until one is changed: then all go by this device's clocks. */
export function localTimesOf(delivery: Delivery, survey?: SurveyDoc) {
  const fields = Object.keys(localTimes) as TimeField[];
  const isUnchanged = survey && fields.every((field) => isKept(field, delivery, survey));
  const local = (field: TimeField) => {
    if (isUnchanged) return survey[localTimes[field]];
    const time = todays(field, delivery, survey);
    return time ? clockTime(time) : null;
  };
  return {
    localTimeZone: isUnchanged ? survey.localTimeZone : zoneHere(),
    localSurveyDeliveryTime: local('surveyDeliveryTime'),
    localSurveyReminderTime: local('surveyReminderTime'),
    localSurveySecondReminderTime: local('surveySecondReminderTime'),
    localSurveyCoachUpdateTime: local('surveyCoachUpdateTime'),
  };
}

const isTime = (field: string): field is TimeField => Object.hasOwn(localTimes, field);

/** Of the stored settings those that such a change is about. All times go by one zone: with another one all of them change. */
export function settingsIn(changed: Partial<Delivery>, survey: SurveyDoc): string[] {
  const fields = Object.keys(changed);
  const times = fields.filter(isTime);
  const isMoved = times.length > 0 && survey.localTimeZone !== zoneHere();
  const local = isMoved ? ['localTimeZone', ...Object.values(localTimes)] : times.map((field) => localTimes[field]);
  return [...fields, ...local];
}

interface DeliveryInputs {
  delivery: Delivery;
  /** As it is stored, unless it is new. */
  survey?: SurveyDoc;
  change: (changed: Partial<Delivery>) => void;
  labels: { secondReminder: string; greeting: string; greetingHint: string; coachUpdate: string };
}

export function DeliveryFields({ delivery, survey, change, labels }: DeliveryInputs) {
  const time = (field: TimeField, label: string) => (
    <BrovikTimePicker
      floatingLabelText={label}
      value={todays(field, delivery, survey)}
      onChange={(set) => change({ [field]: timeSet(field, set, survey) })}
      clearOnTouchTap={() => change({ [field]: null })}
    />
  );
  return (
    <>
      {time('surveyDeliveryTime', 'Survey Delivery Time (Local Time)')}
      {time('surveyReminderTime', 'Survey Reminder Time (Local Time)')}
      {time('surveySecondReminderTime', labels.secondReminder)}
      <TextField
        label={labels.greeting}
        placeholder={labels.greetingHint}
        value={delivery.smsGreeting}
        onChange={({ target }) => change({ smsGreeting: target.value })}
      />
      {time('surveyCoachUpdateTime', labels.coachUpdate)}
    </>
  );
}
