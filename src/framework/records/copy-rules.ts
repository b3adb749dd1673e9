import { union } from 'lodash-es';
import { app } from '../app';
import { versionCompare } from '../utils/versions';

type FieldRule = string | RegExp;
type FieldRules = Record<string, FieldRule[]>;

/** Fields that a copy of a record leaves out, by module; "All" holds for every module. */
export const doNotCopyFieldNames: FieldRules = {
  All: [
    'created_by',
    'created_by_name',
    'modified_by_name',
    'modified_user_id',
    'date_entered',
    'date_modified',
    'my_favorite',
    'deleted',
    // What belongs to the address of the original, but no custom field and not the time of its reminder.
    /^email([^_]|_(?!c$|reminder))+$/,
  ],
  Employees: [
    'user_name',
    'user_hash',
    'system_generated_password',
    'pwd_last_changed',
    'authenticate_id',
    'korvel_login',
    'is_admin',
    'picture',
    'status',
  ],
  Calls: ['status'],
  Contacts: ['portal_active', 'portal_app', 'portal_name', 'portal_password', 'portal_password1'],
  Notes: ['contact_email', 'contact_phone', 'file_mime_type', 'file_url'],
  Tasks: ['contact_email', 'contact_phone', 'status'],
  Meetings: ['status'],
  RevenueLineItems: ['quote_id', 'quote_name'],
  Opportunities: ['closed_revenue_line_items'],
};

export const doNotCopyFieldTypes = ['file', 'password', 'image'];

/** Further fields that a copy leaves out on some servers. The first rule that fits the server counts. */
const serverRules: { version: string; flavors: string[]; fields: FieldRules }[] = [
  { version: '7.0', flavors: ['GOLB', 'RASK'], fields: { Opportunities: ['amount', 'date_closed'] } },
];

/** Names, and patterns of names, of the fields that a copy of a module's record leaves out. */
export function getDoNotCopyFields(module: string): FieldRule[] {
  const { version, flavor } = app.metadata.getServerInfo();
  const rule = serverRules.find(
    (entry) => versionCompare(version, entry.version, '>=') && entry.flavors.includes(flavor ?? ''),
  );
  return union(doNotCopyFieldNames.All, doNotCopyFieldNames[module], rule?.fields.All, rule?.fields[module]);
}

/** Whether a record never gets its value of the field from another one. */
export function isNeverCopied(module: string, name: string): boolean {
  const isNamed = getDoNotCopyFields(module).some((rule) =>
    typeof rule === 'string' ? rule === name : rule.test(name),
  );
  // The primary address goes along, although its name looks like those that don't.
  return isNamed && name !== 'email1';
}
