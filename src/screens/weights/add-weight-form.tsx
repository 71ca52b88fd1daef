/*
 * A page that takes a player's id from the route and adds one weight for that player. The text
 * field and the type menu fill local state, and the submit turns the text into a number, checks
 * that the server would keep it, and calls the server directly, not through the outbox. It goes
 * back once the weight is saved, unless the page was left meanwhile.
 */
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { Navigation, router, unlessLeft } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import type { WeightType } from '../../model/weights/weights';
import { PlayerWeights } from '../../model/weights/weights.client';
import { newId } from '../../platform/ids';
import { FormPage } from '../../ui/kit/form-page';
import { save } from '../../ui/kit/saving';
import { canRecord } from './sending';
import { weightOf } from './typed-weight';
import { WeightField, WeightTypeField } from './weight-dialogs';

const labels: Readonly<Record<WeightType, string>> = {
  daily: 'Daily Recording',
  preWeight: 'Pre Practice Recording',
  postWeight: 'Post Practice Recording',
};

/** A page on which a coach adds one weight. */
export const PlayerAddWeightForm = observer(function PlayerAddWeightForm() {
  const { playerId = '' } = router.place.parameters;
  const isKnown = useSubscriptions(['getPlayerWeights', { playerId }]);
  const [text, setText] = useState('');
  const [weightType, setWeightType] = useState<WeightType>('daily');
  // Sent again after a failure, it is still the same record.
  const [uuid] = useState(newId);

  const addPlayerWeight = async () => {
    const weight = weightOf(text);
    // While isKnown is false the check is skipped: canRecord would search records that may not
    // have come yet and refuse a postWeight wrongly. It shows its own notice, so returning
    // silently is enough.
    if (!weight || (isKnown && !canRecord(playerId, weightType))) return;
    await save(
      () => PlayerWeights.addPlayerWeight({ uuid, playerId, weight, weightType }),
      unlessLeft(Navigation.goBack),
      'The weight could not be saved. Please try again.',
    );
  };

  return (
    <FormPage button="Add Player Weight" disabled={!weightOf(text)} onSubmit={addPlayerWeight}>
      <WeightField placeholder="Enter Player weight" precision="wholePounds" value={text} change={setText} />
      <WeightTypeField labels={labels} value={weightType} change={setWeightType} />
    </FormPage>
  );
});
