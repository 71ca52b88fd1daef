import CircularProgress from '@mui/material/CircularProgress';
import './loading-indicator.css';

/** Turns while a screen's data is on its way. What arrives at once is not announced. */
export function LoadingIndicator({ message = 'loading' }: { message?: string }) {
  return (
    <div className="team-players__loading-indicator" role="status" aria-label={message}>
      <CircularProgress size={50} />
    </div>
  );
}
