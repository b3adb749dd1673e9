/*
 * Checks that screens agree with each other: a change made on one has to show on the others, and
 * each has to say something useful without a network. The journeys walk through many screens in
 * one session, without reloading the app, because stale data only shows where a screen was opened
 * before the change. Later steps rely on names, dates and visits of earlier ones, so they can't be
 * reordered on their own.
 */
import type { Page } from 'playwright';
import { describe, expect } from 'vitest';
import { enter, getTitle, journey, onEachDevice, waitForAreas } from './journey.ts';

/**
 * Several screens can be in the page at the same time, each with a button of this name; the last
 * one is taken.
 */
const tap = (page: Page, name: string) => page.getByRole('button', { name }).last().click();

async function openFromMenu(page: Page, name: string): Promise<void> {
  await tap(page, 'Main menu');
  await page.getByRole('link', { name, exact: true }).click();
  await getTitle(page, name).waitFor();
}

/** Changes the name of the open record, and goes back to the screen that opened it. */
async function rename(page: Page, from: string, to: string): Promise<void> {
  // Without this wait, `tap` could hit the Edit button of a screen that was there before.
  await getTitle(page, from).waitFor();
  await tap(page, 'Edit');
  // Activities call the field Subject, other records Name. The anchors keep out longer labels that
  // merely contain one of these words.
  await page
    .getByLabel(/^(Name|Subject)$/)
    .first()
    .fill(to);
  await tap(page, 'Save');
  // The new title shows that the change is saved before the screen is left.
  await getTitle(page, to).waitFor();
  await tap(page, 'Back');
}

onEachDevice(() => {
  journey('a change made from the calendar, a dashlet or a map shows on every screen', async ({ page }) => {
    await enter(page, 'sally');
    await openFromMenu(page, 'Calendar');
    await tap(page, 'Plan the new showroom');
    await rename(page, 'Plan the new showroom', 'Plan a small showroom');
    // Nothing was reloaded, so the calendar has to take over the new name by itself.
    await page.getByRole('button', { name: 'Plan a small showroom' }).waitFor();

    await openFromMenu(page, 'My day');
    await tap(page, 'Planned activities');
    await tap(page, 'Future');
    // Looks for the name given in the calendar, so the dashlet fails here if it still has the old
    // one.
    await page.getByText('Plan a small showroom').click();
    await rename(page, 'Plan a small showroom', 'Plan no showroom');
    await page.getByText('Plan no showroom').waitFor();
    await openFromMenu(page, 'Calendar');
    await page.getByRole('button', { name: 'Plan no showroom' }).waitFor();

    await openFromMenu(page, 'Accounts');
    const getAccount = (name: string) => page.getByRole('article').filter({ hasText: name }).last();
    await getAccount('Amber Coast Press').click();
    await getTitle(page, 'Amber Coast Press').waitFor();
    // Appends to the address of the open record, which leads to the map of its surroundings
    // without a trip through the menu.
    await page.goto(`${page.url()}/related-maps`);
    await getTitle(page, 'Maps').waitFor();
    await getAccount('Amber Coast Press').click();
    await rename(page, 'Amber Coast Press', 'Amber Coast Books');
    await getTitle(page, 'Maps').waitFor();
    await getAccount('Amber Coast Books').waitFor();
    await openFromMenu(page, 'Accounts');
    await getAccount('Amber Coast Books').waitFor();
  });
});

