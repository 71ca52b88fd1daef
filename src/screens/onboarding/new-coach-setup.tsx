/*
 * Runs the guided set-up as a small state machine: one state record holds everything typed so far
 * together with the current step, and a table gives each step its view and its way of dressing the
 * frame. On loading, it waits for the coach's record and resumes from what is already stored. The
 * views receive the state and a set of handlers, rebuilt on each render, which change fields, move
 * between steps or store data on the server. A step that stores something moves on only after the
 * server has answered, and failures leave the coach where he was with a notice.
 */
import { when } from 'mobx';
import { type ComponentType, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { switchTeam } from '../../frame/coach-session';
import { masterController } from '../../frame/master-controller';
import { goTo, router } from '../../frame/navigation';
import { ReportSendTimes } from '../../model/report-delivery/send-times.client';
import { Team } from '../../model/roster/team.client';
import { ROUTES } from '../../model/routes';
import { Survey } from '../../model/surveys/survey.client';
import { reasonOf } from '../../platform/failure';
import { account } from '../../platform/server.client';
import { zoneHere } from '../../platform/time/zone-names';
import { useLayer } from '../../ui/kit/layer';
import { notify } from '../../ui/notice';
import { useAddPlayer } from '../roster/adding-player';
import {
  emptyPlayer,
  isSamePlayer,
  reportsOf,
  type SetupPlayerRecord,
  type SetupStateRecord,
  type StepKey,
  startState,
  surveyTimes,
} from './setup-state';
import { storedSetup, surveysOfTeam } from './stored-setup';
import { SetReportSettingsView, SetSurveyTimesView, SetupCompleteView, SetupSurveysView } from './survey-steps';
import { AddNewPlayerView, CreateTeamView, TeamSetupView } from './team-steps';

const { header, bottomNav } = masterController.plugins;

/** Leads a coach who has just signed up to a team with players, survey times and reports. */
export function NewCoachSetupContainer() {
  const [state, setState] = useState(startState);
  // Changes are merged into the newest state, not into that of the render which made the handler.
  // Two answers arriving one after the other therefore don't undo each other.
  const change: Change = (changes) =>
    setState((now) => ({ ...now, ...(typeof changes === 'function' ? changes(now) : changes) }));
  // Handlers keep the state of the render that made them. After a wait they can compare it with
  // this one by identity: any change in between has produced a new object.
  const latest = useRef(state);
  latest.current = state;
  const [addPlayer, question] = useAddPlayer();
  const handlers = handlersOf(state, change, addPlayer, () => latest.current);
  const { nextStep } = state;

  // An effect event sees the current state and handlers without being a dependency, so the frame
  // is dressed when the step changes and not at each key typed.
  const enter = useEffectEvent((step: StepKey) => viewTable[step].entered?.(state, handlers));
  // At once: a moment later the coach may have left, and the next screen has dressed the frame.
  useLayoutEffect(() => enter(nextStep), [nextStep]);

  const before = stepsBefore(nextStep);
  const goBack = () => before[0] && change({ nextStep: before[0] });
  // One layer for each step that can be gone back. The calls are written out because React needs a
  // fixed number of hooks. The longest chain has three: from the report settings to the survey
  // times, the survey set-up and the team. A longer chain in previousStep would need another call
  // here.
  useLayer(before.length > 0, goBack);
  useLayer(before.length > 1, goBack);
  useLayer(before.length > 2, goBack);

  // The coach's own record and teams are on their way when the page has just been loaded.
  useEffect(() => {
    // An undefined user means that the record hasn't arrived yet; the stored set-up is looked up
    // only after that.
    const known = when(() => masterController.user !== undefined);
    // What was stored earlier is spread last, so its step replaces "create-team". A coach with
    // nothing stored begins by creating a team.
    known
      .then(storedSetup)
      .then((earlier) =>
        setState((before) => ({
          ...before,
          firstName: masterController.user?.profile?.firstName ?? '',
          nextStep: 'create-team',
          ...earlier,
        })),
      )
      // The screen has gone.
      .catch(() => {});
    // Leaving the screen during the wait rejects the promise, which the empty catch above takes
    // up; no state is set afterwards.
    return () => known.cancel();
  }, []);

  // The loading step has no view, so nothing but a possible question is drawn until the stored
  // set-up is known.
  const { view: View } = viewTable[nextStep];
  return (
    <>
      {View && <View {...state} {...handlers} />}
      {question}
    </>
  );
}

const unreachable = 'That could not be saved. Please try again.';

type Changes = Partial<SetupStateRecord>;
/** What depends on the state as it is by then is a function of it. */
type Change = (changes: Changes | ((now: SetupStateRecord) => Changes)) => void;

export type SetupHandlers = ReturnType<typeof handlersOf>;

function handlersOf(
  state: SetupStateRecord,
  change: Change,
  addPlayer: ReturnType<typeof useAddPlayer>[0],
  latest: () => SetupStateRecord,
) {
  // Makes a handler for one field, with the value's type taken from that field. A misspelt field
  // or a wrong value fails to compile.
  const setter =
    <K extends keyof SetupStateRecord>(field: K) =>
    (value: SetupStateRecord[K]) =>
      change({ [field]: value });
  const onCompleteStep = (nextStep: StepKey) => change({ nextStep });
  const coachId = account.userId ?? '';

  return {
    onTeamNameChange: setter('teamName'),
    onCheckboxChange: setter('enablePlayersSelfAdd'),
    onPasscodeChange: setter('passcode'),
    async onCreateTeam() {
      const { teamName, passcode, enablePlayersSelfAdd } = state;
      try {
        // The passcode is sent only while players may add themselves. One that was typed before
        // the box was cleared stays in the state but doesn't reach the server.
        const team = await Team.addTeam({ teamName, coachId, ...(enablePlayersSelfAdd && { passcode }) });
        if (!team) return notify(unreachable);
        // The session changes to the new team before the next step is drawn.
        switchTeam(team.teamId);
        // The answer is merged into the state, which brings in the teamId that adding players and
        // completing the set-up depend on.
        change({ ...team, nextStep: 'team-setup' });
      } catch (error) {
        console.error(error);
        notify(reasonOf(error, unreachable));
      }
    },
    onAddPlayer: () => onCompleteStep('add-new-player'),
    onContinueWithSetup: () => onCompleteStep('survey-setup'),
    onBackToTeam: () => onCompleteStep('team-setup'),

    onPlayerFirstNameChange: setter('playerFirstName'),
    onPlayerLastNameChange: setter('playerLastName'),
    onPlayerPhoneChange: setter('playerPhone'),
    onPlayerNumberChange: setter('playerNumber'),
    onPlayerSendSurveysChange: setter('playerSendSurveys'),
    onPlayerEnableAnnouncementsChange: setter('playerEnableAnnouncements'),
    /** The form keeps what was typed until the server has the player. */
    async onAddNewPlayer() {
      const player: SetupPlayerRecord = {
        firstName: state.playerFirstName,
        lastName: state.playerLastName,
        cellPhone: state.playerPhone,
        playerNumber: state.playerNumber,
        surveysEnabled: state.playerSendSurveys,
        announcementsEnabled: state.playerEnableAnnouncements,
        coachId,
        teamId: state.teamId ?? '',
      };
      try {
        const added = await addPlayer(player);
        // Three outcomes are told apart: undefined is a failure that the coach hears about, null
        // ends without a word, and a known player leads to his existing record.
        if (added === undefined) return notify('The player could not be added.');
        if (added === null) return;
        if (added.wasKnown) {
          // What the coach knows better belongs there, unless he has gone on. The way back leads on with the set-up.
          if (added.playerId && latest() === state) goTo('EDIT_PLAYER', { playerId: added.playerId });
          return;
        }
        // Works on the state as it is when the answer comes. If Leo is stored while Lea is being
        // typed, Leo joins the list and Lea's fields stay. If the fields are still Leo's, they are
        // emptied, and the step changes only if the form is still open.
        change((now) => {
          const players = [...now.players, player];
          // Meanwhile the coach may have gone on, and typed the next one.
          if (!isSamePlayer(now, state)) return { players };
          return { players, ...emptyPlayer, ...(now.nextStep === 'add-new-player' && { nextStep: 'team-setup' }) };
        });
      } catch (error) {
        console.error(error);
        notify(reasonOf(error, unreachable));
      }
    },

    onSetupSurveysNow: () => onCompleteStep('set-survey-times'),
    onSetupSurveysLater: () => onCompleteStep('setup-complete'),
    onWellnessSurveyDeliveryTimeChange: setter('wellnessSurveyDeliveryTime'),
    onRPESurveyDeliveryTimeChange: setter('rpeSurveyDeliveryTime'),
    onSetupReportSettingsNow: () => onCompleteStep('set-report-settings'),

    onEnableDailyReportSendingToggle: setter('enableDailyReportSending'),
    onEnableWeeklyReportSendingToggle: setter('enableWeeklyReportSending'),
    onEnableBiometricReportSendingToggle: setter('enableBiometricReportSending'),
    onDailyReportTimeOfDayChange: setter('dailyReportTimeOfDay'),
    // Clearing stores null, so an emptied time stays distinct from a chosen one.
    onDailyReportTimeOfDayClear: () => change({ dailyReportTimeOfDay: null }),
    onWeeklyReportTimeOfDayChange: setter('weeklyReportTimeOfDay'),
    onWeeklyReportTimeOfDayClear: () => change({ weeklyReportTimeOfDay: null }),
    onBiometricReportTimeOfDayChange: setter('biometricReportTimeOfDay'),
    onBiometricReportTimeOfDayClear: () => change({ biometricReportTimeOfDay: null }),
    onDayOfWeekChange: setter('dayOfWeek'),
    onTypeOfReportChange: setter('typeOfBiometricReport'),

    /** Each request may be repeated, so that a second try stores nothing twice. */
    async onCompleteSetup() {
      const teamId = state.teamId ?? '';
      try {
        // The ids may be missing from the state, in which case the team's surveys are looked up.
        // Both are needed before anything is stored, so a missing one stops here.
        const { wellnessSurveyId, rpeSurveyId } = state.wellnessSurveyId ? state : (await surveysOfTeam(teamId)).found;
        if (!wellnessSurveyId || !rpeSurveyId) return notify(unreachable);
        // The one chosen time yields the delivery and reminder times by way of surveyTimes, and
        // the browser's zone goes along because these are local times.
        const sendAt = (surveyId: string, time: Date) =>
          Survey.updateSurveyDeliveryTimes({
            surveyId,
            ...surveyTimes(time),
            enableAutoSend: true,
            localTimeZone: zoneHere(),
          });
        // Reports and both surveys are sent together, so some may be stored though another fails.
        // A rejection of any of them leads to the catch below, and the coach stays on this step.
        const [reports] = await Promise.all([
          Promise.all(reportsOf(state, coachId, teamId).map((report) => ReportSendTimes.add(report))),
          sendAt(wellnessSurveyId, state.wellnessSurveyDeliveryTime),
          sendAt(rpeSurveyId, state.rpeSurveyDeliveryTime),
        ]);
        // A report that comes back undefined wasn't confirmed. One is enough to keep the set-up
        // from counting as complete.
        if (reports.includes(undefined)) return notify(unreachable);
        onCompleteStep('setup-complete');
      } catch (error) {
        console.error(error);
        notify(reasonOf(error, unreachable));
      }
    },
    onGetStarted() {
      // The last step hid the header, and the steps before it took away its left icon. Both are
      // restored before the team summary opens.
      header.visible = true;
      header.resetLeftIcon();
      // The way back doesn't lead into a set-up that is done.
      router.replace(ROUTES.TEAM_SUMMARY);
    },
  };
}

/** Where a step back leads. A step that has stored what it asked for doesn't come again. */
const previousStep: Readonly<Partial<Record<StepKey, StepKey>>> = {
  'add-new-player': 'team-setup',
  'survey-setup': 'team-setup',
  'set-survey-times': 'survey-setup',
  'set-report-settings': 'set-survey-times',
};

/**
 * Lists the steps behind this one, nearest first: "set-survey-times" gives "survey-setup" and then
 * "team-setup". A step without an entry gives an empty list. The recursion ends only because
 * previousStep contains no circle, which a new entry must preserve.
 */
function stepsBefore(step: StepKey): StepKey[] {
  const previous = previousStep[step];
  return previous ? [previous, ...stepsBefore(previous)] : [];
}

interface SetupStepRecord {
  view?: ComponentType<SetupStateRecord & SetupHandlers>;
  /** Dresses the frame when the step begins. */
  entered?: (state: SetupStateRecord, handlers: SetupHandlers) => void;
}

/** A secondary page with this title and nothing to tap beside it. */
function bareHeader(title: string): void {
  masterController.set({ isPrimaryView: false });
  bottomNav.visible = false;
  header.visible = true;
  header.title = title;
  header.removeLeftIcon();
  header.changeRightIcon({});
}

/**
 * Each step needs an entry for this to compile. The entered functions run in a layout effect
 * whenever the step changes, also on a step back, so they must set whatever an adjoining step may
 * have left different.
 */
const viewTable: Readonly<Record<StepKey, SetupStepRecord>> = {
  loading: {},
  'create-team': { view: CreateTeamView, entered: () => bareHeader('CREATE TEAM') },
  'team-setup': { view: TeamSetupView, entered: ({ teamName }) => bareHeader(teamName) },
  'add-new-player': {
    view: AddNewPlayerView,
    entered: (_, { onBackToTeam }) => {
      bareHeader('ADD NEW PLAYER');
      // Has to follow bareHeader, which removes the left icon.
      header.changeLeftIcon({ onTouchTap: onBackToTeam });
    },
  },
  'survey-setup': { view: SetupSurveysView, entered: () => bareHeader('EDIT SURVEY') },
  'set-survey-times': {
    view: SetSurveyTimesView,
    // As before it; a step back leads here from the reports.
    entered: () => {
      header.title = 'EDIT SURVEY';
    },
  },
  'set-report-settings': {
    view: SetReportSettingsView,
    entered: () => {
      // Changes only the title; the hidden navigation and the missing icons stay as an earlier
      // step left them.
      header.title = 'REPORT SETTINGS';
    },
  },
  'setup-complete': {
    view: SetupCompleteView,
    entered: () => {
      // A reload can open the set-up directly at this step, so it sets the frame itself and
      // doesn't rely on earlier steps.
      masterController.set({ isPrimaryView: false });
      bottomNav.visible = false;
      header.visible = false;
    },
  },
};
