import { Pill, Pills } from './kit/choices';
import type { Status } from './kit/status';
import { StatusMark } from './kit/status';

/** One button of a filter bar: players of a status, all of them, or, with "NONE", a choice that its label names. */
export interface FilterRecord {
  color: Status | 'ALL' | 'NONE';
  count: number;
  label?: string;
}

interface FilterBarInputs {
  filters?: readonly FilterRecord[];
  /** By its place in the bar. */
  selected?: number;
  onFilterButtonTouchTap: (index: number) => void;
}

const contentOf = ({ color, count, label }: FilterRecord) => {
  if (color === 'NONE') return label;
  if (color === 'ALL') return `ALL ${count}`;
  return (
    <>
      <StatusMark status={color} />
      {count}
    </>
  );
};

/** Chooses whose players a list shows. */
export const TeamPlayerFilterBar = ({ filters = [], selected = 0, onFilterButtonTouchTap }: FilterBarInputs) => (
  <Pills label="Show">
    {filters.map((filter, index) => (
      <Pill
        key={`${filter.color} ${filter.label ?? ''}`}
        chosen={index === selected}
        onTouchTap={() => onFilterButtonTouchTap(index)}
      >
        {contentOf(filter)}
      </Pill>
    ))}
  </Pills>
);
