/*
 * Lays out one finished session: its start, a badge for its type, the menu, the notes, the metrics
 * and the breakdowns. It holds no state of its own. Whether it is refreshing comes from the list,
 * and a refresh or a chosen player is reported back through the two callbacks. The card is
 * memoized, so it is drawn anew only when one of its inputs is another value, which relies on the
 * list passing the same callbacks each time.
 */
import { memo } from 'react';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import { startText } from '../coach-clock';
import { TeamSessionMetricsListItem } from '../session-metrics';
import type { ShownPlayer } from './player-results-dialog';
import { TeamSessionCardData } from './session-card-data';
import { TeamSessionCardOptions } from './session-card-options';

interface CardInputs {
  session: TeamSessionDoc;
  zone: string;
  isRefreshing: boolean;
  onDataRefresh: (teamSessionId: string) => void;
  openPlayerDetailsDialog: (player: ShownPlayer) => void;
}

const badges: Readonly<Record<string, string>> = { practice: 'PRACTICE', game: 'GAME' };

/** One session that is over. */
export const SessionCard = memo(function SessionCard(inputs: CardInputs) {
  const { session, zone, isRefreshing, onDataRefresh, openPlayerDetailsDialog } = inputs;
  const { _id, startedAt, date, type, notes } = session;
  // A type that is missing or not among the badges finds nothing, and the badge is left out below.
  const badge = badges[type ?? ''];
  return (
    <article className="card session-card" aria-busy={isRefreshing}>
      {isRefreshing && <p className="session-card__refreshing">Refreshing...</p>}
      <div className="session-card__head">
        <h2>{startText(startedAt ?? date, zone)}</h2>
        {badge && <span className={`session-card__badge session-card__badge--${type}`}>{badge}</span>}
        <TeamSessionCardOptions teamSession={session} onRefresh={() => onDataRefresh(_id)} />
      </div>
      {notes && <p className="card__note two-lines">{notes}</p>}
      <TeamSessionMetricsListItem teamSessionDoc={session} />
      <TeamSessionCardData teamSession={session} openPlayerDetailsDialog={openPlayerDetailsDialog} />
    </article>
  );
});
