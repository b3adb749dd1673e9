import type { CDPSession, Page } from 'playwright';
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
};
const ann = { id: 'ann', last_name: 'Lee' };
journey.override('server', { data: { records: { Accounts: [mill], Contacts: [ann] }, links: {} } });

/** The fields, with what the user types in them, and the button that opens those that have a screen of their own. */
const FIELDS = {
  // Not at the end: "Done" and "Save" are in the same place, where the app ignores double taps.
  description: { label: 'Description', typed: 'f', opener: /^Description/ },
  billing_address_street: { label: 'Street', typed: 'g', opener: /^Address/ },
  name: { label: 'Name', typed: 'a' },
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
  /** Taps the start or the end of the input, or beside it: its label, or on its own screen the space below the text. */
  tap(place: Place): Promise<void>;
}

type Place = 'start' | 'end' | 'beside';
type Use = (hand: Hand, typed: string) => Promise<void>;
type Result = (before: string, typed: string) => string;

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
const USES: [what: string, use: Use, text: Result, number: Result][] = [
  ['types at the start', typeAt('start'), (before, typed) => typed + before, alone],
  ['types behind the text', typeAt('end'), added, alone],
  ['types after a tap beside the text', typeAt('beside'), added, alone],
  ['corrects the end', correctWith('Backspace'), corrected, corrected],
  ['pastes', paste, added, alone],
  ['composes a word', compose, added, alone],
  ['replaces what is selected', correctWith('Shift+ArrowLeft'), corrected, corrected],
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

    for (const [what, use, text, number] of USES) {
      await page.getByRole('button', { name: 'Edit' }).tap();
      // Values that the phone doesn't have yet can't be changed.
      await expect.poll(() => page.locator('.field-coming').count()).toBe(0);
      const expected: Record<string, unknown> = {};
      for (const [name, { label, typed, ...field }] of Object.entries(FIELDS)) {
        const opener = 'opener' in field && page.getByRole('button', { name: field.opener });
        if (opener) await opener.tap();
        const input = opener
          ? page.getByRole('textbox', { name: label, exact: true })
          : page.getByLabel(label, { exact: true });
        const tap: Hand['tap'] = async (place) => {
          const hasLabel = place === 'beside' && !opener;
          const target = hasLabel ? page.locator('label', { hasText: label }).first() : input;
          const { width = 0, height = 0 } = (await target.boundingBox()) ?? {};
          const x = place === 'start' || hasLabel ? 2 : width - 2;
          const y = place === 'beside' ? height - 2 : 24;
          await target.tap({ position: { x, y } });
        };
        const before = await input.inputValue();
        await use({ page, phone, tap }, typed);
        if (opener) await page.getByRole('button', { name: 'Done' }).tap();
        expected[name] = 'isNumber' in field ? Number(number(before, typed)) : text(before, typed);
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
