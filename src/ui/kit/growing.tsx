import { type ReactNode, useEffect, useRef, useState } from 'react';

/**
 * A long list that is drawn as far as somebody has scrolled. `end` stands below it. So many entries as a `step` are drawn at
 * first, and again each time that the end comes into sight.
 */
export function useGrowing<Entry>(entries: readonly Entry[], step = 12): { shown: readonly Entry[]; end: ReactNode } {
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
  }, [count, hasMore, step]);
  return { shown: entries.slice(0, count), end: hasMore && <div ref={mark} /> };
}
