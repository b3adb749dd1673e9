import { journey, signIn } from './journey.ts';

journey('a call is logged with the account that it was made from', async ({ page }) => {
  await signIn(page);
  await page.getByRole('button', { name: 'Skip' }).click();
  await page.goto('#Accounts');
  await page.getByText('Amber Coast Ceramics').click();
  await page.getByRole('button', { name: 'Call' }).click();
  await page.getByRole('button', { name: 'Hang up' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('heading', { name: 'Call with Amber Coast Ceramics' }).waitFor();
});

journey('a contact is created for a company that is new as well', async ({ page }) => {
  await signIn(page);
  await page.getByRole('button', { name: 'Skip' }).click();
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
