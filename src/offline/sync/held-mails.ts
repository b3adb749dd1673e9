import { omit } from 'lodash-es';
import { addToLastingAlert } from '../../app/errors/lasting-alert';
import { app } from '../../framework/app';
import { isolate } from '../../framework/language/isolate';
import type { Attributes } from '../../framework/records/model';
import { isLinkRow, type LogRow, SyncActions } from '../sql/log-row';
import type { ChangeLog } from '../storage/offline-storage';
import type { PushOutcome } from '../storage/push-outcome';

/*
 * Mails to be sent never wait in the log. Earlier versions logged them when the connection dropped, and told the
 * user that they were sent. Their recipients and files are separate rows, so such a mail would go out without
 * recipients. Save it as a draft instead, unless the server sent it at the first attempt.
 */

function isHeldMail(row: LogRow): boolean {
  return (
    row._tx_bean_module === 'Emails' && !isLinkRow(row) && row._tx_updated_fields?.state?.after === 'Ready'
  );
}

/** The values of a waiting change to send to the server. */
export function keepAsDraft(row: LogRow, values: Attributes): Attributes {
  return isHeldMail(row) ? { ...values, state: 'Draft' } : values;
}

/**
 * Tells the user about a mail that was saved as a draft. A mail that was sent stays sent, even if other changes of it
 * wait.
 */
export async function settleMail(log: ChangeLog, row: LogRow, outcome: PushOutcome): Promise<void> {
  if (row._tx_bean_module !== 'Emails' || isLinkRow(row)) return;
  if (outcome.kind === 'accepted' && isHeldMail(row)) {
    const subject = String(outcome.record?.name ?? '');
    const sentence = app.lang.get('LBL_MOBILE_EMAIL_NOT_SENT', undefined, { subject: isolate(subject) });
    const news = { id: row._tx_bean_id, sentence, name: subject };
    addToLastingAlert('mails_not_sent', app.lang.get('LBL_MOBILE_EMAILS_NOT_SENT'), news);
  }
  const isNew = row._tx_action === SyncActions.CREATE;
  if (outcome.kind === 'conflict' && outcome.record.state === 'Archived' && (isNew || isHeldMail(row))) {
    // Nobody can correct a mail that was sent.
    const rest = isNew ? {} : omit(row._tx_updated_fields, 'state');
    await log.rewrite(row._tx_uid, rest);
  }
}
