import { isPlainObject } from 'lodash-es';
import { app } from '../app';
import { type AccessEntry, allowsAction, allowsField } from './access-map';

declare module '../app' {
  interface Services {
    acl: Acl;
  }
}

export interface AccessOptions {
  field?: string;
  /** The record's own rights, which override those of its module. */
  acls?: AccessEntry;
}

/** The parts of a record that an access check reads. */
export interface GuardedRecord {
  id?: string;
  module?: string;
  get(name: string): unknown;
}

/** Checks what the current user may do with modules, records and fields. */
export class Acl {
  /**
   * Whether the user may do the action on the module, or on one of its fields. Older callers pass the field and the
   * record's rights as fourth and fifth arguments.
   */
  hasAccess(
    action: string,
    module: string,
    options?: AccessOptions | null,
    field = options?.field,
    acls = options?.acls,
  ): boolean {
    const entry = app.user.getAcls()[module];
    if (!allowsAction(action, entry, acls)) return false;
    // A field that belongs to a group, such as one line of an address, also needs the group's rights.
    const group = field && app.metadata.getField({ module, name: field })?.group;
    return [field, group].every((name) => !name || allowsField(action, name, entry, acls));
  }

  /** The same for a record or one of its fields. Editing a record that isn't stored yet counts as creating it. */
  hasAccessToModel(action: string, record?: GuardedRecord | null, field?: string): boolean {
    // Views keep their private data, such as a setting, in records without a module.
    if (!record?.module) return true;
    const wanted = action === 'edit' && !record.id ? 'create' : action;
    return this.hasAccess(wanted, record.module, { field, acls: toEntry(record.get('_acl')) });
  }

  // For extensions

  /** Whether the user may do the action on any module. */
  hasAccessToAny(action: string): boolean {
    return Object.keys(app.user.getAcls()).some((module) => this.hasAccess(action, module));
  }

  /**
   * Older extensions call this after they change rights. There is nothing to clear: every check reads the current
   * rights.
   */
  clearCache(): void {
    app.logger.warn(
      '`Core.Acl#clearCache` is deprecated since 7.10 and will be removed in a future release. ' +
        'This method has no effect. Please do not use it anymore',
    );
  }
}

/** The rights that came with a record. Without any, the module's rights apply. */
function toEntry(acl: unknown): AccessEntry {
  // The server sends rights in this form.
  return isPlainObject(acl) ? (acl as AccessEntry) : {};
}
