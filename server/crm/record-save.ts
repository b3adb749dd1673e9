import { pick } from 'lodash-es';
import type { Currency } from '../../src/framework/metadata/metadata-types.ts';
import { currencies } from '../data/index.ts';
import { ApiError } from '../http/api-error.ts';
import { isObject } from '../http/api-request.ts';
import { demand } from './access.ts';
import { isEmpty } from './field-kinds.ts';
import { type Change, planFollowUps } from './follow-ups.ts';
import { takePrice } from './product-price.ts';
import { presenterOf } from './record-answer.ts';
import { calculateFields } from './record-formulas.ts';
import type { StoredRecord } from './record-store.ts';
import { type Origin, readValues, type Values } from './record-values.ts';
import { isForLineItems, passOn } from './rollups.ts';
import type { Link } from './schema.ts';
import type { Scope } from './scope.ts';
import { tellStream } from './stream.ts';
import { enterTags } from './tags.ts';

/**
 * Validates a new or changed record with all its related changes, and returns the function that stores them. This way,
 * a refused request changes nothing.
 */
export function planSave(
  scope: Scope,
  record: StoredRecord | undefined,
  body: Values,
  origin?: Origin,
): () => StoredRecord {
  const { crm, user, module } = scope;
  demand(user, record ? 'edit' : 'create', module, record);
  const known = record ? undefined : crm.records.find(module, body.id);
  if (known) {
    demand(user, 'view', module, known);
    // If the client lost the answer to its first request, the record already exists.
    throw new ApiError('edit_conflict', 'The record exists already', { record: presenterOf(scope)(known) });
  }
  const values = readValues(scope, record, body, origin);
  const changes = [
    ...planFiles(scope, record, body),
    ...planLinkChanges(scope, body),
    ...planFollowUps(scope, record, { ...body, ...values }),
  ];

  return () => {
    const saved = record ?? crm.records.create(module, body.id);
    const before = record && pick(record, Object.keys(values));
    for (const [name, value] of Object.entries(values)) {
      if (!isForLineItems(name)) setValue(scope, saved, name, value);
    }
    passOn(scope, saved, values);
    const price = takePrice(scope, saved, values, before);
    calculateFields(scope, saved, { ...body, ...price });
    for (const change of changes) change(saved);
    saved.modified_user_id = user.id;
    if (record) crm.records.touch(saved);
    else crm.records.onChange(saved);
    tellStream(scope, saved, before);
    return saved;
  };
}

/** Creates a record that no user has entered, such as a merged letter. */
export function makeRecord(scope: Scope, values: Values): StoredRecord {
  return planSave(scope, undefined, values, { hasNoForm: true })();
}

/** Stores a value, and updates the data that depends on it. */
function setValue(scope: Scope, record: StoredRecord, name: string, value: unknown): void {
  const { crm, module } = scope;
  const { fields, links } = crm.schema.module(module);
  const link = [...links.values()].find(({ idField, isPaired }) => idField === name && isPaired);
  if (link) crm.relations.setMain(record, link, String(value));
  else record[name] = fields.get(name)?.type === 'tag' ? enterTags(crm.records, value) : value;
  if (name === 'currency_id') record.base_rate = rateOf(String(value));
}

function rateOf(currency: string): number {
  const rates: Record<string, Currency> = currencies;
  return Number(rates[currency]?.conversion_rate ?? 1);
}

/** Files that were uploaded in advance are referenced by the field name with `_guid`. */
function planFiles({ crm, module }: Scope, record: StoredRecord | undefined, body: Values): Change[] {
  return [...crm.schema.module(module).fields].flatMap(([name, { type }]) => {
    const guid = type === 'file' ? body[`${name}_guid`] : undefined;
    if (isEmpty(guid)) return [];
    const file = crm.files.kept(String(guid));
    if (file) return [(saved: StoredRecord) => crm.files.attach(saved, name, type, file)];
    if (record) return [];
    throw new ApiError('invalid_parameter', `The file for ${name} has not arrived`);
  });
}

/** Reads the link changes in a record's body: `{ contacts: { create: [], add: [], delete: [] } }`. */
function planLinkChanges(scope: Scope, body: Values): Change[] {
  const { crm, module } = scope;
  return [...crm.schema.module(module).links.values()].flatMap((link) => {
    const changes = Object.hasOwn(body, link.name) ? body[link.name] : undefined;
    if (!isObject(changes)) return [];
    return [
      ...entriesOf(changes.create).map((values) => planCreateRelated(scope, link, values)),
      ...entriesOf(changes.add).map(({ id }) => {
        const other = findRelated(scope, link, id);
        return (record: StoredRecord) => crm.relations.connect(record, link, other);
      }),
      ...entriesOf(changes.delete)
        .filter(({ id }) => crm.records.find(link.relatedModule, id))
        .map(({ id }) => {
          const other = findRelated(scope, link, id);
          return (record: StoredRecord) => crm.relations.disconnect(record, link, other);
        }),
    ];
  });
}

/** Prepares a new record that will be linked to another one, which may not exist yet. */
export function planCreateRelated(
  scope: Scope,
  link: Link,
  body: Values,
): (owner: StoredRecord) => StoredRecord {
  const { crm } = scope;
  const ownerField = link.isPaired ? crm.schema.opposite(link)?.idField : link.relationship.rhs_key;
  const isAttachment = link.name === 'attachments';
  const origin = { ownerField, hasNoForm: isAttachment };
  const save = planSave({ ...scope, module: link.relatedModule }, undefined, body, origin);
  return (owner) => {
    const created = save();
    if (isAttachment) created.team_name = owner.team_name;
    crm.relations.connect(owner, link, created);
    return created;
  };
}

/** The record that a user wants to link or unlink. */
export function findRelated({ crm, user }: Scope, link: Link, id: unknown): StoredRecord {
  const record = crm.records.get(link.relatedModule, id);
  demand(user, 'view', link.relatedModule, record);
  if (!link.isPaired && link.side === 'lhs') demand(user, 'edit', link.relatedModule, record);
  return record;
}

function entriesOf(list: unknown): Values[] {
  const entries = Array.isArray(list) ? list : [];
  return entries.map((entry) => (isObject(entry) ? entry : { id: entry }));
}
