/*
 * Draws live charts and sums of one transmitter or of all, and lets the user hold them. Each
 * packet of the feed arrives in `hear`, which passes it to the receivers of the charts and then
 * adds it to the totals. The arrays `receivers` and `clearings` are shared with the charts: they
 * are handed down to each of them, and nothing here fills them. The sums are redrawn by
 * `Following`, which watches the revision of the totals.
 */
import PauseIcon from '@mui/icons-material/Pause';
import PlayArrowIcon from '@mui/icons-material/PlayArrow';
import IconButton from '@mui/material/IconButton';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { BiometricsConversion } from '../../../model/biometrics/conversion.client';
import { Team } from '../../../model/roster/team.client';
import { followPackets, type LivePacket } from '../../../model/sensors/packet-feed.client';
import { rounded } from '../../../platform/statistics';
import { type PacketReceiver, SessionGraphMultiLine } from '../../../ui/charts/live/session-graphs';
import type { PacketFigure } from '../../../ui/charts/live/transmitter-lines';
import { Card } from '../../../ui/kit/card';
import { Console, Figures, type FiguresByName, Following } from './console';
import { ConsoleTotals } from './console-totals';

/**
 * A function and not a constant, because the title of the first chart holds a unit that is asked
 * for at each drawing, with m/s where there is none.
 */
const charts = (): Readonly<Record<string, PacketFigure>> => ({
  [`Speed (${BiometricsConversion.getTeamUnitsShortHand({ metricType: 'speed' }) ?? 'm/s'}):`]: {
    playerDataKey: 'speed.avgSpeed',
    metricType: 'speed',
  },
  'Cadence Based Speed:': { playerDataKey: 'speed.cadence.avgSpeed', metricType: 'speedCMS' },
  'Cadence:': { playerDataKey: 'speed.cadence.cadence' },
  'Acceleration:': { playerDataKey: 'acceleration.positiveAcceleration.avgAcceleration' },
  'Deceleration:': { playerDataKey: 'acceleration.deceleration.avgDeceleration' },
  'Jumps (in):': { playerDataKey: 'jumps.avgJumpHeight', roundTo: 2 },
});

const yardsPerMile = 1760;
/**
 * Half a mile reads "0.5 (880)", miles first and yards in brackets.
 */
const withYards = (miles: number) => `${rounded(miles, 3)} (${rounded(miles * yardsPerMile)})`;

const figures = (totals: ConsoleTotals): FiguresByName => ({
  'Distance:': withYards(totals.distance),
  'Cadence Distance:': withYards(totals.cadenceDistance),
  'Avg Cad Speed:': rounded(totals.avgCadenceSpeed, 2),
  'Avg Speed:': rounded(totals.avgSpeed ?? 0, 2),
  'Max Speed:': rounded(totals.maxSpeed, 2),
  '# Accel:': totals.accelerations,
  '# Decel:': totals.decelerations,
});

/** The course of each transmitter's figures, which can be held to look at it. To go on begins anew. */
const LoadGraphs = observer(function LoadGraphs({ transmitterId }: { transmitterId: string }) {
  const teamId = Team.getCurrentTeamId() ?? undefined;
  // Made without a size, the totals keep 0 packets in `newest`. This page lists none and needs
  // only the sums.
  const [totals, setTotals] = useState(() => new ConsoleTotals());
  const [isPaused, setPaused] = useState(false);
  // Kept as state without a setter so that every drawing hands the charts the same array. A new
  // one would lose what they had put into it.
  const [receivers] = useState<PacketReceiver[]>([]);
  const [clearings] = useState<(() => void)[]>([]);
  // An effect event reads the present `isPaused` and `totals` without being a dependency of the
  // effect, so neither a pause nor a restart ends the subscription.
  const hear = useEffectEvent((packet: LivePacket) => {
    // What comes during a pause is dropped and not kept for later, for the charts and the sums
    // alike.
    if (isPaused) return;
    // A packet without a transmitter is passed on under the empty name, since the receivers get a
    // string in any case.
    const { transmitterId: sender = '' } = packet;
    for (const receive of receivers) receive({ ...packet, transmitterId: sender });
    totals.add(packet);
  });
  // The function that `followPackets` returns ends the subscription, when the transmitter or team
  // changes or the page is left.
  useEffect(() => followPackets({ transmitterId, teamId }, (packet) => hear(packet)), [transmitterId, teamId]);
  // Clears and restarts even when nothing was paused. The sums begin anew with a new object, as
  // `ConsoleTotals` has no way to reset itself.
  const play = () => {
    for (const clear of clearings) clear();
    setTotals(new ConsoleTotals());
    setPaused(false);
  };
  return (
    <>
      <Card title="Totals">
        <div className="console__lines">
          <Following totals={totals}>{() => <Figures of={figures(totals)} />}</Following>
        </div>
      </Card>
      <div className="live-charts">
        {Object.entries(charts()).map(([title, figure]) => (
          <Card key={figure.playerDataKey} title={title}>
            <SessionGraphMultiLine
              {...figure}
              chartId={figure.playerDataKey}
              cb={receivers}
              clearGraphCallbacks={clearings}
            />
          </Card>
        ))}
      </div>
      <div className="console__controls">
        <IconButton aria-label="Play" aria-pressed={!isPaused} onClick={play}>
          <PlayArrowIcon htmlColor={isPaused ? undefined : 'var(--green-deep)'} />
        </IconButton>
        <IconButton aria-label="Pause" aria-pressed={isPaused} onClick={() => setPaused(true)}>
          <PauseIcon htmlColor={isPaused ? 'var(--red-deep)' : undefined} />
        </IconButton>
      </div>
    </>
  );
});

/**
 * `Console` keys its content by transmitter, so another one in the path mounts new graphs with new
 * totals, and the sums of two never mix.
 */
export const LivePlayerLoadGraphs = () => (
  <Console>{(transmitterId) => <LoadGraphs transmitterId={transmitterId} />}</Console>
);
