import { isEmpty, isNil, union } from 'lodash-es';
import {
  combineValues,
  type Expression,
  ExpressionContext,
  ExpressionParser,
  hasOneOf,
  type RelatedFieldRequest,
  type Rollup,
  readField,
  toExpression,
  type Value,
} from '../../expressions/index';
import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { isSameCurrency } from '../../framework/records/amounts';
import type { Bean } from '../../framework/records/bean';
import { BeanCollection } from '../../framework/records/bean-collection';
import { isKnown, isLeftOut } from '../../framework/records/known-values';
import { getLinkNames } from '../../framework/records/link-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { getNameFormat } from '../../framework/utils/names';
import { isOnline } from '../utils/connection';
import { askFields, getRelatedFieldValues } from './questions';
import { AnswerMissing, ServerAnswers } from './server-answers';

const parser = new ExpressionParser();

/** What formulas may request from the server. */
export interface FormulaQuestions {
  questions: RelatedFieldRequest[];
  /** False in lists, where unknown values stay empty. */
  canAsk: boolean;
  /** What the result is for. Without a purpose, the formula takes a value that isn't known for empty. */
  purpose?: FormulaPurpose;
}

/**
 * A decision about a field needs values that are known. They can be empty, also because the user may not see them. The record
 * takes over the result of a calculation, which also needs to see them, and to read them as numbers.
 */
export type FormulaPurpose = 'decision' | 'calculation';

/** Thrown when a formula lacks a value for its purpose. */
export class ValueUnknown extends Error {}

/** Gives formulas access to a record: its fields, its related records, and data about the user and the server. */
export class RecordFormulas extends ExpressionContext {
  readonly #record: TarvoBean;
  readonly #options: FormulaQuestions;
  /** The field that the formula calculates. */
  readonly #target: string;

  constructor(record: TarvoBean, target: string, options: FormulaQuestions) {
    super();
    this.#record = record;
    this.#target = target;
    this.#options = options;
  }

  override hasField(name: string): boolean {
    return this.#record.getFieldDefinition(name) !== undefined;
  }

  override getValue(name: string): Expression {
    const record = this.#record;
    const field = record.getFieldDefinition(name);
    if (!field) {
      app.logger.warn(`Attempted to get a value for field ${name} which is not a field in ${record.module}`);
    }
    if (field?.type === 'link') return toExpression(name);
    this.#demandKnown(record, name);
    return readField(name, record.get(name), field?.type);
  }

