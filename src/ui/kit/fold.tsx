/*
 * Draws a heading button and, while open, the content below it. The caller holds the open state
 * and flips it in `toggle`; closed children are not rendered, so state inside them is lost on
 * closing.
 */
import ExpandLessIcon from '@mui/icons-material/ExpandLess';
import ExpandMoreIcon from '@mui/icons-material/ExpandMore';
import type { ReactNode } from 'react';
import './kit.css';

interface FoldInputs {
  title: ReactNode;
  count?: ReactNode;
  isOpen: boolean;
  toggle: () => void;
  children: ReactNode;
}

/** A section that opens by a tap on its heading. */
export const Fold = ({ title, count, isOpen, toggle, children }: FoldInputs) => (
  <section>
    <button type="button" className="section-bar fold" aria-expanded={isOpen} onClick={toggle}>
      <span>{title}</span>
      <span>
        {count}
        {isOpen ? <ExpandLessIcon /> : <ExpandMoreIcon />}
      </span>
    </button>
    {isOpen && children}
  </section>
);
