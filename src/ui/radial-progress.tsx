import { colors } from './colors';
import { Ring } from './kit/figures';

interface RadialInputs {
  /** The id of its element. */
  graphId?: string;
  percentage?: number;
  /** In pixels, as is the width of the ring. */
  size?: number;
  dataline?: number;
  color?: string;
  /** There was nothing to measure. */
  isMissing?: boolean;
  /** What is measured, for those who hear it. */
  label?: string;
}

/** A large percentage as a ring. Also 0 has its point on it. */
export const RadialProgress = (inputs: RadialInputs) => {
  const { graphId, percentage = 25, size = 220, dataline = 15, color = colors.blue, isMissing, label } = inputs;
  return (
    <div id={graphId}>
      <Ring
        percentage={isMissing ? 0 : percentage || 0.1}
        text={isMissing ? 'N/A' : `${Math.round(percentage)}%`}
        size={size}
        width={dataline}
        color={color}
        label={label}
        letters={(60 * size) / 220}
      />
    </div>
  );
};
