import {
  combineValues,
  evaluateFormula,
  hasOneOf,
  type RelatedFieldRequest,
  type RollupKind,
} from '../../src/expressions/index.ts';
import { membersOf } from '../../src/framework/utils/members.ts';
import { mayField } from './access.ts';
import { convertAmount, rateOf } from './exchange.ts';
import { isEmpty } from './field-kinds.ts';
import { readerOf } from './field-readers.ts';
import { selectRecords } from './record-list.ts';
import type { StoredRecord } from './record-store.ts';
import type { Scope } from './scope.ts';

type Request = Partial<RelatedFieldRequest>;

interface Answer {
  /** The key for the value. A count of all records has none. */
  name?: string;
  value: unknown;
  /** The contribution of each related record, by id. Amounts are in the company's currency. */
  parts?: Record<string, unknown>;
}

/** The functions of formulas, with the kind of value that they need. Some are aliases. */
const KINDS: Record<string, RollupKind> = {
  count: 'count',
  countConditional: 'countConditional',
  rollupSum: 'rollupSum',
  rollupCurrencySum: 'rollupSum',
  rollupAve: 'rollupAve',
  rollupAvg: 'rollupAve',
  rollupMax: 'rollupMax',
  rollupMin: 'rollupMin',
  rollupConditionalSum: 'rollupConditionalSum',
  maxRelatedDate: 'maxRelatedDate',
};

/**
 * Calculates the values of related records that formulas need: `{ contacts: { count: 3 } }`. Leaves out links and
 * fields that the record doesn't have.
 */
export function readRelatedValues(
  scope: Scope,
  record: StoredRecord,
  requests: Request[],
): Record<string, Record<string, unknown>> {
  const answers = new Map<string, Map<string, unknown>>();
  for (const request of requests) {
    const { link = '', type = '' } = request;
    const answer = type === 'related' ? readRelated(scope, record, request) : rollUp(scope, record, request);
    if (!answer) continue;
    const byType = answers.get(link) ?? new Map<string, unknown>();
    answers.set(link, byType);
    const { name, value, parts } = answer;
    const known = membersOf(byType.get(type));
    byType.set(type, name ? { ...known, [name]: value, ...(parts && { [`${name}_values`]: parts }) } : value);
  }
  return Object.fromEntries([...answers].map(([link, byType]) => [link, Object.fromEntries(byType)]));
}

/** The linked record, or the one that the user has just selected instead. */
function readRelated(scope: Scope, record: StoredRecord, request: Request): Answer | undefined {
  const found = findRecords(scope, record, request);
  const name = String(request.relate);
  const read = found && readValue(found.scope, name);
  if (!read) return undefined;
  const chosen = request.relId && scope.crm.records.find(found.scope.module, request.relId);
  const [other] = chosen ? selectRecords(found.scope, [chosen], {}) : found.records;
  return { name, value: (other && read(other)) ?? '' };
}

function rollUp(scope: Scope, record: StoredRecord, request: Request): Answer | undefined {
  const found = findRecords(scope, record, request);
  if (!found) return undefined;
  const { type = '', relate, target = '' } = request;
  const records = found.records.filter(getCondition(found.scope, request));
  if (type === 'count') return { value: records.length };
  if (type === 'countConditional') return { name: target, value: records.length, parts: {} };
  if (type === 'rollupConditionalMinDate') return rollUpEarliest(found.scope, records, String(relate));

  const kind = Object.hasOwn(KINDS, type) ? KINDS[type] : undefined;
  const name = String(relate);
  const read = readValue(found.scope, name);
  if (!kind || !read) return undefined;
  const field = found.scope.crm.schema.module(found.scope.module).fields.get(name);
  const isAmount = field?.type === 'currency';
  const parts = Object.fromEntries(
    records.flatMap((other): [string, unknown][] => {
      const value = read(other);
      if (isEmpty(value)) return [];
      return [
        [other.id, isAmount ? (convertAmount(value, other, record) / rateOf(record)).toFixed(6) : value],
      ];
    }),
  );
  const value = combineValues(kind, Object.values(parts), Number(field?.precision) || undefined);
  return { name, value: isAmount ? (Number(value) * rateOf(record)).toFixed(6) : value, parts };
}

function rollUpEarliest(scope: Scope, records: StoredRecord[], name: string): Answer | undefined {
  const read = readValue(scope, name);
  if (!read) return undefined;
  const dates = records.map((other) => String(read(other) ?? '')).filter(Boolean);
  return { name, value: dates.sort()[0] ?? '' };
}

/** The records behind a link that the user may see. */
function findRecords({ crm, user, module }: Scope, record: StoredRecord, { link: name = '' }: Request) {
  const link = crm.schema.module(module).links.get(name);
  if (!link) return undefined;
  const scope = { crm, user, module: link.relatedModule };
  return { scope, records: selectRecords(scope, crm.relations.related(record, link), {}) };
}

function readValue({ crm, user, module }: Scope, name: string) {
  return mayField(user, 'read', module, name) ? readerOf(crm, user, module, name) : undefined;
}

/**
 * Returns the test of a conditional function, which only counts records with one of the given values in one of the
 * fields.
 */
function getCondition(scope: Scope, request: Request): (record: StoredRecord) => boolean {
  const { condition_field, condition_expr, conditionFields = condition_field, conditionValues } = request;
  if (conditionFields === undefined) return () => true;
  const names = [conditionFields].flat().map(String);
  const fields = names.map((name) => ({
    type: scope.crm.schema.module(scope.module).fields.get(name)?.type,
    read: readValue(scope, name),
  }));
  const wanted = conditionValues === undefined ? readList(condition_expr) : [conditionValues].flat();
  return (record) => fields.some(({ type, read }) => read && hasOneOf(wanted, read(record), type));
}

/** The values are either a formula that lists them, or one plain text. */
function readList(expression: unknown): string[] {
  const text = String(expression);
  const isFormula = /^\w+\(.*\)$/.test(text);
  return [isFormula ? evaluateFormula(text) : text].flat().map(String);
}
