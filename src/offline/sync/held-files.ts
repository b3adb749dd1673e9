import { showFileUploadAlertLater } from '../../app/errors/file-upload-alert';
import { type LogRow, SyncActions } from '../sql/log-row';
import { listFields, listFiles } from '../storage/log/waiting-changes';
import type { PushOutcome } from '../storage/push-outcome';

/** No server works longer on a request, in milliseconds. */
const LONGEST_CREATION = 600_000;

/**
 * The app was closed while it saved a new record, so neither the device nor the server has the record. The server may
 * still be creating it: its file is sent again for a while. After that, the user learns that the file is lost.
 */
export function judgeHeldFile(row: LogRow, outcome: PushOutcome, error: unknown): PushOutcome {
  const isHeldFile = row._tx_action === SyncActions.UPDATE && listFiles(row).length > 0;
  if (!isHeldFile || outcome.kind !== 'gone') return outcome;
  const age = Math.abs(Date.now() - Date.parse(row._tx_ts));
  if (age < LONGEST_CREATION) return { kind: 'unanswered' };
  for (const field of listFields(row._tx_updated_fields)) {
    const fileName = String(row._tx_updated_fields?.[field]?.after);
    showFileUploadAlertLater({ module: row._tx_bean_module, field, fileName, error });
  }
  return outcome;
}
