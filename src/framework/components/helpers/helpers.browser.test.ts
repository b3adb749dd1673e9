/*
 * Renders small templates against one shared data object and compares the resulting markup. The
 * first tests cover what single helpers return, above all which values are escaped and what
 * missing values give. The later ones register a template called "greeting" and render it
 * repeatedly, to check that helpers passed for one call don't leak into the next and that the
 * engine's preparation isn't repeated.
 */
import Handlebars from 'handlebars/runtime';
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../app';
import { createDateHelper } from '../../format/date-helper';
import { render } from '../template-registry';
import { compile, setUpApp } from '../test-app';

const HOSTILE = '<img src=x onerror="a()">';
/**
 * The engine also escapes the equals sign, but `escapeHtml` doesn't, so the `nl2br` case below
 * turns that entity back.
 */
const ESCAPED = '&lt;img src&#x3D;x onerror&#x3D;&quot;a()&quot;&gt;';

/**
 * The values sit on edges: `one` is a number compared with "1", `text` has a two-character line
 * break that must become a single `<br>`, and `record` returns 0 for "count", which `fieldValue`
 * replaces with its default.
 */
const data = {
  one: 1,
  zero: 0,
  text: 'one\r\ntwo',
  hostile: HOSTILE,
  list: ['a', 'b'],
  record: { get: (name: string) => (name === 'name' ? 'Bakery' : 0) },
};

beforeEach(() => {
  setUpApp({ row: '{{hostile}} {{@index}}', box: '[{{#if @block}}{{@block}}{{else}}{{text}}{{/if}}]' });
  Object.assign(app, { date: createDateHelper() });
  // An object with keys like 1 and 2 is iterated in ascending order, so the expected "2, 1" shows
  // that the order comes from `getAppListKeys`.
  app.lang.getAppListStrings = () => ({ 2: 'Two', 1: HOSTILE });
  app.lang.getAppListKeys = () => ['2', '1'];
});

test.each<[template: string, markup: string]>([
  ['{{#eq one "1"}}yes{{else}}no{{/eq}}', 'yes'],
  ['{{#notEq one 2}}yes{{else}}no{{/notEq}}', 'yes'],
  ['{{#has "b" list}}yes{{else}}no{{/has}}', 'yes'],
  ['{{#has "1" one}}yes{{else}}no{{/has}}', 'no'],
  ['{{#notHas "c" list}}yes{{else}}no{{/notHas}}', 'yes'],
  ['{{#match text "^o"}}yes{{else}}no{{/match}}', 'yes'],
  ['{{#notMatch text "^o"}}yes{{else}}no{{/notMatch}}', 'no'],
  ['{{#if (eq one 1)}}yes{{/if}}{{#if (has "c" list)}}yes{{else}}no{{/if}}', 'yesno'],
  ['{{fieldValue record "name"}} {{fieldValue record "count" defaultValue="none"}}', 'Bakery none'],
  ['{{firstChars text 2}}{{arrayJoin list ", "}}', 'ona, b'],
  ['{{nl2br text}}', 'one<br>two'],
  ['{{formatDate "0000-00-00" dateOnly=true}}{{formatDate missing}}', ''],
  ['{{nl2br hostile}}', ESCAPED.replaceAll('&#x3D;', '=')],
  ['{{#eachOptions "sizes"}}{{key}}={{value}};{{/eachOptions}}', `2=Two;1=${ESCAPED};`],
  ['{{#eachOptions list}}{{key}}={{value}};{{/eachOptions}}', '0=a;1=b;'],
  ['{{#each list}}{{partial "row" ..}};{{/each}}', `${ESCAPED} 0;${ESCAPED} 1;`],
  ['{{partial "missing" this}}', ''],
  [
    '{{partial "box" list}}{{#partial "box" list}}{{hostile}}{{partial "box" list}}{{/partial}}',
    `[][${ESCAPED}[]]`,
  ],
])('%s', (template, markup) => {
  expect(render(compile(template), data)).toBe(markup);
});

test('a relative time is rendered in an element whose attributes are escaped', () => {
  const now = new Date().toISOString();
  // The named `title` is spread over the default one, so it replaces the formatted date.
  const markup = render(compile('{{relativeTime now title=hostile}}'), { ...data, now });
  // Parsing the markup decodes the attribute again; an unescaped quote in the title would end it
  // early and change the result.
  const element = new DOMParser().parseFromString(markup, 'text/html').body.children[0];
  expect([element?.tagName, element?.textContent, element?.getAttribute('title')]).toEqual([
    'TIME',
    'a few seconds ago',
    HOSTILE,
  ]);
});

test('a template can get different helpers each time it is rendered', () => {
  app.template.add('greeting', compile('{{firstChars name 2}}'));
  const greetIn = (word: string) => ({ helpers: { firstChars: (name: string) => `${word} ${name}` } });
  // The final call without options must give "Li" again, which fails if helpers of an earlier call
  // stick to the template.
  const texts = [undefined, greetIn('Hello'), greetIn('Hallo'), undefined].map((options) =>
    app.template.render('greeting', { name: 'Lin' }, options),
  );
  expect(texts).toEqual(['Li', 'Hello Lin', 'Hallo Lin', 'Li']);
});

test('the engine prepares the helpers of a template once, not for every call', () => {
  const prepare = vi.fn(() => () => '');
  // The getter counts how often the engine reads the helper. It must be enumerable to be seen when
  // helpers are copied, and configurable so that it can be deleted.
  Object.defineProperty(Handlebars.helpers, 'probe', { get: prepare, enumerable: true, configurable: true });
  app.template.add('greeting', compile('Hello {{firstChars name 2}}'));
  const texts = ['Lin', 'Max'].map((name) => app.template.render('greeting', { name }));
  // Comes before the assertions, so that a failing one doesn't leave the helper behind for other
  // tests.
  delete Handlebars.helpers.probe;
  expect(texts).toEqual(['Hello Li', 'Hello Ma']);
  // If this fails after an update of the engine, screens still work, but slower: see `prepareOnce`.
  expect(prepare).toHaveBeenCalledOnce();
});

test('templates also work if the engine hides how it prepares them', () => {
  const greeting = compile('Hello {{firstChars name 2}}');
  // The wrapping function lacks the properties that the engine attaches to a compiled template.
  app.template.add('greeting', (data, options) => greeting(data, options));
  expect(app.template.render('greeting', { name: 'Lin' })).toBe('Hello Li');
});
