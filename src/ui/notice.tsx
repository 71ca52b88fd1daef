import CloseIcon from '@mui/icons-material/Close';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Snackbar from '@mui/material/Snackbar';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { deviceStorage } from '../platform/device.client';

interface NoticeRecord {
  message: string;
  /** One thing that can be done about it, such as "undo". */
  action?: { label: string; run: () => void };
  /** Milliseconds that it stays; `null` until something else is told. */
  duration?: number | null;
  /** Of something that ends with the page. */
  isUnderWay?: boolean;
}

const shown = observable.box<(NoticeRecord & { turn: number }) | undefined>(undefined, { deep: false });
let turns = 0;

/** Tells something at the bottom of the page, whichever screen is on it. A newer notice takes the place of the last one. */
export function notify(message: string, more: Omit<NoticeRecord, 'message'> = {}): void {
  runInAction(() => shown.set({ ...more, message, turn: ++turns }));
}

/** Says how far something is, until there is something else to tell. */
export const tellProgress = (message: string, duration: number | null = null): void =>
  notify(message, { duration, isUnderWay: true });

const left = 'notice';
/** Milliseconds in which a page loads. */
const patience = 15_000;

/** What is still on show when the page goes is told on the next one: many ways lead to a page that is loaded anew. */
function followPage(): () => void {
  const { message, at }: { message?: string; at?: number } = JSON.parse(deviceStorage.getItem(left) ?? '{}');
  deviceStorage.removeItem(left);
  if (message && at && Date.now() - at < patience) notify(message);
  const leave = () => {
    const notice = shown.get();
    if (notice && !notice.isUnderWay)
      deviceStorage.setItem(left, JSON.stringify({ message: notice.message, at: Date.now() }));
  };
  window.addEventListener('pagehide', leave);
  return () => window.removeEventListener('pagehide', leave);
}

export const closeNotice = (): void => runInAction(() => shown.set(undefined));

/** Closes the notice of this only: a newer one stays. */
export function takeBack(message: string): void {
  if (shown.get()?.message === message) closeNotice();
}

/** Pixels between the notice and a button below it. */
const gap = 8;

/** Raises the notice above the main buttons that it would lie over: in some forms they stand higher than the page's own bars. */
function clearButtons(notice: HTMLElement | null): void {
  if (!notice) return;
  notice.style.bottom = '';
  let { top, bottom } = notice.getBoundingClientRect();
  const buttons = [...document.querySelectorAll('.MuiButton-contained')].map((button) =>
    button.getBoundingClientRect(),
  );
  for (const button of buttons.sort((one, other) => other.top - one.top)) {
    if (button.top >= bottom || button.bottom <= top) continue;
    const raised = bottom - button.top + gap;
    top -= raised;
    bottom -= raised;
  }
  // Where half of the window is full of buttons, some way up is no better.
  if (top > window.innerHeight / 2) notice.style.bottom = `${window.innerHeight - bottom}px`;
}

/** The one notice of the page. It goes by time or by its own button, not by taps elsewhere. */
export const Notice = observer(function Notice() {
  useEffect(followPage, []);
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // A tap may bring other buttons there.
    const clear = () => requestAnimationFrame(() => clearButtons(place.current));
    window.addEventListener('click', clear);
    return () => window.removeEventListener('click', clear);
  }, []);
  const notice = shown.get();
  if (!notice) return null;
  const { message, action, duration = 5000, turn } = notice;
  return (
    <Snackbar
      key={turn}
      ref={(element: HTMLDivElement | null) => {
        place.current = element;
        clearButtons(element);
      }}
      open
      message={message}
      autoHideDuration={duration}
      onClose={(_, reason) => reason === 'timeout' && closeNotice()}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'center' }}
      // Above the tabs and the action bar. Without a breakpoint the widget's own place would win in wide windows.
      sx={{
        bottom: { xs: 'calc(88px + env(safe-area-inset-bottom))' },
        '.MuiSnackbarContent-root': { flexWrap: 'nowrap' },
      }}
      action={
        <>
          {action && (
            <Button
              sx={{ color: 'var(--yellow)' }}
              onClick={() => {
                closeNotice();
                action.run();
              }}
            >
              {action.label}
            </Button>
          )}
          <IconButton color="inherit" aria-label="Close" onClick={closeNotice}>
            <CloseIcon fontSize="small" />
          </IconButton>
        </>
      }
    />
  );
});
