import MoreVertIcon from '@mui/icons-material/MoreVert';
import IconButton from '@mui/material/IconButton';
import Menu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useState } from 'react';
import { goTo } from '../../../frame/navigation';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { exportActions, perform, reportActions } from '../session-actions';

interface OptionsInputs {
  teamSession: TeamSessionDoc;
  onRefresh: () => void;
}

/** What a coach can do with a session of the list. */
export function TeamSessionCardOptions({ teamSession, onRefresh }: OptionsInputs) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const { _id: teamSessionId, completedAt } = teamSession;
  const edit = () => goTo(completedAt ? 'TEAM_SESSION_EDIT_WITH_TAGS' : 'TEAM_SESSION_EDIT', { teamSessionId });
  const shared = [...reportActions, ...exportActions].map((action) => ({
    text: action.text,
    run: (): void => void perform(action, teamSession),
  }));
  const entries = [
    ...shared.toSpliced(1, 0, { text: 'Edit Session', run: edit }),
    { text: 'Refresh Data', run: onRefresh },
  ];
  return (
    <>
      <IconButton aria-label="More" aria-haspopup="menu" onClick={({ currentTarget }) => setAnchor(currentTarget)}>
        <MoreVertIcon />
      </IconButton>
      <Menu anchorEl={anchor} open={anchor !== null} onClose={() => setAnchor(null)}>
        {entries.map(({ text, run }) => (
          <MenuItem
            key={text}
            onClick={() => {
              setAnchor(null);
              run();
            }}
          >
            {text}
          </MenuItem>
        ))}
      </Menu>
    </>
  );
}
