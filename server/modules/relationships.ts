/*
 * Builds the list of relationships between modules, each entry naming two modules, their tables
 * and the keys that join them. `oneToMany` fills in the common shape, and the other builders
 * spread its result and override what differs. Some entries are written out, others are generated
 * from `subjects` and `activityModules`. Link fields refer to an entry by its name, so renaming
 * one means changing those fields too.
 */
import type { SampleRelationship } from '../module-definition.ts';
import { type Activity, activityModules, subjects } from './activities.ts';
import { emailRelationships } from './emails.ts';
import type { ModuleName } from './module-names.ts';

/**
 * `RevenueLineItems` gives `revenuelineitems`. `idColumnOf` builds on this, so a change here also
 * alters the join columns.
 */
const tableOf = (module: ModuleName) => module.toLowerCase();

/** The name for a record's id in other tables: `opportunity_id`. */
const idColumnOf = (module: ModuleName) => `${tableOf(module).replace(/ies$/, 'y').replace(/s$/, '')}_id`;

/** Each record on the right belongs to one on the left, and stores its id in the field `key`. */
function oneToMany(name: string, left: ModuleName, right: ModuleName, key: string): SampleRelationship {
  // The other builders start from this object, so a property added here reaches them too. Both
  // sides may be the same module: in `account_branches`, `head_office_id` holds the id of another
  // account.
  return {
    name,
    lhs_module: left,
    lhs_table: tableOf(left),
    lhs_key: 'id',
    rhs_module: right,
    rhs_table: tableOf(right),
    rhs_key: key,
    relationship_type: 'one-to-many',
  };
}

/** Like one-to-many, for records that can belong to one of several modules. */
function ofParent(name: string, left: ModuleName, right: ModuleName): SampleRelationship {
  // An id alone doesn't tell which module it belongs to. For `call_notes`, `parent_id` holds the
  // id and `parent_type` has to be `Calls`, the module name rather than the table name.
  return {
    ...oneToMany(name, left, right, 'parent_id'),
    relationship_role_column: 'parent_type',
    relationship_role_column_value: left,
    relationship_role_columns: { parent_type: left },
  };
}

/** The pairs are in a separate table. */
function manyToMany(name: string, left: ModuleName, right: ModuleName): SampleRelationship {
  // Neither record stores the other's id, so both keys are `id` and the join table has a column
  // for each side: `Opportunities` becomes `opportunities`, `opportunity`, then `opportunity_id`.
  // A module paired with itself gets the same column name twice, which the caller must replace.
  return {
    ...oneToMany(name, left, right, 'id'),
    relationship_type: 'many-to-many',
    join_table: name,
    join_key_lhs: idColumnOf(left),
    join_key_rhs: idColumnOf(right),
  };
}

/** Each record has one partner at most. The pairs are in a separate table. */
function oneToOne(name: string, left: ModuleName, right: ModuleName): SampleRelationship {
  // Only the type changes. The join table and its columns stay as `manyToMany` made them.
  return { ...manyToMany(name, left, right), relationship_type: 'one-to-one' };
}

/** Calls and meetings invite people, tasks and notes have one contact, and everything else has a parent record. */
function activityRelationship(activity: Activity, subject: (typeof subjects)[number]): SampleRelationship {
  // The order of the checks matters: `contact` with `calls` becomes many-to-many, `contact` with
  // `tasks` uses `contact_id`, and `lead` with `tasks` falls through to the parent columns. With
  // the second check first, a call could have only one contact.
  const { module, prefix } = subject;
  const name = `${prefix}_${activity}`;
  const related = activityModules[activity];
  const isAppointment = activity === 'calls' || activity === 'meetings';
  if (isAppointment && (prefix === 'contact' || prefix === 'lead')) return manyToMany(name, module, related);
  if (prefix === 'contact') return oneToMany(name, module, related, 'contact_id');
  return ofParent(name, module, related);
}

/**
 * The cast is needed because `Object.keys` returns `string[]`.
 */
const activities = Object.keys(activityModules) as Activity[];

