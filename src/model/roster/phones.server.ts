import { collection } from '../../platform/store/collection.server';
import { query, transaction } from '../../platform/store/database.server';
import type { Doc } from '../../platform/store/documents';
import { players } from '../people/records.server';
import type { PlayerDoc } from '../people/roster';

/**
 * Where notices reach a player, under the player's id. Whoever has the token can write to the phone, so it stands apart
 * from the player's record, which coaches' pages get whole: that only tells that there is a phone.
 */
export interface PhoneDoc extends Doc {
  token: string;
  service: NonNullable<PlayerDoc['push']>['service'];
}

const phones = collection<PhoneDoc>('phones', { index: ['token'] });

export const phoneOf = (playerId: string): Promise<PhoneDoc | undefined> => phones.get(playerId);

/** A phone shows the notices of whoever signed in on it last. */
export const savePhone = ({ _id, token, service }: PhoneDoc): Promise<void> =>
  transaction(async () => {
    const found = await players.updateOne({ _id }, { $set: { push: { service } } });
    if (!found) return;
    await forgetToken(token, _id);
    await phones.upsert({ _id }, { $set: { token, service } });
  });

export const forgetPhone = (playerId: string): Promise<void> =>
  transaction(async () => {
    await players.updateOne({ _id: playerId }, { $unset: { push: true } });
    await phones.remove({ _id: playerId });
  });

/** Takes the phone off everybody who has it, but for one. */
export async function forgetToken(token: string, except?: string): Promise<void> {
  for (const { _id } of await phones.find({ token })) if (_id !== except) await forgetPhone(_id);
}

/** Earlier versions kept the tokens in the players' records. */
export async function moveTokens(): Promise<void> {
  const kept = await query<PhoneDoc>(
    `select _id, doc #>> '{push,token}' as token, doc #>> '{push,service}' as service
     from players where doc #> '{push,token}' is not null`,
  );
  for (const phone of kept) await savePhone(phone);
}
