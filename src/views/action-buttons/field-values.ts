import { partition } from 'lodash-es';
import { readDate, toStoredDate } from '../../fields/date/date-text';
import { app } from '../../framework/app';
import { isDateType } from '../../framework/metadata/field-types';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { askServer } from './action-failure';
import { convertTaken } from './currencies';
import { evaluateFormulas, isTrue } from './formulas';

/** A field that a button sets, either to a fixed value or to one that the server calculates. */
interface FieldEntry {
  field: FieldDefinition;
  formula?: string;
  value: Attributes;
}

/** Convert the text in a button's definition to the values of composed field types. */
const READERS: Record<string, (field: FieldDefinition, text: string, value: Attributes) => Attributes> = {
  fullname: (_field, text, value) => {
    if ('first_name' in value || 'last_name' in value) return value;
    const words = text.trim().split(/\s+/);
    return { last_name: words.pop() ?? '', first_name: words.join(' ') };
  },
  datetime: readTime,
  datetimecombo: readTime,
  relate: ({ name, id_name = '' }, text, value) =>
    value[id_name] || !id_name ? value : { [name]: text, [id_name]: text },
  parent: ({ name, type_name = 'parent_type', id_name = 'parent_id' }, text, value) => {
    const { name: title, _module, id } = membersOf(value.parent);
    if (id) return { [name]: title, [String(type_name)]: _module, [id_name]: id };
    if (value[String(type_name)] && value[id_name]) return value;
    const [type = '', parentId = '', ...rest] = text.split('|');
    return { [name]: rest.join('').trim(), [String(type_name)]: type.trim(), [id_name]: parentId.trim() };
  },
  tag: ({ name }, text) => ({ [name]: text.split(',') }),
};

/** Servers write times in UTC. A day without a time, such as "tomorrow", begins at midnight where the user is. */
function readTime({ name }: FieldDefinition, text: string): Attributes {
  const time = /^\d{4}-\d\d-\d\d$/.test(text) ? app.date(text).utc() : app.date.utc(text);
  return { [name]: text && time.format() };
}

/** A field without a time can get its value from one that has a time, and the other way round. */
export function convertDate(value: unknown, from: FieldDefinition, { type }: FieldDefinition): unknown {
  const isKept = !isDateType(from.type) || !isDateType(type) || (from.type === 'date') === (type === 'date');
  const date = isKept ? undefined : readDate(value);
  return date ? toStoredDate(date, type) : value;
}

/** Converts an entry to values of the record. */
export function normalizeFieldValue(field: FieldDefinition, value: Attributes): Attributes {
  const own = value[field.name];
  const read = READERS[field.type ?? ''];
  const isReadable = typeof own === 'string' || field.type === 'parent';
  return read && isReadable ? read(field, String(own ?? ''), value) : value;
}

/** The entries whose fields exist in the record. */
export function readEntries(record: TarvoBean, definitions: unknown): FieldEntry[] {
  return Object.values(membersOf(definitions)).flatMap((definition) => {
    const { fieldName, isCalculated, formula, value } = membersOf(definition);
    const name = String(fieldName);
    const fields = record.fields ?? {};
    const field = Object.hasOwn(fields, name) ? fields[name] : undefined;
    if (!field) return [];
    return {
      field: { ...field, name },
      formula: isTrue(isCalculated) ? String(formula ?? '') : undefined,
      value: membersOf(value),
    };
  });
}

/**
 * Resolves entries to values. The server calculates some of them from the record with the button. For a new record, it
 * also receives the values resolved so far.
 */
export async function resolveEntries(
  entries: FieldEntry[],
  { source, created, label }: { source: TarvoBean; created?: TarvoBean; label: string },
): Promise<Attributes> {
  const [given, computed] = partition(entries, ({ formula }) => formula === undefined);
  const values = join(given.map(({ field, value }) => normalizeFieldValue(field, value)));
  if (!computed.length) return values;
  const formulas = Object.fromEntries(computed.map(({ field, formula = '' }) => [field.name, formula]));
  const beanData = created && { ...created.toJSON(), ...values };
  const evaluate = () => evaluateFormulas(source, formulas, beanData);
  const answers = await askServer(source, Object.values(formulas), evaluate, label);
  const found = computed.filter(({ field }) => answers.has(field.name));
  const calculated = found.map(({ field }) =>
    normalizeFieldValue(field, { [field.name]: answers.get(field.name) }),
  );
  return { ...values, ...convertTaken(join(calculated), source, created ?? source, values) };
}

const join = (parts: Attributes[]): Attributes => Object.assign({}, ...parts);
