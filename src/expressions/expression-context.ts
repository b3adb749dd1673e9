import { formatDate } from '../framework/format/date-formats.ts';
import { type Expression, ValueExpression } from './expression.ts';
import { FunctionCall } from './function-call.ts';
import { related } from './functions/related-records.ts';
import type { Rollup } from './rollup.ts';
import type { DateValue, Value } from './values.ts';

/**
 * What an expression can learn of the world around it: the fields of its record, related records, and what the
 * server is set up with. This one knows nothing; contexts that do extend it.
 */
export class ExpressionContext {
  getValue(_field: string): Expression {
    return new ValueExpression('string', '');
  }

  hasField(_name: string): boolean {
    return false;
  }

  /** The field of the record that a link points to. */
  getRelatedValue(link: string, field: string): Expression {
    const args = [link, field].map((text) => new ValueExpression('string', text));
    return new FunctionCall('related', related, args, this);
  }

  getRelatedField(_link: string, _field: string): Value {
    return '';
  }

  getRollup(_rollup: Rollup): Value {
    return '';
  }

  /** The texts of a list of choices by key, in its order; an unknown one is empty. */
  getAppListStrings(_name: string): ReadonlyMap<string, string> {
    return new Map();
  }

  /** A text of a module, or of the app when the module's name is empty. */
  getLabel(label: string, _module: string): string {
    return label;
  }

  getForecastsConfig(): Record<string, unknown> | undefined {
    return undefined;
  }

  getCurrencyRate(_currency: string): Value {
    return 1;
  }

  /** Letters for salutation, first name, last name and title, in the order in which the user reads them. */
  getNameFormat(): string {
    return 's f l';
  }

  /** A value as the user reads it. What has no result, such as the logarithm of 0, is nothing to read. */
  toText(value: Value): string {
    if (typeof value === 'number' && !Number.isFinite(value)) return '';
    return value instanceof Date ? this.formatUserDate(value) : String(value ?? '');
  }

  protected formatUserDate(date: DateValue): string {
    return formatDate(date, date.kind === 'date' ? 'Y-m-d' : 'Y-m-d H:i');
  }
}
