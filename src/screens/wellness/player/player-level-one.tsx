/*
 * Draws the main page of one player in one of two forms: tiles on wellness, or tiles on recorded
 * sessions for a player with biometric data, unless wellness is asked for. Both are drawn twice
 * over a visit, first from the list's record alone and then from the full answer, so the tiles
 * have to cope with fields that aren't there yet. Whether the list of sessions is present tells
 * the two stages apart. Most tiles lead on to a page with more about their figure.
 */
import Button from '@mui/material/Button';
import { useState } from 'react';
import { goTo } from '../../../frame/navigation';
import type { PlayerDoc } from '../../../model/people/roster';
import type { TeamSessionDoc } from '../../../model/sessions/sessions';
import type { PlayerDetailsRecord } from '../../../model/wellness/player-details.server';
import { saidTime } from '../../../platform/time/said-time';
import { PlayerChangeGraph } from '../../../ui/charts/player/trend-charts';
import { Card } from '../../../ui/kit/card';
import { wholePercent } from '../../../ui/kit/figures';
import { Warning } from '../../../ui/kit/status';
import { Tile, TileGroup, TilePage } from '../../../ui/tiles';
import { headCoachZone } from '../../../ui/zones';
import { LocalAssessments } from '../../assessments/local-assessments';
import { HealthFigure, healthOf, PlayerHealthGauge } from '../../roster/player-list/player-wellness';
import './player-level-one.css';

/** What is there of a player: at first only the record that the list had, then the whole of the last week. */
export type PlayerSoFar = Partial<Omit<PlayerDetailsRecord, 'playerDoc'>> & { playerDoc: PlayerDoc };

interface Inputs {
  player: PlayerSoFar;
}

/** A player with a sensor shows first what was recorded, everybody else how they feel. */
export const TeamPlayerLevelOneView = ({ player, isWellness }: Inputs & { isWellness: boolean }) =>
  !isWellness && hasBiometrics(player) ? (
    <PlayerBiometricDetailsView player={player} />
  ) : (
    <PlayerWellnessDetailsView player={player} />
  );

/**
 * The key alone is enough, whatever its value, so a record with an undefined transmitterId still
 * counts. Before the full answer the sessions are missing and count as none, so a player known
 * only by sessions starts on the wellness page and changes over when they arrive.
 */
const hasBiometrics = ({ playerDoc, allTeamSessionsForPlayer = [] }: PlayerSoFar) =>
  'transmitterId' in playerDoc || playerDoc.hasBiometricData === true || allTeamSessionsForPlayer.length > 0;

/** What stands for a figure that isn't there: at first nobody knows whether there is one. */
const missing = ({ allTeamSessionsForPlayer }: PlayerSoFar) => (allTeamSessionsForPlayer ? 'N/A' : '–');

/** Whole pounds of the weight to one decimal: 179.96 is 180, 179.94 is 179. */
const poundsOf = (weight: number) => Math.trunc(Math.round(10 * weight) / 10);

function WeightTile({ player }: Inputs) {
  const { averagePlayerWeight, playerDoc } = player;
  // An average of 0 counts as unknown, like a missing one.
  const known = averagePlayerWeight
    ? { value: poundsOf(averagePlayerWeight), units: 'lbs' }
    : { value: missing(player) };
  // Open even without an average, unlike the reaction times below.
  const open = () => goTo('LIST_PLAYER_WEIGHTS', { playerId: playerDoc._id });
  return <Tile size="small" header="Weight" {...known} onTouchTap={open} />;
}

function ReactionTimeTile({ player }: Inputs) {
  const { averageReactionTime, playerDoc } = player;
  // Without an average, or with 0, the tile has no unit and can't be tapped.
  if (!averageReactionTime) return <Tile size="small" header="Reaction Time" value={missing(player)} />;
  return (
    <Tile
      size="small"
      header="Reaction Time"
      value={Math.round(averageReactionTime)}
      units="ms"
      onTouchTap={() => goTo('LIST_PLAYER_REACTION_TIMES', { playerId: playerDoc._id })}
    />
  );
}

interface TrendInputs extends Inputs {
  title: string;
  /**
   * Goes into the address of the next page, which knows the wellness zooms by these two words.
   */
  itemzoom: 'body' | 'mind';
  /**
   * Undefined until the full answer is there. After that it must hold at least one series, since
   * the tile looks at the first one.
   */
  data: PlayerDetailsRecord['bodyChangeGraphData'] | PlayerDetailsRecord['mindChangeGraphData'] | undefined;
}

/**
 * Three cases: before the answer a tap opens the zoom, with values in the first series it does
 * too, and with an empty series the tile stays closed. The graph gets an empty list in place of
 * missing data.
 */
function TrendTile({ title, itemzoom, data, player }: TrendInputs) {
  const open = () => goTo('PLAYER_LEVEL_TWO', { playerId: player.playerDoc._id, itemzoom });
  return (
    <Tile
      content={
        <>
          <h2 className="tile__header large-tile__header-text">{title}</h2>
          <PlayerChangeGraph data={data ?? []} />
        </>
      }
      // Who is quicker than the answer gets there all the same.
      onTouchTap={!data || data[0].values.length > 0 ? open : undefined}
    />
  );
}

/** What the player said last this week, also when the newest survey came without a word or isn't answered yet. */
const lastCommented = ({ lastSurveyInstance, lastSurveyComments, surveyInstanceDocs = [] }: PlayerSoFar) =>
  lastSurveyComments ? lastSurveyInstance : surveyInstanceDocs.findLast(({ playerComments }) => playerComments);

