import type { ExpressionContext } from '../../expressions/index';
import { isTruthy, type Value } from '../../expressions/values';
import { app } from '../../framework/app';
import { isNumberType, isWholeNumberType } from '../../framework/metadata/field-types';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import { toDecimal } from '../../framework/utils/decimals';

const MOST_DECIMALS = 6;

type Store = (value: Value, field: FieldDefinition) => unknown;

const toDay: Store = (value) => formatDate(value, (date) => date.formatServer(true));
const toMoment: Store = (value) => formatDate(value, (date) => date.format());
const toNumber: Store = (value, { type, precision }) =>
  roundNumber(value, isWholeNumberType(type) ? 0 : Number(precision) || MOST_DECIMALS);

/** Converts the result of a formula for field types that aren't stored as text. */
const STORES = new Map<string, Store>([
  ['bool', isTruthy],
  ['date', toDay],
  ['datetime', toMoment],
  ['datetimecombo', toMoment],
  ['currency', (value) => roundNumber(value, MOST_DECIMALS)],
  ['multienum', (value) => value],
]);

/** Converts the result of a formula to the format in which a field stores it. */
export function toStoredValue(value: Value, field: FieldDefinition, context: ExpressionContext): unknown {
  const store = STORES.get(field.type ?? '') ?? (isNumberType(field.type) ? toNumber : undefined);
  if (store) return store(value, field);
  const text = Array.isArray(value) ? value.join(', ') : context.toText(value);
  return field.len ? text.slice(0, Number(field.len)) : text;
}

function formatDate(value: Value, format: (date: ReturnType<typeof app.date>) => string): string {
  const date = app.date(Array.isArray(value) ? '' : value);
  return date.isValid() ? format(date) : '';
}

/** Always uses a decimal point, whatever the user's number format, and drops trailing zeros. */
function roundNumber(value: Value, precision: number): string {
  return toDecimal(value)?.round(precision).toFixed() ?? '';
}
