import type { CDPSession, Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, journey } from './journey.ts';

const mill = {
  id: 'mill',
  name: 'Mill',
  description: 'Since 1912',
  phone_office: '555 01',
  website: 'mill.io',
  email: [{ email_address: 'ann@mill.io', primary_address: true }],
  employees: 12,
  annual_revenue: 0.125,
};
journey.override('server', { data: { records: { Accounts: [mill] }, links: {} } });

/** The fields, with what the user types in them. */
const FIELDS = {
  name: { label: 'Name', typed: 'a' },
  description: { label: 'Description', typed: 'b' },
  phone_office: { label: 'Phone', typed: '2' },
  website: { label: 'Website', typed: 'd' },
  email1: { label: 'Email', typed: 'e' },
  employees: { label: 'Employees', typed: '45', isNumber: true },
  annual_revenue: { label: 'Annual revenue', typed: '4500.5', isNumber: true },
  score_c: { label: 'Score', typed: '1.25', isNumber: true },
};

interface Hand {
  page: Page;
  phone: CDPSession;
  /** Taps the start or the end of the input, or its label. */
  tap(place: 'start' | 'end' | 'label'): Promise<void>;
}

/** The ways to use a field, each with the result for a text. Without one for numbers, these are replaced. */
const USES: {
  what: string;
  use(hand: Hand, typed: string): Promise<void>;
  text(before: string, typed: string): string;
  number?(before: string, typed: string): string;
}[] = [
  {
    what: 'types at the start',
    async use({ page, tap }, typed) {
      await tap('start');
      await page.keyboard.type(typed);
    },
    text: (before, typed) => typed + before,
  },
  {
    what: 'types after a tap behind the text',
    async use({ page, tap }, typed) {
      await tap('end');
      await page.keyboard.type(typed);
    },
    text: (before, typed) => before + typed,
  },
  {
    what: 'types after a tap on the label',
    async use({ page, tap }, typed) {
      await tap('label');
      await page.keyboard.type(typed);
    },
    text: (before, typed) => before + typed,
  },
  {
    what: 'corrects the last character',
    async use({ page, tap }, typed) {
      await tap('start');
      await tap('end');
      await page.keyboard.press('Backspace');
      await page.keyboard.type(typed.slice(-1));
    },
    text: (before, typed) => before.slice(0, -1) + typed.slice(-1),
    number: (before, typed) => before.slice(0, -1) + typed.slice(-1),
  },
  {
    what: 'pastes',
    async use({ page, tap }, typed) {
      await page.evaluate((text) => navigator.clipboard.writeText(text), typed);
      await tap('end');
      await page.keyboard.press('ControlOrMeta+v');
    },
    text: (before, typed) => before + typed,
  },
  {
    what: 'types with a keyboard that composes words',
    async use({ phone, tap }, typed) {
      await tap('end');
      for (let length = 1; length <= typed.length; length++) {
        const text = typed.slice(0, length);
        await phone.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
      }
      await phone.send('Input.insertText', { text: typed });
    },
    text: (before, typed) => before + typed,
  },
];

for (const system of ['ios', 'android']) {
  journey(`the server gets what a hand types on a phone with ${system}`, async ({ app, browser }) => {
    const score = { module: 'Accounts', name: 'score_c', type: 'float', label: 'Score' };
    await fetch(`${app.address}/_sample/fields`, { method: 'POST', body: JSON.stringify(score) });
    const colleague = await signInAt(app.address, 'max');
    const context = await browser.newContext({
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      isMobile: true,
      permissions: ['clipboard-read', 'clipboard-write'],
    });
    const page = await context.newPage();
    const phone = await context.newCDPSession(page);
    await page.goto(`${app.address}/?phone=${system}#Accounts/mill`);
    await enter(page, 'sally');

    for (const { what, use, text, number } of USES) {
      await page.getByRole('button', { name: 'Edit' }).tap();
      // Values that the phone doesn't have yet can't be changed.
      await expect.poll(() => page.locator('.field-coming').count()).toBe(0);
      const expected: Record<string, unknown> = {};
      for (const [name, { label, typed, ...field }] of Object.entries(FIELDS)) {
        const input = page.getByLabel(label, { exact: true });
        const tap: Hand['tap'] = async (place) => {
          const target = place === 'label' ? page.locator('label', { hasText: label }).first() : input;
          const { width = 0 } = (await target.boundingBox()) ?? {};
          await target.tap({ position: { x: place === 'end' ? width - 2 : 2, y: 12 } });
        };
        const before = await input.inputValue();
        await use({ page, phone, tap }, typed);
        const isNumber = 'isNumber' in field;
        expected[name] = isNumber ? Number(number ? number(before, typed) : typed) : text(before, typed);
      }
      await page.getByRole('button', { name: 'Save' }).tap();
      await page.getByRole('button', { name: 'Edit' }).waitFor();
      const { body } = await colleague.send('GET Accounts/mill');
      const saved = Object.entries(FIELDS).map(([name, field]) => [
        name,
        'isNumber' in field ? Number(body[name]) : body[name],
      ]);
      expect(Object.fromEntries(saved), what).toEqual(expected);
    }
    await context.close();
  });
}
