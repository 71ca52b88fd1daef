import ArrowBackIcon from '@mui/icons-material/ArrowBack';
import MenuIcon from '@mui/icons-material/Menu';
import { type CSSProperties, type ReactNode, useEffect } from 'react';
import { headerThemes } from './header-themes';
import { router } from './navigation';
import { page } from './page';
import { EmptyHeaderIcon, HeaderButton } from './slot';

interface BarInputs {
  title?: ReactNode;
  left?: ReactNode;
  right?: ReactNode;
  onTitleTap?: () => void;
  className?: string;
  style?: CSSProperties;
}

const product = 'Brovik';

/** The bar at the top of a screen. Its title is the browser's too. */
export function Bar({ title, left, right, onTitleTap, className = '', style }: BarInputs) {
  useEffect(() => {
    if (typeof title !== 'string' || !title) return undefined;
    document.title = `${title} · ${product}`;
    return () => {
      document.title = product;
    };
  }, [title]);
  return (
    <header className={`app__header ${className}`} style={{ ...headerThemes.light, ...style }}>
      {left ?? <EmptyHeaderIcon />}
      <h1 className="app__header-title">
        {onTitleTap ? (
          <button type="button" onClick={onTitleTap}>
            {title}
          </button>
        ) : (
          title
        )}
      </h1>
      {right ?? <EmptyHeaderIcon />}
    </header>
  );
}

export const BackArrow = ({ backFunc = () => router.back() }: { backFunc?: (() => void) | undefined }) => (
  <HeaderButton label="Back" onTouchTap={backFunc}>
    <ArrowBackIcon />
  </HeaderButton>
);

/** Opens the drawer. */
export const MenuButton = () => (
  <HeaderButton label="Menu" onTouchTap={page.openDrawer}>
    <MenuIcon />
  </HeaderButton>
);
