import { app } from '../../framework/app';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { getRecordName } from '../../framework/records/record-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { listOf } from '../../framework/utils/members';
import { filterRowFields } from '../filters/filter-rows';

type Names = (id: unknown) => string;

/** A saved condition only contains the ids of related records. Loads their names and adds them to the row. */
export function loadRelatedNames(row: TarvoBean, field?: FieldDefinition): void {
  const { parent_id, parent_type } = row.attributes;
  if (parent_id && parent_type) {
    const module = String(parent_type);
    loadNames(module, [String(parent_id)], 'name', (getName) => {
      // The user may have selected another record meanwhile.
      if (row.get('parent_id') === parent_id) row.set('parent_name', getName(parent_id));
    });
    return;
  }
  const ids = readIds(row);
  if (field?.type === 'tag' || !field?.module || !ids.length) return;
  loadNames(field.module, ids, field.rname ?? 'name', (getName) => {
    // The user may have selected other records meanwhile.
    const records = readRecords(row).map((record) => ({ name: getName(record.id), ...record }));
    row.set(filterRowFields.value, records);
  });
}

function readRecords(row: TarvoBean): Record<string, unknown>[] {
  return listOf(row.get(filterRowFields.value));
}

function readIds(row: TarvoBean): string[] {
  return readRecords(row).flatMap(({ id }) => (id ? String(id) : []));
}

/** A record that can't be loaded stays in the condition, with its id as its name. */
function loadNames(module: string, ids: string[], field: string, take: (getName: Names) => void): void {
  const records = app.data.createBeanCollection(module);
  records.fetch({
    fields: [field],
    filter: [{ id: { $in: ids } }],
    limit: ids.length,
    isServerFirst: true,
    message: null,
    complete: () =>
      take((id) => {
        const record = records.get(String(id));
        return String((record && (record.get(field) || getRecordName(record))) || id);
      }),
  });
}
