import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';

/** Somebody else has deleted a record that the user has changed: nobody can keep the change. */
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
