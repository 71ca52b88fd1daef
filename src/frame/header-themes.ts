/** How the header of a screen looks: plain, on the screens of one group, or while something is live. */
export interface HeaderThemeRecord {
  background: string;
  /** Of the title and the icons. */
  color: string;
}

export const headerThemes = {
  light: { background: 'var(--card)', color: 'var(--ink)' },
  dark: { background: 'var(--night)', color: 'white' },
  live: { background: 'var(--accent-deep)', color: 'white' },
} as const satisfies Record<string, HeaderThemeRecord>;

export type HeaderThemeName = keyof typeof headerThemes;
