import { omit } from 'lodash-es';
import { lookUp } from '../look-up';
import type { FieldDefinition, ModuleMetadata, ViewField } from '../metadata-types';
import type { Reduction } from './reduction';

/** The position of a list of fields. Fields in a fieldset aren't directly in a view. */
export interface Place {
  module: ModuleMetadata;
  moduleName: string;
  view?: string;
  reduction: Reduction;
}

const SERVER_MEMBERS = ['enabled', 'link', 'width', 'wireless_edit_only', 'customCode'];
const UNSORTABLE_TYPES = ['teamset', 'multienum', 'image', 'file'];

/** Views in which the lines of an address are one field. */
const VIEWS_WITH_ADDRESSES = ['edit', 'detail'];

const INVITATION_FIELDS: ViewField[] = [
  { name: 'send_invites', type: 'bool', label: 'LBL_SEND_INVITE' },
  { name: 'invitees', type: 'invitees', label: 'LBL_INVITEES' },
];

const EMAIL_STATUS: ViewField = {
  name: 'state',
  type: 'enum',
  label: 'LBL_LIST_STATUS',
  enabled: true,
  default: true,
  readonly: true,
};

/** Converts the fields of a panel to the types that the app shows, and adds everything needed to show them. */
export function completeFields(fields: (string | ViewField)[], place: Place): ViewField[] {
  const known = fields
    .map(toField)
    .filter((field) => isDefinedByView(field, place) || getDefinition(field, place));
  for (const field of known) markInUse(field, place);
  const shown = joinAddresses(
    known.map((field) => replaceEmail(field, place)),
    place,
  );
  return addMissing(shown, place).map((field) => completeField(field, place));
}

/** Switches for notifications aren't fields of a record. */
function isDefinedByView({ type }: ViewField, { view }: Place): boolean {
  return type === 'fieldset' || view === 'notificationSettings';
}

export function toField(field: string | ViewField): ViewField {
  return typeof field === 'string' ? { name: field } : omit(field, SERVER_MEMBERS);
}

function getDefinition(field: ViewField, { module }: Place): FieldDefinition | undefined {
  return lookUp(module.fields, field.name ?? '');
}

function markInUse(field: ViewField, place: Place): void {
  const { labels } = place.reduction;
  const definition = getDefinition(field, place);
  labels.markModuleLabel(place.moduleName, field.label || definition?.vname);
  labels.markList(field.options);
  labels.markList(definition?.options);
  if (definition && UNSORTABLE_TYPES.includes(definition.type ?? '')) definition.sortable = 0;
}

/** The first address represents all of them, and is shown in the field that edits the whole list. */
function replaceEmail(field: ViewField, place: Place): ViewField {
  if (field.name !== 'email1') return field;
  const texts = lookUp(place.reduction.metadata.mod_strings, place.moduleName);
  const label = field.label || ['LBL_EMAIL', 'LBL_EMAIL_ADDRESS'].find((key) => lookUp(texts, key));
  return { name: 'email', type: 'email', label, required: getDefinition(field, place)?.required };
}

/** Replaces the first line of an address with one field for the whole address, and removes the other lines. */
function joinAddresses(fields: ViewField[], place: Place): ViewField[] {
  if (!VIEWS_WITH_ADDRESSES.includes(place.view ?? '')) return fields;
  const groups = fields.map((field) => getAddressGroup(field, place));
  return fields.flatMap((field, index) => {
    const group = groups[index];
    if (!group) return [field];
    const lines = fields.filter((_, line) => groups[line] === group);
    return field === lines[0] ? [toAddress(group, lines)] : [];
  });
}

function toAddress(group: string, lines: ViewField[]): ViewField {
  const fields = lines.map(({ name = '' }) => name);
  return { name: group, type: 'address', label: getAddressLabel(group), fields };
}

function getAddressGroup(field: ViewField, place: Place): string | undefined {
  const isLine = field.name?.includes('address') && !field.name.includes('email');
  return isLine ? String(field.group || getDefinition(field, place)?.group || '') : undefined;
}

/** "billing_address" and the custom field "billing_address_c" share the label LBL_BILLING_ADDRESS. */
export function getAddressLabel(group: string): string {
  return `LBL_${group.toUpperCase().replace(/_C$/, '')}`;
}

/** Adds the fields that the server's own screens show outside of their panels. */
function addMissing(fields: ViewField[], { moduleName, view }: Place): ViewField[] {
  if (view === 'edit' && ['Meetings', 'Calls'].includes(moduleName)) return [...fields, ...INVITATION_FIELDS];
  if (view === 'list' && moduleName === 'Emails')
    return [...fields.slice(0, 1), EMAIL_STATUS, ...fields.slice(1)];
  return fields;
}

function completeField(field: ViewField, place: Place): ViewField {
  if (field.fields) return { ...field, fields: completeFields(field.fields, { ...place, view: undefined }) };
  const definition = getDefinition(field, place);
  if (!definition) return field;
  const own: ViewField = { ...omit(field, 'displayParams'), ...field.displayParams };
  definition.type = toKnownCase(definition.type, place);
  const isReadonly = Boolean(definition.idm_mode_disabled) && place.reduction.isIdmLogin;
  return {
    ...own,
    type: toClientType(own.type || definition.custom_type || definition.type || 'base', place),
    label: own.label ?? definition.vname ?? definition.name,
    ...(isReadonly && { readonly: true }),
  };
}

function toClientType(type: string, place: Place): string | undefined {
  return toKnownCase(lookUp(place.reduction.fieldTypes, type) ?? type, place);
}

/** Some servers send types in mixed case. */
function toKnownCase(type: string | undefined, { reduction }: Place): string | undefined {
  const plain = type?.toLowerCase();
  return plain && plain !== type && reduction.hasFieldType(plain) ? plain : type;
}
