/** Only "no" denies; any other value, and a missing one, allows. */
export type AccessRights = Record<string, string | undefined>;

/** What a user may do with a module or a record: one right per action, plus rights for single fields. */
export interface AccessEntry {
  fields?: Record<string, AccessRights>;
  [action: string]: string | undefined | Record<string, AccessRights>;
}

/** A user's rights by module. */
export type AccessMap = Record<string, AccessEntry>;

/** The right that each action on a field needs. */
const FIELD_RIGHTS: Record<string, string> = {
  view: 'read',
  readonly: 'read',
  detail: 'read',
  list: 'read',
  disabled: 'read',
  edit: 'write',
};

/** Whether the user may do the action. The record's own rights override those of its module, one by one. */
export function allowsAction(action: string, module: AccessEntry = {}, record: AccessEntry = {}): boolean {
  return ['access', action].every((name) => (record[name] ?? module[name]) !== 'no');
}

/** The same for a field. If the record says anything about the field, the module's rights on it don't count. */
export function allowsField(
  action: string,
  field: string,
  module: AccessEntry = {},
  record: AccessEntry = {},
): boolean {
  const right = FIELD_RIGHTS[action] ?? action;
  const rights = record.fields?.[field] ?? module.fields?.[field];
  return rights?.[right] !== 'no';
}
