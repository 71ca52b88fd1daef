/*
 * Draws live figures as tappable cards in two sizes. Both pass their tap handler to `Tap`, which
 * makes the box a button when there is one, and both leave the value and its unit to `Figure`. The
 * large card adds an area for a graph below its head.
 */
import type { ComponentType, ReactNode } from 'react';
import { Tap } from './kit/tap';
import './live-cards.css';

interface SmallInputs {
  Icon?: ComponentType;
  labelText?: ReactNode;
  dataValue?: ReactNode;
  dataUnit?: ReactNode;
  onTouchTap?: (() => void) | undefined;
}

interface LargeInputs<Sample> extends SmallInputs {
  Graph?: ComponentType<{ graphData: readonly Sample[] }>;
  /**
   * Left out, it counts as an empty list: a card with a `Graph` then shows a text in its place,
   * while a card without a `Graph` has no such area.
   */
  graphData?: readonly Sample[];
}

/**
 * The value isn't tested, so a 0 is shown as a figure.
 */
const Figure = ({ dataValue, dataUnit }: Pick<SmallInputs, 'dataValue' | 'dataUnit'>) => (
  <p className="live-card__figure">
    <span>{dataValue}</span>
    {dataUnit && <span className="live-card__unit">{dataUnit}</span>}
  </p>
);

/** A figure that moves, with its last samples below it. */
export const LargeLiveDataCard = <Sample,>(inputs: LargeInputs<Sample>) => {
  const { Icon, Graph, labelText, graphData = [], onTouchTap } = inputs;
  return (
    <Tap className="card live-card" onTouchTap={onTouchTap}>
      <div className="live-card__head">
        {Icon && <Icon />}
        <div>
          <h2>{labelText}</h2>
          <Figure {...inputs} />
        </div>
      </div>
      {Graph && (
        <div className="live-card__graph">
          {graphData.length > 0 ? <Graph graphData={graphData} /> : <p>No Graph Data Available</p>}
        </div>
      )}
    </Tap>
  );
};

/** One of several figures in a row. */
export const SmallLiveDataCard = ({ Icon, labelText, onTouchTap, ...figure }: SmallInputs) => (
  <Tap className="card live-card live-card--small" onTouchTap={onTouchTap}>
    {Icon && <Icon />}
    <h2>{labelText}</h2>
    <Figure {...figure} />
  </Tap>
);
