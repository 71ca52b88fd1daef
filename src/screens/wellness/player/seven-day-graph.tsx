import { observer } from 'mobx-react-lite';
import { router } from '../../../frame/navigation';
import { PlayerScores } from '../../../model/wellness/player-scores.client';
import { SevenDayChart } from '../../../ui/charts/player/seven-day-chart';
import { useLoaded } from '../../../ui/kit/loaded';

/** The last seven days of one question, of the player whom the address names. Without an answer only its heading shows. */
export const PlayerSevenDayAcuteChronicGraph = observer(({ questionId = '' }: { questionId?: string }) => {
  const { playerId = '' } = router.place.parameters;
  const { answer } = useLoaded(`${playerId} ${questionId}`, () =>
    PlayerScores.getSevenDayChronicAcuteNumbers({ playerId, questionId }),
  );
  return <SevenDayChart answers={answer} />;
});
