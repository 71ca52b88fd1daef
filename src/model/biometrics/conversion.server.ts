import { TeamUnits } from './team-units';

/** Whoever converts on the server hands the team's record over: there is no current team. */
export const BiometricsConversion = new TeamUnits();
