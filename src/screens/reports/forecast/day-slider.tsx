import AddIcon from '@mui/icons-material/AddCircleOutlined';
import RemoveIcon from '@mui/icons-material/RemoveCircleOutlined';
import IconButton from '@mui/material/IconButton';
import Slider from '@mui/material/Slider';
import { rounded } from '../../../platform/statistics';

const step = 0.05;
const [lowest, highest] = [1, 5];

interface SliderInputs {
  label: string;
  /** What the slider is about, for those who hear only its name. */
  name: string;
  value: number;
  change: (value: number) => void;
}

/** An expected average answer. The buttons move it by the smallest step. */
export function DaySlider({ label, name, value, change }: SliderInputs) {
  const move = (by: number) => {
    const moved = rounded(value + by, 2);
    // A team without answers begins at 0, from where there is only the way up.
    if (by > 0 ? moved <= highest : moved >= lowest) change(moved);
  };
  return (
    <div className="day-slider">
      <p>
        {label}
        <strong>{value}</strong>
      </p>
      <IconButton color="primary" aria-label={`${name}, ${label}: less`} onClick={() => move(-step)}>
        <RemoveIcon />
      </IconButton>
      <Slider
        aria-label={`${name}, ${label}`}
        min={lowest}
        max={highest}
        step={step}
        value={value}
        onChange={(_, moved) => change(Number(moved))}
      />
      <IconButton color="primary" aria-label={`${name}, ${label}: more`} onClick={() => move(step)}>
        <AddIcon />
      </IconButton>
    </div>
  );
}
