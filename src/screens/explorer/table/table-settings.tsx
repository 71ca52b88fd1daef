/*
 * Draws a drawer at the right with a switch for each column it is given, hidden ones included, and
 * buttons to save or cancel. It keeps no state: a switch reports a column's id and its new
 * position, and shows the change once new `settings` come in. Being persistent, it lays no
 * backdrop over the table, so columns can still be dragged.
 */
import Button from '@mui/material/Button';
import Drawer from '@mui/material/Drawer';
import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';
import type { TableColumnRecord } from './table-utils';

interface TableSettingsInputs {
  /** Copies: the table changes when they are saved. */
  settings: readonly TableColumnRecord[];
  /**
   * `visible` is the position after the tap, so it can be stored as it is.
   */
  changeColumnVisibility: (columnId: string, visible: boolean) => void;
  saveSettings: () => void;
  hideSettings: () => void;
}

/** Which columns a table shows. It stands beside the table, whose columns can be moved meanwhile. */
export const TableSettings = (of: TableSettingsInputs) => (
  <Drawer
    variant="persistent"
    anchor="right"
    open
    slotProps={{ paper: { className: 'table-settings', role: 'dialog', 'aria-label': 'Settings' } }}
  >
    <h2>Settings</h2>
    <div className="table-settings__head">
      <span>Name</span>
      <span>Visibility</span>
    </div>
    <div className="table-settings__columns">
      {of.settings.map(({ _id, label, visible }) => (
        <FormControlLabel
          key={_id}
          label={label}
          labelPlacement="start"
          title="Click to change visibility of this column"
          className={visible ? undefined : 'table-settings__hidden'}
          control={<Switch checked={visible} onChange={(_, shown) => of.changeColumnVisibility(_id, shown)} />}
        />
      ))}
    </div>
    <Button variant="contained" fullWidth onClick={of.saveSettings}>
      Save Changes
    </Button>
    <Button fullWidth onClick={of.hideSettings}>
      Cancel
    </Button>
  </Drawer>
);
