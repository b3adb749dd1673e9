import dayjs from 'dayjs';
import type { CDPSession, Locator, Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, journey } from './journey.ts';

const mill = {
  id: 'mill',
  name: 'Mill',
  phone_office: '555 01',
  website: 'mill.io',
  email: [{ email_address: 'ann@mill.io', primary_address: true }],
  employees: 12,
  annual_revenue: 12.5,
  description: 'Flour',
  billing_address_street: 'Mill Lane 1',
  report_c: '<p><b>Dry</b></p>',
};
const ann = { id: 'ann', last_name: 'Lee' };
const line = {
  date_closed: '2030-01-01',
  sales_stage: 'Prospecting',
  opportunity_id: 'deal',
  likely_case: 9,
};
const flour = { ...line, id: 'flour', name: 'Flour', discount_amount: 10, discount_select: true };
const sacks = { ...line, id: 'sacks', name: 'Sacks', discount_amount: 10, discount_select: false };
const records = {
  Accounts: [mill],
  Contacts: [ann],
  Opportunities: [{ id: 'deal', name: 'Deal' }],
  RevenueLineItems: [flour, sacks],
};
journey.override('server', { data: { records, links: {} } });

/** Fields that an administrator has added. */
const OWN_FIELDS = [
  { name: 'score_c', type: 'float', label: 'Score' },
  { name: 'visit_c', type: 'datetimecombo', label: 'Visit' },
  { name: 'report_c', type: 'htmleditable', label: 'Report' },
];

interface Field {
  name: string;
  /** What the user types, before the number of the round. So every round changes every field. */
  typed: string;
  isNumber?: boolean;
  /** Days and times have no cursor: the user replaces them, after a tap at this place. */
  replacedAt?: Place;
  /** The buttons that open and close the screen of a field that has its own. */
  screen?: [open: string | RegExp, close: string | RegExp];
  /** Formatted text is in a document of its own, without a label. */
  find?(page: Page): Locator;
  /** Returns what the user typed for the value that the server has. */
  read?(value: unknown): unknown;
}

const numeric = { isNumber: true, read: Number };
const day = { replacedAt: 'beside' as const, read: (value: string) => dayjs(value).format('MMDDYYYY') };
const time = { replacedAt: 'start' as const, read: (value: string) => dayjs(value).format('hhmm') };
const discount = { name: 'discount_amount', typed: '1.5', ...numeric };

/** The fields of each record by the label of their input. */
const FIELDS: Record<string, Record<string, Field>> = {
  'Accounts/mill': {
    // Not at the end: "Done" and "Save" are in the same place, where the app ignores double taps.
    Description: { name: 'description', typed: 'f', screen: [/^Description/, 'Done'] },
    Street: { name: 'billing_address_street', typed: 'g', screen: [/^Address/, 'Done'] },
    Report: {
      name: 'report_c',
      typed: 'r',
      screen: ['Edit: Report', 'Save'],
      find: (page) => page.frameLocator('.html-editor__text').locator('body:not(:empty)'),
      read: (html: string) => html.replace(/<.*?>/g, ''),
    },
    'Type a tag': {
      name: 'tag',
      typed: '',
      screen: ['Add tag', /new/],
      read: (tags: { name: string }[]) => tags.at(-1)?.name,
    },
    Name: { name: 'name', typed: 'a' },
    Phone: { name: 'phone_office', typed: '2' },
    Website: { name: 'website', typed: 'd' },
    Email: { name: 'email1', typed: 'e' },
    Employees: { name: 'employees', typed: '4', ...numeric },
    'Annual revenue': { name: 'annual_revenue', typed: '4500.5', ...numeric },
    Score: { name: 'score_c', typed: '1.2', ...numeric },
    'Customer since': { name: 'customer_since', typed: '0315202', ...day },
    Visit: { name: 'visit_c', typed: '0416202', ...day },
    'Visit: Time': { name: 'visit_c', typed: '102', ...time },
  },
  'RevenueLineItems/flour': { Discount: discount },
  'RevenueLineItems/sacks': { Discount: discount },
};

interface Hand {
  page: Page;
  phone: CDPSession;
  /** Taps the start or the end of the input, or beside it: its label, or on its own screen the space below the text. */
  tap(place: Place): Promise<void>;
}

type Place = 'start' | 'end' | 'beside';
type Use = (hand: Hand, typed: string) => Promise<void>;
type Result = (before: string, typed: string) => string;
type Row = [what: string, use: Use, text: Result, number: Result];

const typeAt =
  (place: Place): Use =>
  async ({ page, tap }, typed) => {
    await tap(place);
    await page.keyboard.type(typed);
  };

const correctWith =
  (key: string): Use =>
  async ({ page, tap }, typed) => {
    // The second tap sets the cursor.
    await tap('start');
    await tap('end');
    await page.keyboard.press(key);
    await page.keyboard.type(typed.slice(-1));
  };

const paste: Use = async ({ page, tap }, typed) => {
  await page.evaluate((text) => navigator.clipboard.writeText(text), typed);
  await tap('end');
  await page.keyboard.press('ControlOrMeta+v');
};

