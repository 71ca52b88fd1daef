import { Failure } from '../failure';
import { newId } from '../ids';
import { type JobOptions, jobKind } from '../jobs/queue.server';
import { log } from '../log.server';
import { type OutgoingMail, sendMail } from './mail.server';
import { silence } from './silence.server';

interface MailJob extends OutgoingMail {
  /** What the log says once the mail server has it. */
  done?: string;
}

/**
 * Declares mails that go out by themselves: while the mail server can't be reached each is tried for three and a half hours.
 * One that may have arrived comes again as the same mail. One that hangs holds up only those of its kind.
 */
export function mailJobs(name: string, options: Pick<JobOptions<MailJob>, 'owner'> = {}) {
  const jobs = jobKind<MailJob>(
    name,
    async ({ done, ...mail }) => {
      await sendMail(mail, silence.queued).catch((error) => {
        throw error instanceof Failure && error.cause ? error.cause : error;
      });
      if (done) log.info(done);
    },
    { attempts: 10, places: { of: name, atMost: 1 }, ...options },
  );
  return { add: (mail: MailJob): Promise<string> => jobs.add({ messageId: newId(), ...mail }) };
}
