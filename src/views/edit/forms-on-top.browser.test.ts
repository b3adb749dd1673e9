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
import { getPlaceOnTop } from '../drafts/draft-place';
import type { Opening } from '../drafts/drafts';
import emails from '../emails';
import filterEditors from '../filter-editors';
import { FilterEditView } from '../filter-editors/filter-edit-view';
import { openFilterEditor } from '../filters/filter-screens';
import { openStored } from '../forms/openings';
import opportunityForm from '../opportunity-form';
import { RliCollectionEditView } from '../opportunity-form/rli-collection-edit-view';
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

/** The phone has closed the app, and knows the form only from its draft. */
async function returnFromDraft(): Promise<void> {
  const { form } = await waitForForm();
  const opening: Opening = JSON.parse(JSON.stringify(getPlaceOnTop(form)?.opening));
  app.controller.disposeDynamic();
  await openStored({ ...opening, place: 1 });
}

test.each([
  ['a field', 'a sync', 0, interrupt],
  ['a field of the second line item', 'a sync', 2, interrupt],
  ['a field of the second line item', 'the end of the app', 2, returnFromDraft],
])(
  'a record that was being created for %s is entered only there, also after %s',
  async (_what, _event, place, leave) => {
    await start();
    const findForms = async () => {
      const { form } = await waitForForm();
      const { parts } = form;
      return [form, ...(parts instanceof RliCollectionEditView ? parts.getViews() : [])];
    };
    const { form: deal } = await openForm('Opportunities/create');
    deal.unsaved?.begin();
    const { parts } = deal;
    if (!(parts instanceof RliCollectionEditView)) throw new Error('The form has no line items.');
    document.querySelectorAll<HTMLElement>('[role=tab]')[1]?.click();
    for (const _item of [1, 2]) parts.addNewRLItem();
    const field = (await findForms())[place]?.getField('account_name');
    await createForPicker(
      new TarvoView({ initOptions: { field } }),
      app.data.createBeanCollection('Accounts'),
    );
    const { form, record } = await waitForForm();
    form.unsaved?.begin();
    record.set('name', 'Moreau Sails');
    await leave();
    await expect.poll(isFormOpen).toBe(true);
    await (await waitForForm()).form.save();
    await expect.poll(isFormOpen).toBe(false);
    const getAccounts = async () => (await findForms()).map(({ model }) => model?.get('account_name') || '');
    await expect.poll(async () => (await getAccounts())[place]).toBe('Moreau Sails');
    if (place) expect(await getAccounts()).toEqual(['', '', 'Moreau Sails']);
  },
);

test('a record that was being created for a condition of a filter returns without the filter', async () => {
  await start();
  const getConditions = () => {
    const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
    return screen instanceof FilterEditView ? screen.getViews() : [];
  };
  app.controller.navigate('Tasks');
  const filter = { name: 'Mine', filter_definition: [{ $favorite: '' }, parentCondition] };
  const data = { filter, module: 'Tasks', getDefaultFilterName: () => ({ name: 'Mine' }) };
  await openFilterEditor('filter-edit', data, new Context({ module: 'Tasks' }).prepare());
  const field = getConditions()[1]?.getField('parent_name');
  await createForPicker(new TarvoView({ initOptions: { field } }), app.data.createBeanCollection('Accounts'));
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

test('a form stays open if the user keeps editing when the dashboards have changed', async () => {
  await start();
  listenToHub();
  const isLeaving = (question: string) => question !== app.lang.get('LBL_MOBILE_UNSAVED_TEXT');
  showConfirm.mockImplementation(async (question) => isLeaving(question));
  app.controller.navigate('Cases/case-1');
  await escalateRecord({}, app.data.createBean('Cases', { id: 'case-1', name: 'Cold' }));
  const { form, record } = await waitForForm();
  form.unsaved?.begin();
  record.set('name', 'Entered');
  app.events.trigger('app:dashboards:changed');
  await expect.poll(() => showConfirm.mock.lastCall?.[0]).toBe(app.lang.get('LBL_MOBILE_UNSAVED_TEXT'));
  expect(form.disposed).toBe(false);
});
