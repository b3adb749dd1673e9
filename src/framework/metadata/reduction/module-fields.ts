/*
 * Reduces the field definitions of a module in place. Fields that can't be shown are deleted; for
 * the others, the labels and option lists they use are marked before server-only members go and
 * types are converted to those of the app. Corrections for particular fields come last and
 * therefore work on the reduced definitions.
 */
import { app } from '../../app';
import { decodeTexts } from '../../utils/base64-texts';
import { lookUp } from '../look-up';
import type { FieldDefinition, ModuleMetadata } from '../metadata-types';
import { fixFields } from './field-fixes';
import { deleteMembers, type Reduction } from './reduction';

/** Members of a field that only the server's database and screens need. */
const SERVER_MEMBERS = [
  'comment',
  'dbType',
  'isnull',
  'table',
  'reportable',
  'audited',
  'join_name',
  'merge_filter',
  'duplicate_merge',
  'bean_name',
  'cols',
  'rows',
  'function',
  'importable',
  'massupdate',
  'studio',
  'bean_filter_field',
  'link_class',
  'link_file',
  'rhs_key_override',
  'enable_range_search',
  'duplicate_merge_dom_value',
  'help',
  'no_default',
  'comments',
  'custom_module',
  'db_concat_fields',
  'subquery',
  'query_type',
  'operator',
  'db_field',
  'custom_type',
];

/** Fields that combine the records of several links, and that the app can show. */
const COLLECTION_FIELDS: Record<string, string[]> = {
  Emails: ['to_collection', 'cc_collection', 'bcc_collection', 'from_collection', 'attachments_collection'],
  Quotes: ['bundles'],
  ProductBundles: ['product_bundle_items'],
  Calls: ['invitees'],
  Meetings: ['invitees'],
  Notes: ['attachment_list'],
};

/**
 * The length is dropped for these types, such as the 36 of a relate field.
 */
const TYPES_WITHOUT_LENGTH = ['id', 'relate', 'parent'];

/** Keeps the fields that the app can show, with the members that it needs. */
export function reduceFields(module: ModuleMetadata, name: string, reduction: Reduction): void {
  const fields = module.fields ?? {};
  // Done before the loop, so that the label of this field isn't marked as used.
  if (!reduction.hasPortal) delete fields.portal_flag;
  // `Object.entries` returns a new array, so fields can be deleted during the loop.
  for (const [key, field] of Object.entries(fields)) {
    if (isSupported(field, name)) reduceField(field, module, name, reduction);
    else deleteMembers(fields, [key]);
  }
  // Needs the whole set of fields, since some fixes read a second field. A field that was deleted
  // above gets no fix.
  fixFields(fields, name);
}

function isSupported(field: FieldDefinition, module: string): boolean {
  if (!field.name) return false;
  // Only collections are restricted. "commentlog" passes in every module, the others just where
  // they are listed: "invitees" passes in Calls but not in Accounts.
  return (
    field.type !== 'collection' ||
    field.name === 'commentlog' ||
    Boolean(lookUp(COLLECTION_FIELDS, module)?.includes(field.name))
  );
}

function reduceField(
  field: FieldDefinition,
  module: ModuleMetadata,
  moduleName: string,
  { labels }: Reduction,
): void {
  labels.markFormula(field.formula);
  // The extra columns are marked under this module too, because their definitions are among its
  // own fields.
  for (const shown of [field, ...getRelationshipFields(field, module)]) {
    labels.markModuleLabel(moduleName, shown.vname);
    labels.markList(shown.options);
  }
  deleteMembers(field, SERVER_MEMBERS);
  if (TYPES_WITHOUT_LENGTH.includes(field.type ?? '')) delete field.len;
  if (field.type === 'htmleditable_tinymce') field.type = 'htmleditable';
  if (field.type === 'actionbutton') decodeActionButton(field, moduleName);
  // Links can be plain names or objects. Afterwards all are objects: "users" becomes an object
  // with the name "users".
  if (field.type === 'collection' && Array.isArray(field.links)) field.links = field.links.map(toLink);
  // An existing `link_type` wins over the spelling with a hyphen.
  if (field['link-type']) field.link_type ||= String(field['link-type']);
}

/** The fields that show the extra columns of a relationship on a related record. */
function getRelationshipFields(field: FieldDefinition, { fields = {} }: ModuleMetadata): FieldDefinition[] {
  // The values are field names. Names without a definition are skipped, since `flatMap` flattens
  // the empty array away.
  return Object.values(field.relationship_fields ?? {}).flatMap((name) => fields[name] ?? []);
}

function toLink(link: string | { name: string }): { name: string } {
  return typeof link === 'string' ? { name: link } : link;
}

/** The action of a button is JSON with encoded texts. */
function decodeActionButton(field: FieldDefinition, module: string): void {
  // Works on the JSON string only, so it must run once per field: decoded options would turn into
  // "[object Object]", fail to parse and be emptied. A failure, also for missing options, leaves
  // an empty object and a log entry, and the remaining fields are still reduced.
  try {
    field.options = decodeTexts(JSON.parse(String(field.options)));
  } catch (error) {
    field.options = {};
    app.logger.error(`Action button meta wasn't parsed"${module}:${field.name}"\n${JSON.stringify(error)}`);
  }
}
