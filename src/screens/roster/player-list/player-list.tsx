import useMediaQuery from '@mui/material/useMediaQuery';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { masterController } from '../../../frame/master-controller';
import { Search } from '../../../ui/kit/choices';
import { Empty } from '../../../ui/kit/states';
import { useWide } from '../../../ui/kit/tap';
import { type FilterRecord, TeamPlayerFilterBar } from '../../../ui/player-filters';
import { PlayerCard } from './player-card';
import type { RankedPlayerRecord } from './player-list-data';
import './player-list.css';

interface PlayerListViewInputs {
  /** Of a team's list or a group's. */
  kind: 'team' | 'group';
  filters: readonly FilterRecord[];
  selectedFilter: number;
  filteredPlayerDocs: readonly RankedPlayerRecord[];
  /** What the team calls each of them. */
  nameOf: (player: RankedPlayerRecord) => string;
  /** Changes with what the list is about: another one begins at the top, with its cards closed. */
  listKey: string;
  playerSearchText: string;
  onFilterButtonTouchTap: (index: number) => void;
  onCardTouchTap: (player: RankedPlayerRecord) => void;
  onPlayerSearch: (text: string) => void;
  /** What to do where the whole list is empty. */
  whenNobody?: ReactNode;
}

/** Players to look through, by status or by name. It scrolls by itself and comes back where it was left. */
export function PlayerListView(inputs: PlayerListViewInputs) {
  const { kind, listKey, filteredPlayerDocs, nameOf, onCardTouchTap, ...find } = inputs;
  const scroller = useRef<HTMLDivElement>(null);
  const shown = useRef(listKey);
  useLayoutEffect(() => {
    if (shown.current === listKey) return;
    shown.current = listKey;
    masterController.playerListScrollTop = 0;
    scroller.current?.scrollTo(0, 0);
  }, [listKey]);
  // It scrolls in place of the main part, by the arrow keys too.
  useLayoutEffect(() => {
    if (document.activeElement?.matches('body, main')) scroller.current?.focus({ preventScroll: true });
  }, []);
  return (
    <div
      ref={scroller}
      tabIndex={-1}
      className={`players ${kind}-players__main-container`}
      onScroll={({ currentTarget }) => {
        masterController.playerListScrollTop = currentTarget.scrollTop;
      }}
    >
      <div className="players__inner">
        <div className="players__find">
          <TeamPlayerFilterBar
            filters={find.filters}
            selected={find.selectedFilter}
            onFilterButtonTouchTap={find.onFilterButtonTouchTap}
          />
          <Search placeholder="Search Players" value={find.playerSearchText} change={find.onPlayerSearch} />
        </div>
        {filteredPlayerDocs.length > 0 ? (
          <Columns
            key={listKey}
            kind={kind}
            players={filteredPlayerDocs}
            nameOf={nameOf}
            scroller={scroller}
            open={onCardTouchTap}
          />
        ) : (
          <Empty action={find.whenNobody}>There is no data to display.</Empty>
        )}
      </div>
    </div>
  );
}

interface ColumnsInputs extends Pick<PlayerListViewInputs, 'kind' | 'nameOf'> {
  players: readonly RankedPlayerRecord[];
  scroller: RefObject<HTMLDivElement | null>;
  open: (player: RankedPlayerRecord) => void;
}

/**
 * As many columns as there is room for. A card goes to the next one in turn, so that they are read in rows, by keyboard too, and
 * an open card moves only what is below it.
 */
function Columns({ kind, players, nameOf, scroller, open }: ColumnsInputs) {
  const two = useMediaQuery('(min-width: 760px)', { noSsr: true });
  const three = useMediaQuery('(min-width: 1130px)', { noSsr: true });
  const count = 1 + Number(two) + Number(three);
  const place = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState<number>();
  const gap = useWide() ? 16 : 10;
  // Only the cards in view exist, and a few around them.
  const cards = useVirtualizer({
    count: top === undefined ? 0 : players.length,
    lanes: count,
    getScrollElement: () => scroller.current,
    estimateSize: () => cardHeight + gap,
    getItemKey: (index) => players[index]?._id ?? index,
    initialOffset: () => masterController.playerListScrollTop,
    scrollMargin: top ?? 0,
    overscan: 3,
  });

  useLayoutEffect(() => setTop(place.current?.offsetTop ?? 0), []);
  useLayoutEffect(() => {
    // The columns have their height now.
    if (top !== undefined) scroller.current?.scrollTo(0, masterController.playerListScrollTop);
  }, [top, scroller]);

  return (
    <div
      ref={place}
      className="players__columns"
      style={{ height: cards.getTotalSize(), '--columns': count } as CSSProperties}
    >
      {cards.getVirtualItems().map(({ index, lane, start }) => {
        const player = players[index];
        return (
          player && (
            <div
              key={`${kind}-player-card-${count}-${player._id}`}
              ref={cards.measureElement}
              data-index={index}
              className="players__place"
              style={{ '--column': lane, transform: `translateY(${start - (top ?? 0)}px)` } as CSSProperties}
            >
              <PlayerCard playerDoc={player} name={nameOf(player)} onTouchTap={open} />
            </div>
          )
        );
      })}
    </div>
  );
}

/** Of a closed card. */
const cardHeight = 177;
