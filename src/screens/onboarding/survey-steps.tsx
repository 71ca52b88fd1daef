/*
 * Draws the wizard's steps for surveys and reports and its closing page. The views hold no state
 * of their own: values come in from the wizard's state, and each change or click goes out through
 * a handler, after which the new value comes back as an input. The report settings are a form that
 * is submitted, while the other steps move on by plain button clicks. Which step follows is
 * decided outside these views.
 */
import ArrowForwardIcon from '@mui/icons-material/ArrowForward';
import ReportsIcon from '@mui/icons-material/BarChart';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import HomeIcon from '@mui/icons-material/Home';
import PeopleIcon from '@mui/icons-material/People';
import SettingsIcon from '@mui/icons-material/Settings';
import Button from '@mui/material/Button';
import { BusyForm } from '../../ui/busy-form';
import { ChoiceField } from '../../ui/kit/choice-field';
import { ActionBar, SwitchRow } from '../../ui/kit/form-page';
import { BrovikTimePicker } from '../../ui/kit/moment-fields';
import { WeekdayField } from '../../ui/kit/weekdays';
import { Band } from './band';
import type { SetupHandlers } from './new-coach-setup';
import type { SetupStateRecord } from './setup-state';

/** The second half of the set-up: when surveys reach the players, and reports the coach. */

interface SetupSurveysInputs {
  /**
   * The view doesn't remember the answer. Each of the two handlers has to lead the coach on, or
   * the page stays as it is.
   */
  onSetupSurveysNow: () => void;
  onSetupSurveysLater: () => void;
}

/**
 * Nothing is entered here, so there is no form and nothing to check. Both buttons act on click,
 * and the filled one is shown as the main choice.
 */
export const SetupSurveysView = ({ onSetupSurveysNow, onSetupSurveysLater }: SetupSurveysInputs) => (
  <div className="onboarding">
    <Band title="Your last step is setting up surveys.">
      Wellness and RPE surveys will be sent to players at certain times. We will collect their responses and show you.
      Do you want to set up survey times now?
    </Band>
    <div className="onboarding__fields">
      <Button variant="contained" onClick={onSetupSurveysNow}>
        SET UP SURVEY NOW
      </Button>
      <Button variant="outlined" onClick={onSetupSurveysLater}>
        DO LATER
      </Button>
    </div>
  </div>
);

/**
 * The inputs are picked from the state and the handlers by name. Renaming a field or changing its
 * type there therefore shows up here when the types are checked, instead of leaving a picker
 * without its value.
 */
type SetSurveyTimesInputs = Pick<SetupStateRecord, 'wellnessSurveyDeliveryTime' | 'rpeSurveyDeliveryTime'> &
  Pick<
    SetupHandlers,
    'onWellnessSurveyDeliveryTimeChange' | 'onRPESurveyDeliveryTimeChange' | 'onSetupReportSettingsNow'
  >;

/**
 * Both pickers share this label. The heading of each section tells them apart, so it has to stay
 * next to its picker.
 */
const deliveryTime = 'Survey Delivery Time (Local Time)';

/**
 * Both times are of type Date and can't be null, so these pickers get no handler for clearing,
 * unlike those of the reports. A changed time goes to the state at once. The button at the bottom
 * has nothing to submit and just asks for the next step.
 */
export const SetSurveyTimesView = (inputs: SetSurveyTimesInputs) => (
  <div className="onboarding">
    <Band>Select times to send daily surveys to players.</Band>
    <div className="onboarding__fields">
      <section>
        <h2>Morning Wellness Survey</h2>
        <BrovikTimePicker
          floatingLabelText={deliveryTime}
          value={inputs.wellnessSurveyDeliveryTime}
          onChange={inputs.onWellnessSurveyDeliveryTimeChange}
        />
      </section>
      <section>
        <h2>Afternoon RPE Survey</h2>
        <BrovikTimePicker
          floatingLabelText={deliveryTime}
          value={inputs.rpeSurveyDeliveryTime}
          onChange={inputs.onRPESurveyDeliveryTimeChange}
        />
      </section>
    </div>
    <ActionBar>
      <Button variant="contained" endIcon={<ArrowForwardIcon />} onClick={inputs.onSetupReportSettingsNow}>
        GO TO REPORT SETUP
      </Button>
    </ActionBar>
  </div>
);

/**
 * Each report has a switch and a time that may be null, so its time needs two handlers, one to
 * change it and one to clear it. The weekday and the type of biometric report always hold a number
 * and need just the one for a change.
 */
type SetReportSettingsInputs = Pick<
  SetupStateRecord,
  | 'enableDailyReportSending'
  | 'enableWeeklyReportSending'
  | 'enableBiometricReportSending'
  | 'dailyReportTimeOfDay'
  | 'weeklyReportTimeOfDay'
  | 'biometricReportTimeOfDay'
  | 'dayOfWeek'
  | 'typeOfBiometricReport'
