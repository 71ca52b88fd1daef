import { type ReactNode, useEffect, useRef, useState } from 'react';

/** So many entries are drawn at first, and again each time that their end comes into sight. */
const step = 12;

/** A long list that is drawn as far as somebody has scrolled. `end` stands below it. */
export function useGrowing<Entry>(entries: readonly Entry[]): { shown: readonly Entry[]; end: ReactNode } {
  const [count, setCount] = useState(step);
  const mark = useRef<HTMLDivElement>(null);
  const hasMore = count < entries.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: an end that is still in sight tells so only anew
  useEffect(() => {
    const { current } = mark;
    if (!current) return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setCount((before) => before + step),
      { rootMargin: '600px' },
    );
    observer.observe(current);
    return () => observer.disconnect();
  }, [count, hasMore]);
  return { shown: entries.slice(0, count), end: hasMore && <div ref={mark} /> };
}
