import type { Value } from './values';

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
