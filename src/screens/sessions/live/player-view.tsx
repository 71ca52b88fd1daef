/*
 * Draws the muscle charts of one transmitter out of the team's live totals. It looks the record up
 * once per render and hands the charts functions instead of values. As the record changes in place
 * with each packet, those functions read the newest figures at every chart update without this
 * component rendering again. Until the transmitter has a record, a notice with the way back to the
 * team stands in for the charts.
 */
import Button from '@mui/material/Button';
import { useBeat } from '../../../ui/charts/live/live-chart';
import { DebugGraph, DualEMGGraph } from '../../../ui/charts/live/rolling-graphs';
import { colors } from '../../../ui/colors';
import { Card } from '../../../ui/kit/card';
import { Empty } from '../../../ui/kit/states';
import { useWide } from '../../../ui/kit/tap';
import type { LiveTeam } from './live-team';

const pointsKept = 30;

/**
 * `left` and `right` are field names of the totals record; `as const` keeps them literal, so that
 * `totals[left]` is checked by type.
 */
const muscleCharts = [
  { title: 'Quads', id: 'quads-emg-activity', left: 'lastLeftQuad', right: 'lastRightQuad' },
  { title: 'Hamstring', id: 'hamstring-emg-activity', left: 'lastLeftHamstring', right: 'lastRightHamstring' },
  { title: 'Glutes', id: 'glute-emg-activity', left: 'lastLeftGlute', right: 'lastRightGlute' },
] as const;

interface ViewInputs {
  team: LiveTeam;
  transmitterId: string;
  /** Shows the whole team again. */
  close: () => void;
}

/** The muscles of one player, as they work. The charts read the player's record in their own beat. */
export function PlayerView({ team, transmitterId, close }: ViewInputs) {
  const height = useWide() ? 220 : 110;
  const totals = team.activePlayers.get(transmitterId);
  // True only while this render found no record and the map has since gained one. It must stand
  // before the early return below, since hooks have to run in the same order on every render.
  useBeat(1000, () => !totals && team.activePlayers.has(transmitterId));
  const back = <Button onClick={close}>Whole Team</Button>;
  if (!totals) return <Empty action={back}>This player's device has sent no data yet.</Empty>;
  return (
    <div className="live__player">
      <div className="live__player-head">
        <h2>{totals.playerName ?? transmitterId}</h2>
        {back}
      </div>
      <Card title="Avg Muscle">
        <DebugGraph
          chartId="avg-muscle"
          dataInput="array"
          graphData={() => totals.avgMuscleArray}
          chartUpdateMs={1000}
          arrayLimit={pointsKept}
          chartWidth="100%"
          chartHeight={height}
        />
      </Card>
      {muscleCharts.map(({ title, id, left, right }) => (
        <Card key={id} title={title}>
          <DualEMGGraph
            chartId={id}
            graphData={() => totals[left]}
            rightEMGData={() => totals[right]}
            rightEMGDataColor={colors.orange}
            chartUpdateMs={500}
            arrayLimit={pointsKept}
            chartWidth="100%"
            chartHeight={height}
          />
        </Card>
      ))}
    </div>
  );
}
