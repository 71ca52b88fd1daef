import { colors as shared } from '../model/colors';

/** The palette of the screens. */
export const colors = { ...shared, orange: '#FFA500' } as const;

export { getPercentageColor, getPercentageColorKey } from '../model/colors';
