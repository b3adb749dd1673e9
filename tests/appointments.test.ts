import { expect } from 'vitest';
import { signInAt } from '../server/test-client.ts';
import { enter, getTitle, journey } from './journey.ts';

journey('a user repeats a meeting, and changes the place of the whole series', async ({ app, page }) => {
  const colleague = await signInAt(app.address, 'max');
  const readPlaces = async () => {
    const { body } = await colleague.send('GET Meetings', { query: { filter: [{ name: 'Tasting' }] } });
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
  expect(await readPlaces()).toHaveLength(3);

  await page.getByRole('button', { name: 'Actions' }).click();
  await page.getByRole('button', { name: 'Edit All Recurrences' }).click();
  await page.getByLabel('Place').fill('Harbour');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('tabpanel').getByText('Harbour').waitFor();
  expect(await readPlaces()).toEqual(['Harbour', 'Harbour', 'Harbour']);
});
