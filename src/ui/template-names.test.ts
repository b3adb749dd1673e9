/*
 * Pins how a path becomes a template name, and that a clash throws instead of replacing the
 * earlier template.
 */
import { expect, test } from 'vitest';
import { adjustTemplateName, nameTemplates } from './template-names';

// Under "modules" only the first hyphen becomes a dot.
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

test('no two templates have the same name', () => {
  // Outside "fields" the folder is not part of the name, so both paths give "list".
  const paths = ['../views/list/list.hbs', '../views/old/list.hbs'];
  expect(() => nameTemplates(paths.map((path) => [path, path]))).toThrow('"list"');
});
