/*
 * Lays out sample figures and charts in panels, which appear together on the home page and, for
 * three of them, on pages of their own. The numbers are written into the markup. The arm map and
 * the compass get no inputs from here and find their data themselves. Small helpers for rows,
 * tables and graphs give all panels the same look.
 */
import type { ReactNode } from 'react';
import { EmgPlayerMap } from '../../../ui/body/emg-player-map';
import { PlayerOrientation } from '../../../ui/body/player-orientation';
import { LineChart } from '../../../ui/charts/core/line-chart';
import { colors } from '../../../ui/colors';
import { PlayerListItemSimple } from '../../roster/player-list/player-list-item-simple';
import './demonstration.css';

/** A sample player. Only the arms and the compass are live. */

export const PlayerDetailsHome = () => (
  <div className="card-column card-column--wide">
    <section className="card card--flush">
      <PlayerListItemSimple player={{ playerNumber: '1' }} />
    </section>
    <div className="sample-panels">
      <PlayerDetailsDemo />
      <Movement />
      <MovementTrends />
      <HrTrends />
    </div>
  </div>
);

interface FigureInputs {
  name: string;
  value: string;
  /**
   * Puts the value in a box of this colour; without it the value stands bare in its cell.
   */
  tone?: 'red' | 'gold' | 'white';
  isMain?: boolean;
}

/**
 * A table row, so it has to stand in a `Table`. The main figure's name goes without the `label`
 * class that the others have.
 */
const Figure = ({ name, value, tone, isMain }: FigureInputs) => (
  <tr>
    <th scope="row" className={isMain ? undefined : 'label'}>
      {name}
    </th>
    <td>{tone ? <span className={`sample-box sample-box--${tone}`}>{value}</span> : value}</td>
  </tr>
);

/**
 * Supplies the `tbody`, so its children must be rows.
 */
const Table = ({ children }: { children: ReactNode }) => (
  <table className="sample-table">
    <tbody>{children}</tbody>
  </table>
);

/**
 * The first table is there for layout only: it sets the arm map beside the message. The other two
 * hold figures, each led by its main one.
 */
const PlayerDetailsDemo = () => (
  <section className="card">
    <Table>
      <tr>
        <td>
          <EmgPlayerMap />
        </td>
        <td>
          Inefficient
          <br />
          Movement
          <br />
          Detected2
        </td>
      </tr>
    </Table>
    <Table>
      <Figure name="Movement" value="64" tone="red" isMain />
      <Figure name="Distance" value="2.4 Miles" />
      <Figure name="Top Speed" value="17.3 MPH" />
      <Figure name="Current Speed" value="6.1 MPH" />
    </Table>
    <Table>
      <Figure name="Heart Rate" value="148 bpm" tone="gold" isMain />
      <Figure name="HRV" value="62%" />
      <Figure name="HRR" value="71%" />
    </Table>
  </section>
);

/**
 * The four shares are parts of one whole, 52 + 14 + 12 + 22 = 100, so a change to one needs a
 * change to another.
 */
const Movement = () => (
  <section className="card">
    <div className="sample-compass">
      <PlayerOrientation />
    </div>
    <Table>
      <Figure name="Forward" value="52%" tone="white" />
      <Figure name="Backward" value="14%" tone="white" />
      <Figure name="Left Lateral" value="12%" tone="white" />
      <Figure name="Right Lateral" value="22%" tone="red" />
    </Table>
  </section>
);

interface GraphInputs {
  name: string;
  /**
   * In order from left to right; they carry no times.
   */
  values: readonly number[];
  height?: number;
}

/**
 * A value's index is its place on the axis, so all are evenly spaced: 58 and 61 become `{ at: 0,
 * value: 58 }` and `{ at: 1, value: 61 }`. The name is the key of the only line.
 */
const SampleGraph = ({ name, values, height = 100 }: GraphInputs) => (
  <LineChart
    lines={[{ key: name, color: colors.blue, points: values.map((value, at) => ({ at, value })) }]}
    height={height}
  />
);

/**
 * The movement values end at 64, the same as the Movement figure in `PlayerDetailsDemo`. Change
 * them together, or the sample contradicts itself.
 */
const MovementTrends = () => (
  <section className="card">
    <h2 className="sample-heading">Movement</h2>
    <SampleGraph name="Movement" values={[58, 61, 57, 66, 70, 68, 73, 71, 64, 69, 64]} />
    <div className="sample-halves">
      <div>
        <h2 className="sample-heading">Explosiveness</h2>
        <SampleGraph name="Explosiveness" values={[3, 5, 4, 7, 6, 8, 5, 9]} height={200} />
      </div>
      <Table>
        <Figure name="Accel" value="78%" />
        <Figure name="Jumps" value="23" />
        <Figure name="Slow down" value="65%" />
      </Table>
    </div>
  </section>
);

/**
 * Here too the charts end at the figures below them: HRV at 62 and HR at 148. `PlayerDetailsDemo`
 * repeats both, and the HRR of 71%.
 */
const HrTrends = () => (
  <section className="card">
    <h2 className="sample-heading sample-heading--left">HRV</h2>
    <SampleGraph name="HRV" values={[66, 63, 65, 60, 58, 61, 64, 62]} />
    <h2 className="sample-heading sample-heading--left">HR</h2>
    <SampleGraph name="HR" values={[92, 118, 136, 151, 163, 158, 140, 148]} />
    <Table>
      <Figure name="Heart Rate" value="148 bpm" tone="white" isMain />
      <Figure name="HRV" value="62%" tone="white" />
      <Figure name="HRR" value="71%" tone="white" />
      <Figure name="Max HR" value="187 bpm" tone="white" />
      <Figure name="Recovery" value="83%" tone="white" />
    </Table>
  </section>
);

/** A panel on a page of its own. */
const Alone = ({ children }: { children: ReactNode }) => <div className="card-column">{children}</div>;

/**
 * This page and the two after it wrap the very panels that `PlayerDetailsHome` shows, so a change
 * to a panel shows in both places.
 */
export const PlayerDetailsMovement = () => (
  <Alone>
    <Movement />
  </Alone>
);

export const PlayerDetailsMovementTrends = () => (
  <Alone>
    <MovementTrends />
  </Alone>
);

export const PlayerDetailsHrTrends = () => (
  <Alone>
    <HrTrends />
  </Alone>
);
