/** Only "no" denies; any other value, and a missing one, allows. */
export type AccessRights = Record<string, string | undefined>;

/** What a user may do with a module or one record: a right for each action, and rights for single fields. */
export interface AccessEntry {
  fields?: Record<string, AccessRights>;
  [action: string]: string | undefined | Record<string, AccessRights>;
}

/** A user's rights by module. */
export type AccessMap = Record<string, AccessEntry>;

/** Actions on a field that only show it or change it, and the right that they need. */
const FIELD_RIGHTS: Record<string, string> = {
  view: 'read',
  readonly: 'read',
  detail: 'read',
  list: 'read',
  disabled: 'read',
  edit: 'write',
};

/** Lays a record's own rights over those of its module, action by action and field by field. */
export function overlayEntry(module: AccessEntry = {}, record: AccessEntry = {}): AccessEntry {
  return { ...module, ...record, fields: { ...module.fields, ...record.fields } };
}

/** Whether the entry lets the user do the action at all. */
export function allowsAction(entry: AccessEntry, action: string): boolean {
  return entry.access !== 'no' && entry[action] !== 'no';
}

/** Whether the entry lets the user do the action with the field. */
export function allowsField(entry: AccessEntry, action: string, field: string): boolean {
  const right = FIELD_RIGHTS[action] ?? action;
  return entry.fields?.[field]?.[right] !== 'no';
}
