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
  /** A record's own rights, which go over those of its module. */
  acls?: AccessEntry;
}

/** What an access check reads of a record. */
export interface GuardedRecord {
  id?: string;
  module?: string;
  get(name: string): unknown;
}

/** Answers what the current user may do with modules, records and fields. */
export class Acl {
  /**
   * Whether the user may do the action on the module, or with one of its fields. Older callers give the field
   * and the record's rights as fourth and fifth argument.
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
    // A field that belongs to a group, such as one line of an address, is also bound by the group's rights.
    const group = field && app.metadata.getField({ module, name: field })?.group;
    return [field, group].every((name) => !name || allowsField(action, name, entry, acls));
  }

  /** The same for a record or one of its fields. Editing a record that isn't stored yet means creating it. */
  hasAccessToModel(action: string, record?: GuardedRecord | null, field?: string): boolean {
    // What a view keeps for itself alone, such as a setting, is a record without a module.
    if (!record?.module) return true;
    const wanted = action === 'edit' && !record.id ? 'create' : action;
    return this.hasAccess(wanted, record.module, { field, acls: toEntry(record.get('_acl')) });
  }

  /** Whether the user may do the action on any module. */
  hasAccessToAny(action: string): boolean {
    return Object.keys(app.user.getAcls()).some((module) => this.hasAccess(action, module));
  }

  /** Older extensions call this after they have changed rights; every check reads them anew anyway. */
  clearCache(): void {
    app.logger.warn(
      '`Core.Acl#clearCache` is deprecated since 7.10 and will be removed in a future release. ' +
        'This method has no effect. Please do not use it anymore',
    );
  }
}

/** The rights that came with a record; none of its own means those of its module. */
function toEntry(acl: unknown): AccessEntry {
  // What the server says of rights has this form.
  return isPlainObject(acl) ? (acl as AccessEntry) : {};
}
