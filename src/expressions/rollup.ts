import dayjs from 'dayjs';
import { reject } from 'lodash-es';
import { isNoDate } from '../framework/format/date-parsing.ts';
import { calculate } from '../framework/utils/decimals.ts';
import type { Value } from './values.ts';

/** The ways to combine the values of many related records. */
export type RollupKind =
  | 'count'
  | 'countConditional'
  | 'rollupSum'
  | 'rollupAve'
  | 'rollupMax'
  | 'rollupMin'
  | 'rollupConditionalSum'
  | 'maxRelatedDate';

/** A combined value that a formula needs from the records behind a link. */
export interface Rollup {
  kind: RollupKind;
  link: string;
  field?: string;
  /** Only records whose condition field has one of these values count. */
  conditionField?: string;
  conditionValues?: Value[];
}

/** Combines the values of the related records. Without any records, the result is the text "0". */
export function combineValues(kind: RollupKind, values: unknown[], precision = 6): Value {
  if (kind === 'maxRelatedDate') return findLatest(values);
  if (!values.length) return '0';
  if (kind === 'rollupMax' || kind === 'rollupMin') return findOutermost(kind, values);
  const sum = values.reduce((total: string, value) => calculate('add', total, value, precision, true), '0');
  return kind === 'rollupAve' ? calculate('div', sum, values.length, precision, true) : sum;
}

/** Drops the decimals, as the server does. */
function findOutermost(kind: 'rollupMax' | 'rollupMin', values: unknown[]): Value {
  const numbers = values.map((value) => Number.parseInt(String(value), 10)).filter(Number.isFinite);
  if (!numbers.length) return undefined;
  return kind === 'rollupMax' ? Math.max(...numbers) : Math.min(...numbers);
}

function findLatest(values: unknown[]): string {
  const days = reject(values, isNoDate)
    .map((value) => dayjs(String(value)))
    .filter((date) => date.isValid());
  const latest = days.sort((a, b) => a.diff(b)).at(-1);
  return latest?.format('YYYY-MM-DD') ?? '';
}
