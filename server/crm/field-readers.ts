import type { SampleField } from '../module-definition.ts';
import type { Crm } from './crm.ts';
import type { StoredRecord } from './record-store.ts';
import type { CrmUser } from './users.ts';

export type ReadField = (record: StoredRecord) => unknown;

/** Fields that are not stored with the record but found out when it is read. */
const READERS: Record<string, (crm: Crm, field: SampleField) => ReadField> = {
  fullname: () => (record) => [record.first_name, record.last_name].filter(Boolean).join(' '),
  relate:
    (crm, { module = '', id_name = '', rname = 'name' }) =>
    (record) =>
      relatedValue(crm, module, record[id_name], rname),
  parent:
    (crm, { type_name = 'parent_type', id_name = 'parent_id' }) =>
    (record) =>
      relatedValue(crm, String(record[type_name] ?? ''), record[id_name], 'name'),
};

/** How a field of a module is read for a user; nothing when the module has no such field. */
export function readerOf(crm: Crm, user: CrmUser, module: string, name: string): ReadField | undefined {
  if (name === 'my_favorite' || name === 'following') {
    const marked = crm.marks.marked(name, user.id, module);
    return (record) => marked.has(record.id);
  }
  return storedReaderOf(crm, module, name);
}

function storedReaderOf(crm: Crm, module: string, name: string): ReadField | undefined {
  const field = crm.schema.modules.get(module)?.fields.get(name);
  if (!field) return undefined;
  if (name === 'email1') return (record) => mainAddress(record.email);
  return READERS[field.type]?.(crm, field) ?? ((record) => record[name]);
}

/** One value of a record in another module; the empty text when there is no such record. */
function relatedValue(crm: Crm, module: string, id: unknown, name: string): unknown {
  const record = crm.records.find(module, id);
  return record ? (storedReaderOf(crm, module, name)?.(record) ?? '') : '';
}

/** The primary one of a record's email addresses, else the first. */
function mainAddress(addresses: unknown): string {
  const list: Record<string, unknown>[] = Array.isArray(addresses) ? addresses : [];
  return String((list.find((entry) => entry.primary_address) ?? list[0])?.email_address ?? '');
}

/** What a record is called. */
export function nameOf(crm: Crm, record: StoredRecord): string {
  return String(storedReaderOf(crm, record._module, 'name')?.(record) ?? '');
}
