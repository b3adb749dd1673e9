/** The language of the server's formulas. It knows no screens, and nothing of the app. */
export { evaluateFormula } from './evaluate-formula';
export { ExpressionContext } from './expression-context';
export { ExpressionParser } from './expression-parser';
export { ExpressionError } from './values';
