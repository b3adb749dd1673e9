import type { Expression, RelatedFieldRequest, Rollup, RollupKind, Value } from '../../expressions/index';
import { ExpressionContext } from '../../expressions/index';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { RecordFormulas } from './record-formulas';
import { AnswerMissing } from './server-answers';

/**
 * Lets extensions evaluate formulas for a record that aren't part of a rule. What only the server knows is empty until it
 * has answered. The next formula gets it then.
 */
export class RecordContext extends ExpressionContext {
  readonly model?: TarvoBean;

  constructor(record?: TarvoBean) {
    super();
    this.model = record;
  }

  #open(questions: RelatedFieldRequest[] = []): ExpressionContext {
    const target = questions[0]?.target ?? '';
    return this.model
      ? new RecordFormulas(this.model, target, { questions, canAsk: true })
      : new ExpressionContext();
  }

  /** The value of a field as formulas see it: `evaluate()` returns it. */
  override getValue(name: string): Expression {
    return this.#open().getValue(name);
  }

  override hasField(name: string): boolean {
    return this.#open().hasField(name);
  }

  /** Extensions can name a kind of value before the field: "related", or a function for totals, such as "rollupSum". */
  override getRelatedField(link: string, ...names: string[]): Value {
    const [field = '', kind = 'related'] = [...names].reverse();
    if (kind !== 'related')
      return this.getRollup({ kind: kind as RollupKind, link, field: field || undefined });
    const question = { type: 'related', link, relate: field };
    return readIfKnown(() => this.#open([question]).getRelatedField(link, field));
  }

  override getRollup(rollup: Rollup): Value {
    const { kind: type, link, field: relate, conditionField: condition_field, conditionValues } = rollup;
    const values = conditionValues?.map((value) => `"${value}"`).join(',');
    const condition_expr = values && `createList(${values})`;
    const question = { type, link, relate, condition_field, condition_expr, target: link };
    return readIfKnown(() => this.#open([question]).getRollup(rollup));
  }

  override getAppListStrings(name: string): ReadonlyMap<string, string> {
    return this.#open().getAppListStrings(name);
  }

  override getLabel(label: string, module: string): string {
    return this.#open().getLabel(label, module);
  }

  override getForecastsConfig(): Record<string, unknown> | undefined {
    return this.#open().getForecastsConfig();
  }

  override getCurrencyRate(currency: string): Value {
    return this.#open().getCurrencyRate(currency);
  }

  override getNameFormat(): string {
    return this.#open().getNameFormat();
  }

  override toText(value: Value): string {
    return this.#open().toText(value);
  }
}

function readIfKnown(read: () => Value): Value {
  try {
    return read();
  } catch (error) {
    if (!(error instanceof AnswerMissing)) throw error;
    // The user was told of a failed request.
    error.arrival?.catch(() => {});
    return '';
  }
}
