/*
 * Turns function calls on links into requests to the context, which provides the related values
 * and totals. Nothing is added up here: the rollup functions just convert their arguments to the
 * texts and lists of a request. `rollup` builds the definitions that need a link and a field but
 * no condition.
 */
import type { FunctionDefinition, FunctionTable } from '../function-call.ts';
import type { RollupKind } from '../rollup.ts';
import { toList } from '../values.ts';

/** Returns a field of the record that a link points to. `$link.field` does the same. */
export const related: FunctionDefinition = {
  type: 'generic',
  takes: ['relate', 'string'],
  // Without a link the result is an empty text, and the context isn't asked.
  compute: ([link, field], context) =>
    link && typeof link === 'string' ? context.getRelatedField(link, String(field)) : '',
};

/** Functions on related records. The context provides the values: a form, a list, or the server's records. */
export const relatedRecordFunctions: FunctionTable = {
  related,
  count: {
    type: 'number',
    takes: ['relate'],
    compute: ([link], context) => context.getRollup({ kind: 'count', link: String(link) }),
  },
  countConditional: {
    type: 'number',
    takes: ['relate', 'string', 'generic'],
    // `toList` lets a formula pass one value or a list of values.
    compute: ([link, conditionField, values], context) =>
      context.getRollup({
        kind: 'countConditional',
        link: String(link),
        conditionField: String(conditionField),
        conditionValues: toList(values),
      }),
  },
  rollupSum: rollup('rollupSum', 'rollupCurrencySum'),
  rollupAve: rollup('rollupAve', 'rollupAvg'),
  rollupMax: rollup('rollupMax'),
  rollupMin: rollup('rollupMin'),
  rollupConditionalSum: {
    type: 'number',
    takes: ['relate', 'string', 'string', 'generic'],
    compute: ([link, field, conditionField, values], context) =>
      context.getRollup({
        kind: 'rollupConditionalSum',
        link: String(link),
        field: String(field),
        conditionField: String(conditionField),
        conditionValues: toList(values),
      }),
  },
  maxRelatedDate: { ...rollup('maxRelatedDate'), type: 'date', count: -1 },

  currencyRate: {
    type: 'generic',
    takes: ['string'],
    compute: ([currency], context) => context.getCurrencyRate(String(currency)),
  },
  korvelField: {
    type: 'generic',
    takes: ['string'],
    // The context returns an expression for the field, so its value still has to be computed.
    compute: ([name], context) => context.getValue(String(name)).evaluate(),
  },
};

/**
 * `maxRelatedDate` reuses this definition with a `count` of -1, which turns off the check on the
 * number of arguments.
 */
function rollup(kind: RollupKind, ...aliases: string[]): FunctionDefinition {
  return {
    aliases,
    type: 'number',
    takes: ['relate', 'string'],
    compute: ([link, field], context) =>
      context.getRollup({ kind, link: String(link), field: String(field) }),
  };
}
