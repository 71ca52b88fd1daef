import PeopleIcon from '@mui/icons-material/People';
import Button from '@mui/material/Button';
import FormHelperText from '@mui/material/FormHelperText';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { answerOf } from '../../frame/answers';
import { withTeam } from '../../frame/for-team';
import { followNews, keptList, useKeptList } from '../../frame/kept-lists';
import { masterController } from '../../frame/master-controller';
import { goTo } from '../../frame/navigation';
import { fullNameOf, type PlayerDoc } from '../../model/people/roster';
import { today } from '../../model/weights/weights';
import { PlayerWeights } from '../../model/weights/weights.client';
import { Fold } from '../../ui/kit/fold';
import { LoadedView } from '../../ui/kit/loaded';
import { Empty } from '../../ui/kit/states';
import { GetPlayerListData } from '../roster/player-list/player-list-data';
import { getGroups } from '../wellness/groups/groups-list';
import { UpdatePlayerDailyWeight, unsentWeightsOfToday } from './sending';
import { useTypedOver } from './typed-over';
import { asText, asTyped, faultOfWeight, weightOf } from './typed-weight';
import './weights.css';

/** Weighs in a whole team on one device. What is typed is saved by itself. */

interface WeighInSection {
  id: string;
  name: string;
  players: readonly PlayerDoc[];
}

/** Milliseconds after the last key until a weight is saved. */
const pause = 300;

/** The fields of all players, by their ids. A player in several sections has one. */
class TeamWeights {
  private readonly texts = observable.map<string, string>();
  /** The turns of the newest question and of the newest answer. */
  private readonly turns = { asked: 0, answered: 0 };
  /** What is not saved yet, with its time. */
  private readonly due = new Map<string, ReturnType<typeof setTimeout>>();
  /** Who is being weighed: somebody types there. */
  private current: string | undefined;

  /** Takes over what is stored by now, also by others. */
  async follow(playerIds: string[]): Promise<void> {
    const turn = ++this.turns.asked;
    // Those that the server gets while it answers may be missing in its answer.
    const unsent = unsentWeightsOfToday();
    const stored = await GetPlayerWeightsSince({ playerIds }, today().start);
    if (turn < this.turns.answered) return;
    this.turns.answered = turn;
    this.show(playerIds, [...stored, ...unsent, ...unsentWeightsOfToday()]);
  }

  /** Nothing is taken from under the fingers of who types, nor what is no weight yet. */
  private show(
    playerIds: readonly string[],
    weights: readonly { playerId: string; dailyWeight: number | null }[],
  ): void {
    const stored = new Map(weights.map(({ playerId, dailyWeight }) => [playerId, dailyWeight]));
    runInAction(() => {
      for (const playerId of playerIds) {
        const isTyped = playerId === this.current || this.due.has(playerId);
        if (isTyped || faultOfWeight(this.textOf(playerId))) continue;
        this.texts.set(playerId, asText(stored.get(playerId) ?? null));
      }
    });
  }

  /** Observable. */
  textOf = (playerId: string): string => this.texts.get(playerId) ?? '';

  change(playerId: string, typed: string): void {
    this.current = playerId;
    runInAction(() => this.texts.set(playerId, asTyped(typed)));
    clearTimeout(this.due.get(playerId));
    this.due.set(
      playerId,
      setTimeout(() => this.save(playerId), pause),
    );
  }

  /** What hasn't changed since the last time isn't sent again, and what is no weight isn't sent at all. */
  save(playerId: string): void {
    if (!this.due.has(playerId)) return;
    clearTimeout(this.due.get(playerId));
    this.due.delete(playerId);
    if (faultOfWeight(this.textOf(playerId))) return;
    UpdatePlayerDailyWeight({ playerId, dailyWeight: weightOf(this.textOf(playerId)) });
  }

  saveAll = (): void => {
    this.current = undefined;
    for (const playerId of [...this.due.keys()]) this.save(playerId);
  };

  leave(playerId: string): void {
    this.current = undefined;
    this.save(playerId);
    const text = this.textOf(playerId);
    if (!faultOfWeight(text)) runInAction(() => this.texts.set(playerId, asText(weightOf(text))));
  }
}

/** One question for the whole team: what each of the players weighs since then. */
export const GetPlayerWeightsSince = ({ playerIds }: { playerIds: string[] }, startDate: Date) =>
  answerOf(PlayerWeights.getDailyWeightsSinceToday({ playerIds, startDate }));

interface WeighInOfDay {
  sections: readonly WeighInSection[];
  weights: TeamWeights;
}

