import Button from '@mui/material/Button';
import { whereMailIs } from '../../../model/messages/support.client';
import type { ReportKind } from '../../../model/report-delivery/send-times';
import { reasonOf } from '../../../platform/failure';
import { useOnce } from '../../../ui/kit/once';
import { notify, tellProgress } from '../../../ui/notice';
import { type Order, sendNow } from './send-now';

interface SendNowInputs {
  typeOfReport: ReportKind;
  label: string;
  order: Omit<Order, 'tell'>;
}

/** Mails a report at once and tells how it goes, also to a coach who has gone on to another screen. */
export function SendNow({ typeOfReport, label, order }: SendNowInputs) {
  const [send, isSending] = useOnce(async () => {
    try {
      await sendNow[typeOfReport]({ ...order, tell: (progress) => tellProgress(`${progress} ${staysOpen}`) });
      const where = await whereMailIs();
      notify(where ? `Report sent. ${where}` : 'Report sent');
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, failures[typeOfReport] ?? 'The report could not be sent. Please try again.'));
    }
  });
  return (
    <Button className="delivery__now" variant="outlined" disabled={isSending} onClick={() => send()}>
      {label}
    </Button>
  );
}

/** The page takes one step after the other, and the last one ends in the mail. */
const staysOpen = '(keep this page open until the report is sent)';

const failures: Partial<Record<ReportKind, string>> = {
  surveyCompliance: 'failed to create survey compliance report',
};
