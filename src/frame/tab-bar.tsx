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
    <nav className="app__tabs">
      {tabs.map((tab) => (
        <button
          type="button"
          key={tab.index}
          aria-current={tab.index === highlighted ? 'page' : undefined}
          onClick={() => choose(tab)}
        >
          {tab.icon}
          {tab.label}
        </button>
      ))}
    </nav>
  );
}

const afterDrawing = (work: () => void) => requestAnimationFrame(() => setTimeout(work));
