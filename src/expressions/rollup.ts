import dayjs from 'dayjs';
import { calculate } from '../framework/utils/decimals.ts';
import type { Value } from './values.ts';

/** Ways to make one value of many related records. */
export type RollupKind =
  | 'count'
  | 'countConditional'
  | 'rollupSum'
  | 'rollupAve'
  | 'rollupMax'
  | 'rollupMin'
  | 'rollupConditionalSum'
  | 'maxRelatedDate';

/** What a formula asks of the records behind a link. */
export interface Rollup {
  kind: RollupKind;
  link: string;
  field?: string;
  /** Only records count whose condition field has one of the values. */
  conditionField?: string;
  conditionValues?: Value[];
}

/** Makes one value of those of the related records; of none, the text "0". */
export function combineValues(kind: RollupKind, values: unknown[], precision = 6): Value {
  if (kind === 'maxRelatedDate') return findLatest(values);
  if (!values.length) return '0';
  if (kind === 'rollupMax' || kind === 'rollupMin') return findOutermost(kind, values);
  const sum = values.reduce((total: string, value) => calculate('add', total, value, precision, true), '0');
  return kind === 'rollupAve' ? calculate('div', sum, values.length, precision, true) : sum;
}

/** Decimals are left out, as the server does it. */
function findOutermost(kind: 'rollupMax' | 'rollupMin', values: unknown[]): Value {
  const numbers = values.map((value) => Number.parseInt(String(value), 10)).filter(Number.isFinite);
  if (!numbers.length) return undefined;
  return kind === 'rollupMax' ? Math.max(...numbers) : Math.min(...numbers);
}

function findLatest(values: unknown[]): string {
  const days = values.map((value) => dayjs(String(value))).filter((date) => date.isValid());
  const latest = days.sort((a, b) => a.diff(b)).at(-1);
  return latest?.format('YYYY-MM-DD') ?? '';
}
