/** Dark, middle and light of one blue: series that a grey printer tells apart too. Red, yellow and green are for status. */
const tones = ['#00759C', '#00A3DA', '#99DAF0'] as const;

/** As many as there are series, the first the darkest. */
export const seriesTones = (count: number): readonly string[] => (count === 2 ? [tones[0], tones[2]] : tones);
