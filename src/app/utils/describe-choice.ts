import { compact, pick, uniqBy } from 'lodash-es';
import { app } from '../../framework/app';
import { getFieldLabel } from '../../framework/components/field-settings';
import { isolate } from '../../framework/language/isolate';
import { isAmountType, isFileType, isFlagType } from '../../framework/metadata/field-types';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { hasValueOf } from '../../framework/records/known-values';
import { isForLineItems } from '../../framework/records/line-item-fields';
import { isSameFieldValue, listEntered } from '../../framework/records/record-versions';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { isOn } from '../../framework/utils/is-on';
import { membersOf } from '../../framework/utils/members';
import { getReadableText } from './readable-text';

/** Two versions of a record, between which the user decides. */
export interface Choice {
  /** Names of the fields that the answer changes. */
  fields: string[];
  /** With what the user has entered. */
  own: TarvoBean;
  /** As the server has it. */
  server: TarvoBean;
}

/** The most characters of a value, and how many of them come before the first difference. */
const LENGTH = 120;
const LEAD = 20;

/** These only say what other values mean, or have nothing to read. */
const TECHNICAL_TYPES = ['id', 'link', 'parent_type'];

const NOTHING = '–';

/** What the class of a field offers to lists, which show the same texts. */
interface TextWriter {
  listText?: (value: unknown, field: FieldDefinition, record: TarvoBean) => string;
}

/**
 * What the user decides about: each field with the server's value and their own, as far as they differ. It is plain text,
 * because the phone's own dialogs show no other.
 */
export function describeChoice({ fields, own, server }: Choice): string {
  const typeOf = (name: string) => own.getFieldDefinition(name)?.type;
  const isSame = (name: string) => isSameFieldValue(typeOf(name), own.get(name), server.get(name));
  const isDifferent = (name: string) =>
    !isSame(name) || isFileType(typeOf(name)) || (isAmountType(typeOf(name)) && !isSame('currency_id'));
  const entered = listEntered(pick(own.attributes, fields), typeOf).filter(isDifferent);
  // The value for the line items is that of the deal, which is shown.
  const shown = compact(
    entered.filter((name) => !isForLineItems(name)).map((name) => findShownField(own.module, name)),
  );
  const readable = uniqBy(shown, 'name').filter(({ type = '' }) => !TECHNICAL_TYPES.includes(type));
  return readable.map((field) => describeField(field, own, server)).join('\n\n');
}

/** The field in which the user sees a value: for the id of a record, the one with its name. */
export function findShownField(module: string, name: string): FieldDefinition | undefined {
  return app.data.getRelatedNameField(module, name) ?? app.metadata.getField({ module, name });
}

function describeField(field: FieldDefinition, own: TarvoBean, server: TarvoBean): string {
  const { module } = own;
  const label = getFieldLabel(field, module);
  if (!app.acl.hasAccessToModel('read', server, field.name))
    return `${label}: ${app.lang.get('LBL_NO_FIELD_ACCESS')}`;
  const [theirs, mine] = shorten([writeValue(field, server), writeValue(field, own)]);
  // A picture, for example, has no text.
  if (theirs === mine) return label;
  const lines = [
    // What the server hasn't sent isn't empty.
    hasValueOf(server.attributes, field.name) && [app.lang.get('LBL_MOBILE_KEEP_THEIRS'), theirs],
    [app.lang.get('LBL_MOBILE_KEEP_OWN'), mine],
  ];
  return [label, ...compact(lines).map(([whose, text = '']) => `• ${whose}: ${isolate(text)}`)].join('\n');
}

/** A value as the screens show it, in one line. */
export function writeValue(field: FieldDefinition, record: TarvoBean): string {
  const value = record.get(field.name);
  return formatValue(value, field, record).replace(/\s+/g, ' ').trim();
}

function formatValue(value: unknown, field: FieldDefinition, record: TarvoBean): string {
  const type = field.custom_type || field.type || '';
  if (type === 'password') return '';
  if (isFlagType(type)) return app.lang.get(isOn(value) ? 'LBL_YES' : 'LBL_NO');
  if (type === 'currency_id') return app.metadata.getCurrency(String(value))?.iso4217 ?? '';
  if (type === 'htmleditable') return getReadableText(String(value ?? ''));
  // Lists of records only show the main address.
  if (type === 'email' && Array.isArray(value))
    return value.map((entry) => membersOf(entry).email_address).join(', ');
  const baseType = app.metadata.fieldTypeMap[type] ?? type;
  const fieldClass: unknown = app.componentRegistry.getFieldClass({ baseType, module: record.module });
  const { listText } = (fieldClass ?? {}) as TextWriter;
  return listText ? listText(value, field, record) : toPlainText(value);
}

const toPlainText = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));

/** Cuts long texts so that the first difference can be read. */
function shorten(texts: [string, string]): [string, string] {
  const [one, other] = texts.map((text) => [...text]) as [string[], string[]];
  const end = one.findIndex((character, index) => character !== other[index]);
  const difference = end < 0 ? one.length : end;
  const start = difference < LENGTH / 2 ? 0 : difference - LEAD;
  const cut = (text: string[]) => {
    if (text.length <= LENGTH) return text.join('') || NOTHING;
    const part = text
      .slice(start, start + LENGTH)
      .join('')
      .trim();
    return `${start ? '…' : ''}${part}${start + LENGTH < text.length ? '…' : ''}`;
  };
  return [cut(one), cut(other)];
}
