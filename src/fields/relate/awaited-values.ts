import { isEmpty, isEqual, omit, partition, pick, uniq, without } from 'lodash-es';
import { askFields } from '../../app/field-rules/questions';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { app } from '../../framework/app';
import type { View } from '../../framework/components/view';
import { watchEntries } from '../../framework/components/watch-entries';
import type { Emitter } from '../../framework/emitter';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { convertAmount, isSameCurrency } from '../../framework/records/amounts';
import { hasAnswerFor } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import { listOpen, type Population, splitIntoParts } from '../../framework/records/populate-list';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { completeValue } from '../../framework/records/unset-values';
import { canChangeCurrency } from '../currency/choose-currency';

/** What chosen records have given to the one in a form, and the values that it had before. */
export interface GivenValues {
  values: Attributes;
  before: Attributes;
}

const given = new WeakMap<TarvoBean, GivenValues>();

/** As plain data, which has no undefined values. */
export function describeGiven(record: TarvoBean): GivenValues | undefined {
  const { values, before = {} } = given.get(record) ?? {};
  if (!values || isEmpty(values)) return undefined;
  return {
    values,
    before: Object.fromEntries(Object.entries(before).map(([name, value]) => [name, value ?? null])),
  };
}

/** The values of a draft come from the same records as before. */
export function noteGiven(record: TarvoBean, former: GivenValues | undefined): void {
  if (former) given.set(record, former);
}

/** What a form takes from a chosen record, as plain data. */
export interface AwaitedPart {
  /** Identifies these values among all that the form waits for. */
  purpose: string;
  populations: Population[];
}

/** The form stops waiting when it closes. */
type AwaitingForm = Pick<View, 'disposed' | 'isTyping'> & Pick<Emitter, 'listenTo'>;

/** A record that was chosen in a form, and what the form takes from it. */
export interface ChosenRecord extends AwaitedPart {
  /** Requests fields of the chosen record. Without a connection, the device answers with what it knows. */
  ask(fields: string[]): Promise<Attributes>;
  /** Whether a field of the form still gets its value from this record. The user may have chosen another one. */
  isChosenFor(target: string): boolean;
  take(values: Attributes): void;
}

/**
 * The values that a form still waits for from a chosen record. A save waits for the answer. What the device doesn't know
 * is requested again when the connection is back. Keeps what the user enters in the meantime.
 */
export class AwaitedValues {
  static readonly #byRecord = new WeakMap<TarvoBean, Map<string, AwaitedValues>>();

