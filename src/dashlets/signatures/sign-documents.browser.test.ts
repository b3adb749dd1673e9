import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import dashlets from '..';
import { signDocuments } from './sign-documents';

let network: FakeNetwork;
const open = vi.fn();

beforeEach(() => {
  network = startScreens();
  enterArea(dashlets);
  open.mockReset();
  Object.assign(app.deviceServices, { sendToDocuSign: open });
});

const onHome = { parentModule: 'Home', parentId: 'd1', documents: ['x'] };

/** Sets up a user with an account at the signing service. */
async function connect(recipientSelection = 'hide'): Promise<void> {
  await network.answer('checkEAPM', { connected: true });
  await network.answer('getGlobalConfig', { recipientSelection });
}

const changed = (envelopeStatus: string) => ({
  status: 'error',
  message: 'Envelope Status in DocuSign is now something else',
  envelopeStatus,
  envelopeId: 'e1',
});

test.each([
  ['a refusal is told', { status: 'error', message: 'Too large' }, 'Too large'],
  ['a canceled signing shows no error', { status: 'error', message: 'Cancel' }, ''],
  ['a draft that was sent meanwhile is updated', changed('sent'), '(Sent)?', 'Update', 'updateEnvelope'],
  ['a draft that was deleted meanwhile is deleted', changed('deleted'), 'Delete', 'Delete', 'removeEnvelope'],
  ['a draft that the user keeps stays as it is', changed('deleted'), 'Delete', 'Cancel'],
])('%s', async (_what, answer, text, button = '', endpoint = '') => {
  const signing = signDocuments(onHome);
  await connect();
  await network.answer('DocuSign/send', answer);
  if (text) await expect.element(page.getByText(text).first()).toBeVisible();
  if (button) await page.getByRole('dialog').getByRole('button', { name: button }).click();
  if (endpoint) {
    const { body } = await network.next(endpoint);
    expect(JSON.parse(String(body))).toEqual({ envelopeId: 'e1' });
    await network.answer(endpoint, { status: 'success' });
  }
  expect(await signing).toBe(false);
  expect(open).not.toHaveBeenCalled();
  expect(network.log).toEqual([]);
  if (!text) expect(document.querySelectorAll('.alert')).toHaveLength(0);
});

test('sends nothing without an account at the service, and checks again the next time', async () => {
  const refused = signDocuments(onHome);
  await network.answer('checkEAPM', false);
  expect(await refused).toBe(false);
  await expect.element(page.getByText('Please log in to DocuSign first!')).toBeVisible();

  const signing = signDocuments(onHome);
  await connect();
  await network.answer('DocuSign/send', { url: 'https://sign.example/1' });
  expect(await signing).toBe(true);
  expect(open).toHaveBeenCalledWith('https://sign.example/1');

  // The result is cached until the user signs out.
  signDocuments(onHome);
  await network.answer('DocuSign/send', {});
  app.events.trigger('app:logout');
  signDocuments(onHome);
  await network.next('checkEAPM');
});

test('lets the user select signers from the people of the record, or none', async () => {
  const recipients = [{ id: 'c1', name: 'Ann', email: 'ann@x.example' }];
  const order = { ...onHome, parentModule: 'Accounts', parentId: 'a1' };
  const choose = async (button: string, name?: string) => {
    await network.answer('getListOfPossibleRecipients', { recipients, nextOffset: 1 });
    if (name) await page.getByRole('button', { name }).click();
    await expect.element(page.getByText('ann@x.example')).toBeVisible();
    await page.getByRole('button', { name: button }).click();
  };
  const given = signDocuments(order);
  await connect('show');
  await choose('Cancel');
  expect(await given).toBe(false);
  // The server sends all people at once.
  expect(network.log.join()).not.toMatch(/DocuSign|\/Accounts/);

  for (const [name, chosen] of [['Ann', recipients] as const, [undefined, []] as const]) {
    const signing = signDocuments(order);
    await choose('Done', name);
    const { body } = await network.next('DocuSign/send');
    const { returnUrlParams, ...sent } = JSON.parse(String(body));
    expect(returnUrlParams).toEqual({ parentRecord: 'Accounts', parentId: 'a1', token: 'token' });
    expect(sent).toMatchObject({ documents: ['x'], recipients: chosen });
    await network.answer('DocuSign/send', {});
    expect(await signing).toBe(true);
  }
});