> &
  Pick<
    SetupHandlers,
    | 'onEnableDailyReportSendingToggle'
    | 'onEnableWeeklyReportSendingToggle'
    | 'onEnableBiometricReportSendingToggle'
    | 'onDailyReportTimeOfDayChange'
    | 'onDailyReportTimeOfDayClear'
    | 'onWeeklyReportTimeOfDayChange'
    | 'onWeeklyReportTimeOfDayClear'
    | 'onBiometricReportTimeOfDayChange'
    | 'onBiometricReportTimeOfDayClear'
    | 'onDayOfWeekChange'
    | 'onTypeOfReportChange'
    | 'onCompleteSetup'
  >;

/**
 * The fields of a report are drawn while its switch is on. Switching it off hides them but leaves
 * their values in the state, so they reappear unchanged, and reportsOf passes them on for a report
 * that is off as well. With the starting values the page shows three switches and no picker;
 * turning on the weekly one brings up weekday 1 and 19:00. The button has type "submit" and no
 * click handler, so completing the set-up runs through the form's onSubmit.
 */
export const SetReportSettingsView = (inputs: SetReportSettingsInputs) => (
  <BusyForm className="onboarding" onSubmit={inputs.onCompleteSetup}>
    <Band>Select weekday and times to receive reports.</Band>
    <div className="onboarding__fields">
      <SwitchRow
        label="Automatically Email Daily Reports"
        checked={inputs.enableDailyReportSending}
        change={inputs.onEnableDailyReportSendingToggle}
      />
      {inputs.enableDailyReportSending && (
        <BrovikTimePicker
          floatingLabelText="Daily Report Delivery Time (Local Time)"
          value={inputs.dailyReportTimeOfDay}
          onChange={inputs.onDailyReportTimeOfDayChange}
          clearOnTouchTap={inputs.onDailyReportTimeOfDayClear}
        />
      )}
      <SwitchRow
        label="Automatically Email Weekly Reports"
        checked={inputs.enableWeeklyReportSending}
        change={inputs.onEnableWeeklyReportSendingToggle}
      />
      {inputs.enableWeeklyReportSending && (
        <>
          <WeekdayField
            label="Report Delivery Day of the Week"
            value={inputs.dayOfWeek}
            change={inputs.onDayOfWeekChange}
          />
          <BrovikTimePicker
            floatingLabelText="Weekly Report Delivery Time (Local Time)"
            value={inputs.weeklyReportTimeOfDay}
            onChange={inputs.onWeeklyReportTimeOfDayChange}
            clearOnTouchTap={inputs.onWeeklyReportTimeOfDayClear}
          />
        </>
      )}
      <SwitchRow
        label="Automatically Email Biometric Reports"
        checked={inputs.enableBiometricReportSending}
        change={inputs.onEnableBiometricReportSendingToggle}
      />
      {inputs.enableBiometricReportSending && (
        <>
          <ChoiceField
            label="Type of Biometric Report"
            choices={['Motion Only']}
            value={inputs.typeOfBiometricReport}
            change={inputs.onTypeOfReportChange}
          />
          <BrovikTimePicker
            floatingLabelText="Biometric Report Delivery Time (Local Time)"
            value={inputs.biometricReportTimeOfDay}
            onChange={inputs.onBiometricReportTimeOfDayChange}
            clearOnTouchTap={inputs.onBiometricReportTimeOfDayClear}
          />
        </>
      )}
    </div>
    <ActionBar>
      <Button type="submit" variant="contained" endIcon={<CheckCircleIcon />}>
        COMPLETE SETUP
      </Button>
    </ActionBar>
  </BusyForm>
);

/**
 * Without "as const" each entry would be typed as an array of names or icons mixed, and Icon
 * couldn't be used as a component below. The names also serve as React keys, so they must differ
 * from each other.
 */
const tabs = [
  ['Home', HomeIcon],
  ['Reports', ReportsIcon],
  ['Players', PeopleIcon],
  ['Settings', SettingsIcon],
] as const;

/**
 * The row of tabs is a picture of the navigation and not a working one: its entries are plain
 * spans. It is hidden from screen readers for that reason, and the sentence above it names the tab
 * in words. The button is the one control on the page.
 */
export const SetupCompleteView = ({ onGetStarted }: { onGetStarted: () => void }) => (
  <div className="setup-complete">
    <section className="setup-complete__panel">
      <CheckCircleIcon sx={{ fontSize: 53 }} />
      <h1>You have completed the setup!</h1>
      <p>For any more changes to survey times and to set up reminders go to the "Settings" tab</p>
      <div className="setup-complete__guide" aria-hidden="true">
        {tabs.map(([name, Icon]) => (
          <span key={name}>
            <Icon />
            {name}
          </span>
        ))}
      </div>
      <Button variant="outlined" color="inherit" fullWidth onClick={onGetStarted}>
        GET STARTED!
      </Button>
    </section>
  </div>
);
