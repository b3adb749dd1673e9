import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { listenToHub } from '../../app/start-up/hub-handlers';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import { Context } from '../../framework/records/context';
import type { FilterClause } from '../../framework/records/filter-clause';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { TarvoView } from '../../ui/tarvo-view';
import { createRecord } from '../action-buttons/create-record';
import { answerMail } from '../actions/answer-mail';
import { createForPicker } from '../actions/create-for-picker';
import { duplicateRecord } from '../actions/duplicate-record';
import { editSeries } from '../actions/edit-series';
import { escalateRecord } from '../actions/escalate-record';
import appointments from '../appointments';
import emails from '../emails';
import filterEditors from '../filter-editors';
import { openFilterEditor } from '../filters/filter-screens';
import opportunityForm from '../opportunity-form';
import quotes from '../quotes';
import { create, openForm, read, showConfirm, startWithServer, waitForForm } from './test-server-form';

const start = () =>
  startWithServer('formsOnTop', emails, quotes, appointments, opportunityForm, filterEditors);

/** The app closes all screens for a sync or a new sign-in, and then shows the last address again. */
function interrupt(): void {
  app.controller.clean({ disposeAll: true });
  app.data.declareModels();
  app.navigation.history.restore();
  app.router.refresh();
}

const isFormOpen = () => app.controller.layoutManager.isDynamicLayoutLoaded();
const series = {
  name: 'Weekly',
  repeat_type: 'Weekly',
  repeat_interval: 1,
  repeat_count: 2,
  repeat_dow: '1',
};
const day = { date_start: '2027-03-01T09:00:00Z', date_end: '2027-03-01T10:00:00Z' };
const parentCondition: FilterClause = { $and: [{ parent_id: 'account-1' }, { parent_type: 'Accounts' }] };
const copying = { module: 'Quotes', copyFromParent: true, attributes: {}, parentAttributes: [] };

test.each<[what: string, address: string, open: (record: TarvoBean) => unknown]>([
  ['an escalation', 'Cases/case-1', (record) => escalateRecord({}, record)],
  ['a copy', 'Cases/case-1', (record) => duplicateRecord({}, record)],
  ['an answer', 'Emails/email-1', (record) => answerMail('replyAll')({}, record)],
  ['a series', 'Meetings', (record) => editSeries({}, record)],
  [
    'a copy by a button',
    'Quotes/quote-1',
    (model) => createRecord(copying, { model, view: new TarvoView({}) }),
  ],
])('%s returns as it was, and only once', async (_what, address, open) => {
  await start();
  const [module = '', id = await create('Meetings', { ...series, ...day })] = address.split('/');
  app.controller.navigate(`${module}/${id}`);
  await expect.poll(() => app.controller.layoutManager.getRecordLayout()?.model?.id).toBe(id);
  const source = app.data.createBean(module, { id });
  await source.fetchAsync();
  await open(source);
  await expect.poll(isFormOpen).toBe(true);
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set('name', 'Entered');
  const entered = copyAttributes(record.attributes);

  interrupt();
  await expect.poll(isFormOpen).toBe(true);
  const { form: next, record: same } = await waitForForm();
  await expect.poll(() => copyAttributes(same.attributes)).toMatchObject(entered);

  next.discardChanges();
  app.controller.goBack();
  await expect.poll(isFormOpen).toBe(false);
  interrupt();
  await expect.poll(() => app.controller.layoutManager.getRecordLayout()?.model?.id).toBe(id);
  expect(isFormOpen()).toBe(false);
});

const createAccount = () => createForPicker(new TarvoView({}), app.data.createBeanCollection('Accounts'));

test('a record that was being created for a field returns above its form, where the user then chooses it', async () => {
  await start();
  const { form: deal, record: unsaved } = await openForm('Opportunities/create');
  deal.unsaved?.begin();
  unsaved.set('name', 'Sails');
  await createAccount();
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set('name', 'Moreau Sails');
  interrupt();
  await expect.poll(isFormOpen).toBe(true);
  expect(await (await waitForForm()).form.save()).toEqual({ result: 'saved' });
  await expect.poll(isFormOpen).toBe(false);
  const { name, account_name } = (await waitForForm()).record.attributes;
  expect([name, account_name || '']).toEqual(['Sails', '']);
});

test('a record that was being created for a condition of a filter returns without the filter', async () => {
  await start();
  app.controller.navigate('Tasks');
  const filter = { name: 'Mine', filter_definition: [{ $favorite: '' }, parentCondition] };
  const data = { filter, module: 'Tasks', getDefaultFilterName: () => ({ name: 'Mine' }) };
  await openFilterEditor('filter-edit', data, new Context({ module: 'Tasks' }).prepare());
  await createAccount();
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set('name', 'Moreau Freight');
  interrupt();
  await expect.poll(isFormOpen).toBe(true);
  const { form: next, record: same } = await waitForForm();
  expect(await next.save()).toEqual({ result: 'saved' });
  await expect.poll(isFormOpen).toBe(false);
  expect(await read(`Accounts/${same.id}`)).toMatchObject({ name: 'Moreau Freight' });
});

test.each<[what: string, address: string, right: string, text: string, open: (record: TarvoBean) => unknown]>(
  [
    [
      'a copy',
      'Cases/case-1',
      'create',
      'You may not create Cases.',
      (record) => duplicateRecord({}, record),
    ],
    ['a series', 'Meetings', 'edit', 'You may not change Meetings.', (record) => editSeries({}, record)],
  ],
)('%s only returns if the user still has the right to it', async (_what, address, right, text, open) => {
  await start();
  const [module = '', id = await create('Meetings', { ...series, ...day })] = address.split('/');
  app.controller.navigate(`${module}/${id}`);
  const source = app.data.createBean(module, { id });
  await source.fetchAsync();
  await open(source);
  await expect.poll(isFormOpen).toBe(true);
  app.user.set({ acl: { [module]: { [right]: 'no' } } });
  interrupt();
  await expect.element(page.getByText(text)).toBeVisible();
  expect(isFormOpen()).toBe(false);
});

test('a form returns as it was even if the screen below it fails', async () => {
  await start();
  app.controller.navigate('Cases/case-1');
  const openAgain = () => Promise.reject(new Error('broken'));
  app.controller.loadScreen({ view: TarvoView, isDynamic: true, openAgain });
  await escalateRecord({}, app.data.createBean('Cases', { id: 'case-1', name: 'Cold' }));
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set('name', 'Entered');
  interrupt();
  await expect.poll(isFormOpen).toBe(true);
  expect((await waitForForm()).record.get('name')).toBe('Entered');
});

test('the question whether to load changed dashboards waits until the user has finished the form', async () => {
  await start();
  listenToHub();
  app.controller.navigate('Cases/case-1');
  await escalateRecord({}, app.data.createBean('Cases', { id: 'case-1', name: 'Cold' }));
  const { form } = await waitForForm();
  app.events.trigger('app:dashboards:changed');
  await new Promise((resolve) => setTimeout(resolve));
  expect(showConfirm).not.toHaveBeenCalled();
  app.controller.disposeDynamic();
  expect(form.disposed).toBe(true);
  const question = app.lang.get('LBL_DASHBOARDS_CHANGED_PROMPT');
  await expect.poll(() => showConfirm.mock.lastCall?.[0]).toBe(question);
});
