import { optional, shortText } from '../../platform/ddp/arguments.server';
import { callerId } from '../../platform/ddp/caller.server';
import { methods, publications } from '../../platform/ddp/contract.server';
import { Failure } from '../../platform/failure';
import { administrator, anyone, callingUser, isCaller, signedIn, userIfAny } from '../people/access.server';
import { orgs } from '../people/records.server';
import type { OrgDoc, UserId } from '../people/roster';

/** Organisations, which group teams, coaches and gateways. */
export const Org = {
  /** The organisation in the user's profile, as a list of one; `null` when the profile names none. */
  async getMyOrg(userId: UserId): Promise<OrgDoc[] | null> {
    const orgId = (await userIfAny(userId))?.profile?.orgId;
    return orgId ? orgs.find({ _id: orgId }) : null;
  },

  /** Whoever adds an organisation may join it. */
  async addOrg({ name, shortName }: { name?: string; shortName?: string }): Promise<string> {
    if (!name?.trim()) throw new Failure(400, 'addOrg requires: name');
    const createdBy = callerId();
    return orgs.insert({ name, ...(shortName && { shortName }), ...(createdBy && { createdBy }) });
  },

  /** Of all organisations, for administrators; `null` for everybody else. */
  async getOrgNames(): Promise<OrgDoc[] | null> {
    return (await administrator()) ? orgs.find({}, { fields: { name: 1 } }) : null;
  },

  /** Whether the organisation's reports go out as links only; `undefined` for a user without one. */
  async enforceReportLinksOnly(userId: UserId = callerId()): Promise<boolean | undefined> {
    const [org] = (await Org.getMyOrg(userId)) ?? [];
    return org && Boolean(org.enforceReportLinksOnly);
  },
};

export const orgMethods = methods({
  getMyOrg: { args: [optional(shortText)], may: isCaller, run: Org.getMyOrg, again: true },
  getOrgNames: { args: [], may: anyone, run: Org.getOrgNames, again: true },
  addOrg: { args: { name: optional(shortText), shortName: optional(shortText) }, may: signedIn, run: Org.addOrg },
});

export const orgPublications = publications({
  getMyOrg: {
    args: [],
    may: signedIn,
    run: async () => {
      const orgId = (await callingUser())?.profile?.orgId;
      return orgId ? orgs.live({ _id: orgId }) : undefined;
    },
  },
});
