/*
 * Checks that the globbed templates reach the registry under their derived names, and scans the
 * template sources for patterns that are not literals.
 */
import { expect, test } from 'vitest';
import { TemplateRegistry } from '../framework/components/template-registry';
import { registerTemplates } from './template-inventory';

test('registers the templates of the app', () => {
  const registry = new TemplateRegistry();
  registerTemplates(registry);
  expect(registry.get('f.base.edit')).toBeDefined();
});

test('regular expressions are literals in the templates, never data', () => {
  const sources = import.meta.glob<string>('../**/*.hbs', { eager: true, query: '?raw', import: 'default' });
  // Fails if the glob finds nothing, since an empty list would pass the check below.
  expect(Object.values(sources).join()).toContain('{{#');
  const uses = Object.values(sources).flatMap((source) => source.match(/\{\{#(notM|m)atch [^}]*/g) ?? []);
  // The quoted string has to come last: `{{#match value "^a"}}` passes, `{{#match value pattern}}`
  // is reported.
  expect(uses.filter((use) => !/ (["'])[^"']*\1\s*$/.test(use))).toEqual([]);
});
