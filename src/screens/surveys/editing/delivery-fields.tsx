import TextField from '@mui/material/TextField';
import type { SurveyDoc } from '../../../model/surveys/surveys';
import { zoneHere } from '../../../platform/time/zone-names';
import { clockTime } from '../../../ui/kit/clock-time';
import { BrovikTimePicker } from '../../../ui/kit/moment-fields';

/** When a survey goes out by itself, and with which words. */
export type Delivery = Pick<
  SurveyDoc,
  'surveyDeliveryTime' | 'surveyReminderTime' | 'surveySecondReminderTime' | 'surveyCoachUpdateTime'
> & { smsGreeting: string };

type TimeField = Exclude<keyof Delivery, 'smsGreeting'>;

const local = (time: Date | null | undefined) => (time ? clockTime(time) : null);

/** The times as this device's clocks show them: the server sends by these. */
export const localTimesOf = (delivery: Delivery) => ({
  localTimeZone: zoneHere(),
  localSurveyDeliveryTime: local(delivery.surveyDeliveryTime),
  localSurveyReminderTime: local(delivery.surveyReminderTime),
  localSurveySecondReminderTime: local(delivery.surveySecondReminderTime),
  localSurveyCoachUpdateTime: local(delivery.surveyCoachUpdateTime),
});

interface DeliveryInputs {
  delivery: Delivery;
  change: (changed: Partial<Delivery>) => void;
  labels: { secondReminder: string; greeting: string; greetingHint: string; coachUpdate: string };
}

export function DeliveryFields({ delivery, change, labels }: DeliveryInputs) {
  const time = (field: TimeField, label: string) => (
    <BrovikTimePicker
      floatingLabelText={label}
      value={delivery[field]}
      onChange={(set) => change({ [field]: set })}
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