async function load(asked: { userId: string; teamId: string }, weights: TeamWeights): Promise<WeighInOfDay> {
  const [{ teamGroups, myGroups }, { allPlayerDocs }] = await Promise.all([getGroups(asked), GetPlayerListData(asked)]);
  await weights.follow(allPlayerDocs.map(({ _id }) => _id));
  const byId = new Map(allPlayerDocs.map((player) => [player._id, player]));
  const shownGroups = myGroups.length > 0 ? teamGroups : [];
  const sections: WeighInSection[] = [
    { id: 'all', name: 'All Players', players: allPlayerDocs },
    ...shownGroups.map(({ _id, groupName, players }) => ({
      id: _id,
      name: groupName ?? '',
      players: players.flatMap((playerId) => byId.get(playerId) ?? []),
    })),
  ];
  return { sections, weights };
}

export const TeamAddMultiplePlayerWeightsContainer = withTeam(function TeamAddMultiplePlayerWeightsContainer({
  teamId,
}) {
  const { userId } = masterController;
  const [day] = useState(() => today().start.getTime());
  // A coach who comes back on the same day goes on weighing, without a network too.
  const subject = ['weigh-in', userId, teamId, day].join(' ');
  const [weights] = useState(() => (keptList(subject) as WeighInOfDay | undefined)?.weights ?? new TeamWeights());
  const loaded = useKeptList(userId ? subject : undefined, () => load({ userId: userId ?? '', teamId }, weights));
  return (
    <LoadedView of={loaded} failure="The weights could not be loaded.">
      {(found) =>
        found.sections.some(({ players }) => players.length > 0) ? (
          <TeamAddMultiplePlayerWeightsView {...found} />
        ) : (
          <Empty action={<Button onClick={() => goTo('ADD_PLAYER')}>Add New Player</Button>}>
            There are no players yet.
          </Empty>
        )
      }
    </LoadedView>
  );
});

interface ViewInputs {
  sections: readonly WeighInSection[];
  weights: TeamWeights;
}

function TeamAddMultiplePlayerWeightsView({ sections, weights }: ViewInputs) {
  useEffect(() => {
    const playerIds = (sections[0]?.players ?? []).map(({ _id }) => _id);
    return followNews('weights', () => weights.follow(playerIds).catch(console.error));
  }, [sections, weights]);
  // The device may be put away right after the last key.
  useEffect(() => {
    const events = ['pagehide', 'visibilitychange'];
    for (const event of events) window.addEventListener(event, weights.saveAll);
    return () => {
      for (const event of events) window.removeEventListener(event, weights.saveAll);
      weights.saveAll();
    };
  }, [weights]);
  return (
    <div className="card card--flush card--page team-weights">
      {sections.map((section) => (
        <Section key={section.id} section={section} weights={weights} />
      ))}
    </div>
  );
}

function Section({ section: { name, players }, weights }: { section: WeighInSection; weights: TeamWeights }) {
  const [isOpen, setOpen] = useState(false);
  const toggle = () => {
    if (isOpen) for (const { _id } of players) weights.save(_id);
    setOpen(!isOpen);
  };
  return (
    <Fold
      title={
        <>
          <PeopleIcon /> {name}
        </>
      }
      count={`(${players.length})`}
      isOpen={isOpen}
      toggle={toggle}
    >
      {players.length === 0 && <Empty>There is no data to display.</Empty>}
      {players.map((player) => (
        <PlayerRow key={player._id} player={player} weights={weights} />
      ))}
    </Fold>
  );
}

/** So that one hand weighs in the whole team. */
const fieldAfter = (field: HTMLInputElement) =>
  field.closest('label')?.nextElementSibling?.querySelector<HTMLInputElement>('input');

const PlayerRow = observer(function PlayerRow({ player, weights }: { player: PlayerDoc; weights: TeamWeights }) {
  const { _id } = player;
  const typedOver = useTypedOver();
  const wrong = faultOfWeight(weights.textOf(_id));
  return (
    <label className="row team-weights__player">
      <span className="row__text">
        {fullNameOf(player)}
        {wrong && <FormHelperText error>{wrong}</FormHelperText>}
      </span>
      <input
        inputMode="decimal"
        enterKeyHint="next"
        autoComplete="off"
        value={weights.textOf(_id)}
        aria-invalid={wrong !== undefined}
        {...typedOver}
        onChange={({ target }) => weights.change(_id, target.value)}
        onBlur={() => weights.leave(_id)}
        onKeyDown={(event) => event.key === 'Enter' && fieldAfter(event.currentTarget)?.focus()}
      />
      <span>lbs</span>
    </label>
  );
});
