import { toDecimal } from '../framework/utils/decimals.ts';
import { ValueExpression } from './expression.ts';
import type { DateValue } from './values.ts';

const CONSTANTS = new Map([
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: the server counts with eight decimals
  ['pi', 3.14159265],
  ['e', Math.E],
]);

const DATE = /^(0\d|1[0-2])\/([0-2]\d|3[01])\/([0-3]\d{3})$/;
const TIME = /^([01]\d|2[0-4]):([0-5]\d):([0-5]\d)$/;

/** Returns the value of a literal, or nothing if the text has to be evaluated. */
export function toConstant(text: string): ValueExpression | undefined {
  const number = CONSTANTS.get(text) ?? toDecimal(text)?.toNumber();
  if (number !== undefined && Number.isFinite(number)) return new ValueExpression('number', number);
  if (text === '') return new ValueExpression('string', '');
  if (text.length > 1 && text.startsWith('"') && text.endsWith('"')) {
    return new ValueExpression('string', text.slice(1, -1));
  }
  if (text === 'true' || text === 'false') return new ValueExpression('boolean', text);
  const [, month, day, year] = DATE.exec(text) ?? [];
  if (month) {
    const date: DateValue = new Date(Number(year), Number(month) - 1, Number(day));
    date.kind = 'date';
    return new ValueExpression('date', date);
  }
  const [, hours, minutes, seconds] = TIME.exec(text) ?? [];
  if (!hours) return undefined;
  return new ValueExpression('time', new Date(1970, 0, 1, Number(hours), Number(minutes), Number(seconds)));
}
