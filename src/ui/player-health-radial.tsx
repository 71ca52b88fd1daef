/*
 * Draws a titled ring for a percentage and, beneath it, the signed change, with a colour for each
 * picked by thresholds. Absent numbers count as 0 for the drawing, while the raw percentage
 * decides whether the ring is marked as missing.
 */
import type { ReactNode } from 'react';
import { RadialProgress } from './radial-progress';

interface HealthInputs {
  title?: ReactNode;
  id?: string;
  percentage?: number | undefined;
  /** How far it is from the usual, in per cent. */
  percentageChange?: number | undefined;
}

/**
 * The bounds belong to the better colour: 85 is green, 84 and 65 are yellow, 64 is red.
 */
const ringColor = (percentage: number) => {
  if (percentage >= 85) return 'var(--green)';
  return percentage >= 65 ? 'var(--yellow)' : 'var(--red)';
};

/**
 * The lower bound belongs to red: -14 is yellow, -15 is red.
 */
const changeColor = (change: number) => {
  if (change > 0) return 'var(--green-deep)';
  return change > -15 ? 'var(--yellow-deep)' : 'var(--red-deep)';
};

/** How well a player is, and whether that is better or worse than usual. */
export function PlayerHealthRadial({ title, id, percentage, percentageChange }: HealthInputs) {
  // A missing change becomes 0, which hides the text below.
  const [share, change] = [percentage || 0, percentageChange || 0];
  return (
    <div style={{ display: 'grid', justifyItems: 'center', gap: 4 }}>
      <strong style={{ color: 'var(--soft)' }}>{title}</strong>
      <RadialProgress
        graphId={id}
        percentage={share}
        isMissing={percentage === undefined}
        size={60}
        dataline={5}
        color={ringColor(share)}
      />
      <strong style={{ minHeight: '1.5em', color: changeColor(change) }}>
        {change !== 0 && `${change > 0 ? '+' : ''}${change}%`}
      </strong>
    </div>
  );
}
