/*
 * Lets client code call the server's getFilteredPlayers with its types.
 */
import { remote } from '../../platform/server.client';
import type { filteredPlayersMethods } from './filtered-players.server';

export const { getFilteredPlayers } = remote<typeof filteredPlayersMethods>();
