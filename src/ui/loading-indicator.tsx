import CircularProgress from '@mui/material/CircularProgress';
import { observer } from 'mobx-react-lite';
import { server } from '../platform/server.client';
import './loading-indicator.css';

/** Turns while a screen's data is on its way. What arrives at once is not announced. */
export const LoadingIndicator = observer(function LoadingIndicator({ message = 'loading' }: { message?: string }) {
  const { connected, everConnected } = server();
  return (
    <div className="team-players__loading-indicator" role="status" aria-label={message}>
      <CircularProgress size={50} />
      {everConnected && !connected && <p>This comes as soon as there is a connection.</p>}
    </div>
  );
});
