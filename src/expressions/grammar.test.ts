/*
 * Pins down how the parser reads a formula, with and without evaluating it. The first two tables
 * go through `evaluateFormula` and check values and error messages. Later tests call the parser's
 * own methods, which split a formula into tokens, list the fields and related values it needs, or
 * expand ranges. `tokenize` and `getRelatedFieldsFromFormula` accept function names that
 * evaluation rejects.
 */
import { expect, test } from 'vitest';
import { ValuesContext } from './evaluate-formula';
import { ExpressionParser, evaluateFormula } from './index';

const parser = new ExpressionParser();

// Some readings are easy to break: an escaped quote keeps its backslash, a line break inside a
// text disappears, and a comma before the closing parenthesis adds no argument. Parentheses in the
// value of `$text` don't count as syntax. Names such as `$constructor` are fields without a value,
// not members of an object.
test.each([
  ['add( 1 , 2 )', '3.000000'],
  ['0', 0],
  ['-1.5e2', -150],
  ['round(pi, 8)', '3.14159265'],
  ['"0"', '0'],
  ['""', ''],
  ['', ''],
  ['true', 'true'],
  [String.raw`"a\"b"`, String.raw`a\"b`],
  ['"line\nfeed"', 'linefeed'],
  ['concat("a",)', 'a'],
  ['equal($text, "a (b)")', 'true'],
  ['ifElse(equal($text, "a (b)"), 1, 2)', 1],
  ['$text', 'a (b)'],
  ['$missing', ''],
  ['$accounts.name', ''],
  ['monthofyear(12/25/2023)', 12],
  ['hourOfDay(23:05:00)', 23],
  ['concat($constructor, $__proto__)', ''],
])('%s yields %j', (formula, expected) => {
  expect(evaluateFormula(formula, { text: 'a (b)' })).toBe(expected);
});

// Names are case-sensitive, and those of inherited object members aren't functions. An alias
// reports errors under the main name, as in `div(4)`. The messages must match to the letter,
// spacing included.
test.each([
  ['13/01/2023', "Syntax Error (Expression Format Incorrect '13/01/2023' )"],
  ['add(1, 2', "Syntax Error (Expression Format Incorrect 'add(1, 2' )"],
  ['Add(1, 2)', 'Add: No such function defined'],
  ['constructor(1)', 'constructor: No such function defined'],
  ['__proto__(1)', '__proto__: No such function defined'],
  ['rollupConditionalMinDate(1)', 'rollupConditionalMinDate: No such function defined'],
  ['concat("ab"x, 1)', "concat: Syntax Error (Improperly Terminated String 'x')4 5"],
  [String.raw`concat("a\")`, 'Syntax Error (Unterminated String Literal)'],
  ['concat(concat("("))', 'Syntax Error (Incorrectly Matched Parantheses)'],
  ['add($a$b)', "add: Syntax Error (unexpeted '$' in  '$a')"],
  ['and(5)', "and: Parameter must be of type 'boolean'"],
  ['and(true, 5)', "and: All parameters must be of type 'boolean'"],
  ['contains(true, createList())', 'contains: The parameter at index 1 must be of type string'],
  ['div(4)', 'divide: Requires exactly 2 parameter(s)'],
  ['not(true, true)', 'not: Requires exactly 1 parameter'],
  ['now(1)', 'now: Requires exactly 0 parameter(s)'],
])('rejects %s', (formula, message) => {
  expect(() => evaluateFormula(formula)).toThrow(message);
});

test('allows nested functions up to a limit', () => {
  const nest = (depth: number) => `${'abs('.repeat(depth)}1${')'.repeat(depth)}`;
  expect(evaluateFormula(nest(100))).toBe(1);
  expect(() => evaluateFormula(nest(10_000))).toThrow('nested more than 100 deep');
  // The search for related values returns an empty list if the formula is nested too deep, instead
  // of throwing.
  expect(parser.getRelatedFieldsFromFormula(nest(10_000))).toEqual([]);
});

