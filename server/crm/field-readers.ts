import { membersOf } from '../../src/framework/utils/members.ts';
import type { SampleField } from '../module-definition.ts';
import type { Crm } from './crm.ts';
import { omitClosedDashlets } from './dashlets.ts';
import type { StoredRecord } from './record-store.ts';
import type { CrmUser } from './users.ts';

export type ReadField = (record: StoredRecord) => unknown;

/** The name format for sorting and searching: first name, last name. */
const PLAIN_NAMES = 'f l';
const NAME_PARTS: Record<string, string> = { s: 'salutation', f: 'first_name', l: 'last_name' };

/** Fields that aren't stored with the record, but determined when it is read. */
const READERS: Record<string, (crm: Crm, field: SampleField, nameFormat: string) => ReadField> = {
  fullname: (_crm, _field, nameFormat) => (record) => writeName(record, nameFormat),
  relate: (crm, { module = '', id_name = '', rname = 'name' }, nameFormat) => {
    const read = storedReaderOf(crm, module, rname, nameFormat);
    return (record) => {
      const related = crm.records.find(module, record[id_name]);
      return related && read ? read(related) : '';
    };
  },
  parent:
    (crm, { type_name = 'parent_type', id_name = 'parent_id' }, nameFormat) =>
    (record) => {
      const parent = crm.records.find(String(record[type_name] ?? ''), record[id_name]);
      return parent ? nameOf(crm, parent, nameFormat) : '';
    },
};

/** Fields that depend on another field of the record, whatever their type. */
const READERS_BY_NAME: Record<string, ReadField> = {
  email1: (record) => mainAddress(record.email),
  locked_fields: (record) => record.locked_fields ?? [],
  // The latest version of a document is its file.
  latest_revision_file_mime_type: ({ file_mime_type }) => file_mime_type,
  latest_revision_file_size: ({ file_size }) => file_size,
  latest_revision_file_ext: ({ filename }) => /[^.]*$/.exec(String(filename ?? ''))?.[0],
  in_time: (task) => !isLate(task),
  name_lower: (record) => String(record.name ?? '').toLowerCase(),
};

/** Whether the due date of a process step has passed. */
export function isLate({ cas_due_date }: StoredRecord): boolean {
  return Date.parse(String(cas_due_date)) < Date.now();
}

/** The order of name parts that a user has chosen, such as "l, f". */
export function nameFormatOf({ preferences }: CrmUser): string {
  return String(preferences.default_locale_name_format ?? PLAIN_NAMES);
}

/** Returns the function that reads a field of a module for a user; undefined if the module has no such field. */
export function readerOf(
  crm: Crm,
  user: CrmUser,
  module: string,
  name: string,
  nameFormat = PLAIN_NAMES,
): ReadField | undefined {
  if (name === 'my_favorite' || name === 'following') {
    const marked = crm.marks.marked(name, user.id, module);
    return (record) => marked.has(record.id);
  }
  if (name === 'deleted') return (record) => record.deleted === true;
  if (module === 'Calendar' && name === 'name') return (calendar) => nameCalendar(crm, user, calendar);
  if (module === 'Dashboards' && name === 'metadata') {
    return (record) => omitClosedDashlets(user, record.metadata);
  }
  if (module === 'Activities' && name === 'last_comment') return readLastComment(crm, nameFormat);
  if (module === 'Activities' && name === 'data') return readActivity(crm, nameFormat);
  return storedReaderOf(crm, module, name, nameFormat);
}

/** The content of an activity. A post about a record also names the record. */
function readActivity(crm: Crm, nameFormat: string): ReadField {
  return ({ activity_type, data, parent_type, parent_id }) => {
    const about = activity_type === 'post' && crm.records.find(String(parent_type ?? ''), parent_id);
    if (!about) return data;
    const object = { module: about._module, id: about.id, name: nameOf(crm, about, nameFormat) };
    return { ...membersOf(data), object };
  };
}

/** The last comment on a post, with the name of its author. */
function readLastComment(crm: Crm, nameFormat: string): ReadField {
  const readAuthor = storedReaderOf(crm, 'Comments', 'created_by_name', nameFormat);
  return ({ last_comment }) => {
    const values = membersOf(last_comment);
    const comment = crm.records.find('Comments', values.id);
    return comment ? { ...values, created_by_name: readAuthor?.(comment) } : {};
  };
}

/** A calendar that is called like its module has the module's name in the user's language. */
function nameCalendar(crm: Crm, { preferences }: CrmUser, { name, calendar_module }: StoredRecord): unknown {
  const { plural } = crm.schema.modules.get(String(calendar_module))?.definition ?? {};
  const isOwnName = name !== calendar_module || !plural;
  return isOwnName ? name : plural[preferences.language === 'de_DE' ? 'de_DE' : 'en_us'];
}

function storedReaderOf(crm: Crm, module: string, name: string, nameFormat: string): ReadField | undefined {
  const field = crm.schema.modules.get(module)?.fields.get(name);
  if (!field) return undefined;
  return READERS_BY_NAME[name] ?? READERS[field.type]?.(crm, field, nameFormat) ?? ((record) => record[name]);
}

/** The primary email address of a record, or else the first one. */
function mainAddress(addresses: unknown): string {
  const list: Record<string, unknown>[] = Array.isArray(addresses) ? addresses : [];
  return String((list.find((entry) => entry.primary_address) ?? list[0])?.email_address ?? '');
}

/** The name of a record. */
export function nameOf(crm: Crm, record: StoredRecord, nameFormat = PLAIN_NAMES): string {
  return String(storedReaderOf(crm, record._module, 'name', nameFormat)?.(record) ?? '');
}

function writeName(record: StoredRecord, nameFormat: string): string {
  const name = nameFormat.replace(/[sfl]/g, (part) => String(record[NAME_PARTS[part] ?? ''] ?? ''));
  // Remove the blank or comma of a missing part.
  return name.replace(/^[\s,]+|[\s,]+$/g, '');
}
