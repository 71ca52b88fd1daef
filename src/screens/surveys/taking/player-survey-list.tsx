/*
 * Shows a player which surveys wait for answers and how the recent ones ended. It joins two
 * sources: the instances in the local records, and the set of ids this device has submitted, so a
 * survey moves from the first list to the second on the tap, before the server confirms it. A tap
 * on an open one leads to the route that takes it.
 */
import AssignmentIcon from '@mui/icons-material/Assignment';
import CancelIcon from '@mui/icons-material/Cancel';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import { observer } from 'mobx-react-lite';
import { router } from '../../../frame/navigation';
import { NotSetUp } from '../../../frame/not-set-up';
import { DevicePlayer } from '../../../frame/player-session';
import { useSubscriptions } from '../../../frame/subscriptions';
import { surveyInstances, surveys } from '../../../model/surveys/records.client';
import { Survey } from '../../../model/surveys/survey.client';
import type { SurveyInstanceDoc } from '../../../model/surveys/surveys';
import { takenAmong } from '../../../model/surveys/taken';
import { saidTime } from '../../../platform/time/said-time';
import { zoneHere } from '../../../platform/time/zone-names';
import { useLate } from '../../../ui/kit/late';
import { Row, SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { PlayerIntro } from '../../../ui/player-intro';
import { PlayerTask, PlayerTasks } from '../../../ui/player-tasks';
import { submittedSurveys } from './sending';

/** Milliseconds in which the first survey usually arrives. */
const patience = 2000;

/** A player's surveys: what is to be answered, and how the last ones ended. */
export const PlayerSurveyList = observer(function PlayerSurveyList() {
  // Without a known player the id is the empty string, which the subscription below turns into
  // null.
  const playerId = DevicePlayer.id() ?? '';
  const ready = useSubscriptions(['getSurveys', playerId || null]);
  const isLate = useLate(patience);
  const submitted = submittedSurveys();
  const incomplete = Survey.getIncompleteSurveysForUser(playerId);
  // An instance leaves this list as soon as its id is in the submitted set. If the server refuses
  // the submission, the id is dropped from that set and the survey can be taken again.
  const open = incomplete.filter(({ _id }) => !submitted.has(_id));
  // For the player they are complete, whether or not the server has them yet.
  const sent = incomplete.filter(({ _id }) => submitted.has(_id)).map((instance) => ({ ...instance, complete: true }));
  // What can be tapped here opens at once, without a network too.
  useSubscriptions(['getAllQuestionTypes'], ...open.map(({ _id }) => ['loadSurvey', _id] as const));
  // Those just sent come first. As they are marked complete above, they also count when `isTaken`
  // is worked out from this list.
  const recent = [...sent, ...Survey.getCompleteOrExpiredSurveysForUser(playerId)];
  const isTaken = takenAmong(recent, zoneHere());

  // The returns start below the last hook, because React needs the same hooks in the same order on
  // each render.
  if (DevicePlayer.isRemoved()) return <NotSetUp />;
  // Looks at all instances held locally, not just the open ones, so a player with nothing left to
  // answer still gets the recent list.
  if (surveyInstances().find().length === 0) {
    if (!playerId) return <NotSetUp />;
    // Until the server has answered, a survey may still be on its way.
    return ready || isLate ? (
      <Empty action={!ready && <LoadingIndicator />}>
        Welcome to the Brovik Performance App.
        <br />
        <br />
        You are all set and surveys will appear here over the next 24 hours.
      </Empty>
    ) : (
      <LoadingIndicator />
    );
  }
  return (
    <PlayerTasks>
      {open.map((instance) => {
        // The path needs both ids: the same survey can be sent to a player more than once, and the
        // instance tells the two apart.
        const take = () => router.go(`/player/take-survey/${instance.surveyId}/${instance._id}`);
        return (
          <PlayerTask
            key={instance._id}
            icon={<AssignmentIcon color="primary" />}
            button="TAKE SURVEY"
            onTouchTap={take}
          >
            <strong>{dayOf(instance)}</strong>
            <span>{titleOf(instance)}</span>
          </PlayerTask>
        );
      })}
      <section className="card card--flush">
        <SectionBar>RECENT SURVEYS</SectionBar>
        {recent.map((instance) => (
          <Row
            key={instance._id}
            icon={<AssignmentIcon color="disabled" />}
            note={titleOf(instance)}
            side={
              isTaken(instance) ? (
                <CheckCircleIcon color="success" titleAccess="Complete" />
              ) : (
                <CancelIcon color="error" titleAccess="Missed" />
              )
            }
          >
            {dayOf(instance)}
          </Row>
        ))}
      </section>
      {!playerId && <NotSetUp />}
    </PlayerTasks>
  );
});

/**
 * Undefined while the survey's own record isn't there yet; the row then shows its day without a
 * title.
 */
const titleOf = ({ surveyId }: SurveyInstanceDoc) => surveys().get(surveyId)?.title;

/** Such as "Tue, Mar 5th, 2019". */
const dayOf = ({ created }: SurveyInstanceDoc): string => saidTime(created, 'ddd, MMM Do, YYYY');

export const SurveysIntro = () => (
  <PlayerIntro icon={<AssignmentIcon />} title="Surveys">
    Your coach will send out two short surveys per day. You are required to fill these out a certain times of day.
  </PlayerIntro>
);
