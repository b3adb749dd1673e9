import { expect } from 'vitest';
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

journey('who answers a mail gives nothing away to its sender', async ({ page }) => {
  const asked: string[] = [];
  await page.context().route('https://tracker.example/**', (route) => {
    asked.push(route.request().url());
    return route.abort();
  });
  await enter(page, 'sally');
  await page.goto('/#Emails');
  await page.getByText('Urgent: your account').click();
  await page.getByRole('button', { name: 'Reply', exact: true }).click();
  await page.getByRole('button', { name: 'Edit: Message' }).click();
  await page.frameLocator('.html-editor__text').getByText('From:').waitFor();
  expect(asked).toEqual([]);
});
