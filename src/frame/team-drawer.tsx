/*
 * Draws the side drawer in which a coach switches teams, opens the profile or feedback, and signs
 * out. The team list acts as one radio group: the current team is the checked entry, arrow keys
 * only move the focus, and a tap or the entry's own key press chooses. Choosing is handed to the
 * caller's `switchTeam`, while the other items go through the router to paths that the caller
 * supplies. Buttons to add and edit teams appear for a head coach alone.
 */
import AddIcon from '@mui/icons-material/Add';
import FeedbackIcon from '@mui/icons-material/Chat';
import EditIcon from '@mui/icons-material/Edit';
import ExitToAppIcon from '@mui/icons-material/ExitToApp';
import PersonIcon from '@mui/icons-material/Person';
import CheckedIcon from '@mui/icons-material/RadioButtonChecked';
import UncheckedIcon from '@mui/icons-material/RadioButtonUnchecked';
import Divider from '@mui/material/Divider';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import ListSubheader from '@mui/material/ListSubheader';
import { observer } from 'mobx-react-lite';
import type { KeyboardEvent } from 'react';
import { OtherCoaches } from '../model/coaches/other-coaches.client';
import { users } from '../model/people/records.client';
import { Team } from '../model/roster/team.client';
import { account } from '../platform/server.client';
import { signOutCoach } from './coach-session';
import { AppDrawer, DrawerItem } from './drawer';
import { router } from './navigation';
import { page } from './page';

interface TeamDrawerInputs {
  /** Where this drawer's items lead. */
  paths: { addTeam: string; editTeam: (teamId: string) => string; profile: string; feedback: string };
  /**
   * Also called when the coach taps the team that is current already, so it has to cope with the
   * same id.
   */
  switchTeam: (teamId: string) => void;
}

/**
 * The arrow keys lead from one team to the next. They choose none: that changes the whole page, and takes a key of its own.
 */
function stepWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
  if (!step) return;
  // Keeps the arrow from scrolling the drawer as well. Other keys have returned before this, so
  // Tab, Enter and Space keep their usual effect.
  event.preventDefault();
  // Only the team entries have this role, so the arrows pass over the edit buttons between them.
  // They come in the order in which they are drawn.
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')];
  const at = entries.findIndex((entry) => entry.matches(':focus'));
  // Wraps at both ends. With three teams, Down on the last gives 3 % 3 = 0, the first; Up on the
  // first gives -1, which `at` reads as the last. If the focus is on a button of the list, `at` is
  // -1 and Down leads to the first team.
  entries.at((at + step) % entries.length)?.focus();
}

/** The coach's drawer: the teams to switch between, the own profile, and the way out. */
export const TeamDrawer = observer(function TeamDrawer({ paths, switchTeam }: TeamDrawerInputs) {
  // The record may be absent, hence the optional steps below. An empty last name gives way to the
  // username too.
  const user = users().get(account.userId);
  const isHead = !OtherCoaches.isOtherCoach(account.userId);
  // Decides the check mark, the colour and the tab stop of each entry. Only the current team can
  // be reached with Tab; the arrows lead from there to the others.
  const current = Team.getCurrentTeamId();
  // Returns a handler instead of going at once: called directly in the markup, it would navigate
  // while the drawer is being drawn.
  const leave = (path: string) => () => router.go(path);
  return (
    <AppDrawer>
      <p className="app__coach-name">Coach {user?.profile?.lastName || user?.username}</p>
      <Divider />
      <List
        role="radiogroup"
        aria-label="Team"
        onKeyDown={stepWithArrows}
        subheader={
          <ListSubheader sx={{ display: 'flex', justifyContent: 'space-between', alignItems: 'center' }}>
            Team
            {isHead && (
              <IconButton aria-label="Add team" onClick={leave(paths.addTeam)}>
                <AddIcon />
              </IconButton>
            )}
          </ListSubheader>
        }
      >
        {Team.getTeamsForCoach({ coachId: account.userId }).map(({ _id, teamName }) => (
          <ListItem
            key={_id}
            disablePadding
            secondaryAction={
              isHead && (
                <IconButton edge="end" aria-label={`Edit ${teamName}`} onClick={leave(paths.editTeam(_id))}>
                  <EditIcon sx={{ fontSize: 16 }} />
                </IconButton>
              )
            }
          >
            <ListItemButton
              role="radio"
              aria-checked={_id === current}
              tabIndex={_id === current ? 0 : -1}
              onClick={() => {
                switchTeam(_id);
                page.closeDrawer();
              }}
            >
              <ListItemIcon sx={{ minWidth: 44, color: _id === current ? 'var(--accent-deep)' : undefined }}>
                {_id === current ? <CheckedIcon /> : <UncheckedIcon />}
              </ListItemIcon>
              <ListItemText primary={teamName || '(no name)'} sx={{ overflowWrap: 'anywhere' }} />
            </ListItemButton>
          </ListItem>
        ))}
      </List>
      <Divider />
      <List>
        <DrawerItem icon={<PersonIcon />} text="Edit Profile" onTouchTap={leave(paths.profile)} />
        <DrawerItem icon={<FeedbackIcon />} text="Feedback" onTouchTap={leave(paths.feedback)} />
        <DrawerItem
          icon={<ExitToAppIcon />}
          text="Logout"
          onTouchTap={() => {
            // Started before the move to the home path, which doesn't wait for anything that the
            // call may return.
            signOutCoach();
            router.go('/');
          }}
        />
      </List>
    </AppDrawer>
  );
});
