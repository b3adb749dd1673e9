import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';

/** Tells the user that their change is lost because somebody else has deleted the record. */
export function tellOfLostRecord({ id, _module, ...values }: Attributes): void {
  const module = String(_module);
  app.alert.show(`lost_record_${id}`, {
    level: 'warning',
    messages: app.lang.get('WARN_OFFLINE_RECORD_LOST', undefined, {
      module: app.lang.getModuleName(module),
      name: getRecordName(app.data.createBean(module, { id, ...values })),
    }),
    autoClose: false,
    closeable: true,
  });
}
