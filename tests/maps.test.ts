import { expect } from 'vitest';
import { enter, getTitle, journey, noteRequests } from './journey.ts';

const place = (parent_id: string, latitude: number, longitude: number) => ({
  id: `place-${parent_id}`,
  parent_type: 'Accounts',
  parent_id,
  latitude,
  longitude,
  geocoded: true,
});

journey.override('server', {
  data: {
    records: {
      Accounts: [
        { id: 'bakery', name: 'Harbour Bakery', billing_address_city: 'Porto' },
        { id: 'sail', name: 'Yellow Sail', billing_address_city: 'Porto' },
        { id: 'print', name: 'Upland Print' },
      ],
      Geocode: [place('bakery', 41.15, -8.61), place('sail', 41.2, -8.5)],
    },
    links: {},
  },
});

journey(
  'a map shows who is near a customer and the route, and finds a customer without a position',
  async ({ page }) => {
    await page.context().grantPermissions(['geolocation']);
    await page.context().setGeolocation({ latitude: 41.1, longitude: -8.55 });
    await enter(page);

    await page.goto('/#Accounts/bakery/related-maps');
    const neighbour = page
      .locator('#content article')
      .filter({ hasText: /Yellow Sail\s+Porto\s+1\d(\.\d)? kilometers/ });
    await neighbour.getByRole('button', { name: 'More' }).click();
    await page.getByRole('button', { name: 'Directions' }).click();
    await page.getByText('You are there').waitFor();
    expect(await page.locator('.leaflet-marker-icon').count()).toBe(2);
    await page.getByText('Cancel').click();

    await page.goto('/#Accounts/bakery');
    await page.getByRole('button', { name: 'Map', exact: true }).click();
    await page.locator('.map__pin-info').getByText('Harbour Bakery').waitFor();
    await page.getByRole('button', { name: 'Directions' }).click();
    await page.getByText('Start: Main road').waitFor();
    await page.getByText('Cancel').click();

    await page.goto('/#Accounts/print');
    await page.getByRole('button', { name: 'Map', exact: true }).click();
    await page.getByRole('button', { name: 'Yes' }).click();
    await page.getByLabel('Search for an address').pressSequentially('lisb');
    await page.getByRole('button', { name: /^Lisbon/ }).click();
    const requests = noteRequests(page);
    await page.getByRole('button', { name: 'Save' }).click();
    await getTitle(page, 'Upland Print').waitFor();
    expect(requests).toContain('POST Geocode');
    await page.getByRole('button', { name: 'Map', exact: true }).click();
    await page.locator('.map__pin-info').getByText('Lisbon').waitFor();
  },
);
