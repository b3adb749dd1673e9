import { isEmpty, isEqual, omit, partition, pick, uniq, without } from 'lodash-es';
import { askFields } from '../../app/field-rules/questions';
import { ServerAnswers } from '../../app/field-rules/server-answers';
import { canChangeCurrency } from '../../fields/currency/choose-currency';
import { app } from '../../framework/app';
import type { View } from '../../framework/components/view';
import { watchEntries } from '../../framework/components/watch-entries';
import type { Emitter } from '../../framework/emitter';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { convertAmount, isSameCurrency } from '../../framework/records/amounts';
import { hasAnswerFor } from '../../framework/records/known-values';
import type { Attributes } from '../../framework/records/model';
import {
  leaveAmountsToServer,
  listOpen,
  type Population,
  splitIntoParts,
} from '../../framework/records/populate-list';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { completeValue } from '../../framework/records/unset-values';

/** What a form takes from a chosen record, as plain data. */
export interface AwaitedPart {
  /** Identifies these values among all that the form waits for: the name of a relate field, or another word. */
  purpose: string;
  populations: Population[];
}

/** What a record takes from chosen ones, as plain data. */
export interface TakenDraft {
  /** What is still to come. */
  awaited?: AwaitedPart[];
  /** What has arrived, and the values that the record had before. */
  given?: { values: Attributes; before: Attributes; currency_id: unknown };
}

/** The form stops waiting when it closes. */
type AwaitingForm = Pick<View, 'disposed' | 'isTyping'> & Pick<Emitter, 'listenTo'>;

/** A record that was chosen in a form, and what the form takes from it. */
interface ChosenRecord extends AwaitedPart {
  /** Requests fields of the chosen record. Without a connection, the device answers with what it knows. */
  ask(fields: string[]): Promise<Attributes>;
  /** Whether a field of the form still gets its value from this record. The user may have chosen another one. */
  isChosenFor(target: string): boolean;
  take(values: Attributes): void;
}

/** What a record in a form takes from those that the user chooses for it, such as the price of a product. */
export class TakenValues {
  static readonly #byRecord = new WeakMap<TarvoBean, TakenValues>();

  static of(record: TarvoBean): TakenValues {
    const taken = TakenValues.#byRecord.get(record) ?? new TakenValues(record);
    TakenValues.#byRecord.set(record, taken);
    return taken;
  }

  readonly record: TarvoBean;
  readonly #awaited = new Map<string, AwaitedValues>();
  #values: Attributes = {};
  /** What the record had instead of the values. */
  #before: Attributes = {};
  /** The currency of both. */
  #currency: unknown;

  private constructor(record: TarvoBean) {
    this.record = record;
  }

