/*
 * Declares the stored collection of players' weights and its index fields.
 */
import { collection } from '../../platform/store/collection.server';
import type { PlayerWeightDoc } from './weights';

export const playerWeights = collection<PlayerWeightDoc>('playerweights', { index: ['playerId', 'date', 'uuid'] });
