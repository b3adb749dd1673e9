import { expect, test } from 'vitest';
import { TemplateRegistry } from '../framework/components/template-registry';
import { adjustTemplateName, registerTemplates } from './template-inventory';

test.each([
  ['../fields/url/about.hbs', 'f.url.about'],
  ['../views/quotes/fields/currency/deal-total.hbs', 'f.currency.deal-total'],
  ['../views/detail/modules/detail-TxLog.hbs', 'detail.TxLog'],
  ['../views/detail/modules/some-long-name.hbs', 'some.long-name'],
  ['../views/detail/modules/leads_record_summary.hbs', 'leads_record_summary'],
  ['../dashlets/report-dashlet/runtime-filters/runtime-filter-edit.hbs', 'runtime-filter-edit'],
  ['../views/ptr.hbs', 'ptr'],
])('%s is found as "%s"', (path, name) => {
  expect(adjustTemplateName(path)).toBe(name);
});

test('enters every template of the app, each under a name of its own', () => {
  const registry = new TemplateRegistry();
  registerTemplates(registry);
  expect(registry.get('f.base.edit')).toBeDefined();
  const { empty } = registry;
  expect(() =>
    registerTemplates(registry, { '../views/list/list.hbs': empty, '../views/old/list.hbs': empty }),
  ).toThrow('"list"');
});

test('patterns stand in the templates themselves: none comes from data', () => {
  const sources = import.meta.glob<string>('../**/*.hbs', { eager: true, query: '?raw', import: 'default' });
  expect(Object.values(sources).join()).toContain('{{#');
  const uses = Object.values(sources).flatMap((source) => source.match(/\{\{#(notM|m)atch [^}]*/g) ?? []);
  expect(uses.filter((use) => !/ (["'])[^"']*\1\s*$/.test(use))).toEqual([]);
});
