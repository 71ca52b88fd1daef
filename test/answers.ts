import { questions, responses, surveyInstances } from '../src/model/surveys/records.server';
import { scoreOf } from '../src/model/surveys/scoring';
import type { SurveyDoc } from '../src/model/surveys/surveys';

interface Answered {
  survey: SurveyDoc;
  playerId: string;
  created: Date;
  /** One answer to every question, or one for each label. */
  answers: number | Record<string, number>;
  complete?: boolean;
  /** Of a daily one. */
  delivery?: string;
  playerComments?: string;
}

/** Stores a survey as a player has answered it, without what a submission works out afterwards. */
export async function storeAnswered({ survey, playerId, created, answers, complete = true, ...rest }: Answered) {
  const asked = await questions.find({ _id: { $in: survey.questions } });
  const given = asked.flatMap(({ _id, reportLabel = '' }) => {
    const answer = typeof answers === 'number' ? answers : answers[reportLabel];
    return answer === undefined ? [] : [{ questionId: _id, answer }];
  });
  const surveyInstanceId = await surveyInstances.insert({
    surveyId: survey._id,
    playerId,
    created,
    complete,
    ...(complete && { ...scoreOf(given, asked), completedOn: created }),
    ...rest,
  });
  await responses.insertMany(
    given.map((answer) => ({
      ...answer,
      surveyId: survey._id,
      surveyInstanceId,
      playerId,
      instanceCreated: created,
      created,
    })),
  );
  return surveyInstanceId;
}
