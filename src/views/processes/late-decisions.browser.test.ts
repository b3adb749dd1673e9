import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import {
  continueWithRights,
  read,
  showConfirm,
  startWithServer,
  waitForForm,
} from '../edit/test-server-form';
import quotes from '../quotes';
import { QuoteLineItems } from '../quotes/quote-line-items';
import processes from '.';

/** The requests before it save the line item, and add up the quote. */
const DECISION = 2;

let network: FaultyNetwork;

const press = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === name)?.click();
const becomeIdle = () => expect.poll(() => document.querySelector('[inert]')).toBeNull();
const getAddress = () => app.navigation.history.getCurrentUrl();
const readQuote = async () => {
  const { name, total } = await read('Quotes/quote-1');
  return [name, Number(total) > 1_000_000];
};

/** Opens the quote of a process, changes a line item and, if wanted, its name. */
async function enter(name?: string): Promise<void> {
  app.controller.navigate('zulo_Inbox');
  app.controller.navigate('zulo_Inbox/inbox-1/process-1');
  await expect.poll(() => document.querySelector('.goedit-icon')).not.toBeNull();
  document.querySelector<HTMLElement>('.goedit-icon')?.click();
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  if (name) record.set({ name });
  if (form.parts instanceof QuoteLineItems) form.parts.products[0]?.set('quantity', 77);
}

beforeEach(async () => {
  network = await startWithServer('lateDecisions', processes, quotes);
  await continueWithRights({}, network);
  app.user.set({ id: 'user-sally' });
  showConfirm.mockClear();
});

afterEach(() => app.router.stop());

test('changes nothing if the process has ended elsewhere', async () => {
  await enter('Ovens');
  const body = { idFlow: 'process-1', frm_action: 'Reject' };
  await app.api.callAsync('update', app.api.buildURL('zulo_Inbox/engine_route'), body);
  press('Approve');
  await expect.poll(() => document.querySelector('#alerts')?.textContent).toContain('is closed');
  expect(document.querySelector('#alerts')?.textContent).not.toContain('your decision');
  expect(await readQuote()).toEqual(['Oven line, phase 2', false]);
  expect((await waitForForm()).form.hasUnsavedChanges()).toBe(true);
});

test('closes the form when the user decides again because the answer was lost', async () => {
  await enter('Ovens');
  network.failWrite('answer lost', DECISION);
  press('Approve');
  await expect.poll(() => network.failures).toBe(1);
  expect(await readQuote()).toEqual(['Ovens', true]);
  await becomeIdle();
  expect((await waitForForm()).form.hasUnsavedChanges()).toBe(false);
  press('Approve');
  await expect.poll(getAddress).toBe('#zulo_Inbox');
  expect(document.querySelector('#alerts')?.textContent).toContain('the server already had your decision');
});

test.each([
  ['asks about the rest', 'Ovens', ['A part of your changes is saved already. The rest will be lost.']],
  ['asks nothing if there is no rest', undefined, []],
])('after a decision has failed, Cancel %s', async (_what, name, questions) => {
  await enter(name);
  network.failWrite('refused', DECISION);
  press('Approve');
  await expect.poll(() => network.failures).toBe(1);
  expect(await readQuote()).toEqual(['Oven line, phase 2', true]);
  await becomeIdle();
  showConfirm.mockClear();
  press('Cancel');
  await expect.poll(getAddress).toBe('#zulo_Inbox/inbox-1/process-1');
  expect(showConfirm.mock.calls.map(([question]) => question)).toEqual(questions);
});