test('a formula without a record has no fields, and must be a text', () => {
  expect(() => parser.evaluate('$a')).toThrow('Syntax Error: variable $a without context');
  expect(() => parser.evaluate(5, new ValuesContext({}))).toThrow(
    'ExpressionParser requires a string expression.',
  );
  expect(() => parser.validate('$a')).toThrow("Syntax Error (Expression Format Incorrect '$a' )");
  // `validate` checks neither the name of the function nor its arguments here.
  expect(parser.validate('anything(at all)')).toBe(true);
});

test('splits a text into tokens without interpreting them', () => {
  // The comma at the end of `concat("x",)` adds no argument, while one at the start is an error,
  // as the next check shows.
  expect(parser.tokenize('unknown($a, $b.c, concat("x",))')).toEqual({
    type: 'function',
    name: 'unknown',
    args: [
      { type: 'variable', name: 'a' },
      { type: 'variable', name: 'b', relate: 'c' },
      {
        type: 'function',
        name: 'concat',
        args: [{ type: 'constant', returnType: 'string', value: 'x' }],
      },
    ],
  });
  expect(() => parser.tokenize('concat(,"a")')).toThrow("Syntax Error: Unexpected ','");
  expect(() => parser.tokenize('nothing')).toThrow('nothing: Syntax Error, no open parentheses found');
  expect(() => parser.tokenize('add(1')).toThrow('add(1: Syntax Error, no close parentheses found');
  // For `$b.c` the list has the link, not the related field. Names inside quoted texts count too,
  // and repeats stay.
  expect(parser.getFieldsFromExpression('add($a, $b.c, "$a")')).toEqual(['a', 'b', 'a']);
});

// A request needs literal names: `rollupSum($deals, $field)` yields none, and neither does a call
// without its field. A condition written as a function call stays source text in `condition_expr`,
// while a quoted text loses its quotes.
test.each([
  [
    'ifElse(equal($x, 1), rollupSum($deals, "amount"), related($accounts, "name"))',
    [
      { type: 'rollupSum', link: 'deals', relate: 'amount' },
      { type: 'related', link: 'accounts', relate: 'name' },
    ],
  ],
  ['concat($accounts.name)', [{ type: 'related', link: 'accounts', relate: 'name' }]],
  [' add(\n  count($deals),\n  1\n)\n', [{ type: 'count', link: 'deals' }]],
  ['rollupSum($deals, $field)', []],
  ['add(count($deals), rollupSum($deals))', [{ type: 'count', link: 'deals' }]],
  [
    'countConditional($deals, "stage", createList("a","b"))',
    [
      {
        target: 'total',
        type: 'countConditional',
        link: 'deals',
        condition_field: 'stage',
        condition_expr: 'createList("a","b")',
      },
    ],
  ],
  [
    'rollupConditionalSum($deals, "amount", "stage", "a")',
    [
      {
        type: 'rollupConditionalSum',
        link: 'deals',
        relate: 'amount',
        condition_field: 'stage',
        condition_expr: 'a',
      },
    ],
  ],
  [
    'rollupConditionalMinDate($deals, "closed", createList("stage"), createList("a"))',
    [
      {
        type: 'rollupConditionalMinDate',
        link: 'deals',
        relate: 'closed',
        conditionFields: ['stage'],
        conditionValues: ['a'],
      },
    ],
  ],
])('%s requests related values', (formula, requests) => {
  // In these cases, 'total' comes back just in the `target` of `countConditional`.
  expect(parser.getRelatedFieldsFromFormula(formula, 'total')).toEqual(requests);
});

test('expands ranges of numbered fields', () => {
  // There is no `a3`. A range without an end stops at this gap, and a range up to `$last` skips
  // it.
  const context = new ValuesContext({ a1: 5, a2: 5, a4: 5, last: '4' });
  const write = (text: string) => parser._performRangeReplace(text, context);
  expect(write('add(%a[1], "%a[1]")')).toBe('add($a1,$a2, "%a[1]")');
  // No field fits `%b[1]`, so it becomes an empty text and the comma before it stays.
  expect(write('add(%a[2,$last],%b[1])')).toBe('add($a2,$a4,)');
  expect(() => write('add(%a)')).toThrow('Invalid range syntax');
});
