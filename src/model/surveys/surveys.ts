import type { Doc } from '../../platform/store/documents';

/** A team's questionnaire and when it goes out. Times are "HH:mm" in `localTimeZone`. */
export interface SurveyDoc extends Doc {
  title: string;
  /** Question ids, in survey order. */
  questions: string[];
  /** The head coach. */
  coach: string;
  teamId?: string;
  enableAutoSend?: boolean | null;
  enableSMS?: boolean | null;
  smsGreeting?: string | null;
  localTimeZone?: string | null;
  localSurveyDeliveryTime?: string | null;
  localSurveyReminderTime?: string | null;
  localSurveySecondReminderTime?: string | null;
  localSurveyCoachUpdateTime?: string | null;
  /** The same times as the editor's time pickers hold them. */
  surveyDeliveryTime?: Date | null;
  surveyReminderTime?: Date | null;
  surveySecondReminderTime?: Date | null;
  surveyCoachUpdateTime?: Date | null;
  initialDeliveryJob?: string | null;
  reminderDeliveryJob?: string | null;
  secondReminderDeliveryJob?: string | null;
  coachUpdateDeliveryJob?: string | null;
  surveyType?: 'wellness' | 'rpe';
  surveyPriority?: unknown;
  /** To how many phones the last sending texted nothing, as they had got enough. */
  unsentTexts?: { count: number; at: Date };
  created?: Date;
  createdBy?: string;
  updated?: Date;
  updatedBy?: string;
}

export interface QuestionDoc extends Doc {
  label: string;
  /** Short name in reports; analytics find questions by it. */
  reportLabel?: string;
  /** "body", "mind" or a coach's own. */
  questionGroup?: string;
  type: string;
  /** Share of the survey's score, as a fraction. */
  weight: number;
  created?: Date;
  createdBy?: string;
  updated?: Date;
  updatedBy?: string;
}

export interface QuestionTypeDoc extends Doc {
  title: string;
  type: string;
  answers: { label: string | number; value: number }[];
  fontSize: string;
}

/** One survey for one player. Open until it is complete or a day old. */
export interface SurveyInstanceDoc extends Doc {
  surveyId: string;
  playerId: string;
  complete: boolean;
  created: Date;
  /** What the survey's clocks showed when this daily delivery was due. None has what somebody has sent by hand. */
  delivery?: string;
  startedOn?: Date | null;
  completedOn?: Date;
  score?: number;
  groupScores?: Record<string, number>;
  /** What the scores could have reached, where the weights are a coach's own: those may change, and the questions too. */
  highest?: Record<'total' | 'body' | 'mind', number>;
  todaysActivities?: string[];
  playerComments?: string;
}

/** One answer; at most one an instance and question. */
export interface ResponseDoc extends Doc {
  surveyId: string;
  questionId: string;
  answer: number;
  surveyInstanceId: string;
  playerId?: string;
  instanceCreated?: Date;
  created: Date;
  updated?: Date;
}
