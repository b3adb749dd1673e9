import type { ExpressionType } from './expression.ts';
import type { Value } from './values.ts';

/** An expression taken apart without looking at what it means. */
export type Token =
  | { type: 'constant'; returnType: ExpressionType; value: Value }
  | { type: 'variable'; name: string; relate?: string }
  | { type: 'function'; name: string; args: Token[] };
