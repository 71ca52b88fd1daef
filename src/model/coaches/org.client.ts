import { DeviceValue } from '../../platform/device.client';
import { account, remote } from '../../platform/server.client';
import { orgs, users } from '../people/records.client';
import type { OrgDoc } from '../people/roster';
import type { orgMethods } from './org.server';

const server = remote<typeof orgMethods>();
const currentOrg = new DeviceValue('currentOrgId');

/** The signed-in user's organisation, and the one that this device works for. */
export const Org = {
  /** Observable, and kept over restarts. */
  getCurrentOrgId: (): string | null => currentOrg.value,
  setCurrentOrgId: (orgId: string): void => currentOrg.set(orgId),
  removeCurrentOrgId: (): void => currentOrg.remove(),

  /** A list of one, or empty. */
  getMyOrg(userId: string | null = account.userId): OrgDoc[] {
    const org = orgs().get(users().get(userId)?.profile?.orgId);
    return org ? [org] : [];
  },

  /** Whether the organisation's reports go out as links only; `undefined` for a user without one. */
  enforceReportLinksOnly(userId: string | null = account.userId): boolean | undefined {
    const [org] = Org.getMyOrg(userId);
    return org && Boolean(org.enforceReportLinksOnly);
  },

  /** The new organisation's id, or `undefined` when there is none. */
  async addOrg(org: { name: string; shortName?: string }) {
    try {
      return await server.addOrg(org);
    } catch (error) {
      console.error('addOrg error', error);
      return undefined;
    }
  },

  async getOrgNames() {
    try {
      return await server.getOrgNames();
    } catch (error) {
      console.error('getOrgNames error', error);
      throw error;
    }
  },
};
