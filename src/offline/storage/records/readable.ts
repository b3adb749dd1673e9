import { app } from '../../../framework/app';

/** Whether the user may find a module's records in lists and searches. */
export function mayFind(module: string): boolean {
  return ['list', 'view'].every((action) => app.acl.hasAccess(action, module));
}

/** Whether the user may see a field of a module's records. */
export function mayRead(module: string, field: string): boolean {
  // The main address is also part of the list of addresses.
  const fields = field === 'email1' ? [field, 'email'] : [field];
  return fields.every((name) => app.acl.hasAccess('view', module, { field: name }));
}
