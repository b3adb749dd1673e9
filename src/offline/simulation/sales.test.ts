import type { Step } from './test-history';
import { testRandomHistories } from './test-random-histories';

/** Steps that change what a deal is worth, and those that can come between. */
const SALES: Step['do'][] = [
  ...(['sell', 'sellMore', 'resell', 'price', 'price', 'undo', 'undo', 'undo', 'delete'] as const),
  ...(['network', 'fault', 'tick', 'theirSale', 'edit'] as const),
];

/** Steps that change the stages of line items, by themselves or with their deal. */
const STAGES: Step['do'][] = [
  ...(['sell', 'sellMore', 'resell', 'advance', 'advance', 'advanceItem', 'advanceItem'] as const),
  ...(['undo', 'undo', 'undo', 'delete', 'network', 'tick', 'fault', 'lose'] as const),
];

/** Steps that change the totals of a quote. */
const QUOTES: Step['do'][] = [
  ...(['offer', 'haggle', 'haggle', 'haggle', 'undo', 'undo', 'network', 'fault', 'tick', 'edit'] as const),
];

testRandomHistories([
  ['a deal is worth as much as its line items, whatever is undone', SALES],
  ['line items have the stages that they get with their deal', STAGES],
  ['a quote is worth as much as its line items', QUOTES],
]);
