import { z } from 'zod';
import { changedFields } from '../../platform/changed-fields';
import { flag, id, ids, number, optional, shortText } from '../../platform/ddp/arguments.server';
import { methods } from '../../platform/ddp/contract.server';
import { coachOfTeam } from '../people/access.server';
import { teamSessionTags } from './records.server';
import type { TeamSessionTagDoc } from './sessions';

interface CatalogueDrill {
  teamId: string;
  tagId: string;
}

/** What a form says of a drill. What it leaves out stays as it is, but for the name and the type. */
type SentDrill = Partial<Omit<TeamSessionTagDoc, '_id' | 'teamId'>>;

/** The team's catalogue of drills, from which its sessions are planned. Sessions keep copies. */
export const TeamSessionTag = {
  addTag: ({ teamId, ...sent }: SentDrill & { teamId: string }): Promise<string> =>
    teamSessionTags.insert({ teamId, ...normalized(sent) }),

  /** Those in use come first, in the coach's order, and last those without a place in it. */
  async getTagsForTeam({ teamId, activeOnly = true }: { teamId: string; activeOnly?: boolean | undefined }) {
    const drills = await teamSessionTags.find(activeOnly ? { teamId, isActive: true } : { teamId });
    const place = ({ sequence }: TeamSessionTagDoc) => sequence ?? Number.MAX_VALUE;
    return drills.sort((a, b) => Number(b.isActive ?? false) - Number(a.isActive ?? false) || place(a) - place(b));
  },

  getTagById: ({ teamId, tagId }: CatalogueDrill): Promise<TeamSessionTagDoc | undefined> =>
    teamSessionTags.findOne({ _id: tagId, teamId }),

  /** Returns how many drills it found, 0 or 1. */
  updateTagById: (
    { teamId, tagId }: CatalogueDrill,
    { changed, ...sent }: SentDrill & { changed?: readonly string[] | undefined },
  ): Promise<number> =>
    teamSessionTags.updateOne({ _id: tagId, teamId }, { $set: changedFields(normalized(sent), changed) }),

  async deleteTag({ teamId, tagId }: CatalogueDrill): Promise<void> {
    await teamSessionTags.remove({ _id: tagId, teamId });
  },
};

const normalized = ({ name = '', sessionType, ...others }: SentDrill) => ({
  ...others,
  name: name.trim(),
  sessionType: sessionType?.trim() || null,
});

const sent = {
  name: optional(shortText),
  sequence: number.nullish(),
  defaultLoadPerMinute: number.nullish(),
  defaultDuration: number.nullish(),
  isActive: flag.nullish(),
  sessionType: optional(shortText),
};
const catalogueDrill = { teamId: id, tagId: id };

export const teamSessionTagMethods = methods({
  addTag: { args: { teamId: id, ...sent }, may: coachOfTeam, run: TeamSessionTag.addTag },
  getTagsForTeam: {
    args: { teamId: id, activeOnly: optional(flag) },
    may: coachOfTeam,
    run: TeamSessionTag.getTagsForTeam,
    again: true,
  },
  getTagById: { args: catalogueDrill, may: coachOfTeam, run: TeamSessionTag.getTagById, again: true },
  updateTagById: {
    args: [z.object(catalogueDrill), z.object({ ...sent, changed: optional(ids) })],
    may: coachOfTeam,
    run: TeamSessionTag.updateTagById,
    again: 'unless answered',
  },
  deleteTag: { args: catalogueDrill, may: coachOfTeam, run: TeamSessionTag.deleteTag, again: true },
});
