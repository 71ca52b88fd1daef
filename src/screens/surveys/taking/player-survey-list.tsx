import AssignmentIcon from '@mui/icons-material/Assignment';
import CancelIcon from '@mui/icons-material/Cancel';
import CheckCircleIcon from '@mui/icons-material/CheckCircle';
import Button from '@mui/material/Button';
import { DateTime } from 'luxon';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { router } from '../../../frame/navigation';
import { DevicePlayer } from '../../../frame/player-session';
import { useSubscriptions } from '../../../frame/subscriptions';
import { surveyInstances, surveys } from '../../../model/surveys/records.client';
import { Survey } from '../../../model/surveys/survey.client';
import type { SurveyInstanceDoc } from '../../../model/surveys/surveys';
import { Row, SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import { ordinalDay } from '../../../ui/ordinal-day';
import { unsentSurveys } from './sending';
import './player-survey-list.css';

/** Milliseconds in which the first survey usually arrives. */
const patience = 2000;

/** A player's surveys: what is to be answered, and how the last ones ended. */
export const PlayerSurveyList = observer(function PlayerSurveyList() {
  const playerId = DevicePlayer.id() ?? '';
  // With the scales here, a survey opens without waiting for them.
  const ready = useSubscriptions(['getSurveys', playerId || null], ['getAllQuestionTypes']);
  const isLate = useLate(patience);
  const unsent = unsentSurveys();
  const isOpen = ({ _id }: SurveyInstanceDoc) => !unsent.includes(_id);
  const open = Survey.getIncompleteSurveysForUser(playerId).filter(isOpen);
  const recent = Survey.getCompleteOrExpiredSurveysForUser(playerId);

  if (surveyInstances().find().length === 0) {
    return ready || isLate ? (
      <Empty>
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
    <div className="survey-list">
      {open.map((instance) => {
        const take = () => router.go(`/player/take-survey/${instance.surveyId}/${instance._id}`);
        return (
          <section key={instance._id} className="card survey-list__open">
            <AssignmentIcon color="primary" />
            <p>
              <strong>{dayOf(instance)}</strong>
              <span>{titleOf(instance)}</span>
            </p>
            <Button variant="contained" onClick={take}>
              TAKE SURVEY
            </Button>
          </section>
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
              instance.complete ? (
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
    </div>
  );
});

const titleOf = ({ surveyId }: SurveyInstanceDoc) => surveys().get(surveyId)?.title;

/** Such as "Tue, Mar 5th, 2019". */
function dayOf({ created }: SurveyInstanceDoc): string {
  const local = DateTime.fromJSDate(created).setLocale('en-US');
  return `${local.toFormat('ccc, MMM')} ${ordinalDay(local.day)}, ${local.year}`;
}

/** Whether so many milliseconds have passed since the screen came. */
function useLate(milliseconds: number): boolean {
  const [late, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), milliseconds);
    return () => clearTimeout(timer);
  }, [milliseconds]);
  return late;
}

export const SurveysIntro = () => (
  <div className="surveys-intro">
    <span>
      <AssignmentIcon />
    </span>
    <h1>Surveys</h1>
    <p>
      Your coach will send out two short surveys per day. You are required to fill these out a certain times of day.
    </p>
  </div>
);
