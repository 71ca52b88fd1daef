/*
 * Connects the lists of players to the current user, team or group, and to the cache of lists
 * already loaded. The two exported containers turn the ids from masterController and the sort
 * order into a subject, which names the list in the cache, and a function that loads it. The
 * shared container keeps filter and search text, picks the players to show and opens the one that
 * is tapped.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import { useCallback, useDeferredValue, useState } from 'react';
import { keptList, useKeptList } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { goTo, Navigation, router } from '../../../frame/navigation';
import { NoTeam } from '../../../frame/no-team';
import { shortNames } from '../../../model/people/roster';
import { LoadedView } from '../../../ui/kit/loaded';
import { PlayerListView } from './player-list';
import {
  type FilteredPlayersRecord,
  filtersOf,
  GetGroupPlayerListData,
  GetPlayerListData,
  listOf,
  PlayerListFilter,
  PlayerSearch,
  type PlayerSort,
  type RankedPlayerRecord,
  sortOrders,
} from './player-list-data';

/** The way back from a player asks the server nothing within so many milliseconds. Players answer all morning: any other way asks. */
const fresh = 300_000;

interface ListInputs {
  kind: 'team' | 'group';
  /** What the list is about, with its order. Nothing while that isn't known yet. */
  subject: string | undefined;
  /**
   * Must not be called while subject is undefined: both containers build it on asked, which throws
   * then.
   */
  load: () => Promise<FilteredPlayersRecord>;
}

const addPlayer = <Button onClick={() => goTo('ADD_PLAYER')}>Add Player</Button>;

function PlayerListContainer({ kind, subject, load }: ListInputs) {
  // The last filter is taken over only while a list is kept for this subject; otherwise all
  // players are shown. The red filter is 0, so the fallback has to be ?? and not ||.
  const [selectedFilter, setFilter] = useState<number>(
    () => (keptList(subject) ? masterController.selectedFilter : undefined) ?? PlayerListFilter.ALL_PLAYERS,
  );
  const [text, setText] = useState('');
  // The field shows the typed text at once, while the costlier filtering of the list may lag
  // behind it.
  const searchText = useDeferredValue(text);

  // Read once at the start, so that later navigation doesn't change how this list was reached.
  const [cameBack] = useState(router.cameBack);
  const list = useKeptList(subject, load, { fresh: cameBack ? fresh : 0 });

  // The state redraws this list; the copy in masterController outlives it and is read on return.
  const choose = (filter: number) => {
    setFilter(filter);
    masterController.selectedFilter = filter;
  };
  // PlayerCard is memoized, so a new function at each render would undo that.
  const open = useCallback((player: RankedPlayerRecord) => {
    masterController.set({ selectedPlayer: { ...player }, playerId: player._id });
    Navigation.goToPlayerL1(player._id);
  }, []);

  return (
    <LoadedView of={list} failure="The players could not be loaded.">
      {(players) => {
        // A search goes through all players and overrides the chosen filter. The listKey follows
        // whichever of the two applies, so it changes with the text or the filter.
        const { searched, searchResults } = PlayerSearch({ playerDocs: players.allPlayerDocs, searchText });
        return (
          <PlayerListView
            kind={kind}
            filters={filtersOf(players)}
            selectedFilter={selectedFilter}
            nameOf={shortNames(players.allPlayerDocs)}
            filteredPlayerDocs={searched ? searchResults : listOf(players, selectedFilter)}
            listKey={`${subject} ${searched ? `"${searchText}"` : selectedFilter}`}
            playerSearchText={text}
            onFilterButtonTouchTap={choose}
            onCardTouchTap={open}
            onPlayerSearch={setText}
            whenNobody={kind === 'team' && players.allCount === 0 && addPlayer}
          />
        );
      }}
    </LoadedView>
  );
}

interface SortInputs {
  /** As the address names it. */
  sortType: string;
}

/** The players of the current team. */
export const TeamPlayerListContainer = observer(function TeamPlayerListContainer({ sortType }: SortInputs) {
  const { userId, teamId, user } = masterController;
  // Stays undefined until both ids are there, and the subject with it. The order is part of the
  // subject, so each order is a list of its own.
  const known = userId && teamId ? { userId, teamId } : undefined;
  if (user && !teamId) return <NoTeam />;
  return (
    <PlayerListContainer
      kind="team"
      subject={known && `players ${userId} ${teamId} ${sortType}`}
      load={() => GetPlayerListData({ ...asked(known), $sort: sortOf(sortType) })}
    />
  );
});

/** The players of the group that the route has chosen. */
export const GroupPlayerListContainer = observer(function GroupPlayerListContainer({ sortType }: SortInputs) {
  const { userId, teamId, groupId } = masterController;
  const known = userId && teamId && groupId ? { userId, teamId, groupId } : undefined;
  return (
    <PlayerListContainer
      key={groupId}
      kind="group"
      subject={known && `players ${userId} ${groupId} ${sortType}`}
      load={() => GetGroupPlayerListData({ ...asked(known), $sort: sortOf(sortType) })}
    />
  );
});

/**
 * The name comes from the address. Object.hasOwn keeps inherited names such as "toString" from
 * being found, and an unknown order becomes undefined, for which the loaders sort by last name.
 */
const sortOf = (sortType: string): PlayerSort | undefined =>
  Object.hasOwn(sortOrders, sortType) ? sortOrders[sortType] : undefined;

/** Nothing is loaded before all of it is known. */
function asked<T>(known: T | undefined): T {
  if (!known) throw new Error('The list was asked for too early');
  return known;
}
