/*
 * Lists the coach's own groups and those of the team as cards with counts by colour. The plain
 * lists come first, because their ids are needed to ask for the breakdowns; these are then dealt
 * out to both lists again. The container keeps the last result under the name `groups` and shows
 * the coach's own section only where it differs from the team's.
 */
import { answerOf } from '../../../frame/answers';
import { withTeam } from '../../../frame/for-team';
import { useKeptListOf } from '../../../frame/kept-lists';
import { masterController } from '../../../frame/master-controller';
import { goTo } from '../../../frame/navigation';
import { NoGroups } from '../../../frame/no-groups';
import { Group } from '../../../model/roster/group.client';
import type { GroupBreakdownRecord } from '../../../model/wellness/breakdowns';
import { GroupScores } from '../../../model/wellness/group-scores.client';
import { Card } from '../../../ui/kit/card';
import { LoadedView } from '../../../ui/kit/loaded';
import { SectionBar } from '../../../ui/kit/rows';
import { ColorCountsView } from './color-counts';
import './groups.css';

/** The two plain lists, without counts. */
export const getGroups = ({ userId, teamId }: { userId: string; teamId: string }) =>
  answerOf(Group.getGroupsListData(userId, teamId));

/**
 * Empty for a group that got no breakdown; `Section` leaves out its card.
 */
type Breakdown = GroupBreakdownRecord | null | undefined;

/** The coach's own groups and all of the team. A group in both lists is counted once. */
export async function GetGroupsListData({ userId, teamId }: { userId: string; teamId: string }) {
  const { teamGroups, myGroups } = await getGroups({ userId, teamId });
  const groupIds = [...new Set([...teamGroups, ...myGroups].map(({ _id }) => _id))];
  // Without groups there is nothing to ask, and the request is saved.
  const found =
    groupIds.length > 0 ? await answerOf(GroupScores.getGroupsBreakdownData({ userId, teamId, groupIds })) : [];
  // Pairs by position: the answer must come in the order of `groupIds`. With ids a and b,
  // `found[1]` belongs to b.
  const counted = new Map(groupIds.map((id, index): [string, Breakdown] => [id, found[index]]));
  const breakdowns = (groups: typeof teamGroups) => groups.map(({ _id }) => counted.get(_id));
  return {
    teamGroups,
    myGroups,
    teamGroupBreakdowns: breakdowns(teamGroups),
    myGroupBreakdowns: breakdowns(myGroups),
    teamGroupCount: teamGroups.length,
    myGroupCount: myGroups.length,
  };
}

/** Shows what it showed last, and then what has changed. */
export const GroupsListContainer = withTeam(function GroupsListContainer() {
  const { userId, teamId } = masterController;
  const groups = useKeptListOf('groups', { userId, teamId }, GetGroupsListData);
  // If the team has a and b and the coach only a, both sections appear. If both lists hold the
  // same groups, "ALL GROUPS" alone says everything.
  return (
    <LoadedView of={groups} failure="The groups could not be loaded.">
      {(found) => (
        <div className="groups">
          {hasOthers(found) && (
            <Section title="MY GROUPS" count={found.myGroupCount} breakdowns={found.myGroupBreakdowns} />
          )}
          <Section title="ALL GROUPS" count={found.teamGroupCount} breakdowns={found.teamGroupBreakdowns} />
          {found.teamGroupCount === 0 && <NoGroups />}
        </div>
      )}
    </LoadedView>
  );
});

/** Whose groups are all that the team has reads them once. */
const hasOthers = ({ teamGroups, myGroups }: Awaited<ReturnType<typeof GetGroupsListData>>): boolean =>
  teamGroups.some(({ _id }) => !myGroups.some((group) => group._id === _id)) || myGroups.length > teamGroups.length;

interface SectionInputs {
  title: string;
  count: number;
  /** None for a group of another coach. */
  breakdowns: readonly Breakdown[];
}

/**
 * The count is that of the groups, not of the cards, so it can be higher than the number of cards
 * below it.
 */
const Section = ({ title, count, breakdowns }: SectionInputs) => (
  <section>
    <SectionBar count={count}>{title}</SectionBar>
    <div className="groups__cards">
      {breakdowns.map(
        (breakdown) => breakdown && <GroupsListGroupCard key={breakdown.groupDoc._id} breakdown={breakdown} />,
      )}
    </div>
  </section>
);

const GroupsListGroupCard = ({ breakdown }: { breakdown: GroupBreakdownRecord }) => {
  const { _id: groupId, groupName, players } = breakdown.groupDoc;
  return (
    <Card title={groupName} note={`(${players.length} players)`} onTouchTap={() => goTo('GROUP_SUMMARY', { groupId })}>
      <ColorCountsView {...breakdown} />
    </Card>
  );
};
