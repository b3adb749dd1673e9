import { describe, expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

journey('a merge opens its document, and Back returns to the list', async ({ page }) => {
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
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
  await page.getByRole('button', { name: 'Offer letter', exact: true }).waitFor();

  await openFromMenu('Accounts');
  const requests = noteRequests(page);
  await openFromMenu('Document Merges');
  await page.getByRole('button', { name: 'Offer for the oven line', exact: true }).waitFor();
  expect(requests.filter((request) => request.includes('Document'))).toEqual(['GET DocumentMerges']);
});

describe('without offline mode, where a list shows stored records while it loads', () => {
  journey.override({ server: { offline: false } });

  journey('a user merges a letter for two selected accounts', async ({ page }) => {
    await enter(page, 'sally');
    // The list loads again after it was open before.
    await page.goto('/#DocumentMerges');
    await page.getByRole('button', { name: 'Offer for the oven line', exact: true }).waitFor();
    await page.goto('/#Accounts');
    await getTitle(page, 'Accounts').waitFor();
    const rows = page.locator('#content article');
    await rows.first().hover({ position: { x: 100, y: 20 } });
    await page.mouse.down();
    await page.getByText('1 selected').waitFor();
    await page.mouse.up();
    await rows.nth(1).click();
    await page.locator('.multiselect-panel__btn--actions').click();
    await page.getByRole('button', { name: 'Fill in a template', exact: true }).click();
    await page.getByRole('button', { name: 'Fill in a template as PDF' }).click();
    await page.getByRole('button', { name: 'Offer letter' }).click();
    await getTitle(page, 'Document Merges').waitFor();
    await page.getByRole('button', { name: 'Offer letter for' }).waitFor();
  });
});
