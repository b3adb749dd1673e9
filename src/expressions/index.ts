/** The language of the server's formulas. It knows no screens, and nothing of the app. */
export { evaluateFormula } from './evaluate-formula';
export type { Expression } from './expression';
export { ExpressionContext } from './expression-context';
export { ExpressionParser } from './expression-parser';
export { toExpression } from './field-values';
export type { ForecastsConfig } from './functions/forecasts';
export type { RelatedFieldRequest } from './related-fields';
export { combineValues, type Rollup, type RollupKind } from './rollup';
export { ExpressionError, type Value } from './values';
