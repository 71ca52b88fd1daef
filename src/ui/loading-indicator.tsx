import CircularProgress from '@mui/material/CircularProgress';
import { observer } from 'mobx-react-lite';
import { isLinkBroken } from './broken-link';
import './loading-indicator.css';

/** Turns while a screen's data is on its way. What arrives at once is not announced. */
export const LoadingIndicator = ({ message = 'loading' }: { message?: string }) => (
  <div className="team-players__loading-indicator" role="status" aria-label={message}>
    <CircularProgress size={50} />
    <NeedsConnection />
  </div>
);

/** Tells why something doesn't come, for as long as the link to the server is broken. */
export const NeedsConnection = observer(function NeedsConnection() {
  return isLinkBroken() && <p className="needs-connection">This loads as soon as there is a connection.</p>;
});
