/*
 * Opens one player's days as a pane with tables first and charts after them. The charts share one
 * answer, which is asked for here, while each table gets the report's inputs and the player's id
 * instead of these days.
 */
import { observer } from 'mobx-react-lite';
import { CustomizablePane, CustomizablePaneContent } from '../panes/customizable-pane';
import type { ReportInputs } from '../report-view';
import { WithoutRows } from '../table/without-rows';
import { allFigures, usePlayerDays } from './player-days';
import { PlayerDaysChart, playerCharts } from './player-days-chart';
import { singlePlayerTables } from './single-player-tables';

/** One player's days: tables by kinds of sessions, by weekdays and by sessions, and charts over the days. */
export const SelectedPlayerRowDetailView = observer(function SelectedPlayerRowDetailView({
  playerId,
  ...of
}: ReportInputs & { playerId: string }) {
  // The full list of figures is needed, as the charts read speed, frequency and muscle shares too.
  const answer = usePlayerDays(of, [playerId], allFigures);
  const days = answer.rows ?? [];
  // Without days in this answer the tables are not shown either.
  if (days.length === 0) return <WithoutRows of={answer}>This player has no sessions on these days.</WithoutRows>;
  // Both kinds are put into one list, so the coach can arrange tables among charts.
  return (
    <CustomizablePane saveKey="player-row-detail">
      {[
        ...singlePlayerTables.map(({ id, title, Table }) => (
          <CustomizablePaneContent key={id} id={id} title={title} isTable>
            <Table {...of} playerId={playerId} title={title} />
          </CustomizablePaneContent>
        )),
        ...playerCharts.map(({ id, title, ...chart }) => (
          <CustomizablePaneContent key={id} id={id} title={title}>
            <PlayerDaysChart days={days} {...chart} />
          </CustomizablePaneContent>
        )),
      ]}
    </CustomizablePane>
  );
});
