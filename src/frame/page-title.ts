import { type ReactNode, type RefObject, useEffect, useLayoutEffect } from 'react';
import { masterController } from './master-controller';

const product = 'Brovik';

const show = (title: string | undefined) => {
  document.title = title ? `${title} · ${product}` : product;
};

/** Names the browser's tab, for pages without a bar. */
export function usePageTitle(title: string | undefined): void {
  useEffect(() => show(title), [title]);
}

/** Names it as a heading does, whose text may come only later, such as the name of a player. */
export function useHeadingAsTitle(heading: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const { current } = heading;
    if (!current) return undefined;
    const read = () => show(current.textContent.trim());
    read();
    const watcher = new MutationObserver(read);
    watcher.observe(current, { childList: true, characterData: true, subtree: true });
    return () => watcher.disconnect();
  }, [heading]);
}

/** Names the header after what the screen shows, such as a player who has just arrived. */
export function useHeaderTitle(title: ReactNode): void {
  // At once: a moment later the visitor may be on the next screen, which has a name of its own.
  useLayoutEffect(() => {
    masterController.plugins.header.title = title;
  }, [title]);
}
