import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { setDashboard, startDashlets } from '../test-dashboard';

let network: FakeNetwork;

beforeEach(() => {
  network = startDashlets();
  const view = { type: 'docusign', label: 'Signatures', module: 'DocuSignEnvelopes' };
  setDashboard([{ id: 'x', view }], 'Accounts');
  app.controller.navigate('Accounts/a1/Dashboards/d1/x');
});

const getTabs = () =>
  page
    .getByRole('tab')
    .elements()
    .map((tab) => tab.textContent.trim());

test("opens the envelopes of a status from its slice, and can't send anything without an account", async () => {
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('checkEAPM', false);
  const { body } = await network.next('DocuSign/stats');
  expect(JSON.parse(String(body))).toEqual({ recordModule: 'Accounts', recordId: 'a1' });
  await network.answer('DocuSign/stats', { all: 5, sent: 2, completed: 3, voided: 0 });
  await expect.element(page.getByText('5', { exact: true })).toBeVisible();
  expect(getTabs()).toEqual(['Overview', 'Envelopes']);
  expect(document.querySelector('.createBtn:not(.hide)')).toBeNull();
  expect(document.querySelector('.fv-chart')?.textContent).not.toContain('Voided');

  await page.getByRole('button', { name: /^Completed/ }).click();
  const { url } = await network.next('rest/v11_20/DocuSignEnvelopes');
  const query = Object.fromEntries(new URL(url, location.href).searchParams);
  expect(query).toMatchObject({
    recordModule: 'Accounts',
    record: 'a1',
    layout: 'records',
    status: 'completed',
  });
  await expect.element(page.getByRole('tab', { name: 'Envelopes' })).toHaveAttribute('aria-selected', 'true');
});

test('asks again for the account when the server can be reached again', async () => {
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('checkEAPM', '<h1>Sign in to the Wi-Fi</h1>');
  await expect.poll(getTabs).toEqual(['Overview', 'Envelopes']);
  app.events.trigger('network:changed');
  await network.answer('checkEAPM', true);
  await expect.poll(getTabs).toHaveLength(4);
});

test('sends the chosen documents in a new envelope', async () => {
  await network.answer('Accounts/a1', { id: 'a1', name: 'Harbour Bakery' });
  await network.answer('checkEAPM', true);
  await page.getByRole('button', { name: 'New Envelope' }).click();
  await page.getByRole('button', { name: 'Choose documents' }).click();
  await network.answer('Documents', {
    next_offset: -1,
    records: [{ id: 'd1', document_name: 'Price list' }],
  });
  await page.getByRole('button', { name: 'Price list' }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Send to DocuSign' }).click();
  await network.answer('getGlobalConfig', { recipientSelection: 'hide' });
  const { body } = await network.next('DocuSign/send');
  expect(JSON.parse(String(body))).toMatchObject({ documents: ['d1'] });
  Object.assign(app.deviceServices, { sendToDocuSign: async () => {} });
  await network.answer('DocuSign/send', { status: 'success', url: 'https://sign.example' });
  await expect.element(page.getByRole('button', { name: 'Send to DocuSign' })).not.toBeInTheDocument();
});
