/*
 * Opens one aspect of a player, named by a word in the address. Distance, speed and jump go to the
 * movement pages; body and mind load a week of changes and the scores of each question, then draw
 * a graph and a card per question. Any other word ends on a page that says it doesn't exist. The
 * older pages come in at the wellness zoom directly, so for them the movement words don't exist
 * either.
 */
import Button from '@mui/material/Button';
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { answerOf } from '../../../frame/answers';
import { masterController } from '../../../frame/master-controller';
import { Navigation } from '../../../frame/navigation';
import { useHeaderTitle } from '../../../frame/page-title';
import { calledName } from '../../../frame/player-name';
import { players } from '../../../model/people/records.client';
import { changePoints } from '../../../model/scores/player-change';
import { PlayerScores } from '../../../model/wellness/player-scores.client';
import { PlayerChangeGraph } from '../../../ui/charts/player/trend-charts';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { TilePage } from '../../../ui/tiles';
import {
  type MovementInputs,
  ZoomPlayerDistanceDetailsView,
  ZoomPlayerJumpDetailsView,
  ZoomPlayerSpeedDetailsView,
} from './movement-zooms';
import { QuestionScore } from './question-score';
import { PlayerSevenDayAcuteChronicGraph } from './seven-day-graph';
import './player-level-two.css';

/** One aspect of a player, closer. */

const movement: Readonly<Record<string, ComponentType<MovementInputs>>> = {
  distance: ZoomPlayerDistanceDetailsView,
  speed: ZoomPlayerSpeedDetailsView,
  jump: ZoomPlayerJumpDetailsView,
};

/**
 * Both the headings and the list of words that the wellness zoom accepts.
 */
const names: Readonly<Record<string, string>> = { body: 'Body', mind: 'Mind' };

interface Zoom {
  playerId: string;
  itemzoom: string;
}

/** How the week of body or mind differs from the usual, day by day and question by question. */
export async function GetPlayerL2Data({ playerId, itemzoom }: Zoom) {
  // Asked for together, so the wait is as long as the slower of the two. If one fails, the whole
  // load fails and neither is shown. The 7 belongs with the "7 Day" in the heading below.
  const [changes, questionData] = await Promise.all([
    answerOf(PlayerScores.getPlayerChangeForDays(playerId, 7)),
    answerOf(PlayerScores.getPlayerGroupScores({ playerId, groupType: itemzoom })),
  ]);
  // Any word but mind is read as body. The check against the names comes before the load, so no
  // other word gets here from these pages. The full changes go along with the chosen half to make
  // the points.
  const own = itemzoom === 'mind' ? changes.mindChanges : changes.bodyChanges;
  return {
    changeGraphData: [{ key: `${itemzoom}-changes`, values: changePoints(own, changes) }],
    questionData,
  };
}

export const TeamPlayerLevelTwoView = observer(function TeamPlayerLevelTwoView({ playerId, itemzoom }: Zoom) {
  // The selected player can still be the one before, so it counts only if its id matches the
  // address; otherwise the name comes from the stored players.
  const { selectedPlayer } = masterController;
  useHeaderTitle(calledName(selectedPlayer?._id === playerId ? selectedPlayer : players().get(playerId)));
  // No summary of a player's movement is kept yet.
  const Movement = Object.hasOwn(movement, itemzoom) ? movement[itemzoom] : undefined;
  // No props are passed, so the movement pages draw their defaults. Movement was looked up among
  // own keys only: a word such as "constructor" in the address would otherwise find something that
  // every object inherits.
  return Movement ? <Movement /> : <ZoomPlayerDetailsView playerId={playerId} itemzoom={itemzoom} />;
});

/** The body or the mind of a player. An address can name anything else. */
export const ZoomPlayerDetailsView = (zoom: Zoom) =>
  Object.hasOwn(names, zoom.itemzoom) ? (
    <WellnessZoom {...zoom} />
  ) : (
    <Empty action={<Button onClick={Navigation.goBack}>Back</Button>}>This page doesn't exist.</Empty>
  );

/** Day by day and question by question. */
function WellnessZoom({ playerId, itemzoom }: Zoom) {
  // The key holds both things that the answer depends on. With the player alone, body and mind
  // would share one key.
  const data = useLoaded(`${playerId} ${itemzoom}`, () => GetPlayerL2Data({ playerId, itemzoom }));
  return (
    <LoadedView of={data} failure="The scores could not be loaded.">
      {({ changeGraphData, questionData }) => (
        <TilePage className="zoom zoom--questions">
          <section className="card">
            <h2 className="zoom__heading">{names[itemzoom]} - 7 Day (% Change)</h2>
            <PlayerChangeGraph data={changeGraphData} />
          </section>
          <SectionBar>RANKING</SectionBar>
          {questionData.length === 0 && <Empty>There is no data to display.</Empty>}
          {questionData.map((question) => (
            <section key={question._id} className="card">
              <QuestionScore questionData={question} />
              <PlayerSevenDayAcuteChronicGraph questionId={question._id} />
            </section>
          ))}
        </TilePage>
      )}
    </LoadedView>
  );
}
