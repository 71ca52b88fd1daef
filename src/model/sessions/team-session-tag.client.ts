import { remote } from '../../platform/server.client';
import type { teamSessionTagMethods } from './team-session-tag.server';

const server = remote<typeof teamSessionTagMethods>();

/** The team's catalogue of drills as screens use it. */
export const TeamSessionTag = {
  addTag: server.addTag,
  /** Those in use; with `activeOnly: false` all. */
  getTagsForTeam: server.getTagsForTeam,
  getTagById: server.getTagById,
  updateTagById: server.updateTagById,
  deleteTag: server.deleteTag,
};
