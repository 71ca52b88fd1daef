import Button from '@mui/material/Button';
import { Component, type ReactNode, Suspense } from 'react';
import { LoadingIndicator } from '../ui/loading-indicator';

interface RegionInputs {
  children: ReactNode;
  /** Stands there until the code has loaded. */
  waiting?: ReactNode;
  /** Stands there when the code could not be loaded, or has failed. */
  broken?: ReactNode;
}

/** A part of the page that can fail alone: what stands around it stays, and other screens still open. */
export function Region({ children, waiting = <LoadingIndicator />, broken = <Broken /> }: RegionInputs) {
  return (
    <FailureBoundary content={children} broken={broken}>
      <Suspense fallback={waiting}>{children}</Suspense>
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

/** Loads the page anew: after an update of the server the code has other addresses. */
export const Broken = () => (
  <div className="app__message" role="alert">
    <p>This screen could not be shown.</p>
    <Button variant="contained" onClick={() => window.location.reload()}>
      Try again
    </Button>
  </div>
);
