import type { ViewField } from '../../src/framework/metadata/metadata-types.ts';
import { isObject } from '../http/api-request.ts';
import type { Query } from '../http/query-string.ts';
import type { SampleField } from '../module-definition.ts';
import { accessTo, mayField } from './access.ts';
import { isEmpty, kindOf } from './field-kinds.ts';
import { nameFormatOf, nameOf, type ReadField, readerOf } from './field-readers.ts';
import { cutPage, selectRecords } from './record-list.ts';
import { readOrder, sortByKey, sortKeyOf, sortRecords } from './record-order.ts';
import type { StoredRecord } from './record-store.ts';
import type { ModuleSchema } from './schema.ts';
import type { Scope } from './scope.ts';

export type AnswerRecord = Record<string, unknown>;
export type Present = (record: StoredRecord) => AnswerRecord;

/** Fields that every answer contains, even if the client didn't ask for them. */
const ALWAYS = [
  'id',
  'name',
  'date_entered',
  'date_modified',
  'my_favorite',
  'following',
  'assigned_user_id',
  'locked_fields',
];

/** Members that are sent in addition to the fields if the record has them. */
const EXTRAS = ['_erased_fields', 'deleted'];

/** The depth to which nested collections are filled: the items in the groups of a quote. */
const DEEPEST_COLLECTION = 2;

/** Returns the function that converts stored records of a module to what a user may see of them. */
export function presenterOf(scope: Scope, fields?: string[], depth = 0): Present {
  const { crm, user, module } = scope;
  const schema = crm.schema.module(module);
  const wanted = fields && withCompanions(schema, fields);
  const readers = new Map<string, ReadField>();
  for (const [name, field] of schema.fields) {
    if (field.type === 'link' || (wanted && !wanted.has(name))) continue;
    if (!mayField(user, 'read', module, name)) continue;
    if (field.type === 'collection') {
      if (depth < DEEPEST_COLLECTION) {
        readers.set(name, (record) => readCollection(scope, record, name, {}, depth + 1));
      }
      continue;
    }
    const read = readerOf(crm, user, module, name, nameFormatOf(user));
    if (read) readers.set(name, (record) => read(record) ?? kindOf(field).unset);
    const related = relatedReader(scope, field);
    if (related) readers.set(...related);
  }
  return (record) => {
    const answer: AnswerRecord = { _module: module, _acl: accessTo(user, record) };
    for (const [name, read] of readers) {
      if (!record._acl || mayField(user, 'read', module, name, record)) answer[name] = read(record);
    }
    for (const name of EXTRAS) if (!isEmpty(record[name])) answer[name] = record[name];
    return answer;
  };
}

/** The fields that a request names, with those of its view; undefined if it wants all fields. */
export function requestedFields({ crm, module }: Scope, { fields, view }: Query): string[] | undefined {
  if (typeof fields !== 'string' || fields === '') return undefined;
  const { definition, addedFields } = crm.schema.module(module);
  const panels = (typeof view === 'string' && definition.views[view]?.panels) || [];
  const shown = panels.flatMap((panel) => listFieldNames(panel.fields));
  return [...fields.split(','), ...shown, ...(panels.length ? addedFields : [])];
}

/** The field names in a panel, including its fieldsets. */
function listFieldNames(fields: (string | ViewField)[]): string[] {
  return fields.flatMap((field) =>
    typeof field === 'string' ? field : [field.name ?? '', ...listFieldNames(field.fields ?? [])],
  );
}

/** Adds the fields that clients need to show a requested one: the id of a related record, the currency of an amount. */
function withCompanions({ fields }: ModuleSchema, names: string[]): Set<string> {
  const all = new Set(ALWAYS);
  for (const name of names) {
    const { id_name, type_name, related_fields = [] } = fields.get(name) ?? {};
    for (const other of [name, id_name, type_name, ...related_fields]) if (other) all.add(other);
  }
  if (all.has('email1')) all.add('email');
  return all;
}

/**
 * The record behind a relate or parent field, with the values that the client needs to show the field. It is sent under
 * the name of the field's link. If the field has no link, the name comes from its id field: `created_by_link`.
 */
function relatedReader({ crm, user }: Scope, field: SampleField): [string, ReadField] | undefined {
  const { type, module = '', id_name = '', type_name = '' } = field;
  const describe = (relatedModule: string, id: unknown) => {
    const other = crm.records.find(relatedModule, id);
    if (!other) return {};
    const { id: otherId, _erased_fields = [] } = other;
    const name = nameOf(crm, other, nameFormatOf(user));
    return { id: otherId, name, type: relatedModule, _acl: accessTo(user, other), _erased_fields };
  };
  if (type === 'parent') {
    return ['parent', (record) => describe(String(record[type_name] ?? ''), record[id_name])];
  }
  const link = field.link ?? `${id_name.replace(/_id$/, '')}_link`;
  return type === 'relate' ? [link, (record) => describe(module, record[id_name])] : undefined;
}

/** A page of a collection field: the records from all its links in one order, with an offset for each link. */
export function readCollection(
  scope: Scope,
  record: StoredRecord,
  name: string,
  query: Query,
  depth = 1,
): { records: AnswerRecord[]; next_offset: Record<string, number> } {
  const { crm, module } = scope;
  const field = crm.schema.module(module).fields.get(name);
  const orderBy = String(field?.order_by ?? 'date_entered:asc');
  const [order = { name: 'id', sign: 1 }] = readOrder(orderBy);
  const sources = crm.schema.collectionLinks(module, name).map((link) => {
    const inner = { ...scope, module: link.relatedModule };
    const records = sortRecords(
      inner,
      selectRecords(inner, crm.relations.related(record, link), {}),
      orderBy,
    );
    const start = readOffset(query, link.name) ?? records.length;
    return {
      link,
      records,
      start,
      keyOf: sortKeyOf(inner, order.name),
      present: presenterOf(inner, undefined, depth),
    };
  });
  const rows = sources.flatMap((source) =>
    source.records.slice(source.start).map((other) => ({ source, other, key: source.keyOf(other) })),
  );
  const { items } = cutPage(sortByKey(rows, order.sign), {
    max_num: query.max_num ?? String(field?.max_num ?? ''),
  });
  const offsets = sources.map(({ link, start, records }) => {
    const next = start + items.filter(({ source }) => source.link === link).length;
    return [link.name, next < records.length ? next : -1];
  });
  return {
    records: items.map(({ source, other }) => ({ ...source.present(other), _link: source.link.name })),
    next_offset: Object.fromEntries(offsets),
  };
}

/** The next offset for one link. Returns undefined if all its records were sent, which clients write as -1. */
function readOffset({ offset }: Query, link: string): number | undefined {
  const text = isObject(offset) ? offset[link] : undefined;
  const start = Number(text ?? 0);
  return start >= 0 ? start : undefined;
}