function CommentTile({ player }: Inputs) {
  // Nothing found becomes an empty object, so both names are undefined and the tile says that
  // nothing has been said. The search in the week's surveys takes the last match, so they have to
  // run from oldest to newest.
  const { playerComments, completedOn: on } = lastCommented(player) ?? {};
  return (
    <Tile
      content={
        <>
          <h2 className="tile__header large-tile__header-text">Last Comment</h2>
          {playerComments ? (
            <p className="player-comment">
              {on && <strong>{saidTime(on, 'ddd, MMM DD, YYYY', headCoachZone())}</strong>}
              {playerComments}
            </p>
          ) : (
            <p className="player-comment player-comment--none">Nothing has been said...</p>
          )}
        </>
      }
      onTouchTap={playerComments ? () => goTo('LIST_PLAYER_COMMENTS', { playerId: player.playerDoc._id }) : undefined}
    />
  );
}

/** Of nothing, such as the surveys of a week without any, there is no share. */
const percentText = (share: number | undefined, nothing = 'N/A') =>
  share === undefined || Number.isNaN(share) ? nothing : `${wholePercent(share)}%`;

function PlayerWellnessDetailsView({ player }: Inputs) {
  const { playerDoc, compliancePercentage, bodyChangeGraphData, mindChangeGraphData } = player;
  // Part of the list's own record and so known from the start: if it is missing, the text is N/A
  // at once. Compliance comes with the full answer and shows a dash until then.
  const average = playerDoc.scoreDetail?.twentyOneDayAverage?.scorePercent;
  return (
    <TilePage className="player-page">
      <Tile
        header="21-DAY AVERAGE"
        value={percentText(average)}
        units={playerDoc.coachWarning && <Warning>{playerDoc.coachWarning}</Warning>}
      />
      <TileGroup>
        <WeightTile player={player} />
        <ReactionTimeTile player={player} />
        <Tile size="small" header="Compliance" value={percentText(compliancePercentage, missing(player))} />
      </TileGroup>
      <div className="player-page__trends">
        <TrendTile title="Body (7-DAY Trend)" itemzoom="body" data={bodyChangeGraphData} player={player} />
        <TrendTile title="Mind (7-DAY Trend)" itemzoom="mind" data={mindChangeGraphData} player={player} />
      </div>
      <CommentTile player={player} />
    </TilePage>
  );
}

/** What the list has said of the player, which is why the coach has come. */
const WellnessTile = ({ playerDoc }: Pick<PlayerSoFar, 'playerDoc'>) => (
  <Tile
    size="small"
    content={
      <div className="wellness-tile">
        <h2 className="tile__header">Wellness</h2>
        <strong>
          <HealthFigure player={playerDoc} />
        </strong>
        {playerDoc.coachWarning && <Warning>{playerDoc.coachWarning}</Warning>}
        <PlayerHealthGauge value={healthOf(playerDoc)} />
      </div>
    }
    onTouchTap={() => goTo('PLAYER_LEVEL_ONE_ONLY_WELLNESS', { playerId: playerDoc._id })}
  />
);

/**
 * Wellness stays on this page as one tile, which leads to the page for wellness alone.
 */
function PlayerBiometricDetailsView({ player }: Inputs) {
  // Undefined, empty and filled mean different things. Undefined shows the tiles off the field and
  // waits; an empty list says that there is no data and leaves out weight and reaction time; a
  // filled one adds the sessions below.
  const { playerDoc, allTeamSessionsForPlayer: sessions } = player;
  // Without a comment the tile is left out, where the wellness page would keep it and say so.
  const comment = lastCommented(player)?.playerComments && <CommentTile player={player} />;
  // The list's own record says nothing of sessions: they are on their way.
  const isEmpty = sessions?.length === 0;
  return (
    <TilePage>
      {isEmpty ? (
        <>
          <Card title="No player data available." />
          <WellnessTile playerDoc={playerDoc} />
        </>
      ) : (
        <TileGroup header="Off the field">
          <WellnessTile playerDoc={playerDoc} />
          <WeightTile player={player} />
          <ReactionTimeTile player={player} />
        </TileGroup>
      )}
      {comment}
      {sessions && !isEmpty && <OnTheField playerId={playerDoc._id} sessions={sessions} />}
      <LocalAssessments key={playerDoc._id} playerId={playerDoc._id} />
    </TilePage>
  );
}

/** As many sessions as a look takes in. */
const firstSessions = 8;

/**
 * Sessions are shown in the order they come, so the first ones are the newest only if the list is
 * sorted that way. Each session brings its own team, which decides the zone of its date and goes
 * along to the next page.
 */
function OnTheField({ playerId, sessions }: { playerId: string; sessions: readonly TeamSessionDoc[] }) {
  const [all, setAll] = useState(false);
  // Of 12 sessions 8 are shown, with a button for the rest; with 8 or fewer there is no button,
  // and it goes away once all are shown.
  const shown = all ? sessions : sessions.slice(0, firstSessions);
  return (
    <div className="on-the-field">
      <TileGroup header="On the field">
        {shown.map(({ _id, teamId, notes, date }) => (
          <Tile
            key={_id}
            size="small"
            content={
              <>
                <strong className="on-the-field__notes two-lines">{notes}</strong>
                <span className="on-the-field__date">{saidTime(date, 'MM/DD/YY', headCoachZone(teamId))}</span>
              </>
            }
            onTouchTap={() => goTo('PLAYER_SESSION_DATA', { playerId, sessionId: _id }, { teamId })}
          />
        ))}
      </TileGroup>
      {shown.length < sessions.length && <Button onClick={() => setAll(true)}>View All Sessions</Button>}
    </div>
  );
}