journey('without a network every screen shows stored data or a reason', async ({ page }) => {
  await enter(page, 'sally');
  // Texts of covered screens may still be in the page, so only visible ones count.
  const isSeen = async (address: string, text: string) => {
    await page.goto(`/#${address}`);
    await page.getByText(text).filter({ visible: true }).first().waitFor();
  };
  // Scripts can't be fetched once the network is gone, so this has to come first.
  await waitForAreas(page);
  await page.context().setOffline(true);
  // The calendar hasn't been opened yet, so there is nothing stored to show. Further down, after a
  // visit with a connection, it shows its activities with a warning instead.
  await isSeen('Calendar', 'The calendar needs a connection.');
  await page.context().setOffline(false);
  // The calendar recovers as soon as the connection is back, without a tap.
  await page.getByText('Plan the new showroom').waitFor();
  // These visits fill the store for the part without a network. `account-1` is opened here and
  // `account-2` is not, which is why the latter is missing later.
  await isSeen('Accounts/account-1', 'Harbour Bakery');
  await isSeen('Emails', 'Width of the oven');
  await isSeen('Leads/lead-1', 'Inês Duarte');
  await isSeen('Dashboards/dashboard-1', 'Pipeline');
  await tap(page, 'Pipeline');
  await page.locator('.fv-funnel').waitFor();

  await page.context().setOffline(true);
  await isSeen('Emails', 'Width of the oven');
  await isSeen('Settings', 'Offline Mode');
  await isSeen('Leads/lead-1', 'Inês Duarte');
  await tap(page, 'Convert');
  await page.getByText('This action is only available when device is online').waitFor();
  await isSeen('Calendar', 'No connection: activities may have changed.');
  await isSeen('Accounts/account-2', 'This record is not on this device.');
  await isSeen('Accounts/account-1/related-maps', 'Internet connection unavailable.');
  await isSeen('Accounts/account-1', 'Harbour Bakery');
  await page.getByRole('button', { name: 'Map', exact: true }).click();
  await page.getByText('Cannot load Map').waitFor();
  await isSeen('Dashboards/dashboard-1', 'Pipeline');
  await tap(page, 'Pipeline');
  await page.locator('.fv-funnel').waitFor();
  await tap(page, 'All dashlets');
  await tap(page, 'Google Drive');
  // The other dashlets stay in the page but are inert, and their texts mustn't count.
  await page.locator('.dashlet__b:not([inert])').getByText('Internet connection unavailable.').waitFor();
  // A screen that still waits for an answer would show a spinner, even if it is covered by no
  // message.
  await expect.poll(() => page.locator('.overlay-spinner:visible, [aria-busy=true]:visible').count()).toBe(0);
});

describe('without records on the device', () => {
  const deal = { date_closed: '2027-01-31', sales_stage: 'Prospecting' };
  // The deal has no amount of its own, so the 900.00 in its list has to come from the line item.
  const data = {
    records: {
      Accounts: [{ id: 'bakery', name: 'Bakery' }],
      Opportunities: [{ id: 'shop', name: 'New shop', account_id: 'bakery', ...deal }],
      RevenueLineItems: [{ id: 'oven', name: 'Oven', opportunity_id: 'shop', likely_case: 900, ...deal }],
    },
    links: {},
  };
  journey.override({ server: { offline: false, data } });

  journey('lists of deals and of their line items show what each changes in the other', async ({ page }) => {
    const see = async (title: string, text: string) => {
      await getTitle(page, title).waitFor();
      await page.getByRole('article').getByText(text).waitFor();
    };
    await enter(page, 'sally');
    await page.goto('/#Opportunities');
    await see('Opportunities', '900.00');
    await page.goto('/#RevenueLineItems');
    await see('Line items', '31/01/2027');
    // The second round proves that the list follows every change, not just the first one after it
    // was opened. Dates are shown with the day first.
    for (const [day, shown] of [
      ['2027-03-05', '05/03/2027'],
      ['2027-04-06', '06/04/2027'],
    ] as const) {
      // The form is opened from the list of line items, so saving leads back there and not to the
      // deals.
      await page.goto('/#Opportunities/shop/edit');
      await page.getByText('Change it here and in the open line items').first().click();
      await page.getByLabel('Closes on').fill(day);
      await tap(page, 'Save');
      await see('Line items', shown);
    }
    await page.goto('/#RevenueLineItems/oven/edit');
    await page.getByLabel('Total', { exact: true }).fill('1200');
    await tap(page, 'Save');
    await getTitle(page, 'Line items').waitFor();
    // The other direction: 1200 in the line item has to become 1,200.00 in the list of deals,
    // which was loaded with the old amount.
    await page.goto('/#Opportunities');
    await see('Opportunities', '1,200.00');
  });
});