  getDraft(): TakenDraft {
    const awaited = [...this.#awaited].flatMap(([purpose, { openParts }]) => {
      const isDue = openParts.length > 0 && ServerAnswers.of(this.record).isDue(purpose);
      return isDue ? { purpose, populations: openParts.flat() } : [];
    });
    // Plain data has no undefined values.
    const before: Attributes = Object.fromEntries(
      Object.entries(this.#before).map(([name, value]) => [name, value ?? null]),
    );
    const given = { values: this.#values, before, currency_id: this.#currency ?? null };
    return { awaited, given: isEmpty(this.#values) ? undefined : given };
  }

  /** The values of a draft come from the same records as before. Its form waits for the others again. */
  enterDraft({ given }: TakenDraft): void {
    if (given) [this.#values, this.#before, this.#currency] = [given.values, given.before, given.currency_id];
  }

  /**
   * Enters the reference to a chosen record, and replaces what the one before has given. Returns false if the app doesn't have
   * all values of the chosen record. Then the form has to wait for them. `idName` is the field that says which one is chosen.
   */
  replace(
    idName: string,
    populations: Population[],
    reference: Attributes = {},
    chosen?: Attributes,
  ): boolean {
    const record = this.record;
    const known = chosen && populations.every(([source]) => hasAnswerFor(chosen, source)) && chosen;
    this.#giveBack(idName, listOpen(record, populations));
    const id = reference[idName] ?? record.get(idName);
    const closed = leaveAmountsToServer(record, populations, { id, idName });
    const unchanged = Object.keys(closed).filter((name) => Object.is(closed[name], record.get(name)));
    record.set({ ...reference, ...closed, ...(known && this.pick(known, populations)) });
    // The price of another product is as unknown as the one before, but a total that the user has entered was for that.
    for (const name of unchanged) record.trigger(`change:${name}`, record, closed[name], {});
    return Boolean(known);
  }

  /** Enters a record that was chosen in a relate field, with its values, which can also arrive later. */
  enterRelated(form: AwaitingForm, part: AwaitedPart, reference: Attributes, chosen: Attributes): void {
    const { id_name = '' } = this.record.getFieldDefinition(part.purpose) ?? {};
    if (!this.replace(id_name, part.populations, reference, chosen)) this.waitForRelated(form, part);
  }

  /**
   * Waits for the values of a chosen record, and so does a save. What the device doesn't know is requested again when the
   * connection is back.
   */
  waitFor(form: AwaitingForm, chosen: ChosenRecord): void {
    const awaited = new AwaitedValues(this, form, chosen);
    this.#awaited.set(chosen.purpose, awaited);
    awaited.ask();
  }

  /** Waits for values of the record that was chosen in a relate field, which gives its name to the purpose. */
  waitForRelated(form: AwaitingForm, part: AwaitedPart): void {
    const record = this.record;
    const { module = '', id_name = '' } = record.getFieldDefinition(part.purpose) ?? {};
    const id = String(record.get(id_name) ?? '');
    this.waitFor(form, {
      ...part,
      ask: (fields) => askFields(module, id, fields),
      isChosenFor: () => record.get(id_name) === id,
      take: (values) => record.set(values),
    });
  }

  /** Picks the values that the user may copy from a chosen record. */
  pick(chosen: Attributes, populations: Population[]): Attributes {
    const record = this.record;
    const values: Attributes = {};
    for (const part of splitIntoParts(record, listOpen(record, populations))) {
      if (part.every(([source]) => chosen[source] === undefined)) continue;
      // The user may not see some line of an address. The one before doesn't fit the others.
      for (const [source, [target = '']] of part)
        values[target] = completeValue(chosen[source] ?? null, record.getFieldDefinition(target)) ?? '';
    }
    const isKnown = populations.some(([source]) => source === 'currency_id') && 'currency_id' in chosen;
    const picked = isKnown ? agreeOnCurrency(record, chosen, values) : values;
    this.#followCurrency();
    const names = Object.keys(picked);
    // What a total follows from can arrive one after the other.
    const isFirst = (name: string) => isEmpty(this.#values) || !(name in this.#before);
    const totals = findTotals(record, names).filter(isFirst);
    // The same record can give its values again.
    const isGiven = (name: string) => name in this.#values && isEqual(record.get(name), this.#values[name]);
    const others = names.filter((name) => !isGiven(name));
    const replaced = Object.fromEntries([...others, ...totals].map((name) => [name, record.get(name)]));
    this.#values = { ...this.#values, ...picked };
    this.#before = { ...this.#before, ...replaced };
    return picked;
  }

  /** The user prefers the present values to those of another record. From now on, they count as entered. */
  keep(populations: Population[]): void {
    this.#values = omit(
      this.#values,
      populations.flatMap(([, names]) => names),
    );
  }

  /** What the record still has of the values that chosen ones have given for these fields, and what it had before. */
  getGiven(populations: Population[]): { values: Attributes; before: Attributes } {
    const left = listLeft(this.record, populations, this.#values);
    return { values: pick(this.#values, left), before: pick(this.#before, left) };
  }

  /**
   * Takes back what the form still has from the record that was chosen before. The new one may not replace it, because the
   * device doesn't know its values yet, or because the user may not read them.
   */
  #giveBack(idName: string, populations: Population[]): void {
    const record = this.record;
    this.#followCurrency();
    const initial = describeInitialAmounts(record, populations, idName);
    const values: Attributes = { ...omit(initial.values, Object.keys(this.#before)), ...this.#values };
    const left = listLeft(record, populations, values);
    // From now on, the same value is one that the user has entered.
    this.#values = omit(values, left);
    this.#before = { ...initial.before, ...this.#before };
    record.set(pick(this.#before, without([...left, ...findTotals(record, left)], 'currency_id')));
  }

  /** Converts the amounts like those of the record, whose currency the user may have changed since. */
  #followCurrency(): void {
    const { currency_id } = this.record.attributes;
    const former = this.#currency ?? currency_id;
    const convert = (values: Attributes) => convertAmounts(this.record, { ...values, currency_id: former });
    this.#values = { ...this.#values, ...convert(this.#values) };
    this.#before = { ...this.#before, ...convert(this.#before) };
    this.#currency = currency_id;
  }
}

/** The request for values of a chosen record. Keeps what the user enters in the meantime. */
class AwaitedValues {
  readonly #taken: TakenValues;
  readonly #form: AwaitingForm;
  readonly #chosen: ChosenRecord;
  readonly #isUntouched: (name: string) => boolean;
  /** Each part is taken as a whole: a single value, or all lines of an address. */
  #parts: Population[][];

  constructor(taken: TakenValues, form: AwaitingForm, chosen: ChosenRecord) {
    const { record } = taken;
    this.#taken = taken;
    this.#form = form;
    this.#chosen = chosen;
    this.#isUntouched = watchEntries(form, record);
    this.#parts = splitIntoParts(record, chosen.populations);
    ServerAnswers.of(record).followConnection(form);
  }

  ask(): void {
    const { purpose, ask } = this.#chosen;
    const answer = ask(uniq(this.#parts.flat().map(([source]) => source)));
    ServerAnswers.of(this.#taken.record).wait(
      purpose,
      answer,
      (values) => this.#take(values),
      () => this.#askLater(),
    );
  }

  #take(values: Attributes): void {
    if (this.#form.disposed) return;
    // Half an address would be worse than the one before.
    const [known, missing] = partition(this.openParts, (part) =>
      part.every(([source]) => hasAnswerFor(values, source)),
    );
    if (known.length) this.#chosen.take(this.#taken.pick(values, known.flat()));
    this.#parts = missing;
    if (missing.length) this.#askLater();
  }

  /** Without what the user has entered since. An address that they have begun to enter is theirs as a whole. */
  get openParts(): Population[][] {
    const isOpen = (name: string) => this.#chosen.isChosenFor(name) && this.#isUntouched(name);
    return this.#parts.filter((part) => part.flatMap(([, names]) => names).every(isOpen));
  }

  #askLater(): void {
    ServerAnswers.of(this.#taken.record).postpone(this.#chosen.purpose, () => this.ask());
  }
}

/** The fields in which the record still has these values. Of an address, the user may have changed a line: then it is theirs. */
function listLeft(record: TarvoBean, populations: Population[], values: Attributes): string[] {
  const isLeft = (name: string) => name in values && isEqual(record.get(name), values[name]);
  const parts = splitIntoParts(record, populations).map((part) => part.flatMap(([, names]) => names));
  return parts.filter((names) => names.every(isLeft)).flat();
}

/** The amounts that follow from some fields. They stay as they are while a price is missing, so they have to go with it. */
function findTotals(record: TarvoBean, names: string[]): string[] {
  const isTotal = ({ formula = '' }: FieldDefinition) =>
    Array.from(formula.matchAll(/\$(\w+)/g)).some(([, name = '']) => names.includes(name));
  return record.getAmountFields().flatMap((field) => (isTotal(field) ? field.name : []));
}

/** The amounts among some values, in the present currency of the record. */
function convertAmounts(record: TarvoBean, values: Attributes): Attributes {
  const names = record.getAmountFields().flatMap(({ name }) => (name in values ? name : []));
  return Object.fromEntries(names.map((name) => [name, convertAmount(name, values, record.attributes)]));
}

/** The price that a line item had when it was opened is that of its product. Without a product, somebody has entered it. */
function describeInitialAmounts(record: TarvoBean, populations: Population[], idName: string) {
  const targets = record.getSynced(idName) ? populations.flatMap(([, names]) => names) : [];
  const names = record.getAmountFields().flatMap(({ name }) => (targets.includes(name) ? name : []));
  const empty = [...names, ...findTotals(record, names)].map((name) => [name, '']);
  return {
    values: pick(convertAmounts(record, record.getSynced()), names),
    before: Object.fromEntries(empty),
  };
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
