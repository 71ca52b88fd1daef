/*
 * Draws a settings panel in which entries are shown, hidden and, where the owner allows it, moved.
 * It holds no entries itself: each switch or arrow calls the owner, which passes changed entries
 * back in. The drawer is open for as long as it is rendered, so the owner closes it by no longer
 * rendering it, after saving or cancelling.
 */
import DownIcon from '@mui/icons-material/KeyboardArrowDown';
import UpIcon from '@mui/icons-material/KeyboardArrowUp';
import Button from '@mui/material/Button';
import Drawer from '@mui/material/Drawer';
import FormControlLabel from '@mui/material/FormControlLabel';
import IconButton from '@mui/material/IconButton';
import Switch from '@mui/material/Switch';
import { usePanel } from '../../ui/kit/layer';
import './layout-settings.css';

/**
 * `CustomizablePane` is one such owner: it keeps a draft apart from the content on screen and
 * passes the draft's entries in here.
 */
interface LayoutSettingsInputs {
  /** What the entries are, such as "column". */
  of: string;
  /** Copies: the screen changes when they are saved. */
  entries: readonly { id: string; label: string; visible: boolean }[];
  /**
   * Gets the new state, not a request to flip the old one.
   */
  changeVisibility: (id: string, visible: boolean) => void;
  /** Up, or down. Without it the order isn't set here. */
  move?: (index: number, by: -1 | 1) => void;
  /**
   * Gets no entries, because the owner already has the changed ones.
   */
  save: () => void;
  /**
   * Has to drop the changed copies and take the panel away.
   */
  cancel: () => void;
}

/** What of a table or of the panes is shown. It stands beside them, and they can be changed meanwhile. */
export function LayoutSettings({ of, entries, changeVisibility, move, save, cancel }: LayoutSettingsInputs) {
  // The hook gets the same `cancel` as the button. What it returns is spread into the paper first,
  // so the class, role and label set below win over its own.
  const panel = usePanel<HTMLDivElement>(cancel);
  return (
    <Drawer
      variant="persistent"
      anchor="right"
      open
      slotProps={{ paper: { ...panel, className: 'layout-settings', role: 'dialog', 'aria-label': 'Settings' } }}
    >
      <h2>Settings</h2>
      <div className="layout-settings__head">
        <span>Name</span>
        <span>Visibility</span>
        {move && <span>Position</span>}
      </div>
      <div className="layout-settings__entries">
        {entries.map(({ id, label, visible }, index) => (
          <div key={id} className={visible ? undefined : 'layout-settings__hidden'}>
            <FormControlLabel
              label={label}
              labelPlacement="start"
              title={`Click to change visibility of this ${of}`}
              control={<Switch checked={visible} onChange={(_, shown) => changeVisibility(id, shown)} />}
            />
            {move && (
              <>
                <IconButton aria-label={`${label} up`} disabled={index === 0} onClick={() => move(index, -1)}>
                  <UpIcon />
                </IconButton>
                <IconButton
                  aria-label={`${label} down`}
                  disabled={index === entries.length - 1}
                  onClick={() => move(index, 1)}
                >
                  <DownIcon />
                </IconButton>
              </>
            )}
          </div>
        ))}
      </div>
      <Button variant="contained" fullWidth onClick={save}>
        Save Changes
      </Button>
      <Button fullWidth onClick={cancel}>
        Cancel
      </Button>
    </Drawer>
  );
}
