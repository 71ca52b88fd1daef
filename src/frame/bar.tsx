import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import MenuIcon from '@mui/icons-material/Menu';
import { type CSSProperties, type ReactNode, useRef } from 'react';
import { pageHistory } from '../platform/page-history.client';
import { router } from './navigation';
import { page } from './page';
import { useHeadingAsTitle } from './page-title';
import { EmptyHeaderIcon, HeaderButton } from './slot';

interface BarInputs {
  title?: ReactNode;
  /** A second line, such as the team that the screen is about. */
  under?: ReactNode;
  left?: ReactNode;
  right?: ReactNode;
  onTitleTap?: () => void;
  className?: string;
  style?: CSSProperties;
}

/** The bar at the top of a screen. Its title is the browser's too. */
export function Bar({ title, under, left, right, onTitleTap, className = '', style }: BarInputs) {
  const heading = useRef<HTMLHeadingElement>(null);
  useHeadingAsTitle(heading);
  const lines = under ? <TwoLines first={title} second={under} /> : title;
  return (
    <header className={`app__header ${className}`.trim()} style={style}>
      {left ?? <EmptyHeaderIcon />}
      <h1 ref={heading} className="app__header-title">
        {onTitleTap ? (
          <button type="button" onClick={onTitleTap}>
            {lines}
          </button>
        ) : (
          lines
        )}
      </h1>
      {right ?? <EmptyHeaderIcon />}
    </header>
  );
}

/** A title with a smaller line below it. */
export const TwoLines = ({ first, second }: { first: ReactNode; second: ReactNode }) => (
  <>
    <span>{first}</span> <small>{second}</small>
  </>
);

export const BackArrow = ({ backFunc = () => router.back() }: { backFunc?: (() => void) | undefined }) => (
  <HeaderButton label="Back" onTouchTap={() => pageHistory.leave(backFunc)}>
    <ArrowBackIcon />
  </HeaderButton>
);

/** Opens the drawer. */
export const MenuButton = () => (
  <HeaderButton label="Menu" onTouchTap={page.openDrawer}>
    <MenuIcon />
  </HeaderButton>
);
