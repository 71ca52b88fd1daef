import { colors as shared } from '../model/colors';

/** The palette of the screens. On a dark ground, as in the system's high contrast, dark grey would be lost. */
export const colors = { ...shared, orange: '#FFA500', darkgrey: `var(--darkgrey, ${shared.darkgrey})` } as const;

export { getPercentageColor, getPercentageColorKey } from '../model/colors';