/** Like the keyboard of a phone, which underlines a word until it is complete. */
const compose: Use = async ({ phone, tap }, typed) => {
  await tap('end');
  for (let length = 1; length <= typed.length; length++) {
    const text = typed.slice(0, length);
    await phone.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
  }
  await phone.send('Input.insertText', { text: typed });
};

const added: Result = (before, typed) => before + typed;
const alone: Result = (_before, typed) => typed;
const corrected: Result = (before, typed) => before.slice(0, -1) + typed.slice(-1);

/** What a hand does in each field, one after the other, and what that makes of a text and of a number. */
const USES: Row[] = [
  ['types at the start', typeAt('start'), (before, typed) => typed + before, alone],
  ['types behind the text', typeAt('end'), added, alone],
  ['types after a tap beside the text', typeAt('beside'), added, alone],
  ['corrects the end', correctWith('Backspace'), corrected, corrected],
  ['pastes', paste, added, alone],
  ['composes a word', compose, added, alone],
  ['replaces what is selected', correctWith('Shift+ArrowLeft'), corrected, corrected],
];

/** Uses a field of the form like a hand, and returns what the server has to get. */
async function useField(
  { page, phone }: Omit<Hand, 'tap'>,
  label: string,
  { isNumber, replacedAt, screen, find }: Field,
  [, use, text, number]: Row,
  typed: string,
): Promise<unknown> {
  if (screen) await page.getByRole('button', { name: screen[0] }).tap();
  // Until its screen is open, a text's button in the form has the same label.
  const labelled = page.getByLabel(label, { exact: true }).and(page.locator('input, textarea'));
  const input = find?.(page) ?? labelled;
  const tap: Hand['tap'] = async (place) => {
    const hasLabel = place === 'beside' && !screen;
    const target = hasLabel ? page.locator('label', { hasText: new RegExp(`^${label}$`) }) : input;
    const { width = 0, height = 0 } = (await target.boundingBox()) ?? {};
    const x = place === 'start' || hasLabel ? 2 : width - 2;
    const y = place === 'beside' ? height - 2 : 24;
    await target.tap({ position: { x, y } });
  };
  const before = await input.evaluate((element) =>
    'value' in element ? String(element.value) : element.textContent,
  );
  await (replacedAt ? typeAt(replacedAt) : use)({ page, phone, tap }, typed);
  if (screen) await page.getByRole('button', { name: screen[1] }).tap();
  if (replacedAt) return typed;
  return isNumber ? Number(number(before, typed)) : text(before, typed);
}

for (const system of ['ios', 'android']) {
  journey(`the server gets what a hand types on a phone with ${system}`, async ({ app, browser }) => {
    for (const field of OWN_FIELDS) {
      const body = JSON.stringify({ module: 'Accounts', ...field });
      await fetch(`${app.address}/_sample/fields`, { method: 'POST', body });
    }
    const colleague = await signInAt(app.address, 'max');
    const context = await browser.newContext({
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      isMobile: true,
      permissions: ['clipboard-read', 'clipboard-write'],
    });
    const page = await context.newPage();
    const phone = await context.newCDPSession(page);
    await page.goto(`${app.address}/?phone=${system}`);
    await enter(page, 'sally');

    for (const [record, fields] of Object.entries(FIELDS)) {
      await page.goto(`${app.address}/?phone=${system}#${record}`);
      for (const [round, row] of USES.entries()) {
        await page.getByRole('button', { name: /Edit$/ }).tap();
        // Values that the phone doesn't have yet can't be changed.
        await expect.poll(() => page.locator('.field-coming').count()).toBe(0);
        const expected: Record<string, unknown> = {};
        for (const [label, field] of Object.entries(fields)) {
          expected[label] = await useField({ page, phone }, label, field, row, field.typed + round);
        }
        await page.getByRole('button', { name: 'Save' }).tap();
        await page.getByRole('button', { name: /Edit$/ }).waitFor();
        const { body } = await colleague.send(`GET ${record}`);
        const saved = Object.entries(fields).map(([label, { name, read = String }]) => [
          label,
          read(body[name]),
        ]);
        expect(Object.fromEntries(saved), row[0]).toEqual(expected);
      }
    }
    await context.close();
  });
}

journey('what a user types replaces a suggested name, and then goes on with it', async ({ page }) => {
  const name = async (label: string) => {
    const input = page.getByLabel(label);
    for (const text of ['Urgent', ' or late']) {
      await input.click();
      await page.keyboard.type(text);
      await page.keyboard.press('Tab');
    }
    expect(await input.inputValue()).toBe('Urgent or late');
  };
  await page.goto('/#Contacts/ann/link/calls/create');
  await enter(page, 'sally');
  await expect.poll(() => page.getByLabel('Subject').inputValue()).toBe('Call with Lee');
  await name('Subject');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Save' }).waitFor({ state: 'detached' });
  await page.goto('/#Contacts');
  await page.getByRole('button', { name: 'All Contacts' }).click();
  await page.getByRole('button', { name: 'Build Filter' }).click();
  await page.getByText('Save filter').click();
  await name('Filter name');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'All Contacts' }).click();
  await page.getByText('Urgent or late').waitFor();
});
