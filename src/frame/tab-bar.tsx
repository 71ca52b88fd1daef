import BottomNavigation from '@mui/material/BottomNavigation';
import BottomNavigationAction from '@mui/material/BottomNavigationAction';
import Paper from '@mui/material/Paper';
import { type ReactNode, useState } from 'react';
import { router } from './navigation';

export interface Tab {
  index: number;
  label: string;
  icon: ReactNode;
  path: () => string;
}

interface TabBarInputs {
  tabs: readonly Tab[];
  /** An index without a tab highlights none. */
  selectedIndex: number | undefined;
}

/** The tabs below a screen. The tapped one is highlighted before its screen is there. */
export function TabBar({ tabs, selectedIndex }: TabBarInputs) {
  const [tapped, setTapped] = useState<number>();
  const highlighted = tapped ?? selectedIndex;
  const choose = ({ index, path }: Tab) => {
    setTapped(index);
    afterDrawing(() => {
      router.go(path());
      setTapped(undefined);
    });
  };
  return (
    <Paper elevation={3} square component="nav" className="app__tabs">
      <BottomNavigation showLabels value={highlighted ?? false}>
        {tabs.map((tab) => (
          <BottomNavigationAction
            key={tab.index}
            value={tab.index}
            label={tab.label}
            icon={tab.icon}
            aria-current={tab.index === highlighted ? 'page' : undefined}
            onClick={() => choose(tab)}
          />
        ))}
      </BottomNavigation>
    </Paper>
  );
}

const afterDrawing = (work: () => void) => requestAnimationFrame(() => setTimeout(work));
