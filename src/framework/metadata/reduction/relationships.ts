/*
 * Rebuilds the table of relationships from the server's entries and the app's own. A server entry
 * passes only if `metadata.modules` holds both of its modules, and is then corrected by name. This
 * has to run after unsupported modules are dropped, or relationships to them would stay.
 */
import { cloneDeep } from 'lodash-es';
import type { Relationship } from '../metadata-types';
import type { Reduction } from './reduction';

/** Relationships through `parent_id` for which the server doesn't send the role column. */
const VIA_PARENT_ID = ['contact_tasks', 'contact_notes'];

/** The server's description of this relationship doesn't match its records. */
const TASK_NOTES: Partial<Relationship> = {
  relationship_role_column: 'parent_type',
  relationship_role_column_value: 'Tasks',
  relationship_type: 'one-to-many',
};

const ACCOUNT_OPPORTUNITIES: Relationship = {
  name: 'accounts_opportunities',
  relationship_type: 'one-to-many',
  lhs_module: 'Accounts',
  lhs_table: 'accounts',
  lhs_key: 'id',
  rhs_module: 'Opportunities',
  rhs_table: 'opportunities',
  rhs_key: 'account_id',
};

/** Keeps the relationships between the app's modules, and sets their real types. */
export function reduceRelationships({ metadata, base }: Reduction): void {
  const modules = metadata.modules ?? {};
  const given = Object.entries(metadata.relationships ?? {});
  const kept = given
    .filter(
      ([, { lhs_module, rhs_module }]) =>
        Object.hasOwn(modules, lhs_module) && Object.hasOwn(modules, rhs_module),
    )
    .map(([name, relationship]) => [name, correct(name, relationship)]);
  // The app's entries come last, so they win over server entries of the same name. Cloning keeps
  // later changes in place away from `base`.
  metadata.relationships = { ...Object.fromEntries(kept), ...cloneDeep(base.relationships) };
}

function correct(name: string, given: Relationship): Relationship {
  if (name === 'accounts_opportunities') return { ...ACCOUNT_OPPORTUNITIES };
  // Has to precede the next check: `tasks_notes` gets its `parent_type` role column here, and
  // thereby `via_parent_id`.
  const relationship = name === 'tasks_notes' ? { ...given, ...TASK_NOTES } : given;
  const isByParent = relationship.relationship_role_column === 'parent_type' || VIA_PARENT_ID.includes(name);
  // A filled `true_relationship_type` wins, even over the type in `TASK_NOTES`.
  return {
    ...relationship,
    relationship_type: relationship.true_relationship_type || relationship.relationship_type,
    ...(isByParent && { via_parent_id: true }),
  };
}
