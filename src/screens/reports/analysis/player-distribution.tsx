/*
 * Plots the players of a team as numbered points in one scatter chart. The series go from the
 * answer to the chart unchanged, under a key made from them, so that new data mounts the chart
 * afresh.
 */
import { router } from '../../../frame/navigation';
import { GetPlayersDistInTeam } from '../../../model/report-delivery/data-access.client';
import { keyOfData } from '../../../ui/charts/core/key-of-data';
import { ScatterPlot } from '../../../ui/charts/report/scatter-plot';
import { LoadedView, useLoadedOf } from '../../../ui/kit/loaded';
import './analysis.css';

/** Which players got better in the last days, and which worse, against what is usual for the team. */
export function PlayerDistContainer() {
  // The team comes from the address of the page, as in `player-distribution/lions`, and not
  // through `forTeam` as on the neighbouring pages.
  const { teamId } = router.place.parameters;
  const found = useLoadedOf({ teamId }, GetPlayersDistInTeam);
  return (
    <LoadedView of={found} failure="The players could not be loaded.">
      {(series) => (
        <div key={keyOfData(series)} className="card-column card-column--wide analysis">
          <div className="card analysis__whole">
            <ScatterPlot graphData={series} width={560} height={400} chartId={2} showLabels />
            <p className="analysis__note">
              Each number is a player. Players appear once their last days differ from what is usual for the team.
            </p>
          </div>
        </div>
      )}
    </LoadedView>
  );
}
