import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import './sheets.css';

interface SheetsInputs {
  /** Tells a single sheet on a wall from others. */
  name: ReactNode;
  /** Letter size lying down. */
  isAcross?: boolean;
  /** What each sheet holds. */
  sheets: readonly ReactNode[];
  /** They are only the frame of a report that isn't there. */
  isEmpty?: boolean;
}

/**
 * A report on sheets of paper. A window that is wide enough shows them as they print; a narrower one shows what they hold
 * below each other. The server's printer waits for `data-whole`.
 */
export function ReportSheets({ name, isAcross = false, sheets, isEmpty }: SheetsInputs) {
  const area = useRef<HTMLElement>(null);
  const [isWhole, setWhole] = useState(false);
  const isOnPaper = usePaper(isAcross ? 1056 : 816);
  useEffect(() => {
    let isLeft = false;
    lettersAreHere().then(() => !isLeft && setWhole(true));
    return () => {
      isLeft = true;
    };
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has no room depends on the letters and on the paper
  useLayoutEffect(() => fitSheets(area.current), [isWhole, isOnPaper]);
  const look = ['report', isAcross && 'report--across', isOnPaper && 'report--on-paper'];
  return (
    <article
      ref={area}
      id="pdf-content-area"
      className={look.filter(Boolean).join(' ')}
      data-whole={isWhole && !isEmpty ? '' : undefined}
      data-failed={isWhole && isEmpty ? '' : undefined}
    >
      {sheets.map((sheet, index) => (
        // Charts measure their room anew when they come onto paper.
        // biome-ignore lint/suspicious/noArrayIndexKey: a sheet is its number
        <section key={`${index} ${isOnPaper}`} className="sheet">
          <div className="sheet__content">{sheet}</div>
          <footer className="sheet__foot">
            <span>{name}</span>
            {sheets.length > 1 && (
              <span>
                Page {index + 1} of {sheets.length}
              </span>
            )}
          </footer>
        </section>
      ))}
    </article>
  );
}

/** What stands in place of a report that can't be shown. The server's printer gives up when it sees `data-failed`. */
export const NoReport = ({ children }: { children: ReactNode }) => (
  <article id="pdf-content-area" className="report" data-failed="">
    {children}
  </article>
);

/**
 * Whether sheets of that width are laid out as on paper: where the window has room for them, and whenever it prints. A
 * browser that prints waits for nobody, so they are drawn at once.
 */
function usePaper(width: number): boolean {
  const [wide] = useState(() => window.matchMedia(`(min-width: ${width + 32}px)`));
  const [isOnPaper, setOnPaper] = useState(wide.matches);
  useEffect(() => {
    const print = () => flushSync(() => setOnPaper(true));
    const look = () => window.matchMedia('print').matches || setOnPaper(wide.matches);
    window.addEventListener('beforeprint', print);
    window.addEventListener('afterprint', look);
    wide.addEventListener('change', look);
    return () => {
      window.removeEventListener('beforeprint', print);
      window.removeEventListener('afterprint', look);
      wide.removeEventListener('change', look);
    };
  }, [wide]);
  return isOnPaper;
}

/** Letters are asked for when something is first drawn with them, and charts then take a moment to draw anew. */
async function lettersAreHere(): Promise<void> {
  await nextFrame();
  await document.fonts.ready;
  await nextFrame();
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** What is too tall for its sheet, such as a page of players who all wrote a lot, shrinks. */
function fitSheets(area: HTMLElement | null): void {
  for (const content of area?.querySelectorAll<HTMLElement>('.sheet__content') ?? []) {
    content.style.zoom = '';
    // Smaller lines break elsewhere, so that one step can be too short.
    for (let step = 0, zoom = 1; step < 5 && content.scrollHeight > content.clientHeight; step++) {
      zoom *= content.clientHeight / content.scrollHeight;
      content.style.zoom = String(zoom);
    }
  }
}
