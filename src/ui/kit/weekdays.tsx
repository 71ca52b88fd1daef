import { ChoiceField } from './choice-field';

/** Sunday first, which is 0. */
export const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

interface WeekdayInputs {
  label: string;
  value: number;
  change: (day: number) => void;
  /** Choices after Saturday, such as "Every Day", which is 7 then. */
  more?: readonly string[];
}

export const WeekdayField = ({ more = [], ...field }: WeekdayInputs) => (
  <ChoiceField {...field} choices={[...weekdays, ...more]} />
);
