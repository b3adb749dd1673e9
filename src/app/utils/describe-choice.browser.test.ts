/*
 * Checks the whole text that describeChoice writes for two versions of a record, so labels, order,
 * bullets and blank lines all count. A helper builds both versions as beans of one module with the
 * same id and passes them on. The screens start before each test, because labels, options and
 * currencies come from the app. The last test starts them again with its own access rights.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { startScreens } from '../../test-screens';
import { describeChoice } from './describe-choice';

beforeEach(() => void startScreens());

function describe(module: string, own: Attributes, server: Attributes): string {
  const [mine, theirs] = [own, server].map((version) => app.data.createBean(module, { id: '1', ...version }));
  if (!mine || !theirs) throw new Error();
  // Only the keys of the user's own version are asked about, so a field given just for the server
  // adds nothing to the text.
  return describeChoice({ fields: Object.keys(own), own: mine, server: theirs });
}

/**
 * This makes 900 equal characters. Both endings start with "T", so the texts first differ at index
 * 901. The cut begins 20 characters earlier, at a space that is trimmed, so the excerpt opens with
 * "Once".
 */
const story = 'Once upon a time. '.repeat(50);

// Amounts also count as different when just the currency differs, as with 100 in both versions.
// The id and name of an account lead to the same shown field, which appears once.
test.each<[what: string, module: string, own: Attributes, server: Attributes, text: string]>([
  [
    'a text, with markup as it is',
    'Accounts',
    { description: 'Closed\n on <b>Mondays</b>' },
    { description: '' },
    'Description\n• From the server: –\n• My entry: Closed on <b>Mondays</b>',
  ],
  [
    'long texts at their first difference',
    'Accounts',
    { description: `${story}The end.` },
    { description: `${story}To be continued.` },
    'Description\n• From the server: …Once upon a time. To be continued.\n• My entry: …Once upon a time. The end.',
  ],
  [
    'options and days as fields show them, and no values that are the same',
    'Opportunities',
    {
      sales_stage: 'Closed Won',
      sales_stage_cascade: 'Closed Won',
      date_closed: '2026-03-05',
      next_step: 'Call',
    },
    { sales_stage: 'Proposal', date_closed: '2026-04-01', next_step: 'Call' },
    'Stage\n• From the server: Proposal\n• My entry: Won\n\nCloses on\n• From the server: 2026-04-01\n• My entry: 2026-03-05',
  ],
  [
    'a related record by its name',
    'Contacts',
    { account_id: 'a1', account_name: 'Bakery' },
    { account_id: 'a2', account_name: 'Mill' },
    'Account\n• From the server: Mill\n• My entry: Bakery',
  ],
  [
    'formatted text as plain text',
    'Cases',
    { visit_report: '<p>Turn it <b>off</b></p><script>alert(1)</script>' },
    { visit_report: '<p>Turn it on</p>' },
    'Report of the visit\n• From the server: Turn it on\n• My entry: Turn it off',
  ],
  [
    'amounts in their currencies',
    'RevenueLineItems',
    { likely_case: 100, currency_id: 'usd' },
    { likely_case: 100, currency_id: '-99' },
    'Total\n• From the server: €100.00\n• My entry: $100.00\n\nCurrency\n• From the server: EUR\n• My entry: USD',
  ],
  ['only the name of a picture', 'Contacts', { picture: 'own.png' }, { picture: 'f81d' }, 'Picture'],
  [
    'all addresses of a person',
    'Contacts',
    { email: [{ email_address: 'a@x.example' }, { email_address: 'b@x.example' }], email1: 'a@x.example' },
    { email: [{ email_address: 'c@x.example' }], email1: 'c@x.example' },
    'Email\n• From the server: c@x.example\n• My entry: a@x.example, b@x.example',
  ],
])('describes %s', (_what, module, own, server, text) => {
  expect(describe(module, own, server)).toBe(text);
});

test('keeps quiet about what the user may not see', () => {
  // Access to the field is checked before its values are written, so neither "own" nor "theirs"
  // may appear.
  startScreens({ user: { acl: { Accounts: { fields: { description: { read: 'no' } } } } } });
  const text = describe('Accounts', { description: 'own' }, { description: 'theirs' });
  expect(text).toBe('Description: No access');
});
