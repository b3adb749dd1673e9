/** The language of the server's formulas. This folder doesn't depend on the app or its screens. */
export { evaluateFormula } from './evaluate-formula.ts';
export type { Expression } from './expression.ts';
export { ExpressionContext } from './expression-context.ts';
export { ExpressionParser } from './expression-parser.ts';
export { hasOneOf, readField, toExpression } from './field-values.ts';
export type { ForecastsConfig } from './functions/forecasts.ts';
export type { RelatedFieldRequest } from './related-fields.ts';
export { combineValues, type Rollup, type RollupKind } from './rollup.ts';
export { ExpressionError, type Value } from './values.ts';
