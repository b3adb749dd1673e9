import type { Token } from './tokens.ts';
import type { Value } from './values.ts';

/** A related value that a formula needs, in the format of the request to the server. */
export interface RelatedFieldRequest {
  type: string;
  link: string | undefined;
  relate?: Value;
  condition_field?: Value;
  condition_expr?: Value;
  conditionFields?: Value;
  conditionValues?: Value;
  target?: string;
  /** The id of the related record, if the record's own field contains it. */
  relId?: string;
  relModule?: string;
}

type Describe = (args: Token[], type: string, target?: string) => RelatedFieldRequest | undefined;

const describeField: Describe = ([link, field], type) =>
  demand(field).type === 'constant' ? { type, link: readName(link), relate: readValue(field) } : undefined;

const REQUESTS = new Map<string, Describe>([
  ...[
    'related',
    'rollupSum',
    'rollupMax',
    'rollupMin',
    'rollupAve',
    'rollupAvg',
    'rollupCurrencySum',
    'maxRelatedDate',
  ].map((name): [string, Describe] => [name, describeField]),
  ['count', ([link], type) => ({ type, link: readName(link) })],
  [
    'rollupConditionalSum',
    ([link, field, conditionField, condition], type) => ({
      type,
      link: readName(link),
      relate: readValue(field),
      condition_field: readValue(conditionField),
      condition_expr: writeCondition(condition),
    }),
  ],
  [
    'countConditional',
    ([link, conditionField, condition], type, target) => ({
      target,
      type,
      link: readName(link),
      condition_field: readValue(conditionField),
      condition_expr: writeCondition(condition),
    }),
  ],
  [
    'rollupConditionalMinDate',
    ([link, field, fields, values], type) => ({
      type,
      link: readName(link),
      relate: readValue(field),
      conditionFields: readValues(fields),
      conditionValues: readValues(values),
    }),
  ],
]);

/** Yields the related values that an expression needs, in the order of its text. */
export function* getRelatedFields(token: Token, target?: string): Generator<RelatedFieldRequest> {
  if (token.type === 'variable' && token.relate) {
    yield { type: 'related', link: token.name, relate: token.relate };
  }
  if (token.type !== 'function') return;
  const describe = REQUESTS.get(token.name);
  if (!describe) {
    for (const argument of token.args) yield* getRelatedFields(argument, target);
    return;
  }
  const request = describe(token.args, token.name, target);
  if (request) yield request;
}

function demand(token: Token | undefined): Token {
  if (token) return token;
  throw new RangeError('The function lacks an argument');
}

function readName(token: Token | undefined): string | undefined {
  const argument = demand(token);
  return argument.type === 'constant' ? undefined : argument.name;
}

function readValue(token: Token | undefined): Value {
  const argument = demand(token);
  return argument.type === 'constant' ? argument.value : undefined;
}

function readValues(token: Token | undefined): Value {
  const argument = demand(token);
  return argument.type === 'function' ? argument.args.map(readValue) : readValue(argument);
}

function writeCondition(token: Token | undefined): Value {
  const condition = demand(token);
  if (condition.type !== 'function') return readValue(condition);
  return `${condition.name}(${condition.args.map((argument) => `"${readValue(argument)}"`).join(',')})`;
}
