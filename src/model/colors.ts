/** The colours of chart series and health values. */
export const colors = {
  white: '#fff',
  red: '#F34833',
  yellow: '#FFC539',
  green: '#15BF81',
  blue: '#00A3DA',
  grey: '#9a9a9d',
  lightgrey: 'lightgrey',
  darkgrey: '#4e4e4f',
  mediumgrey: '#676769',
} as const;

/** Below 40 per cent red, up to and with 60 yellow, else green. */
export function getPercentageColorKey(percentage: number): 'red' | 'yellow' | 'green' {
  if (percentage < 40) return 'red';
  return percentage <= 60 ? 'yellow' : 'green';
}

export const getPercentageColor = (percentage: number): string => colors[getPercentageColorKey(percentage)];
