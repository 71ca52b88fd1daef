/*
 * Wraps the shared drill editor in a list item, passes both callbacks on as they are, and adds the
 * drill's name and its load per minute, which shows for 0 too.
 */
import { EditedDrill } from '../edited-drill';
import type { DrillChange } from '../edited-drills';
import type { PlannedTagRecord } from './planned-tags';

interface RowInputs {
  item: PlannedTagRecord;
  /**
   * From 0: the drill's index in the plan.
   */
  sequence: number;
  onChange: (change: DrillChange) => void;
  onDelete: () => void;
}

/** One drill of a plan. */
export const PlannedTagRow = ({ item, sequence, ...calls }: RowInputs) => (
  <li className="edited-drill">
    <EditedDrill drill={item} called={item.name} place={sequence} notesField={{ label: 'Notes:' }} {...calls}>
      <strong>{item.name}</strong>
      {typeof item.defaultLoadPerMinute === 'number' && (
        <span className="edited-drill__load">Load/min: {item.defaultLoadPerMinute}</span>
      )}
    </EditedDrill>
  </li>
);
