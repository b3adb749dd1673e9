import { expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

journey('a merge leads to its document, and Back to the list that was left', async ({ page }) => {
  const tap = (name: string) => page.getByRole('button', { name }).last().click();
  const openFromMenu = async (name: string) => {
    await tap('Main menu');
    await page.getByRole('link', { name }).click();
    await getTitle(page, name).waitFor();
  };
  await enter(page, 'sally');
  await openFromMenu('Document Merges');
  await tap('Offer for a shop counter');
  await page.getByText('The template asks for a delivery date.').waitFor();
  await tap('Offer for the oven line');
  await getTitle(page, 'Offer for the oven line').waitFor();
  await tap('Back');

  await tap('Switch between merges and templates');
  await tap('Offer letter');
  await getTitle(page, 'Offer letter').waitFor();
  await tap('Back');
  await getTitle(page, 'Document Templates').waitFor();
  await page.getByRole('button', { name: 'Offer letter' }).waitFor();

  await openFromMenu('Accounts');
  const requests = noteRequests(page);
  await openFromMenu('Document Merges');
  await page.getByRole('button', { name: 'Offer for the oven line' }).waitFor();
  expect(requests).toEqual(['GET DocumentMerges']);
});
