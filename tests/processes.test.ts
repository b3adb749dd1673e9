/*
 * Works through processes that wait for a user's decision, and checks that the phone's copy of the
 * record follows. Both journeys first open the record, so that the phone holds its old state, then
 * change it from within the process and decide. At the end they go offline and open it again,
 * where only an updated copy can show the new name. In the second journey the decision reaches the
 * server but its answer never reaches the app.
 */
import type { Page } from 'playwright';
import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

/** Taps a button of a process, and the same one in the question that follows. */
async function act(page: Page, name: string): Promise<void> {
  // No dialog may be open yet: a click needs exactly one match, and the question repeats the
  // button's name.
  await page.getByRole('button', { name, exact: true }).click();
  await page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
}

journey(
  'a user takes over a process, completes its record, and the process continues',
  async ({ app, page }) => {
    // Takes the last match in the document, so it also works where several elements share the
    // name.
    const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
    await enter(page, 'sally');
    await page.goto('/#Cases/case-1');
    await page.getByRole('heading', { name: 'Display fridge is noisy' }).waitFor();
    await tap('Main menu');
    await page.getByRole('link', { name: 'My day' }).click();
    await tap('Processes');
    await page.getByRole('tab', { name: 'Self Service' }).click();
    await page.getByText('Display fridge is noisy').click();
    await getTitle(page, 'Complaints - Find somebody who helps').waitFor();
    await act(page, 'Claim');
    // "Reject" appears once the process belongs to the user, so the record is opened for editing
    // only after that.
    await page.getByRole('button', { name: 'Reject' }).waitFor();

    await page.getByRole('heading', { name: 'Display fridge is noisy' }).click();
    // The form is not saved by itself. The approval has to carry the new subject along, which the
    // check on the server confirms.
    await page.getByLabel('Subject').fill('Display fridge is quiet');
    await act(page, 'Approve');
    await page.getByText('Process has been approved').waitFor();
    await getTitle(page, 'Processes').waitFor();
    const sally = await signInAt(app.address, 'sally');
    expect((await sally.send('GET Cases/case-1')).body.name).toBe('Display fridge is quiet');

    await page.context().setOffline(true);
    await page.goto('/#Cases/case-1');
    await page.getByRole('heading', { name: 'Display fridge is quiet' }).waitFor();
  },
);

journey(
  'a decision has arrived, but its answer has not: the phone still has the record as it is now',
  async ({ app, page }) => {
    const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
    await enter(page, 'sally');
    await page.goto('/#Contacts/contact-1');
    await page.getByRole('heading', { name: 'Inês Duarte' }).waitFor();
    await page.goto('/#zulo_Inbox/inbox-4/process-4');
    await page.getByRole('heading', { name: 'Inês Duarte' }).click();
    await page.getByLabel('Last name').fill('Seixas');
    await page.route('**/engine_route*', async (route) => {
      // The server receives the request and decides, then the abort makes it look to the app like
      // a failed connection. The order matters: aborting first would leave the process undecided.
      await route.fetch();
      // Reading the contact now takes a second, so the app has to wait for the new state before
      // the test goes offline.
      await app.fail({ method: 'GET', path: '*Contacts*', delay: 1000 });
      await route.abort();
    });
    await act(page, 'Route');
    await page.getByText("Can't reach the server").waitFor();
    // The user doesn't try again, so the app has to find out by itself that the process is closed.
    await tap('Cancel');
    await page.getByText('is closed').waitFor();

    await page.context().setOffline(true);
    await page.goto('/#Contacts/contact-1');
    await page.getByRole('heading', { name: 'Inês Seixas' }).waitFor();
  },
);
