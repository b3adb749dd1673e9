import { formatDate } from '../framework/format/date-formats.ts';
import { type Expression, ValueExpression } from './expression.ts';
import { FunctionCall } from './function-call.ts';
import { related } from './functions/related-records.ts';
import type { Rollup } from './rollup.ts';
import type { DateValue, Value } from './values.ts';

/**
 * Gives an expression access to the fields of its record, to related records, and to the server's settings. This base
 * class knows nothing; subclasses add the data.
 */
export class ExpressionContext {
  getValue(_field: string): Expression {
    return new ValueExpression('string', '');
  }

  hasField(_name: string): boolean {
    return false;
  }

  /** Returns a field of the record that a link points to. */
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

  /** Returns the texts of a dropdown list by key, in order. An unknown list is empty. */
  getAppListStrings(_name: string): ReadonlyMap<string, string> {
    return new Map();
  }

  /** Returns a text of a module, or of the app if the module name is empty. */
  getLabel(label: string, _module: string): string {
    return label;
  }

  getForecastsConfig(): Record<string, unknown> | undefined {
    return undefined;
  }

  getCurrencyRate(_currency: string): Value {
    return 1;
  }

  /** Returns letters for salutation, first name, last name and title, in the user's order. */
  getNameFormat(): string {
    return 's f l';
  }

  /** Formats a value for the user. A value without a result, such as the logarithm of 0, becomes an empty text. */
  toText(value: Value): string {
    if (typeof value === 'number' && !Number.isFinite(value)) return '';
    return value instanceof Date ? this.formatUserDate(value) : String(value ?? '');
  }

  protected formatUserDate(date: DateValue): string {
    return formatDate(date, date.kind === 'date' ? 'Y-m-d' : 'Y-m-d H:i');
  }
}
