import CircularProgress from '@mui/material/CircularProgress';

/** Turns while a screen's data is on its way. */
export function LoadingIndicator({ message = 'loading' }: { message?: string }) {
  return (
    <div className="team-players__loading-indicator" role="status" aria-label={message} style={{ padding: '10px 0 0' }}>
      <CircularProgress size={50} />
    </div>
  );
}
