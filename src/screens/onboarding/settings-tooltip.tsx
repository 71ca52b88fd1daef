import CloseIcon from '@mui/icons-material/Close';
import IconButton from '@mui/material/IconButton';
import './onboarding.css';

/** Points a new coach at the tab "Settings". The team summary shows it until somebody closes it. */
export const SettingsTooltip = ({ onDismiss }: { onDismiss: () => void }) => (
  <aside className="settings-tooltip" aria-label="Settings">
    <h2>Settings</h2>
    <p>
      There are more survey preferences that you can edit here in the "Settings" tab. You can also create different
      groups of players to send surveys and announcements to, and add more coaches.
    </p>
    <IconButton color="inherit" aria-label="Close" className="settings-tooltip__close" onClick={onDismiss}>
      <CloseIcon />
    </IconButton>
  </aside>
);
