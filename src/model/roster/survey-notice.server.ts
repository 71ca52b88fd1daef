import { log } from '../../platform/log.server';
import { reaches, sendPush } from '../../platform/outgoing/push.server';
import { sendText } from '../../platform/outgoing/text.server';
import { nationalDigits } from '../../platform/phone-number';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';
import { type PhoneDoc, phoneOf } from './phones.server';

/**
 * Tells a player that a survey is waiting: by a notice that opens it, on Android phones that have registered for
 * notices, else by a text message. The third argument has no meaning.
 */
export async function sendPlayerSurveyNotification(
  playerId: string,
  text: string,
  _: unknown,
  surveyId: string,
  surveyInstanceId: string,
): Promise<void> {
  log.info('sending player a new survey notification');
  const [player, phone] = await Promise.all([players.get(playerId), phoneOf(playerId)]);
  if (phone?.service === 'GCM' && reaches('GCM')) await pushSurvey(phone, surveyId, surveyInstanceId);
  else {
    const to = player && textNumberOf(player);
    if (to) await sendText({ to, body: text, whose: `player ${playerId}` });
  }
}

/** Where the player gets text messages, however the coach has written the number. */
export function textNumberOf({ cellPhone }: Pick<PlayerDoc, 'cellPhone'>): string | undefined {
  const digits = cellPhone && nationalDigits(cellPhone);
  return digits && `+1${digits}`;
}

export const pushSurvey = (phone: PhoneDoc, surveyId: string, surveyInstanceId: string): Promise<void> => {
  const { _id, token, service } = phone;
  return sendPush({ token, service, ...surveyNotice(surveyId, surveyInstanceId), whose: `player ${_id}` });
};

/** The notice of a survey, which opens it. */
export const surveyNotice = (surveyId: string, surveyInstanceId: string) => ({
  title: 'New Survey Available',
  text: 'Click here to start survey',
  badge: 1,
  payload: { surveyId, surveyInstanceId, action: 'loadSurvey' },
});
