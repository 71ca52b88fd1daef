import ButtonBase from '@mui/material/ButtonBase';
import useMediaQuery from '@mui/material/useMediaQuery';
import type { CSSProperties, ReactNode } from 'react';
import './kit.css';

/** Whether there is room for columns. What only moves or changes its size is up to the style sheet. */
export const useWide = () => useMediaQuery('(min-width: 1000px)', { noSsr: true });

interface TapInputs {
  className: string;
  id?: string | undefined;
  style?: CSSProperties | undefined;
  onTouchTap?: (() => void) | undefined;
  /** Of a box that shows more of itself when it is tapped. */
  isOpen?: boolean;
  children: ReactNode;
}

/** A box that is tapped as a whole, by keyboard too, when it leads somewhere. Then it holds no other button. */
export const Tap = ({ className, id, style, onTouchTap, isOpen, children }: TapInputs) =>
  onTouchTap ? (
    <ButtonBase component="div" id={id} className={className} style={style} aria-expanded={isOpen} onClick={onTouchTap}>
      {children}
    </ButtonBase>
  ) : (
    <section id={id} className={className} style={style}>
      {children}
    </section>
  );
