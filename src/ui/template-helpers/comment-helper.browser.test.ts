import { beforeEach, expect, test } from 'vitest';
import { readMentions } from '../../app/utils/mentions';
import { app } from '../../framework/app';
import { render } from '../../framework/components/template-registry';
import { compile } from '../../framework/components/test-app';
import { setUpApp } from '../test-app';

beforeEach(() => {
  setUpApp();
  Object.assign(app.config, { ui: { useMetadataIcons: false } });
  Object.assign(app.metadata, { getModuleNames: () => ['Accounts'] });
  const labels = new Map([['LBL_ACTIVITY_POST', '{{{value}}} > {{{link}}}']]);
  Object.assign(app.lang, { get: (key: string) => labels.get(key) ?? key });
});

const link = (address: string, module: string, text: string) =>
  `<a href="#${address}" class="korvel_tag label-${module}">${text}</a>`;

const draw = (comment: object, template = '{{comment this}}') => render(compile(template), comment);

test.each<[what: string, name: string, module: string, shown: string]>([
  ['a record', 'R&D "Harbour"', 'Accounts', link('Accounts/7', 'Accounts', 'R&amp;D &quot;Harbour&quot;')],
  ['a name that was stored as markup', 'R&amp;D', 'Users', link('Users/7', 'Users', 'R&amp;D')],
  ['a name with replacement patterns', "$& $' $1", 'Users', link('Users/7', 'Users', '$&amp; $&#39; $1')],
  [
    'a name with an address in it',
    'www.harbour.example',
    'Users',
    link('Users/7', 'Users', 'www.harbour.example'),
  ],
  ["a record that the user can't see", '<b>Secret</b>', 'Forecasts', '&lt;b&gt;Secret&lt;/b&gt;'],
])('a comment mentions %s, each time', (_what, name, module, shown) => {
  const mention = `@[${module}:7:${name}]`;
  const comment = { value: `<i> ${mention} and ${mention}`, tags: ['odd', { module, id: '7', name }] };
  expect(draw(comment)).toBe(`&lt;i&gt; ${shown} and ${shown}`);
});

test.each(["O'Brien", 'O&#39;Brien', 'O&#x27;Brien'])('a comment mentions %s by name', (written) => {
  const value = `@[Users:7:${written}]`;
  const brien = link('Users/7', 'Users', 'O&#39;Brien');
  const names = ["O'Brien", written].map((name) =>
    draw({ value, tags: [{ module: 'Users', id: '7', name }] }),
  );
  expect(names).toEqual([brien, brien]);
});

test.each([
  [
    'an address',
    'http://a.example/@[Accounts:7/onclick=x:Harbour]b',
    `<a href="http://a.example/">http://a.example/</a>${link('Accounts/7/onclick=x', 'Accounts', 'Harbour')}b`,
  ],
  [
    'another mention',
    '@[Accounts:7:Harbour @[Users:8 onclick=x:Ann]]',
    link('Accounts/7', 'Accounts', 'Harbour @[Users:8 onclick=x:Ann]'),
  ],
])('a mention in %s never becomes a part of its link', (_what, value, shown) => {
  const tags = [...readMentions(value), { module: 'Users', id: '8 onclick=x', name: 'Ann' }];
  expect(draw({ value, tags })).toBe(shown);
});

test.each([null, undefined, '', 7])('a mention whose name is %o has the name in the text, if any', (name) => {
  const tags = ['7', '8'].map((id) => ({ module: 'Users', id, name }));
  const value = 'Hi @[Users:7:Ann] and @[Users:8:]';
  expect(draw({ value, tags })).toBe(`Hi ${link('Users/7', 'Users', 'Ann')} and @[Users:8:]`);
});

test('a comment can lack its text or its mentions', () => {
  const comments = [{ value: null }, { value: 'Hi', tags: null }, { value: 'Hi', tags: {} }];
  expect(comments.map((each) => draw(each))).toEqual(['', 'Hi', 'Hi']);
});

test('a comment shows where it was written, and is cut to a maximum length', () => {
  const object = { module: 'Accounts', id: 'a"1', name: 'Harbour' };
  expect(draw({ value: 'Call', object })).toBe(
    `Call &gt; ${link('Accounts/a&quot;1', 'Accounts', 'Harbour')}`,
  );
  const template = '{{#comment this maxLength=6}}{{value}}{{#if isTruncated}}...{{/if}}{{/comment}}';
  expect(draw({ value: 'Call <them> again' }, template)).toBe('Call &lt;...');
  expect(draw({ value: 'Call' }, template)).toBe('Call');
  const mention = {
    value: '@[Accounts:7:Harbour] & Sons',
    tags: [{ module: 'Accounts', id: '7', name: 'Harbour' }],
  };
  const harbour = link('Accounts/7', 'Accounts', 'Harbour');
  expect(draw(mention, template.replace('6', '14'))).toBe(`${harbour} &amp; Sons`);
  expect(draw(mention, template.replace('6', '9'))).toBe(`${harbour} &amp;...`);
});

test('separates a comment from its place if the sentence does not', () => {
  app.lang.get = () => '{{{value}}}on {{{link}}}';
  const object = { module: 'Accounts', id: 'a', name: 'Harbour' };
  expect(draw({ value: 'Call', object })).toBe(`Call on ${link('Accounts/a', 'Accounts', 'Harbour')}`);
});

test('a found team shows both names, with the first match in each in bold', () => {
  const teams = app.data.createBeanCollection('Teams', [
    { id: 't', name: 'West (EU) (eu)', name_2: '<East>' },
  ]);
  const getMarkup = (query: string) => {
    teams.query = query;
    return draw({ team: teams.at(0) }, '{{teamSearchItem team}}');
  };
  expect(['(eu) ', 'lt', ' '].map(getMarkup)).toEqual([
    'West <b>(EU)</b> (eu) &lt;East&gt; ',
    'West (EU) (eu) &lt;East&gt; ',
    '',
  ]);
});
