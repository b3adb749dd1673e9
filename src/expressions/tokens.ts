import type { ExpressionType } from './expression.ts';
import type { Value } from './values.ts';

/** A parsed expression whose functions and fields aren't resolved yet. */
export type Token =
  | { type: 'constant'; returnType: ExpressionType; value: Value }
  | { type: 'variable'; name: string; relate?: string }
  | { type: 'function'; name: string; args: Token[] };
