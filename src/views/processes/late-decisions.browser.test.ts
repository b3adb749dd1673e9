import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FaultyNetwork } from '../../framework/api/test-faulty-network';
import { app } from '../../framework/app';
import {
  continueWithRights,
  read,
  sendAsColleague,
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
const getTexts = () => document.body.textContent;
const getAlerts = () => document.querySelector('#alerts')?.textContent?.trim();
const getAddress = () => app.navigation.history.getCurrentUrl();
const readQuote = async () => {
  const { name, total } = await read('Quotes/quote-1');
  return [name, Number(total) > 1_000_000];
};

async function openProcess(place: number): Promise<void> {
  app.controller.navigate('zulo_Inbox');
  await expect.poll(getTexts).toContain('Discounts');
  app.controller.navigate(`zulo_Inbox/inbox-${place}/process-${place}`);
  for (const part of ['.popup-action-panel__button', '.goedit-icon'])
    await expect.poll(() => document.querySelector(part)).not.toBeNull();
}

/** Opens the quote of a process, changes a line item and, if wanted, its name. */
async function enter(name?: string): Promise<void> {
  await openProcess(1);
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

/** On another device, the process is decided. */
const decide = (idFlow: string) =>
  app.api.callAsync('update', app.api.buildURL('zulo_Inbox/engine_route'), { idFlow, frm_action: 'Reject' });

test('changes nothing if the process has ended elsewhere, and lets the user copy what they have written', async () => {
  await enter('Ovens');
  await decide('process-1');
  press('Approve');
  await expect.poll(getAddress).toBe('#zulo_Inbox');
  expect(getAlerts()).toContain('is closed');
  expect(getAlerts()).toContain('copy it from here.');
  expect(getAlerts()).toContain('Ovens');
  expect(getAlerts()).not.toContain('your decision');
  expect(await readQuote()).toEqual(['Oven line, phase 2', false]);
  await expect.poll(getTexts).not.toContain('Discounts');
});

test('opens no form for a process that has ended elsewhere', async () => {
  await openProcess(3);
  await decide('process-3');
  press('Approve');
  await expect.poll(getAlerts).toContain('is closed');
  expect(getAddress()).toBe('#zulo_Inbox');
});

test('says that a colleague was faster when the user claims a process', async () => {
  await openProcess(5);
  await sendAsColleague('PUT', 'zulo_Inbox/engine_claim', { idFlow: 'process-5', frm_action: 'Claim' });
  press('Claim');
  await expect.poll(getAddress).toBe('#zulo_Inbox');
  expect(getAlerts()).toContain('Somebody else has taken this process.');
  expect(getAlerts()).not.toContain('you may not see it');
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
  expect(getAlerts()).toContain('the server already had your decision');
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
  expect(getAlerts()).toContain('line items are saved. The process still waits');
  showConfirm.mockClear();
  press('Cancel');
  await expect.poll(getAddress).toBe('#zulo_Inbox/inbox-1/process-1');
  expect(showConfirm.mock.calls.map(([question]) => question)).toEqual(questions);
});
