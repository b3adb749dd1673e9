/*
 * Checks the HTML of `single` and `multi`: which rows appear, and how special characters are
 * written.
 */
import { expect, it } from 'vitest';
import { language } from './strings';
import { multi, single } from './tooltip';

const strings = language({ tooltip: { percent: 'Anteil' } });

it('writes one value, with its share if it has one', () => {
  // A value of 0 has to appear as "0", whereas the empty `percent` below leaves out its row.
  const value = { key: 'Won', label: 'Amount', value: 0 };
  expect(single({ ...value, percent: '' }, strings)).toBe(
    '<div class="tooltip-header"><strong>Won</strong></div>' +
      '<div class="tooltip-grid"><p><span>Amount</span><span>0</span></p></div>',
  );
  expect(single({ ...value, percent: 12.5 }, strings)).toContain('<span>Anteil</span><span>12.5%</span>');
});

it('escapes text from outside', () => {
  // Both labels contain characters that would otherwise be read as markup or entities.
  const html = multi(
    {
      groupName: 'Group',
      groupLabel: '<img src=x onerror="run()">',
      valueName: 'Count',
      valueLabel: "1 & '2'",
    },
    strings,
  );
  expect(html).toContain('<span>&lt;img src=x onerror=&quot;run()&quot;&gt;</span>');
  expect(html).toContain('<span>1 &amp; &#39;2&#39;</span>');
});
