/*
 * Lists the menu entries as data and runs any of them through `perform`. That function shows the
 * progress text, waits for `run`, and turns a failure into a notice and a false result. Success is
 * left to the entries: whoever sets `progress` has to close or follow up that notice at the end of
 * its own `run`.
 */
import { router } from '../../frame/navigation';
import { whereMailIs } from '../../model/messages/support.client';
import type { TeamSessionDoc } from '../../model/sessions/sessions';
import { reasonOf } from '../../platform/failure';
import { closeNotice, notify, tellProgress } from '../../ui/notice';
import { TeamSessionActions } from './team-session-actions';

/** What menus offer for a session that is over. Each action tells how it goes. */

export interface SessionAction {
  /**
   * Also quoted in the failure message when `failure` isn't given.
   */
  text: string;
  /** What is said while it runs. It stays until the action has ended. */
  progress?: string;
  /** What is said when it has failed without a reason. */
  failure?: string;
  /**
   * Has to reject when it fails, because `perform` ignores the value it resolves to.
   */
  run: (teamSessionDoc: TeamSessionDoc) => Promise<unknown>;
}

export const reportActions: readonly SessionAction[] = [
  {
    text: 'View Report',
    progress: 'Generating Report...',
    // The notice is closed before the page changes; otherwise the progress text would stay over
    // the report.
    run: async (teamSessionDoc) => {
      const { reportUrl } = await TeamSessionActions.viewReport({ teamSessionDoc });
      closeNotice();
      router.go(reportUrl);
    },
  },
  {
    text: 'Email Report',
    progress: 'Preparing Report...',
    run: async (teamSessionDoc) => {
      const { message } = await TeamSessionActions.emailReport({ teamSessionDoc });
      const where = await whereMailIs();
      // Without a hint about the mailbox, `trim` takes off the space that is left after the
      // message. With one there is more to read, so the notice stays five times as long.
      notify(`${message} ${where}`.trim(), { duration: where ? 10_000 : 2000 });
    },
  },
];

export const exportActions: readonly SessionAction[] = [
  {
    text: 'Export Summary',
    progress: 'Preparing Export...',
    // `then` is skipped on a rejection, so the failure goes on to `perform`, which puts its own
    // notice up.
    run: (teamSessionDoc) => TeamSessionActions.exportSummaryCSV({ teamSessionDoc }).then(closeNotice),
  },
  {
    text: 'Export Summary w/ Tags',
    progress: 'Preparing Export...',
    run: (teamSessionDoc) => TeamSessionActions.exportSummaryCSV({ teamSessionDoc, withTags: true }).then(closeNotice),
  },
  {
    text: 'Export',
    progress: 'Preparing Export...',
    run: (teamSessionDoc) =>
      TeamSessionActions.exportCSV({
        teamSessionDoc,
        // At 400 of 1000 packets the notice reads "Exporting - 400 / 1000".
        onProgress: ({ currentPacketIndex, totalPackets }) =>
          tellProgress(`Exporting - ${currentPacketIndex} / ${totalPackets}`),
      }).then(closeNotice),
  },
];

/**
 * Has no `progress`, so there is no notice to close after it has worked.
 */
export const deletion: SessionAction = {
  text: 'Delete',
  failure: 'The session could not be deleted. Please try again.',
  run: (teamSessionDoc) => TeamSessionActions.deleteTeamSession({ teamSessionDoc }),
};

/** Returns whether it worked. */
export async function perform(action: SessionAction, session: TeamSessionDoc): Promise<boolean> {
  // For "Export" the default reads: "Export" didn't work. Please try again. It is the fallback
  // handed to `reasonOf` along with the error.
  const { text, progress, failure = `"${text}" didn't work. Please try again.`, run } = action;
  if (progress) tellProgress(progress);
  try {
    await run(session);
    return true;
  } catch (error) {
    console.error(error);
    notify(reasonOf(error, failure));
    return false;
  }
}
