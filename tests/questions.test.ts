import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

interface Question {
  address: string;
  /** What the user does first. */
  prepare?(page: Page): Promise<void>;
  /** The buttons that lead to the question, the last of which asks it. */
  asks: string[];
  answer: string;
  /** The request that only the answer may cause, once. */
  sends: string;
  /** A text that appears after the answer. */
  shows: string;
}

const questions: Question[] = [
  {
    address: 'Accounts/create',
    prepare: (page) => page.getByLabel('Name', { exact: true }).fill('Amber Coast Ceramics'),
    asks: ['Save'],
    answer: 'Save',
    sends: 'POST Accounts',
    shows: 'Amber Coast Ceramics',
  },
  {
    address: 'Emails/create',
    prepare: async (page) => {
      await page.getByRole('button', { name: 'To' }).click();
      await page.keyboard.type('ann@bakery.example\n');
    },
    asks: ['Send'],
    answer: 'Yes',
    sends: 'POST Emails',
    shows: 'Forward',
  },
  {
    address: 'Emails/create',
    prepare: (page) => page.getByLabel('Subject').fill('Width of the door'),
    asks: ['Cancel'],
    answer: 'Save as draft',
    sends: 'POST Emails',
    shows: 'Width of the door',
  },
  {
    address: 'Accounts',
    prepare: async (page) => {
      await page.getByRole('button', { name: 'Filter:' }).click();
      await page.getByText('Customers in Lisbon').click();
      await page.getByRole('button', { name: 'Edit Filter' }).click();
    },
    asks: ['Delete'],
    answer: 'Delete',
    sends: 'DELETE Filters/filter-1',
    shows: 'All Accounts',
  },
  {
    address: 'Calls',
    // Holds the first row, which selects it.
    prepare: (page) => page.getByRole('article').first().click({ delay: 600 }),
    asks: ['Actions', 'Delete'],
    answer: 'Delete',
    sends: 'DELETE Calls/MassUpdate',
    shows: '1 deleted.',
  },
  {
    address: 'Tasks/task-26/edit',
    asks: ['Delete'],
    answer: 'Delete',
    sends: 'DELETE Tasks/task-26',
    shows: 'Deleted',
  },
  {
    address: 'zulo_Inbox/inbox-5/process-5',
    asks: ['Claim'],
    answer: 'Claim',
    sends: 'PUT zulo_Inbox/engine_claim',
    shows: 'Approve',
  },
  {
    address: 'Settings',
    prepare: async (page) => {
      await page.getByLabel('Language').selectOption('Deutsch');
      await page.locator('[name=offline]').click();
    },
    asks: ['Save'],
    answer: 'No',
    sends: 'PUT me',
    // Back at the process, in the new language.
    shows: 'Freigeben',
  },
];

journey('a question that is closed without an answer has no effect, and is asked again', async ({ page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  const dialog = page.getByRole('dialog');
  for (const { address, prepare, asks, answer, sends, shows } of questions) {
    const requests = noteRequests(page);
    await page.goto(`/#${address}`);
    await prepare?.(page);
    const ask = async () => {
      // Conditions of a filter have a button "Delete", too, above the one for the filter.
      for (const name of asks) await page.getByRole('button', { name, exact: true }).last().click();
    };
    for (const close of [() => page.keyboard.press('Escape'), () => page.goBack()]) {
      await ask();
      await dialog.waitFor();
      await close();
      await dialog.waitFor({ state: 'detached' });
    }
    await ask();
    expect(requests).not.toContain(sends);
    await dialog.getByRole('button', { name: answer, exact: true }).click();
    await page.getByText(shows).filter({ visible: true }).first().waitFor();
    expect(requests.filter((request) => request === sends)).toHaveLength(1);
  }
});