  #demandKnown(record: TarvoBean, name: string): void {
    const { purpose } = this.#options;
    if (purpose && !IS_OF_USE[purpose](record, name)) throw new ValueUnknown(name);
  }

  // Related records

  /** The value may already be known from the record, or from the parent record that it was opened from. */
  override getRelatedField(link: string, name: string): Value {
    const record = this.#record;
    const { bean: parent } = record.link ?? {};
    const isParent = parent?.module.toLowerCase() === link;
    const known = [isParent ? parent?.get(name) : undefined, lookUp(membersOf(record.get(link)), name)];
    const value = known.find((candidate) => !isEmpty(candidate) || typeof candidate === 'number');
    const module = app.data.getRelatedModule(record.module, link) || '';
    if (value !== undefined) return toValue(value, module, name);
    const field = record.fieldsOfType('relate').find((each) => each.link === link && each.id_name);
    if (field) return this.#getFieldBehind(field, link, name);
    const [first] = this.#findLoaded(link) ?? [];
    if (first) return readValue(first, name);
    return record.isNew() ? '' : toValue(this.#getFromServer(link, 'related', name), module, name);
  }

  /** Requests all fields that the rules read from the other record at once. */
  #getFieldBehind({ module = '', id_name = '' }: FieldDefinition, link: string, name: string): Value {
    const id = String(this.#record.get(id_name) ?? '');
    const { questions, canAsk } = this.#options;
    if (!id || !canAsk) return '';
    const read = questions.filter((question) => question.type === 'related' && question.link === link);
    const fields = union(
      read.map(({ relate }) => String(relate)),
      [name],
    );
    const ask = () => askFields(module, id, fields);
    const answers = ServerAnswers.of(this.#record);
    const asked = `${module}/${id} ${fields}`;
    const value = lookUp(membersOf(answers.get(asked, ask)), name);
    // The device answers without a connection, and may know the record only in part.
    if (value === undefined) answers.reportIncomplete(asked);
    return toValue(value, module, name);
  }

  override getRollup(rollup: Rollup): Value {
    const { kind, link, field = '' } = rollup;
    const loaded = this.#findLoaded(link);
    if (loaded) return this.#rollUp(rollup, loaded);
    return toValue(this.#getFromServer(link, kind, kind === 'countConditional' ? this.#target : field));
  }

  /** `name` is empty for a count of all records. If the server doesn't respond, a saved total stays unchanged. */
  #getFromServer(link: string, kind: string, name: string): unknown {
    const { questions, canAsk } = this.#options;
    if (!canAsk) return '';
    if (!isOnline()) throw new AnswerMissing();
    const ask = () => getRelatedFieldValues(this.#record, questions);
    const answer = ServerAnswers.of(this.#record).get(`related ${JSON.stringify(questions)}`, ask);
    const values = lookUp(membersOf(lookUp(membersOf(answer), link)), kind);
    const value = name ? lookUp(membersOf(values), name) : values;
    if (value === undefined) throw new AnswerMissing();
    return value;
  }

  /** Returns the related records if all of them are loaded. */
  #findLoaded(link: string): TarvoBean[] | undefined {
    const record = this.#record;
    if (record.getFieldDefinition(link)?.type !== 'link') return undefined;
    if (record.isNew()) return record.getRelatedCollection(link).models;
    const field = getCollectionFieldOf(record, link);
    const content = field && record.get(field.name);
    const isComplete = content instanceof BeanCollection && !content.hasMoreRecords();
    return isComplete ? record.getRelatedCollection(link).models : undefined;
  }

  #rollUp({ kind, field = '', conditionField, conditionValues = [] }: Rollup, all: TarvoBean[]): Value {
    const records = all.filter((record) => {
      if (!conditionField) return true;
      const { type } = record.getFieldDefinition(conditionField) ?? {};
      return hasOneOf(conditionValues, record.get(conditionField), type);
    });
    if (kind === 'count' || kind === 'countConditional') return records.length;
    for (const record of records) this.#demandKnown(record, field);
    const definition = records[0]?.getFieldDefinition(field);
    const isAmount = definition?.type === 'currency';
    const own = describeCurrency(this.#record, this.#target);
    const convert = (record: TarvoBean) => {
      const { id, rate } = describeCurrency(record, field);
      const amount = record.get(field);
      return id === own.id
        ? app.currency.convertAmount(amount, id, id)
        : app.currency.convertWithRate(amount, rate, own.rate);
    };
    const values = records
      .filter((record) => record.get(field) !== '' && record.has(field))
      .map((record) => (isAmount ? convert(record) : record.get(field)));
    return combineValues(kind, values, Number(definition?.precision) || undefined);
  }

  // The user and the server

  override getAppListStrings(name: string): ReadonlyMap<string, string> {
    const texts = app.lang.getAppListStrings(name);
    return new Map(app.lang.getAppListKeys(name).map((key) => [key, texts[key] ?? key]));
  }

  override getLabel(label: string, module: string): string {
    return app.lang.get(label, module || undefined);
  }

  override getForecastsConfig(): Record<string, unknown> | undefined {
    return app.metadata.getModule('Forecasts', 'config');
  }

  override getCurrencyRate(currency: string): Value {
    return toExpression(app.metadata.getCurrency(currency)?.conversion_rate).evaluate();
  }

  override getNameFormat(): string {
    return getNameFormat();
  }

  protected override formatUserDate(date: Date & { kind?: string }): string {
    return app.date(date).formatUser(date.kind === 'date');
  }
}

/**
 * Whether a formula adds up records that come with a new one, such as the line items of a deal. Nobody can enter its result,
 * because the server calculates it as soon as it has them.
 */
export function isTotal(record: TarvoBean, formula = ''): boolean {
  const hasSource = ({ type, link = '' }: RelatedFieldRequest) => {
    const isLink = record.getFieldDefinition(link)?.type === 'link';
    return isLink && type !== 'related' && !record.getRelatedCollection(link).isEmpty();
  };
  return record.isNew() && parser.getRelatedFieldsFromFormula(formula).some(hasSource);
}

/** Returns the collection field that holds the related records of a link. */
export function getCollectionFieldOf(record: Bean, link: string): FieldDefinition | undefined {
  return record.fieldsOfType('collection').find((field) => getLinkNames(field.links).includes(link));
}

function readValue(record: TarvoBean, name: string): Value {
  return toExpression(record.get(name), record.getFieldDefinition(name)?.type).evaluate();
}

/** New records have default values also for fields that the user may not see. */
function canCalculateWith(record: TarvoBean, name: string): boolean {
  const value = record.get(name);
  const field = record.getFieldDefinition(name);
  if (!isKnown(record, name) || isLeftOut(record, name)) return false;
  const canSee = app.acl.hasAccessToModel('view', record, name);
  if (isNil(value) || value === '') return canSee;
  // The device may still have an old value, from when the user was allowed to see it.
  if (!canSee && !field?.enforced && !record.isNew()) return false;
  return !field || app.validation.validators.number?.(field, value, record) === undefined;
}

/** What the user may not see counts as empty, whether the record comes from the server or the device. */
function canDecideWith(record: TarvoBean, name: string): boolean {
  return isKnown(record, name) || !app.acl.hasAccessToModel('view', record, name);
}

/** Whether a formula can use a value for its purpose. */
const IS_OF_USE: Record<FormulaPurpose, (record: TarvoBean, name: string) => boolean> = {
  decision: canDecideWith,
  calculation: canCalculateWith,
};

/** Converts a value by its field's type. Calculated values have no field. */
function toValue(value: unknown, module = '', name = ''): Value {
  const field = module ? app.metadata.getField({ module, name }) : undefined;
  return toExpression(value, field?.type).evaluate();
}

/**
 * The currency of an amount, which for some is always the base currency, and its rate. The server adds up a record with the rate
 * at which it was saved, even if the rates have changed since.
 */
function describeCurrency(record: TarvoBean, name: string): { id: string; rate: unknown } {
  const currency_id = record.getFieldDefinition(name)?.is_base_currency ? '' : record.get('currency_id');
  const id = String(currency_id || app.currency.getBaseCurrencyId());
  const saved = record.getSynced();
  // A new record has been given a rate, but the server saves it with the present one.
  const isSaved = saved.date_modified && isSameCurrency(saved, { currency_id });
  const rate = isSaved ? saved.base_rate : undefined;
  return { id, rate: rate || app.metadata.getCurrency(id)?.conversion_rate };
}
