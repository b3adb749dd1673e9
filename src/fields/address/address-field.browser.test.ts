import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';

const account = {
  id: 'a1',
  name: 'Harbour Bakery',
  billing_address_street: 'Rua das Flores 58',
  billing_address_postalcode: '1100-078',
  billing_address_city: 'Lisbon',
};

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

async function openForm(): Promise<void> {
  app.controller.navigate('Accounts/a1/edit');
  await network.answer('Accounts/a1', account);
  await page.getByText('Rua das Flores 58').click();
}

const getAddress = () => document.querySelector('.field--address bdi')?.textContent;

test('saves an address to the record only when the user taps Done', async () => {
  await openForm();
  await userEvent.fill(page.getByLabelText('City'), 'Porto');
  await page.getByText('Cancel').click();
  expect(getAddress()).toBe('Rua das Flores 58\n1100-078 Lisbon');
  await page.getByText('Rua das Flores 58').click();
  await userEvent.fill(page.getByLabelText('City'), 'Porto');
  await userEvent.fill(page.getByLabelText('Postal code'), '4050');
  await page.getByText('Done').click();
  expect(getAddress()).toBe('Rua das Flores 58\n4050 Porto');
});

test('shows the name of a country that is chosen from a list', async () => {
  const { billing_address_country } = app.metadata.getModule('Accounts', 'fields') ?? {};
  Object.assign(billing_address_country ?? {}, { options: { pt: 'Portugal', es: 'Spain' } });
  app.controller.navigate('Accounts/a1/edit');
  await network.answer('Accounts/a1', { ...account, billing_address_country: 'pt' });
  expect(getAddress()).toBe('Rua das Flores 58\n1100-078 Lisbon Portugal');
  await page.getByText('Rua das Flores 58').click();
  await userEvent.selectOptions(page.getByLabelText('Country'), 'Spain');
  await page.getByText('Done').click();
  expect(getAddress()).toBe('Rua das Flores 58\n1100-078 Lisbon Spain');
});

test('a required line makes its address required and keeps the editor open', async () => {
  const { billing_address_city } = app.metadata.getModule('Accounts', 'fields') ?? {};
  Object.assign(billing_address_city ?? {}, { required: true });
  await openForm();
  await userEvent.clear(page.getByLabelText('City'));
  await page.getByText('Done').click();
  await expect.element(page.getByText(/required/i).last()).toBeVisible();
  await page.getByText('Cancel').click();
  expect(document.querySelector('.field--address')?.className).toContain('field--required');
});

test("applies the server's rules to the lines while the user edits an address", async () => {
  const rule = {
    hooks: ['edit'],
    triggerFields: ['billing_address_postalcode'],
    actions: [
      {
        action: 'SetRequired',
        params: { target: 'billing_address_city', value: 'equal($billing_address_postalcode, "")' },
      },
    ],
  };
  Object.assign(app.metadata.getModule('Accounts') ?? {}, { dependencies: [rule] });
  await openForm();
  await userEvent.clear(page.getByLabelText('City'));
  await userEvent.clear(page.getByLabelText('Postal code'));
  await page.getByText('Done').click();
  await expect.element(page.getByText(/required/i).last()).toBeVisible();
  await userEvent.fill(page.getByLabelText('Postal code'), '4050');
  await page.getByText('Done').click();
  expect(getAddress()).toBe('Rua das Flores 58\n4050');
});

test('copies an address on a long tap and shows it on the map on a tap', async () => {
  Object.assign(app.supportedFeatures, { maps: true });
  const openMap = vi.spyOn(app.tarvo.maps, 'openMap').mockResolvedValue(true);
  const copy = vi.spyOn(app.deviceServices, 'copyToClipboard').mockResolvedValue();
  app.controller.navigate('Accounts/a1');
  await network.answer('Accounts/a1', account);
  await page.getByText('Rua das Flores 58').click();
  expect(openMap).toHaveBeenCalledWith(expect.objectContaining({ addressFieldGroup: 'Address' }), 'map');
  const value = document.querySelector('.field-detail--address .link-style');
  value?.dispatchEvent(new CustomEvent('longTap', { bubbles: true, cancelable: true }));
  expect(copy).toHaveBeenCalledWith('Rua das Flores 58\n1100-078 Lisbon');
});
