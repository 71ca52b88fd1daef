import KeyboardArrowDownIcon from '@mui/icons-material/KeyboardArrowDown';
import KeyboardArrowUpIcon from '@mui/icons-material/KeyboardArrowUp';
import IconButton from '@mui/material/IconButton';

interface PlaceInputs {
  of: string;
  /** From 0. */
  sequence: number;
  /** One place up (-1) or down (1). */
  move: (by: number) => void;
}

/** Where a drill stands in the session, and the way to another place. */
export const PlaceField = ({ of, sequence, move }: PlaceInputs) => (
  <div className="place">
    <IconButton aria-label={`Move up, ${of}`} onClick={() => move(-1)}>
      <KeyboardArrowUpIcon />
    </IconButton>
    {sequence + 1}
    <IconButton aria-label={`Move down, ${of}`} onClick={() => move(1)}>
      <KeyboardArrowDownIcon />
    </IconButton>
  </div>
);
