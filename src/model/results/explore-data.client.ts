import { remote } from '../../platform/server.client';
import type { exploreDataMethods } from './explore-data.server';

/** Charts of a season, session by session. */
export const { 'DataExplorer-getData': getExploreData } = remote<typeof exploreDataMethods>();