/**
 * Overrides come after the spread, or the builder's values would win. `purchase_parts` keeps a
 * join table although it is one-to-many. A new subject or activity gets its relationships from the
 * `flatMap` without a line here.
 */
export const relationships: SampleRelationship[] = [
  {
    ...manyToMany('accounts_contacts', 'Accounts', 'Contacts'),
    // A contact shows one of its accounts.
    primary_flag_column: 'primary_account',
    primary_flag_side: 'rhs',
  },
  oneToMany('account_branches', 'Accounts', 'Accounts', 'head_office_id'),
  oneToMany('accounts_opportunities', 'Accounts', 'Opportunities', 'account_id'),
  oneToMany('account_revenuelineitems', 'Accounts', 'RevenueLineItems', 'account_id'),
  oneToMany('account_cases', 'Accounts', 'Cases', 'account_id'),
  oneToMany('account_leads', 'Accounts', 'Leads', 'account_id'),
  oneToMany('contact_direct_reports', 'Contacts', 'Contacts', 'reports_to_id'),
  // Two contacts who stand in for each other.
  { ...oneToOne('contact_deputy', 'Contacts', 'Contacts'), join_key_lhs: 'one_id', join_key_rhs: 'other_id' },
  oneToMany('contact_cases', 'Contacts', 'Cases', 'primary_contact_id'),
  oneToMany('contact_leads', 'Contacts', 'Leads', 'contact_id'),
  oneToMany('opportunities_revenuelineitems', 'Opportunities', 'RevenueLineItems', 'opportunity_id'),
  manyToMany('opportunities_contacts', 'Opportunities', 'Contacts'),
  oneToOne('opportunity_contract', 'Opportunities', 'Documents'),
  oneToMany('opportunity_leads', 'Opportunities', 'Leads', 'opportunity_id'),
  oneToMany('account_quotes', 'Accounts', 'Quotes', 'billing_account_id'),
  oneToMany('opportunity_quotes', 'Opportunities', 'Quotes', 'opportunity_id'),
  oneToMany('activity_comments', 'Activities', 'Comments', 'parent_id'),
  manyToMany('accounts_documents', 'Accounts', 'Documents'),
  oneToMany('document_envelopes', 'Documents', 'DocuSignEnvelopes', 'completed_document_id'),
  oneToMany('account_purchases', 'Accounts', 'Purchases', 'account_id'),
  {
    ...manyToMany('purchase_parts', 'Purchases', 'Purchases'),
    relationship_type: 'one-to-many',
    join_key_lhs: 'machine_id',
    join_key_rhs: 'part_id',
  },
  {
    ...oneToOne('purchase_successor', 'Purchases', 'Purchases'),
    join_key_lhs: 'former_id',
    join_key_rhs: 'successor_id',
  },
  oneToMany('purchase_items', 'Purchases', 'PurchasedLineItems', 'purchase_id'),
  oneToMany('quote_bundles', 'Quotes', 'ProductBundles', 'quote_id'),
  oneToMany('quote_products', 'Quotes', 'Products', 'quote_id'),
  oneToMany('quote_revenuelineitems', 'Quotes', 'RevenueLineItems', 'quote_id'),
  oneToMany('bundle_products', 'ProductBundles', 'Products', 'bundle_id'),
  oneToMany('bundle_notes', 'ProductBundles', 'ProductBundleNotes', 'bundle_id'),
  ...subjects.flatMap((subject) => activities.map((activity) => activityRelationship(activity, subject))),
  ...subjects.map(({ module, prefix }) => ofParent(`${prefix}_comments`, module, 'CommentLog')),
  ofParent('account_emails', 'Accounts', 'Emails'),
  ofParent('call_notes', 'Calls', 'Notes'),
  ofParent('meeting_notes', 'Meetings', 'Notes'),
  ofParent('task_notes', 'Tasks', 'Notes'),
  oneToMany('note_attachments', 'Notes', 'Notes', 'note_parent_id'),
  ...emailRelationships,
  manyToMany('user_calls', 'Users', 'Calls'),
  manyToMany('user_meetings', 'Users', 'Meetings'),
  manyToMany('team_members', 'Teams', 'Users'),
];
