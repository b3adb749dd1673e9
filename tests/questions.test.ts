/*
 * Runs a table of questions through one loop. Each is brought up three times: closed with Escape,
 * closed by going back, and then answered. The noted requests must lack the one in `sends` until
 * the answer, and contain it once afterwards. All rows share one page and one user and change the
 * same data, so their order counts: a folder is created before it is deleted, and the change of
 * language comes last because the other rows look for English names.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

interface Question {
  /**
   * The part of the address after "#/", without a host.
   */
  address: string;
  /** What the user does first. */
  prepare?(page: Page): Promise<void>;
  /** The buttons that lead to the question, the last of which asks it. */
  asks: string[];
  /** The text that the question asks for. */
  text?: string;
  /**
   * The exact name of the button in the dialog, which can be the same as that of the button that
   * asked.
   */
  answer: string;
  /** The request that only the answer may cause, once. */
  sends: string;
  /** A text that appears after the answer. */
  shows: string;
}

/** Opens a dashlet of the record's dashboard. */
async function openDashlet(page: Page, name: string): Promise<void> {
  // The dashlets are on a tab of their own, which has to be open before their buttons can be
  // found.
  await page.getByRole('tab', { name: 'Dashboards' }).click();
  await page.getByRole('button', { name, exact: true }).click();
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
      // The line break at the end is typed as Enter, which completes the address.
      await page.keyboard.type('ann@bakery.example\n');
    },
    asks: ['Send'],
    answer: 'Yes',
    sends: 'POST Emails',
    shows: 'Forward',
  },
  {
    address: 'Emails/create',
    // A form with changes is what makes "Cancel" ask.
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
    prepare: async (page) => {
      await getTitle(page, 'Calls').waitFor();
      // Holds the first row, which selects it, unless the list is being drawn again.
      const hold = async () => {
        // The button stays down for 600 milliseconds, long enough to count as holding and not as a
        // tap.
        await page.getByRole('article').first().click({ delay: 600 });
        return page.getByRole('button', { name: 'Actions', exact: true }).count();
      };
      // "Actions" appears once a row is selected. A count of 0 leads to another try, and a count
      // of 1 ends them, so a single row stays selected, as "1 deleted." requires.
      await expect.poll(hold).toBe(1);
    },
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
    address: 'Accounts/account-1',
    prepare: async (page) => {
      await openDashlet(page, 'Google Drive');
      await page.getByRole('button', { name: 'Pictures', exact: true }).click();
    },
    asks: ['Create a folder'],
    text: 'Shop windows',
    answer: 'OK',
    sends: 'POST CloudDrive/folder',
    shows: 'Shop windows',
  },
  {
    address: 'Accounts/account-1',
    // The drive still shows the place of the new folder.
    prepare: (page) => openDashlet(page, 'Google Drive'),
    asks: ['Actions: Shop windows', 'Delete'],
    answer: 'Delete',
    sends: 'POST CloudDrive/delete',
    shows: 'Nothing to show here yet.',
  },
  {
    address: 'Accounts/account-1',
    prepare: async (page) => {
      await openDashlet(page, 'Signatures');
      await page.getByRole('tab', { name: 'Envelopes' }).click();
      await page.getByRole('button', { name: 'Offer', exact: true }).click();
      await getTitle(page, 'Envelope').waitFor();
    },
    asks: ['Actions', 'Delete'],
    answer: 'Delete',
    sends: 'DELETE DocuSignEnvelopes/envelope-1',
    shows: 'Deleted',
  },
  {
    address: 'Accounts/account-2',
    prepare: async (page) => {
      await page.getByRole('button', { name: 'Actions' }).click();
      await page.getByRole('button', { name: 'Place on the map' }).click();
    },
    asks: ['Save'],
    answer: 'Yes',
    sends: 'PUT Geocode/position-2',
    shows: 'The place was saved.',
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
      // Touches the setting for offline mode, which the question is about. Even "No" saves the
      // settings, as the expected PUT shows.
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
  for (const { address, prepare, asks, text, answer, sends, shows } of questions) {
    // A new list for each question. Two rows expect POST Emails, and with a shared list the second
    // would already find the request of the first.
    const requests = noteRequests(page);
    await page.goto(`/#${address}`);
    await prepare?.(page);
    const ask = async () => {
      // Conditions of a filter have a button "Delete", too, above the one for the filter.
      for (const name of asks) await page.getByRole('button', { name, exact: true }).last().click();
    };
    // Going back must close only the dialog and not leave the screen, since the next round presses
    // the same buttons again.
    for (const close of [() => page.keyboard.press('Escape'), () => page.goBack()]) {
      await ask();
      await dialog.waitFor();
      await close();
      // Without this wait, the next round could take the dialog that is just closing for the new
      // one.
      await dialog.waitFor({ state: 'detached' });
    }
    await ask();
    // By now the question has been asked three times and closed twice, and still nothing may have
    // been sent.
    expect(requests).not.toContain(sends);
    if (text) await dialog.getByRole('textbox').fill(text);
    await dialog.getByRole('button', { name: answer, exact: true }).click();
    // The text can also stand in hidden elements, so only visible ones count.
    await page.getByText(shows).filter({ visible: true }).first().waitFor();
    // Comparing whole entries keeps out longer paths that begin the same way. A request sent twice
    // fails here as well as one that is missing.
    expect(requests.filter((request) => request === sends)).toHaveLength(1);
  }
});
