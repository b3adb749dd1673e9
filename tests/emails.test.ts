import { enter, getTitle, journey } from './journey.ts';

journey('a mail is answered: first as a draft, which is then sent', async ({ page }) => {
  await enter(page, 'sally');
  await page.goto('/#Emails');
  await page.getByText('Width of the oven').click();
  await page.getByRole('button', { name: 'Reply', exact: true }).click();
  await page.getByLabel('Subject').fill('Re: It fits');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Save as draft' }).click();
  await getTitle(page, 'Re: It fits').waitFor();

  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('button', { name: 'Template' }).click();
  await page.getByText('Thank you for your visit').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Send' }).click();
  await getTitle(page, 'Thank you for your visit').waitFor();
  await page.getByRole('button', { name: 'Forward' }).waitFor();
  await page.getByText('It was a pleasure').waitFor();
});
