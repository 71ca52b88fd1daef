import { type ReactNode, Suspense, use } from 'react';
import { createRoot } from 'react-dom/client';
import { Card } from '../../ui/kit/card';
import { AppTheme } from '../../ui/theme';
import '../../ui/fonts.css';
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
  'busy-charts': async () => (await import('./busy-charts')).examples,
};

const wanted = location.search.slice(1);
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

const Page = () => (
  <main className="gallery">
    {Object.entries(use(loading)).map(([title, example]) => (
      <Card key={title} title={title}>
        {example}
      </Card>
    ))}
  </main>
);

const place = document.getElementById('page');
if (place) {
  createRoot(place).render(
    <AppTheme>
      <Gallery />
    </AppTheme>,
  );
}
