import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import { nameInSentence } from '../utils/names-in-sentences';
import { showLastingAlert } from './lasting-alert';

/** Tells the user that their change is lost because somebody else has deleted the record. */
export function tellOfLostRecord({ _module, ...values }: Attributes): void {
  warn('WARN_OFFLINE_RECORD_LOST', app.data.createBean(String(_module), values));
}

/** Tells the user that a record couldn't be linked because somebody else has deleted it. */
export function tellOfLostLink(record: Bean): void {
  warn('WARN_MOBILE_LINK_LOST', record);
}

/** The same for the parent of a new record. Its name is unknown if it was deleted before the form opened. */
export function tellOfLostParent(parent: Bean): void {
  warn(getRecordName(parent) ? 'WARN_MOBILE_LINK_LOST' : 'ERR_OFFLINE_SYNC_GONE', parent);
}

/** Tells the user that they may not link a record. */
export function tellOfRefusedLink(record: Bean): void {
  warn('WARN_MOBILE_LINK_REFUSED', record);
}

function warn(label: string, record: Bean): void {
  const { id, module } = record;
  showLastingAlert(`lost_record_${id}`, {
    messages: app.lang.get(label, undefined, {
      module: app.lang.getModuleName(module),
      name: nameInSentence(record),
    }),
  });
}
