import { union } from 'lodash-es';
import { app } from '../app';
import { versionCompare } from '../utils/versions';

type FieldRule = string | RegExp;
type FieldRules = Record<string, FieldRule[]>;

/** Fields that aren't copied, by module. "All" applies to every module. */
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
    // Fields for the original's e-mail address, but not custom fields or the reminder time.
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
  // The records that a lead was converted to.
  Leads: ['converted', 'account_id', 'contact_id', 'contact_name', 'opportunity_id', 'converted_opp_name'],
  Meetings: ['status'],
  RevenueLineItems: ['quote_id', 'quote_name'],
  Opportunities: ['closed_revenue_line_items'],
};

export const doNotCopyFieldTypes = ['file', 'password', 'image'];

/** Additional fields that aren't copied on some servers. The first matching rule applies. */
const serverRules: { version: string; flavors: string[]; fields: FieldRules }[] = [
  { version: '7.0', flavors: ['GOLB', 'RASK'], fields: { Opportunities: ['amount', 'date_closed'] } },
];

/** The names, and patterns for names, of the fields that aren't copied in a module. */
export function getDoNotCopyFields(module: string): FieldRule[] {
  const { version, flavor } = app.metadata.getServerInfo();
  const rule = serverRules.find(
    (entry) => versionCompare(version, entry.version, '>=') && entry.flavors.includes(flavor ?? ''),
  );
  return union(doNotCopyFieldNames.All, doNotCopyFieldNames[module], rule?.fields.All, rule?.fields[module]);
}

/** Whether the field's value is never copied from another record. */
export function isNeverCopied(module: string, name: string): boolean {
  const isNamed = getDoNotCopyFields(module).some((rule) =>
    typeof rule === 'string' ? rule === name : rule.test(name),
  );
  // The primary address is copied, although its name matches the pattern.
  return isNamed && name !== 'email1';
}

/** Copies keep what the original's form doesn't load, such as guests, and who can see the record. */
export function getCopiedFields(module: string): string[] {
  const entered = Object.keys(app.metadata.getViewFields({ module, view: 'edit' }));
  const fields = app.metadata.getModule(module, 'fields') ?? {};
  return union(entered, ['assigned_user_name', 'tag', 'team_name']).filter((name) => name in fields);
}
