import { enter, getTitle, journey } from './journey.ts';

journey('a call is logged with the account that it was made from', async ({ page }) => {
  await enter(page);
  await page.goto('#Accounts');
  await page.getByText('Amber Coast Ceramics').click();
  await page.getByRole('button', { name: 'Call' }).click();
  await page.getByRole('button', { name: 'Hang up' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('heading', { name: 'Call with Amber Coast Ceramics' }).waitFor();
});

journey('a contact is created for a company that is new as well', async ({ page }) => {
  await enter(page);
  await page.goto('#Contacts');
  await page.getByRole('button', { name: 'New Contact' }).click();
  await page.getByLabel('Last name').fill('Moreau');
  await page.getByRole('button', { name: 'Account' }).click();
  await page.getByRole('button', { name: 'New Account' }).click();
  await page.getByLabel('Name').fill('Moreau Sails');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Account Moreau Sails' }).waitFor();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('heading', { name: 'Moreau' }).waitFor();
  await page.getByRole('link', { name: 'Moreau Sails' }).click();
  await page.getByRole('heading', { name: 'Moreau Sails' }).waitFor();
});

journey('a record is copied, and gets a task that is closed at once', async ({ page }) => {
  const act = async (name: string) => {
    await page.getByRole('button', { name: 'Actions' }).click();
    await page.locator('.right-menu.show').getByRole('button', { name }).click();
  };
  await enter(page);
  await page.goto('#Accounts');
  await page.getByText('Amber Coast Ceramics').click();
  await getTitle(page, 'Amber Coast Ceramics').waitFor();
  await act('Copy');
  await page.getByLabel('Name').fill('Amber Coast Bricks');
  await page.getByRole('button', { name: 'Save' }).click();
  // The original is similar.
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Amber Coast Bricks').waitFor();
  await act('Create a related record');
  await page.getByRole('button', { name: 'Tasks' }).click();
  await page.getByLabel('Subject').fill('Ask for bricks');
  await page.getByRole('button', { name: 'What would you like to do?' }).click();
  await page.getByRole('button', { name: 'Complete and save' }).click();
  await getTitle(page, 'Ask for bricks').waitFor();
  await page.getByText('Done', { exact: true }).waitFor();
});
