import type { SampleField } from '../module-definition.ts';
import type { Crm } from './crm.ts';
import type { StoredRecord } from './record-store.ts';
import type { CrmUser } from './users.ts';

export type ReadField = (record: StoredRecord) => unknown;

/** Fields that are not stored with the record but found out when it is read. */
const READERS: Record<string, (crm: Crm, field: SampleField) => ReadField> = {
  fullname: () => (record) => `${record.first_name ?? ''} ${record.last_name ?? ''}`.trim(),
  relate: (crm, { module = '', id_name = '', rname = 'name' }) => {
    const read = storedReaderOf(crm, module, rname);
    return (record) => {
      const related = crm.records.find(module, record[id_name]);
      return related && read ? read(related) : '';
    };
  },
  parent:
    (crm, { type_name = 'parent_type', id_name = 'parent_id' }) =>
    (record) => {
      const parent = crm.records.find(String(record[type_name] ?? ''), record[id_name]);
      return parent ? nameOf(crm, parent) : '';
    },
};

/** Fields that follow from another one of the record, whatever their type. */
const READERS_BY_NAME: Record<string, ReadField> = {
  email1: (record) => mainAddress(record.email),
  name_lower: (record) => String(record.name ?? '').toLowerCase(),
};

/** How a field of a module is read for a user; nothing when the module has no such field. */
export function readerOf(crm: Crm, user: CrmUser, module: string, name: string): ReadField | undefined {
  if (name === 'my_favorite' || name === 'following') {
    const marked = crm.marks.marked(name, user.id, module);
    return (record) => marked.has(record.id);
  }
  if (name === 'deleted') return (record) => record.deleted === true;
  return storedReaderOf(crm, module, name);
}

function storedReaderOf(crm: Crm, module: string, name: string): ReadField | undefined {
  const field = crm.schema.modules.get(module)?.fields.get(name);
  if (!field) return undefined;
  return READERS_BY_NAME[name] ?? READERS[field.type]?.(crm, field) ?? ((record) => record[name]);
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
