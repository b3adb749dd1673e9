import { isEmpty } from 'lodash-es';
import {
  combineValues,
  type Expression,
  ExpressionContext,
  type RelatedFieldRequest,
  type Rollup,
  toExpression,
  type Value,
} from '../../expressions/index';
import { includesLoosely } from '../../expressions/values';
import { app } from '../../framework/app';
import { lookUp } from '../../framework/metadata/look-up';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { Bean } from '../../framework/records/bean';
import { BeanCollection } from '../../framework/records/bean-collection';
import { getLinkNames } from '../../framework/records/link-names';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { getNameFormat } from '../../framework/utils/names';
import { RelatedValues, ValueMissing } from './related-values';

/** What formulas may ask of the server. */
export interface FormulaQuestions {
  questions: RelatedFieldRequest[];
  /** False in lists: there, what isn't known stays empty. */
  canAsk: boolean;
}

/** A record as formulas see it: its fields, what is related to it, and what the app knows of the user and the server. */
export class RecordFormulas extends ExpressionContext {
  readonly #record: TarvoBean;
  readonly #options: FormulaQuestions;
  /** The field that the formula is for. */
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
    return field?.type === 'link' ? toExpression(name) : toExpression(record.get(name), field?.type);
  }

  // Related records

  /** The value can have come with the record, or with the one that it was opened from. */
  override getRelatedField(link: string, name: string): Value {
    const record = this.#record;
    const { bean: parent } = record.link ?? {};
    const isParent = parent?.module.toLowerCase() === link;
    const known = [isParent ? parent?.get(name) : undefined, readMember(record.get(link), name)];
    const value = known.find((candidate) => !isEmpty(candidate) || typeof candidate === 'number');
    if (value !== undefined) return toExpression(value).evaluate();
    const field = record.fieldsOfType('relate').find((each) => each.link === link && each.id_name);
    if (field) return this.#getValueBehind(field, name);
    const [first] = this.#findLoaded(link) ?? [];
    if (first) return readValue(first, name);
    if (record.isNew()) return '';
    return toValue(this.#getFromServer(() => RelatedValues.of(record).get(link, 'related', name)));
  }

  #getValueBehind({ module = '', id_name = '' }: FieldDefinition, name: string): Value {
    const id = this.#record.get(id_name);
    if (!id || !this.#options.canAsk) return '';
    const related = RelatedValues.of(this.#record);
    const loading = related.loadRecord(module, String(id), [name]);
    if (loading) throw new ValueMissing(loading);
    const record = related.getRecord(module, String(id));
    return record ? readValue(record, name) : '';
  }

  override getRollup(rollup: Rollup): Value {
    const { kind, link, field = '' } = rollup;
    const loaded = this.#findLoaded(link);
    if (loaded) return this.#rollUp(rollup, loaded);
    const name = kind === 'countConditional' ? this.#target : field;
    return toValue(this.#getFromServer(() => RelatedValues.of(this.#record).get(link, kind, name)));
  }

  #getFromServer<Answer>(read: () => Answer | undefined): Answer | undefined {
    const known = read();
    if (known !== undefined || !this.#options.canAsk) return known;
    // Without an answer a saved total stays as it is.
    throw new ValueMissing(RelatedValues.of(this.#record).ask(this.#options.questions));
  }

  /** The records behind a link, when all of them are on the device. */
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
    const records = conditionField
      ? all.filter((record) => includesLoosely(conditionValues, readValue(record, conditionField)))
      : all;
    if (kind === 'count' || kind === 'countConditional') return records.length;
    const definition = records[0]?.getFieldDefinition(field);
    const isAmount = definition?.type === 'currency';
    const values = records
      .filter((record) => record.get(field) !== '' && record.has(field))
      .map((record) =>
        isAmount ? app.currency.convertToBase(record.get(field), getCurrency(record)) : record.get(field),
      );
    const result = combineValues(kind, values, Number(definition?.precision) || undefined);
    return isAmount ? app.currency.convertFromBase(result, getCurrency(this.#record)) : result;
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

/** The collection-type field in which a record has the records of a link. */
export function getCollectionFieldOf(record: Bean, link: string): FieldDefinition | undefined {
  return record.fieldsOfType('collection').find((field) => getLinkNames(field.links).includes(link));
}

function readMember(value: unknown, name: string): unknown {
  return lookUp(membersOf(value), name);
}

function readValue(record: TarvoBean, name: string): Value {
  return toExpression(record.get(name), record.getFieldDefinition(name)?.type).evaluate();
}

function toValue(value: unknown): Value {
  return toExpression(value).evaluate();
}

function getCurrency(record: TarvoBean): string {
  return String(record.get('currency_id') || app.currency.getBaseCurrencyId());
}
