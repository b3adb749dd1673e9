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

/** Whether the user may do the action at all. A record's own rights go over those of its module, one by one. */
export function allowsAction(action: string, module: AccessEntry = {}, record: AccessEntry = {}): boolean {
  return ['access', action].every((name) => (record[name] ?? module[name]) !== 'no');
}

/** The same for a field. */
export function allowsField(
  action: string,
  field: string,
  module: AccessEntry = {},
  record: AccessEntry = {},
): boolean {
  const right = FIELD_RIGHTS[action] ?? action;
  return (record.fields?.[field]?.[right] ?? module.fields?.[field]?.[right]) !== 'no';
}
