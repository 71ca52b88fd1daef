/*
 * Draws a table with a single fixed row, whose name and overall grade are constants while the
 * filled cells after them read one shared gateway stream. The same column list gives the headings
 * and the cells, so the two keep the same order. The cells run while the table renders, so
 * observable values they read belong to what redraws it.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { router } from '../../../frame/navigation';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { PlainTable } from '../../../ui/kit/plain-table';
import { heartClassAt } from './heart-class';
import './demonstration.css';

interface Column {
  title: string;
  /** In px. */
  width: number;
  /**
   * A plain function and not a component: TeamStatus calls it in its own render.
   */
  cell: () => ReactNode;
}

/**
 * Being an observer of its own, it tracks what getHeartRate reads apart from the table around it.
 */
const HeartRate = observer(function HeartRate() {
  const rate = gatewayStream.getHeartRate();
  return <span className={heartClassAt(rate)}>{rate}</span>;
});

/**
 * Titles serve as React keys, so no two may be alike. Cells that give null stay empty.
 */
const columns: readonly Column[] = [
  { title: 'Name', width: 70, cell: () => 'Sam Porter' },
  { title: 'Overall', width: 40, cell: () => 'Good' },
  { title: 'Acceleration', width: 60, cell: () => null },
  { title: 'Explosiveness', width: 70, cell: () => null },
  { title: 'HR', width: 30, cell: () => <HeartRate /> },
  { title: 'HR Recovery', width: 60, cell: () => gatewayStream.getHeartRateRecovery() },
  { title: 'HRV', width: 60, cell: () => gatewayStream.getHrv() },
  { title: 'SDNN', width: 50, cell: () => gatewayStream.getSSDN() },
  { title: 'NN50', width: 50, cell: () => gatewayStream.getNN50() },
  { title: 'pNN50', width: 50, cell: () => gatewayStream.getpNN50() },
  { title: 'Muscle efficiency', width: 70, cell: () => gatewayStream.getEmgEfficiency() },
  { title: 'R. Arm Avg.', width: 70, cell: () => gatewayStream.getEmg1Average() },
  { title: 'L. Arm Avg.', width: 70, cell: () => gatewayStream.getEmg2Average() },
];

/** A team of one sample player, with what this device hears of a module. */
export const TeamStatus = observer(function TeamStatus() {
  return (
    <div className="card-column card-column--wide">
      <section className="card card--flush">
        <PlainTable
          columns={columns.map(({ title, width }) => (
            <div key={title} style={{ minWidth: width }}>
              {title}
            </div>
          ))}
          rows={[
            {
              id: 'sample',
              cells: columns.map(({ cell }) => cell()),
              onTouchTap: () => router.go('/playerdetails'),
            },
          ]}
        />
      </section>
    </div>
  );
});
