/*
 * Draws three buttons under a session's card and, below them, the one breakdown that is open. The
 * buttons take their counts from the listed session, while the breakdown takes its figures from
 * the whole record, which useWholeSession fetches once a section opens. LoadedView hands that
 * answer to one of three list components, or a null answer to the empty state. The lists shape
 * their figures with the small helpers between them and pass them to MetricRow. A tap on a player
 * goes the other way, up through openPlayerDetailsDialog.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import { TimeUtils } from '../../../model/people/time-utils.client';
import { playerNameOf, type SessionSummaryByPlayerRecord } from '../../../model/results/summaries';
import type { SessionTagRecord, TeamSessionDoc } from '../../../model/sessions/sessions';
import { LoadedView } from '../../../ui/kit/loaded';
import { Empty } from '../../../ui/kit/states';
import { SubHeader } from '../../../ui/sub-header';
import { sessionIsGone } from '../session-gone';
import { MetricRow } from './metric-row';
import type { ShownPlayer } from './player-results-dialog';
import { useWholeSession } from './whole-session';

interface OfSession {
  teamSession: TeamSessionDoc;
}

interface DataInputs extends OfSession {
  openPlayerDetailsDialog: (player: ShownPlayer) => void;
}

/**
 * The order here is the order of the buttons. Section is derived from it, so a new entry doesn't
 * compile until titles and breakdowns have one too.
 */
const sections = ['players', 'tags', 'combined'] as const;
type Section = (typeof sections)[number];

/** What a session's figures are made of, by players, by drills, or by both. One breakdown is open at a time. */
export function TeamSessionCardData({ teamSession, openPlayerDetailsDialog }: DataInputs) {
  const [open, setOpen] = useState<Section>();
  const { _id, tags = [], sessionData } = teamSession;
  // False until a section opens, so a closed card gives the loader no key. Going from one section
  // to another leaves it true and the key as it was.
  const whole = useWholeSession(teamSession, open !== undefined);
  // These read the listed session, so they are there before the whole one has come. A session
  // without summed figures counts as 0 players.
  const titles: Record<Section, string> = {
    players: `${sessionData?.playerCount ?? 0} Players`,
    tags: `${tags.length} Tags`,
    combined: 'Combined',
  };
  // The dialog gets two ids and a title instead of the player's record, so it doesn't depend on
  // the figures loaded here.
  const select = (player: SessionSummaryByPlayerRecord) =>
    openPlayerDetailsDialog({ teamSessionId: _id, playerId: player._id.playerId, title: playerNameOf(player) });
  // Functions rather than elements, because the session they draw is the one LoadedView has
  // loaded, and just the open one is called.
  const breakdowns: Record<Section, (session: TeamSessionDoc) => ReactNode> = {
    players: (session) => <ShowPlayerList teamSession={session} onPlayerSelection={select} />,
    tags: (session) => <ShowTagDataList teamSession={session} />,
    combined: (session) => <ShowTagAndPlayerList teamSession={session} />,
  };
  return (
    <>
      <div className="session-card__titles">
        {sections.map((section) => (
          <button
            key={section}
            type="button"
            aria-expanded={section === open}
            onClick={() => setOpen(section === open ? undefined : section)}
          >
            {titles[section]}
          </button>
        ))}
      </div>
      {open && (
        <div className="session-card__breakdown">
          <LoadedView of={whole} failure="The figures could not be loaded.">
            {(session) => (session ? breakdowns[open](session) : <Empty>{sessionIsGone}</Empty>)}
          </LoadedView>
        </div>
      )}
    </>
  );
}

/** In the team's unit, to two decimals at most. */
const distanceOf = (distance: number | undefined, among = 1) =>
  Number(((BiometricsConversion.convertToTeamDistanceValue({ distance: distance ?? 0 }) ?? 0) / among).toFixed(2));

/**
 * A missing value gives an empty text, which keeps it apart from a measured 0. Number drops the
 * zeros that toFixed adds: 3.104 becomes "3.10" and then 3.1.
 */
const hundredths = (value: number | undefined) => (value === undefined ? '' : Number(value.toFixed(2)));

interface PlayersInputs extends OfSession {
  onPlayerSelection: (player: SessionSummaryByPlayerRecord) => void;
}

export const ShowPlayerList = observer(function ShowPlayerList({ teamSession, onPlayerSelection }: PlayersInputs) {
  // Without playerData the result is undefined and nothing is drawn.
  return teamSession.playerData?.map((player) => (
    <div key={player._id.playerId}>
      <button type="button" className="session-card__player" onClick={() => onPlayerSelection(player)}>
        {playerNameOf(player)}
      </button>
      <MetricRow
        of={{
          L: player.traditionalPlayerLoad,
          D: distanceOf(player.totalDistance),
          J: player.countJumps,
          EM: player.explosiveMovements,
          IL: hundredths(player.internalLoad),
        }}
      />
    </div>
  ));
});

/**
 * Only an undefined duration leaves the clock out; a drill of 0 seconds still shows one.
 */
const tagTitle = ({ name, actualDurationSecs }: SessionTagRecord) =>
  `${name} ${actualDurationSecs === undefined ? '' : TimeUtils.displaySecondsAsClock({ seconds: actualDurationSecs })}`;

/** Each drill that ran, with what a player did in it on average. */
export const ShowTagDataList = observer(function ShowTagDataList({ teamSession: { tags = [] } }: OfSession) {
  return tags.map((tag) => {
    const { _id, sequence, sessionData } = tag;
    // A drill without summed figures is left out here, whereas ShowTagAndPlayerList still shows
    // its heading.
    if (!sessionData) return null;
    const { playerCount: among = 0 } = sessionData;
    // Rounds to whole numbers: a total of 250 among 4 players is 62.5 and shows as 63. Without
    // players it is 0, since the division would give NaN or Infinity; the distance below has the
    // same guard.
    const mean = (total: number) => (among > 0 ? Math.round(total / among) : 0);
    return (
      <div key={`${_id} ${sequence}`}>
        <h4>{tagTitle(tag)}</h4>
        <MetricRow
          of={{
            L: mean(sessionData.traditionalPlayerLoad),
            D: among > 0 ? distanceOf(sessionData.totalDistance, among) : 0,
            J: mean(sessionData.countJumps),
            EM: mean(sessionData.explosiveMovements),
          }}
        />
      </div>
    );
  });
});

export const ShowTagAndPlayerList = observer(function ShowTagAndPlayerList({ teamSession: { tags = [] } }: OfSession) {
  // The heading stands even when the drill has no player rows. The load is rounded to a whole
  // number here, while distances keep up to two decimals.
  return tags.map((tag) => (
    <div key={`${tag._id} ${tag.sequence}`} className="session-card__tag">
      <SubHeader label={tagTitle(tag)} />
      {tag.playerData?.map((player) => (
        <div key={player._id.playerId}>
          <h4>{playerNameOf(player)}</h4>
          <MetricRow
            of={{
              L: Math.round(player.traditionalPlayerLoad),
              D: distanceOf(player.totalDistance),
              J: player.countJumps,
              EM: player.explosiveMovements,
            }}
          />
        </div>
      ))}
    </div>
  ));
});
