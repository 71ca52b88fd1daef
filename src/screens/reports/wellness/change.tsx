/** Green and red only underline the word beside it. */
export const Change = ({ percent, isUp }: { percent: number; isUp: boolean }) => (
  <b className={isUp ? 'wellness-week__up' : 'wellness-week__down'}>{percentText(Math.abs(percent))}</b>
);

/** What there is nothing to divide by is a dash. */
export const percentText = (percent: number) => (Number.isFinite(percent) ? `${percent}%` : '–');
