/*
 * Lets a coach switch reaction-time tests for a team on or off and choose their day and time. The
 * container loads the coach's own schedule and the tests of others, then hands both to the view,
 * which copies the schedule into local fields. An existing schedule is switched on or off in the
 * store at once, whereas day and time wait for the form to be submitted. Without a schedule
 * everything stays local until the form creates one.
 */
import FormHelperText from '@mui/material/FormHelperText';
import { useState } from 'react';
import { withTeam } from '../../frame/for-team';
import { masterController } from '../../frame/master-controller';
import { Navigation, unlessLeft } from '../../frame/navigation';
import type { ReactionTimeTestDoc } from '../../model/reaction/reaction';
import { ReactionTimeTests } from '../../model/reaction/reaction-time-tests.client';
import {
  AddCoachReactionTimeTestData,
  EditCoachReactionTimeTestData,
  GetCoachReactionTimeTestData,
} from '../../model/report-delivery/data-access.client';
import { saidTime } from '../../platform/time/said-time';
import { dayOf, instantOf } from '../../platform/time/zones';
import { FormPage, SwitchRow, WholeRow } from '../../ui/kit/form-page';
import { LoadedView, useLoadedOf } from '../../ui/kit/loaded';
import { OwnTimeField } from '../../ui/kit/own-time-field';
import { save } from '../../ui/kit/saving';
import { WeekdayField } from '../../ui/kit/weekdays';
import { notify } from '../../ui/notice';
import { viewerZone } from '../../ui/zones';

/** Whether and when the team's players get reaction-time tests. */
export const EditReactionTimesContainer = withTeam(function EditReactionTimesContainer({ teamId }) {
  const { userId: coachId } = masterController;
  const stored = useLoadedOf({ teamId, coachId }, async (of) => {
    // The defaults turn an undefined answer into "no schedule" and "no other tests", so the view
    // needn't handle undefined.
    const [schedule = null, others = []] = await Promise.all([
      GetCoachReactionTimeTestData(of),
      ReactionTimeTests.getOtherReactionTimeTests({ teamId }),
    ]);
    return { schedule, others };
  });
  // The key makes React build a new view for another team. Without it the fields would keep the
  // values of the team before, since useState reads its initial value just once. The view also
  // waits for a coachId, which it needs for saving.
  return (
    <LoadedView of={stored} failure="The schedule could not be loaded.">
      {(loaded) =>
        coachId && <EditReactionTimesView key={teamId} {...{ teamId, coachId }} {...loaded} askAgain={stored.reload} />
      }
    </LoadedView>
  );
});

interface ViewInputs {
  teamId: string;
  coachId: string;
  /** None until the coach has saved one. */
  schedule: ReactionTimeTestDoc | null;
  others: OtherTests;
  askAgain: () => void;
}

/**
 * Taken from the method's own return type, so the two can't drift apart.
 */
type OtherTests = NonNullable<Awaited<ReturnType<typeof ReactionTimeTests.getOtherReactionTimeTests>>>;

/** By the clocks of the coach who reads it. */
function saidTests({ name, next, isDaily }: OtherTests[number]): string {
  // Daily tests read "every day at", others name the weekday of the next test, as in "every Monday
  // at". Day and time use the same zone, or they could disagree around midnight.
  const day = isDaily ? 'day' : saidTime(next, 'dddd', viewerZone());
  return `${name || 'Another coach'} has tests sent every ${day} at ${saidTime(next, 'h:mm a', viewerZone())}.`;
}

function EditReactionTimesView({ teamId, coachId, schedule, others, askAgain }: ViewInputs) {
  const [isOn, setOn] = useState(schedule?.enableReactionTimeTesting ?? false);
  const [dayOfWeek, setDayOfWeek] = useState(schedule?.dayOfWeek ?? 1);
  // 18:00 is offered just where no schedule exists. A stored schedule without a time stays without
  // one.
  const [time, setTime] = useState<string | undefined>(schedule ? (schedule.localTimeOfDay ?? undefined) : '18:00');
  // A new schedule can be created with the offered values untouched, so the button must work from
  // the start.
  const [dirty, setDirty] = useState(!schedule);

  /** Where there is a schedule, the switch counts at once, and can be taken back. */
  const toggle = async (on: boolean): Promise<void> => {
    // The switch moves before the answer comes, and goes back below if storing fails.
    setOn(on);
    setDirty(true);
    // Another coach may have scheduled tests since the page was opened.
    if (on) askAgain();
    // There is no id yet to enable or disable, so this merely tells the coach what the switch
    // means for now.
    if (!schedule) return notify(on ? 'Create test to send to players.' : 'Players will not receive tests.');
    // Undo calls toggle with the opposite value, so it is stored, announced and reverted on
    // failure in the same way.
    const isStored = await save(
      () => (on ? ReactionTimeTests.enable(schedule._id) : ReactionTimeTests.disable(schedule._id)),
      () =>
        notify(on ? 'Players will receive tests.' : 'Players will not receive tests.', {
          duration: 3000,
          action: { label: 'undo', run: () => void toggle(!on) },
        }),
      'That could not be changed. Please try again.',
    );
    if (!isStored) setOn(!on);
  };

  const submit = () => {
    const zone = viewerZone();
    // The time is kept twice: as an instant on today's date in the viewer's zone, and as the local
    // text. 18:00 in a zone two hours ahead of UTC becomes 16:00 UTC.
    const fields = {
      enableReactionTimeTesting: isOn,
      dayOfWeek,
      timeOfDay: time ? instantOf(dayOf(new Date(), zone), time, zone) : null,
      localTimeOfDay: time,
      teamId,
      coachId,
    };
    return save(
      () => (schedule ? EditCoachReactionTimeTestData(schedule._id, fields) : AddCoachReactionTimeTestData(fields)),
      unlessLeft(Navigation.goBack),
      'The schedule could not be saved. Please try again.',
    );
  };

  // While the switch is off there is no button, because switching off was already stored by
  // toggle.
  return (
    <FormPage button={isOn && (schedule ? 'Save' : 'Create Test')} disabled={!dirty} onSubmit={submit}>
      <h2 className="form-card__heading form-card__whole">Player Reaction Time Testing</h2>
      <WholeRow>
        <SwitchRow label="Enable Reaction Time Testing" checked={isOn} change={toggle} />
        {others.map((tests) => (
          <FormHelperText key={saidTests(tests)}>{saidTests(tests)}</FormHelperText>
        ))}
      </WholeRow>
      {isOn && (
        <>
          <WeekdayField
            label="Test Delivery Day of the Week"
            value={dayOfWeek}
            change={(day) => {
              setDayOfWeek(day);
              setDirty(true);
            }}
            more={['Every Day']}
          />
          <OwnTimeField
            label="Test Delivery Time (Local Time)"
            value={time}
            change={(picked) => {
              setTime(picked);
              // A time that becomes undefined doesn't enable the button by itself, but an earlier
              // change still counts.
              setDirty(dirty || picked !== undefined);
            }}
          />
        </>
      )}
    </FormPage>
  );
}
