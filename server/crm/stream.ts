import { isEqual } from 'lodash-es';
import { kindOf } from './field-kinds.ts';
import { nameOf } from './field-readers.ts';
import type { StoredRecord } from './record-store.ts';
import type { Values } from './record-values.ts';
import type { Scope } from './scope.ts';

/** Adds an entry to the activity stream when a user creates or changes a record. `before` has the previous values. */
export function tellStream(
  { crm, user, module }: Scope,
  record: StoredRecord,
  before: Values | undefined,
): void {
  const { definition, fields } = crm.schema.module(module);
  if (!definition.settings?.activityStreamEnabled) return;
  const changed = Object.entries(before ?? {}).filter(([name, value]) => {
    const field = fields.get(name);
    const unset = field && kindOf(field).unset;
    return !isEqual(record[name] ?? unset, value ?? unset);
  });
  if (before && changed.length === 0) return;
  const changes = changed.map(([name, value]) => [
    name,
    { field_name: name, before: value, after: record[name] },
  ]);
  const activity = crm.records.create('Activities');
  Object.assign(activity, {
    activity_type: before ? 'update' : 'create',
    data: {
      object: { module, id: record.id, name: nameOf(crm, record) },
      ...(before && { changes: Object.fromEntries(changes) }),
    },
    parent_type: module,
    parent_id: record.id,
    created_by: user.id,
    comment_count: 0,
  });
}
