import { type ReactNode, Suspense, use } from 'react';
import { createRoot } from 'react-dom/client';
import { Card } from '../../ui/kit/card';
import { AppTheme } from '../../ui/theme';
import '../../ui/fonts.css';
import '../../ui/high-contrast.css';
import '../../ui/radial-progress.css';
import './gallery.css';

/** A widget by what it shows. */
export type Examples = Readonly<Record<string, ReactNode>>;

/** The gallery's pages. A new one is a file with its examples, and one line here. */
const pages = {
  'report-charts': async () => (await import('./report-charts')).examples,
  'player-charts': async () => (await import('./player-charts')).examples,
  'live-charts': async () => (await import('./live-charts')).examples,
  tiles: async () => (await import('./tiles')).examples,
  'player-rows': async () => (await import('./player-rows')).examples,
  body: async () => (await import('./body')).examples,
  'wellness-reports': async () => (await import('./wellness-reports')).examples,
  'biometric-reports': async () => (await import('./biometric-reports')).examples,
  'busy-charts': async () => (await import('./busy-charts')).examples,
};

/** After a slash the page names one example, which it then shows alone: a printed report needs the whole window. */
const [wanted = '', alone = ''] = decodeURIComponent(location.search.slice(1)).split('/');
const name = wanted in pages ? (wanted as keyof typeof pages) : 'report-charts';
const loading = pages[name]();

/** Every widget with made-up figures, for those who build them: `npm run dev`, then /gallery.html. */
const Gallery = () => (
  <>
    <nav className="gallery__pages">
      {Object.keys(pages).map((page) => (
        <a key={page} href={`?${page}`} aria-current={page === name ? 'page' : undefined}>
          {page}
        </a>
      ))}
      <button type="button" onClick={() => window.open(location.href, '', 'width=390,height=844')}>
        on a phone
      </button>
    </nav>
    <Suspense>
      <Page />
    </Suspense>
  </>
);

function Page() {
  const examples = use(loading);
  return (
    examples[alone] ?? (
      <main className="gallery">
        {Object.entries(examples).map(([title, example]) => (
          <Card key={title} title={title} side={<a href={`?${name}/${title}`}>alone</a>}>
            {example}
          </Card>
        ))}
      </main>
    )
  );
}

const place = document.getElementById('page');
if (place) {
  createRoot(place).render(
    <AppTheme>
      <Gallery />
    </AppTheme>,
  );
}
