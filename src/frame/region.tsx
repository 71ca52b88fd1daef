import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { Component, createContext, type ReactNode, Suspense, useEffect, useRef } from 'react';
import { server } from '../platform/server.client';
import { LoadingIndicator } from '../ui/loading-indicator';
import { beginAnew, loadAnew } from './begin-anew';

interface RegionInputs {
  children: ReactNode;
  /** Stands there until the code has loaded. */
  waiting?: ReactNode;
  /** Stands there when the code could not be loaded, or has failed. */
  broken?: ReactNode;
}

/** What stands in a region until its code has loaded. */
export const Waiting = createContext<ReactNode>(null);

/** A part of the page that can fail alone: what stands around it stays, and other screens still open. */
export function Region({ children, waiting = <LoadingIndicator />, broken = <Broken /> }: RegionInputs) {
  return (
    <FailureBoundary content={children} broken={broken}>
      <Waiting value={waiting}>
        <Suspense fallback={waiting}>{children}</Suspense>
      </Waiting>
    </FailureBoundary>
  );
}

interface BoundaryInputs {
  /** What may fail. Other content gets another chance. */
  content: unknown;
  children: ReactNode;
  broken: ReactNode;
}

interface BoundaryState {
  content: unknown;
  failed: boolean;
}

export class FailureBoundary extends Component<BoundaryInputs, BoundaryState> {
  override state: BoundaryState = { content: this.props.content, failed: false };

  static getDerivedStateFromProps({ content }: BoundaryInputs, state: BoundaryState): BoundaryState {
    return content === state.content ? state : { content, failed: false };
  }

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { failed: true };
  }

  override render(): ReactNode {
    return this.state.failed ? this.props.broken : this.props.children;
  }
}

/**
 * Loads the page anew: after an update of the server the code has other addresses. Without a connection that would lose the
 * page, so it waits for one and then goes on by itself.
 */
export const Broken = observer(function Broken() {
  const { connected } = server();
  const wasBroken = useRef(false);
  useEffect(() => {
    if (!connected) wasBroken.current = true;
    else if (wasBroken.current) beginAnew();
  }, [connected]);
  return (
    <div className="app__message" role="alert">
      <p>This screen could not be shown.</p>
      <Button variant="contained" disabled={!connected} onClick={loadAnew}>
        Try again
      </Button>
    </div>
  );
});
