import { observer } from 'mobx-react-lite';
import { type ReactNode, useRef } from 'react';
import { router } from '../../../frame/navigation';
import { User } from '../../../model/coaches/user.client';
import { users } from '../../../model/people/records.client';
import { account } from '../../../platform/server.client';
import { useBeat } from '../../../ui/charts/live/live-chart';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import type { ConsoleTotals } from './console-totals';
import './consoles.css';

interface ConsoleInputs {
  /** Of a transmitter, or of "all". */
  children: (transmitterId: string) => ReactNode;
}

/** A console of the path's transmitter. Whoever is no operator sees none, and is sent no packets for it. */
export const Console = observer(function Console({ children }: ConsoleInputs) {
  const { transmitterId = '' } = router.place.parameters;
  if (!users().get(account.userId)) return <LoadingIndicator />;
  if (!User.isBrovikAdmin(account.userId)) return <h2 className="console__refusal">Not Authorized</h2>;
  return (
    <div key={transmitterId} className="console">
      {children(transmitterId)}
    </div>
  );
});

/** Milliseconds. However many packets come, the figures are drawn so often at the most. */
const beat = 250;

/** Draws what has passed so far, while more does. */
export function Following({ totals, children }: { totals: ConsoleTotals; children: () => ReactNode }) {
  const drawn = useRef(-1);
  useBeat(beat, () => drawn.current !== totals.revision);
  drawn.current = totals.revision;
  return children();
}

export type FiguresByName = Readonly<Record<string, string | number | undefined>>;

export const Figures = ({ of }: { of: FiguresByName }) =>
  Object.entries(of).map(([name, figure]) => (
    <p key={name}>
      {name} <strong>{figure}</strong>
    </p>
  ));
