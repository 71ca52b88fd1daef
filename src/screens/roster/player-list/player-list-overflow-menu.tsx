/*
 * Offers a menu that orders a list of players and leads to the forms that add to it. The chosen
 * order isn't kept here: a tap writes it into the address, and the ticked entry follows sortType,
 * which whoever shows the menu has to pass in again.
 */
import LibraryAddIcon from '@mui/icons-material/LibraryAdd';
import MoreHorizIcon from '@mui/icons-material/MoreHoriz';
import PersonAddIcon from '@mui/icons-material/PersonAdd';
import RadioButtonCheckedIcon from '@mui/icons-material/RadioButtonChecked';
import RadioButtonUncheckedIcon from '@mui/icons-material/RadioButtonUnchecked';
import Divider from '@mui/material/Divider';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListSubheader from '@mui/material/ListSubheader';
import MenuItem from '@mui/material/MenuItem';
import { goTo, router } from '../../../frame/navigation';
import { MenuButton } from '../../../ui/overflow-menu';

interface MenuInputs {
  dotColor?: string;
  sortType: string;
  /**
   * A team's list can get a new player from here; a group's offers the weights alone.
   */
  listType: 'team' | 'group';
}

/**
 * The keys go into the address and are compared with sortType, so both sides must spell them
 * alike. The values are what the menu says.
 */
const orders = { alphaNumeric: 'A-Z', playerHealth: 'Status' };

/** Keeps the rest of the address, and adds no step back. */
function sortBy(sort: string): void {
  const { path, query } = router.place;
  const next = new URLSearchParams(query);
  // Takes the place of an earlier order and leaves the rest: a=1&sort=alphaNumeric becomes
  // a=1&sort=playerHealth.
  next.set('sort', sort);
  router.replace(`${path}?${next}`);
}

/** How a list of players is ordered, and what can be added to it. */
export function PlayerListOverflowMenu({ dotColor = 'inherit', sortType, listType }: MenuInputs) {
  return (
    <MenuButton icon={<MoreHorizIcon />} color={dotColor}>
      <ListSubheader>SORT BY:</ListSubheader>
      {Object.entries(orders).map(([sort, label]) => (
        <MenuItem key={sort} role="menuitemradio" aria-checked={sort === sortType} onClick={() => sortBy(sort)}>
          <ListItemIcon>
            {sort === sortType ? <RadioButtonCheckedIcon color="primary" /> : <RadioButtonUncheckedIcon />}
          </ListItemIcon>
          {label}
        </MenuItem>
      ))}
      <Divider />
      {listType === 'team' && (
        <MenuItem onClick={() => goTo('ADD_PLAYER')}>
          <ListItemIcon>
            <PersonAddIcon />
          </ListItemIcon>
          Add Player
        </MenuItem>
      )}
      <MenuItem onClick={() => goTo('ADD_MULTIPLE_PLAYER_WEIGHTS')}>
        <ListItemIcon>
          <LibraryAddIcon />
        </ListItemIcon>
        Quick-Add Player Weights
      </MenuItem>
    </MenuButton>
  );
}
