import { omit } from 'lodash-es';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { isLinkRow, type LogRow } from '../sql/log-row';
import type { ChangeLog } from '../storage/offline-storage';
import type { PushOutcome } from '../storage/push-outcome';

/*
 * Mails that are to be sent never wait in the log. Earlier versions put them there when the connection dropped, and told
 * the user that they were sent. Their people and files are rows of their own: sent like that, a mail would go to nobody.
 * So it becomes a draft, unless the server has sent it at the first attempt.
 */

function isHeldMail(row: LogRow): boolean {
  return (
    row._tx_bean_module === 'Emails' && !isLinkRow(row) && row._tx_updated_fields?.state?.after === 'Ready'
  );
}

/** The values that the server gets of a waiting change. */
export function keepAsDraft(row: LogRow, values: Attributes): Attributes {
  return isHeldMail(row) ? { ...values, state: 'Draft' } : values;
}

/** Tells the user of a mail that is a draft now. One that has gone stays so, whatever else of it waits. */
export async function settleMail(log: ChangeLog, row: LogRow, outcome: PushOutcome): Promise<void> {
  if (row._tx_bean_module !== 'Emails' || isLinkRow(row)) return;
  if (outcome.kind === 'accepted' && isHeldMail(row)) {
    const subject = String(outcome.record?.name ?? '');
    const messages = app.lang.get('LBL_MOBILE_EMAIL_NOT_SENT', undefined, { subject });
    app.alert.show(`not_sent_${row._tx_bean_id}`, { level: 'warning', messages, autoClose: false });
  }
  if (outcome.kind === 'conflict' && outcome.record.state === 'Archived') {
    await log.rewrite(row._tx_uid, omit(row._tx_updated_fields, 'state'));
  }
}
