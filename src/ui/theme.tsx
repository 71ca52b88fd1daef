/*
 * Turns a short description of font and main colour into a full Material UI theme, and puts it
 * around the whole app or around single screens. Both ways go through the same builder, so a
 * change to the component styles there reaches them both.
 */
import { createTheme, ThemeProvider } from '@mui/material/styles';
import type { ComponentType, ReactNode } from 'react';
import { colors } from './colors';

export interface ThemeDescription {
  fontFamily: string;
  primaryColor: string;
}

export const BASE_THEME: ThemeDescription = { fontFamily: 'NunitoSans-Regular', primaryColor: colors.blue };

const themeOf = ({ fontFamily, primaryColor }: ThemeDescription) =>
  createTheme({
    palette: { primary: { main: primaryColor, contrastText: '#fff' }, error: { main: colors.red } },
    typography: { fontFamily: `${fontFamily}, sans-serif`, fontWeightMedium: 400, fontWeightBold: 400 },
    components: {
      MuiButtonBase: {
        styleOverrides: { root: { '&.Mui-focusVisible': { outline: '2px solid #007fab', outlineOffset: -2 } } },
      },
      MuiButton: { styleOverrides: { root: { fontFamily: 'NunitoSans-Bold, sans-serif', textTransform: 'none' } } },
      MuiTextField: { defaultProps: { variant: 'standard', fullWidth: true, margin: 'dense' } },
    },
  });

/** Gives screens the look of a theme: `Theme()(Screen, inputs)` is the screen inside it, with these inputs fixed. */
export function Theme(description = BASE_THEME) {
  // Built once for each call of `Theme` and shared by the screens wrapped with its result.
  const theme = themeOf(description);
  // Wrap a screen outside of rendering: each call makes a new component type, and React would
  // mount the screen anew and drop its state.
  return <Inputs extends object>(Screen: ComponentType<Inputs>, fixed: Partial<Inputs> = {}) =>
    function Themed(inputs: Inputs) {
      // The fixed inputs are spread last, so they win over what the caller passes.
      return (
        <ThemeProvider theme={theme}>
          <Screen {...inputs} {...fixed} />
        </ThemeProvider>
      );
    };
}

const baseTheme = themeOf(BASE_THEME);

/** The look of the whole app. */
export const AppTheme = ({ children }: { children: ReactNode }) => (
  <ThemeProvider theme={baseTheme}>{children}</ThemeProvider>
);
