import Button from '@mui/material/Button';
import Drawer from '@mui/material/Drawer';
import FormControlLabel from '@mui/material/FormControlLabel';
import Switch from '@mui/material/Switch';
import type { TableColumnRecord } from './table-utils';

interface TableSettingsInputs {
  /** Copies: the table changes when they are saved. Without any the settings are closed. */
  settings: readonly TableColumnRecord[] | undefined;
  changeColumnVisibility: (columnId: string, visible: boolean) => void;
  saveSettings: () => void;
  hideSettings: () => void;
}

/** Which columns a table shows. It stands beside the table, whose columns can be moved meanwhile. */
export const TableSettings = ({
  settings,
  changeColumnVisibility,
  saveSettings,
  hideSettings,
}: TableSettingsInputs) => (
  <Drawer
    variant="persistent"
    anchor="right"
    open={settings !== undefined}
    slotProps={{ paper: { className: 'table-settings', role: 'dialog', 'aria-label': 'Settings' } }}
  >
    {settings && (
      <>
        <h2>Settings</h2>
        <div className="table-settings__head">
          <span>Name</span>
          <span>Visibility</span>
        </div>
        <div className="table-settings__columns">
          {settings.map(({ _id, label, visible }) => (
            <FormControlLabel
              key={_id}
              label={label}
              labelPlacement="start"
              title="Click to change visibility of this column"
              className={visible ? undefined : 'table-settings__hidden'}
              control={<Switch checked={visible} onChange={(_, shown) => changeColumnVisibility(_id, shown)} />}
            />
          ))}
        </div>
        <Button variant="contained" fullWidth onClick={saveSettings}>
          Save Changes
        </Button>
        <Button fullWidth onClick={hideSettings}>
          Cancel
        </Button>
      </>
    )}
  </Drawer>
);
