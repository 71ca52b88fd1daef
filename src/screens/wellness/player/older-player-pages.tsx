/*
 * Shows a player's body and mind scores on two older pages, and a fixed sample table on a third.
 * The first page takes the player from the address and the roster, compares the averages of one,
 * three and seven days with that of 21 days, and leads on to body or mind when a half is tapped.
 * The second only hands the address on to the zoom that the newer pages use too. Until the player
 * is found, the first page stands with empty figures.
 */
import ButtonBase from '@mui/material/ButtonBase';
import { observer } from 'mobx-react-lite';
import { router } from '../../../frame/navigation';
import type { PlayerDoc, ScoreAverageRecord } from '../../../model/people/roster';
import { Player } from '../../../model/roster/player.client';
import { Team } from '../../../model/roster/team.client';
import { account } from '../../../platform/server.client';
import { PlayerRankingGauge } from '../../../ui/charts/player/player-ranking-gauge';
import { PlainTable } from '../../../ui/kit/plain-table';
import { SectionBar } from '../../../ui/kit/rows';
import { Warning } from '../../../ui/kit/status';
import { PlayerHealthRadial } from '../../../ui/player-health-radial';
import { ZoomPlayerDetailsView } from './player-level-two';
import './older-player-pages.css';

/** The older pages about one player, which bookmarks still open. */

const playerInPath = (): PlayerDoc | undefined =>
  Player.getPlayer(router.place.parameters.playerId ?? '', account.userId, Team.getCurrentTeamId() ?? undefined);

/**
 * The title on screen, the key in the score detail, and the start of the element's id.
 */
const periods = [
  ['1-DAY', 'oneDayAverage', 'today'],
  ['3-DAY', 'threeDayAverage', 'threeDay'],
  ['7-DAY', 'sevenDayAverage', 'sevenDay'],
] as const;

/**
 * The keys are also the last part of the address that a tap opens. Both sides are on one page, so
 * the ids differ to keep elements apart: todayRadial and todayMindRadial.
 */
const sides = {
  body: { heading: 'BODY', figure: 'bodyPercent', ids: 'Radial' },
  mind: { heading: 'MIND', figure: 'mindPercent', ids: 'MindRadial' },
} as const;

/**
 * Takes a share from 0 to 1, or a difference of two: 0.756 gives 76, and -0.05 gives -5.
 */
const inPercent = (share: number): number => Math.round(100 * share);

/** How a player is, over days and weeks. */
export const PlayerLevelOne = observer(function PlayerLevelOne() {
  const playerDoc = playerInPath();
  // Undefined or null without a player or without scores; then the average reads N/A and no change
  // is shown below.
  const usual = playerDoc?.scoreDetail?.twentyOneDayAverage;
  return (
    <div className="older-player">
      <p className="older-player__score">
        21-DAY AVERAGE
        <strong>{usual ? `${inPercent(usual.scorePercent)}%` : 'N/A'}</strong>
      </p>
      {playerDoc?.coachWarning && <Warning>{playerDoc.coachWarning}</Warning>}
      <Side side="body" playerDoc={playerDoc} usual={usual} />
      <Side side="mind" playerDoc={playerDoc} usual={usual} />
      <SectionBar>RANKING</SectionBar>
      {playerDoc && <PlayerRankingGauge playerDoc={playerDoc} />}
    </div>
  );
});

interface SideInputs {
  side: keyof typeof sides;
  playerDoc: PlayerDoc | undefined;
  usual: ScoreAverageRecord | null | undefined;
}

/**
 * The whole half is one button. It is disabled without a player, and the handler checks again
 * because the address needs the id.
 */
function Side({ side, playerDoc, usual }: SideInputs) {
  const { heading, figure, ids } = sides[side];
  return (
    <ButtonBase
      component="section"
      disabled={!playerDoc}
      onClick={() => playerDoc && router.go(`/coach/players/${encodeURIComponent(playerDoc._id)}/${side}`)}
    >
      <SectionBar>{heading}</SectionBar>
      <div className="older-player__periods">
        {periods.map(([title, period, id]) => {
          // A share of 0 is a real score and has to stay apart from undefined, hence the
          // comparisons with undefined. The change is in points, not relative: 0.8 against a usual
          // 0.75 shows 80 and a change of 5.
          const share = playerDoc?.scoreDetail?.[period]?.[figure];
          return (
            <PlayerHealthRadial
              key={title}
              id={`${id}${ids}`}
              title={title}
              percentage={share === undefined ? undefined : inPercent(share)}
              percentageChange={usual && share !== undefined ? inPercent(share - usual[figure]) : undefined}
            />
          );
        })}
      </div>
    </ButtonBase>
  );
}

/** The player's week against the usual. */
export const PlayerLevelTwo = observer(function PlayerLevelTwo() {
  // An empty itemzoom is neither body nor mind, so the zoom answers with its page that doesn't
  // exist.
  const { playerId = '', itemzoom = '' } = router.place.parameters;
  return <ZoomPlayerDetailsView playerId={playerId} itemzoom={itemzoom} />;
});

/** An example of how a team's readiness could read. */
export const PlayerAnalysis = () => (
  <div className="card card--page">
    <PlainTable
      columns={['Right Now', 'Long Run']}
      rows={[
        { id: 'ready', cells: ['3 athletes are READY TO PERFORM', '2 athletes are READY TO PERFORM'] },
        { id: 'rest', cells: ['1 athlete may need rest', '3 athletes may need rest'] },
        { id: 'tired', cells: ['3 athletes are FATIGUED', '2 athletes are CHRONICALLY FATIGUED'] },
      ]}
    />
  </div>
);
