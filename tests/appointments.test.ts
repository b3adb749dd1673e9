import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

journey('a user repeats a meeting, then changes and deletes the whole series', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  const query = { filter: [{ name: 'Tasting' }], order_by: 'date_start:asc' };
  const readPlaces = async () => {
    const { body } = await colleague.send('GET Meetings', { query });
    return body.records.map(({ location }: { location: string }) => location);
  };
  await enter(page, 'sally');
  await page.goto('/#Meetings/create');
  await page.getByLabel('Subject').fill('Tasting');
  await page.getByRole('button', { name: 'Repeats' }).click();
  await page.getByLabel('Repeats').selectOption('Weekly');
  await page.getByLabel('Times').fill('3');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await getTitle(page, 'Tasting').waitFor();
  const ids = await colleague.ids('GET Meetings', query);
  expect(ids).toHaveLength(3);

  await page.goto(`/#Meetings/${ids[2]}`);
  await page.getByRole('button', { name: 'Actions' }).click();
  await page.getByRole('button', { name: 'Edit All Recurrences' }).click();
  await page.getByLabel('Place').fill('Harbour');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('tabpanel').getByText('Harbour').waitFor();
  expect(await readPlaces()).toEqual(['Harbour', 'Harbour', 'Harbour']);

  // The app has opened the first meeting. The other one has changed, too.
  await page.goBack();
  await page.waitForURL(`**/#Meetings/${ids[2]}`);
  await page.getByRole('tabpanel').getByText('Harbour').waitFor();

  await page.goto(`/#Meetings/${ids[0]}/edit`);
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('button', { name: 'Delete All Recurrences' }).click();
  await page.getByText('This record does not exist any more').first().waitFor();
});