  /** What is still to come for a record, without what the user has entered since. */
  static describe(record: TarvoBean): AwaitedPart[] {
    const awaited = [...(AwaitedValues.#byRecord.get(record) ?? [])];
    return awaited.flatMap(([purpose, values]) => {
      const populations = values.#openParts.flat();
      return populations.length && ServerAnswers.of(record).isDue(purpose) ? { purpose, populations } : [];
    });
  }

  readonly #form: AwaitingForm;
  readonly #record: TarvoBean;
  readonly #chosen: ChosenRecord;
  readonly #isUntouched: (name: string) => boolean;
  /** Each part is taken as a whole: a single value, or all lines of an address. */
  #parts: Population[][];

  constructor(form: AwaitingForm, record: TarvoBean, chosen: ChosenRecord) {
    this.#form = form;
    this.#record = record;
    this.#chosen = chosen;
    this.#isUntouched = watchEntries(form, record);
    this.#parts = splitIntoParts(record, chosen.populations);
    ServerAnswers.of(record).followConnection(form);
    const others = AwaitedValues.#byRecord.get(record);
    AwaitedValues.#byRecord.set(record, new Map([...(others ?? []), [chosen.purpose, this]]));
  }

  ask(): void {
    const { purpose, ask } = this.#chosen;
    const answer = ask(uniq(this.#parts.flat().map(([source]) => source)));
    ServerAnswers.of(this.#record).wait(
      purpose,
      answer,
      (values) => this.#take(values),
      () => this.#askLater(),
    );
  }

  #take(values: Attributes): void {
    if (this.#form.disposed) return;
    const open = this.#openParts;
    // Half an address would be worse than the one before.
    const [known, missing] = partition(open, (part) =>
      part.every(([source]) => hasAnswerFor(values, source)),
    );
    if (known.length) this.#chosen.take(pickValues(this.#record, values, known.flat()));
    this.#parts = missing;
    if (missing.length) this.#askLater();
  }

  get #openParts(): Population[][] {
    return this.#parts.filter((part) => this.#isOpen(part));
  }

  /** An address that the user has begun to enter is theirs as a whole. */
  #isOpen(part: Population[]): boolean {
    const targets = part.flatMap(([, names]) => names);
    return targets.every((name) => this.#chosen.isChosenFor(name) && this.#isUntouched(name));
  }

  #askLater(): void {
    ServerAnswers.of(this.#record).postpone(this.#chosen.purpose, () => this.ask());
  }
}

/** Takes values of the record that was chosen in a relate field, which gives its name to the purpose. */
export function awaitRelated(form: AwaitingForm, record: TarvoBean, part: AwaitedPart): void {
  const { module = '', id_name = '' } = record.getFieldDefinition(part.purpose) ?? {};
  const id = String(record.get(id_name) ?? '');
  new AwaitedValues(form, record, {
    ...part,
    ask: (fields) => askFields(module, id, fields),
    isChosenFor: () => record.get(id_name) === id,
    take: (values) => record.set(values),
  }).ask();
}

/** Picks the values that the user may copy from a chosen record. */
export function pickValues(record: TarvoBean, chosen: Attributes, populations: Population[]): Attributes {
  const values: Attributes = {};
  for (const [source, targets] of listOpen(record, populations)) {
    const value = chosen[source];
    if (value === undefined) continue;
    for (const target of targets)
      values[target] = completeValue(value, record.getFieldDefinition(target)) ?? '';
  }
  const isKnown = populations.some(([source]) => source === 'currency_id') && 'currency_id' in chosen;
  const picked = isKnown ? agreeOnCurrency(record, chosen, values) : values;
  const { values: last = {}, before = {} } = given.get(record) ?? {};
  const names = Object.keys(picked);
  // What a total follows from can arrive one after the other.
  const totals = findTotals(record, names).filter((name) => isEmpty(last) || !(name in before));
  const replaced = Object.fromEntries([...names, ...totals].map((name) => [name, record.get(name)]));
  given.set(record, { values: { ...last, ...picked }, before: { ...before, ...replaced } });
  return picked;
}

/** The amounts that follow from some fields. They stay as they are while a price is missing, so they have to go with it. */
function findTotals(record: TarvoBean, names: string[]): string[] {
  const isTotal = ({ formula = '' }: FieldDefinition) =>
    Array.from(formula.matchAll(/\$(\w+)/g)).some(([, name = '']) => names.includes(name));
  return record.getAmountFields().flatMap((field) => (isTotal(field) ? field.name : []));
}

/**
 * Takes back what the form still has from the record that was chosen before. The new one may not replace it, because the
 * device doesn't know its values yet, or because the user may not read them.
 */
export function returnFormerValues(record: TarvoBean, populations: Population[], idName: string): void {
  const initial = describeInitialAmounts(record, populations, idName);
  const last = given.get(record);
  const before = { ...initial.before, ...last?.before };
  const values: Attributes = {
    ...omit(initial.values, Object.keys(last?.before ?? {})),
    ...last?.values,
  };
  const isLeft = (name: string) => name in values && isEqual(record.get(name), values[name]);
  const parts = splitIntoParts(record, populations).map((part) => part.flatMap(([, names]) => names));
  const left = parts.filter((names) => names.every(isLeft)).flat();
  // From now on, the same value is one that the user has entered.
  given.set(record, { values: omit(values, left), before });
  record.set(pick(before, without([...left, ...findTotals(record, left)], 'currency_id')));
}

/**
 * The price that a line item had when it was opened is that of its product. Without a product, somebody has entered it. The
 * server takes care of amounts that the user may not enter.
 */
function describeInitialAmounts(record: TarvoBean, populations: Population[], idName: string): GivenValues {
  const targets = record.getSynced(idName) ? populations.flatMap(([, names]) => names) : [];
  const amounts = record.getAmountFields().flatMap(({ name }) => (targets.includes(name) ? name : []));
  const names = amounts.filter((name) => app.acl.hasAccessToModel('edit', record, name));
  const empty = [...names, ...findTotals(record, names)].map((name) => [name, '']);
  return { values: pick(record.getSynced(), names), before: Object.fromEntries(empty) };
}

/**
 * Marks the amounts that the user may not enter as unknown: the server takes them from the chosen record. Those of the
 * record that was chosen before no longer apply.
 */
export function leaveAmountsToServer(record: TarvoBean, populations: Population[]): Attributes {
  const targets = populations.flatMap(([, names]) => names);
  const amounts = record.getAmountFields().filter(({ name }) => targets.includes(name));
  const closed = amounts.filter(({ name }) => !app.acl.hasAccessToModel('edit', record, name));
  return Object.fromEntries(closed.map(({ name }) => [name, Number.NaN]));
}

/** The record takes over the currency with the amounts. If it has to keep its own, the new amounts are converted. */
function agreeOnCurrency(record: TarvoBean, { currency_id }: Attributes, values: Attributes): Attributes {
  if (isSameCurrency({ currency_id }, record.attributes)) return omit(values, 'currency_id');
  const amounts = record.getAmountFields().flatMap(({ name }) => (name in values ? name : []));
  const canConvert = [currency_id, record.get('currency_id')].every((id) => app.currency.isKnown(id));
  if (!canConvert) return omit(values, 'currency_id', amounts);
  if (!isLineItem(record) && canChangeCurrency(record)) {
    record.changeCurrencyId(String(currency_id || app.currency.getBaseCurrencyId()));
    return values;
  }
  const priced = { ...values, currency_id };
  const converted = amounts.map((name) => [name, convertAmount(name, priced, record.attributes)]);
  return { ...omit(values, 'currency_id'), ...Object.fromEntries(converted) };
}

/** The currency of a quote or an opportunity holds for its line items. */
function isLineItem({ module, link, attributes }: TarvoBean): boolean {
  const isInOpportunity = attributes.opportunity_id || link?.bean.module === 'Opportunities';
  return module === 'Products' || (module === 'RevenueLineItems' && Boolean(isInOpportunity));
}
