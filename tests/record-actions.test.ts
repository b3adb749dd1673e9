import type { Page } from 'playwright';
import { enter, getTitle, journey } from './journey.ts';

async function act(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Actions' }).click();
  await page.locator('.right-menu.show').getByRole('button', { name }).click();
}

journey('a user logs a call for the account that they called from', async ({ page }) => {
  await enter(page);
  await page.goto('#Accounts');
  await page.getByText('Amber Coast Ceramics').click();
  await page.getByRole('button', { name: 'Call' }).click();
  await page.getByRole('button', { name: 'Hang up' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('heading', { name: 'Call with Amber Coast Ceramics' }).waitFor();
});

journey('a user creates a contact together with its new company', async ({ page }) => {
  await enter(page);
  await page.goto('#Contacts');
  await page.getByRole('button', { name: 'New Contact' }).click();
  await page.getByLabel('Last name').fill('Moreau');
  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('button', { name: 'New Account' }).click();
  await page.getByLabel('Name').fill('Moreau Sails');
  await page.getByRole('button', { name: 'Save' }).click();
  // The contact can take over the address.
  await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click();
  await page.getByRole('button', { name: 'Account Moreau Sails' }).waitFor();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('heading', { name: 'Moreau' }).waitFor();
  await page.getByRole('link', { name: 'Moreau Sails' }).click();
  await page.getByRole('heading', { name: 'Moreau Sails' }).waitFor();
});

journey('a user copies a record, adds a task and closes it right away', async ({ page }) => {
  await enter(page);
  await page.goto('#Accounts');
  await page.getByText('Amber Coast Ceramics').click();
  await getTitle(page, 'Amber Coast Ceramics').waitFor();
  await act(page, 'Copy');
  await page.getByLabel('Name').fill('Amber Coast Bricks');
  await page.getByRole('button', { name: 'Save' }).click();
  // The app finds the original as a possible duplicate.
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Amber Coast Bricks').waitFor();
  await act(page, 'Create a related record');
  await page.getByRole('button', { name: 'Tasks' }).click();
  await page.getByLabel('Subject').fill('Ask for bricks');
  await page.getByRole('button', { name: 'What would you like to do?' }).click();
  await page.getByRole('button', { name: 'Complete and save' }).click();
  await getTitle(page, 'Ask for bricks').waitFor();
  await page.getByText('Done', { exact: true }).waitFor();
});

journey(
  'a user copies a case twice, although the session expires at the first save',
  async ({ app, page }) => {
    const copy = async (subject: string) => {
      await act(page, 'Copy');
      await page.getByLabel('Subject').fill(subject);
      await page.getByRole('button', { name: 'Save', exact: true }).click();
    };
    const expired = { status: 401, body: { error: 'invalid_grant' } };
    await page.goto('/#Cases/case-1');
    await enter(page, 'sally');
    await getTitle(page, 'Display fridge is noisy').waitFor();
    await app.fail({ method: 'POST', path: 'Cases', ...expired });
    await app.fail({ path: 'oauth2/token', ...expired });
    await copy('First copy');
    await page.getByText('Your session expired.').waitFor();
    await app.recover();
    await page.getByLabel('Password').fill('sally');
    await page.getByRole('button', { name: 'Log In' }).click();
    await getTitle(page, 'First copy').waitFor();
    await page.goto('/#Cases/case-1');
    await getTitle(page, 'Display fridge is noisy').waitFor();
    await copy('Second copy');
    await getTitle(page, 'Second copy').waitFor();
    await page.goto('/#Cases');
    for (const name of ['First copy', 'Second copy']) await page.getByText(name).waitFor();
  },
);

journey('an escalated case is marked as escalated', async ({ page }) => {
  await page.goto('/#Cases/case-1');
  await enter(page, 'sally');
  await act(page, 'Escalate');
  await page.getByLabel('Reason').fill('The third call');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.locator('.badge-escalated').waitFor();
});

journey('a user emails the PDF of a quote once the server has it', async ({ app, page }) => {
  await enter(page, 'sally');
  await getTitle(page, 'Global Search').waitFor();
  // The record is still loading when the user asks for its PDF.
  await app.fail({ method: 'GET', path: 'Quotes/quote-1', delay: 15_000, times: 1 });
  await page.goto('/#Quotes/quote-1');
  await app.fail({ path: 'PdfManager/generate', status: 500, times: 1 });
  await act(page, 'Email Standard PDF');
  await page.getByText('Unable to download the file.').waitFor();
  await act(page, 'Email Standard PDF');
  await page.getByText('Oven line, phase 2.pdf').waitFor();
  await page.getByRole('button', { name: 'To' }).getByText('Harbour Bakery').waitFor();
});

journey('one button assigns a case to a colleague and adds a task', async ({ page }) => {
  await page.goto('/#Cases/case-2');
  await enter(page, 'sally');
  await page.getByRole('button', { name: 'Hand over to Kwame' }).click();
  await page.getByText('The record has been assigned to Kwame Mensah').waitFor();
  await page.getByText('Task created').waitFor();
  await page.getByRole('link', { name: 'View' }).click();
  await page.getByRole('heading', { name: 'Look after:' }).waitFor();
});
