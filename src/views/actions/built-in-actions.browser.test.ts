import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { lastRequest } from '../../framework/records/test-app';
import type { ActionView, RecordAction } from '../../ui/record-actions/record-action';
import { type ActionRequest, recordActionManager } from '../../ui/record-actions/record-action-manager';
import { builtInActions } from './built-in-actions';
import { setUpActions } from './test-actions';

/** Permissions that the user lacks, for example "edit Accounts". */
let denied: string[];

beforeEach(() => {
  setUpActions();
  denied = [];
  const hasAccess = (right: string, module: string) => !denied.includes(`${right} ${module}`);
  const hasAccessToModel = (right: string, { module }: TarvoBean) => hasAccess(right, module);
  Object.assign(app, { acl: { hasAccess, hasAccessToModel } });
  const edit = { meta: { panels: [{ fields: [{ name: 'name' }] }] } };
  Object.assign(app.metadata.getModules().Accounts ?? {}, { views: { edit } });
});

const phoneFields = ['phone', 'fax'].map((name) => ({ name, type: 'phone' }));
const urlFields = ['website', 'blog'].map((name) => ({ name, type: 'url' }));
/** The record fields available to lists and cards. */
const fields = {
  actions: {},
  phoneFields,
  emailFields: [{ name: 'email', type: 'email' }],
  urlFields,
};
const card: ActionView = {};
Object.assign(card, { modContextData: { Accounts: fields, Contacts: fields } });
const list: ActionView = {
  ...card,
  isActionVisible: ({ isVisible, isEnabled }: RecordAction) => Boolean(isVisible && isEnabled),
};
const relatedList = { ...list, unlinkVisible: true, relationship: { relationship_type: 'many-to-many' } };
const picker: ActionView = { isPicker: true };

const values = { id: '1', phone: '1', website: 'a.example', email: [{ email_address: 'a@a.example' }] };
const make = (module: string, others = {}) => app.data.createBean(module, { ...values, ...others });
const makeContactOfAccount = () => app.data.createRelatedBean(make('Accounts'), '1', 'contacts').set(values);

test.each<[name: string, place: string, view: ActionView, find: () => ActionRequest['model'], names: string]>(
  [
    [
      'an account in a list',
      'context-menu',
      list,
      () => make('Accounts'),
      'edit delete phone favorite email message url',
    ],
    [
      'an account without contact details',
      'context-menu',
      list,
      () => make('Accounts', { phone: '', email: [], website: '?' }),
      'edit delete favorite',
    ],
    [
      'a planned call',
      'context-menu',
      list,
      () => make('Calls', { status: 'Planned' }),
      'edit delete close favorite',
    ],
    [
      'a sent e-mail',
      'context-menu',
      list,
      () => make('Emails', { state: 'Archived' }),
      'reply-email replyAll-email delete forward-email edit favorite file',
    ],
    ['a held call', 'context-menu', list, () => make('Calls', { status: 'Held' }), 'edit delete favorite'],
    [
      'a contact of an account',
      'context-menu',
      relatedList,
      makeContactOfAccount,
      'edit phone unlink favorite email message url',
    ],
    [
      'the card of an account, including disabled actions',
      'toolbar',
      card,
      () => make('Accounts', { phone: '' }),
      'phone email message url',
    ],
    [
      'the card of an account whose phone number and website a rule hides',
      'toolbar',
      { ...card, getFieldState: (_record, name) => ({ isHidden: !['fax', 'email'].includes(name) }) },
      () => make('Accounts', { fax: '2' }),
      'phone email message',
    ],
    [
      'the list of accounts',
      'right-menu-list',
      list,
      () => app.data.createBeanCollection('Accounts'),
      'create',
    ],
    ['the list of e-mails', 'right-menu-list', list, () => app.data.createBeanCollection('Emails'), ''],
    [
      'the contacts of an account',
      'right-menu-list',
      list,
      () => app.data.createRelatedCollection(make('Accounts'), 'contacts'),
      'link-related create-related',
    ],
    [
      'a picker for accounts',
      'right-menu-list',
      picker,
      () => app.data.createBeanCollection('Accounts'),
      'create-parent',
    ],
    [
      'a picker for records without a form',
      'right-menu-list',
      picker,
      () => app.data.createBeanCollection('Contacts'),
      '',
    ],
    [
      'the global search',
      'right-menu-list',
      list,
      () => make('Search'),
      'create-Accounts-record create-Contacts-record create-Calls-record',
    ],
    [
      'the screen of an account',
      'right-menu-detail',
      card,
      () => make('Accounts'),
      'edit duplicate link-related create-related share',
    ],
    [
      'the screen of a contact opened from its account',
      'right-menu-detail',
      card,
      makeContactOfAccount,
      'edit duplicate share',
    ],
    ['the form of a planned call', 'edit-menu', card, () => make('Calls', { status: 'Planned' }), 'close'],
    ['the form of an account', 'edit-menu', card, () => make('Accounts'), ''],
  ],
)('offers the right actions for %s', (_name, place, view, find, names) => {
  expect(getNames(getActions(place, view, find()))).toBe(names);
});

test('converting a lead follows the other actions of the same rank', () => {
  for (const build of [builtInActions.buildRecordActions, builtInActions.buildRightMenuActions]) {
    const actions = build({ view: card, model: make('Leads') }).filter(({ rank }) => rank === 10);
    expect(actions.at(-1)?.name).toBe('convert');
  }
});

test('offers to close a call only in a company that has the status for it', () => {
  Object.assign(app.metadata.getField({ module: 'Calls', name: 'status' }) ?? {}, { options: 'statuses' });
  const getNamesWith = (...statuses: string[]) => {
    app.lang.getAppListKeys = () => statuses;
    return getNames(getActions('edit-menu', card, make('Calls', { status: 'Planned' })));
  };
  expect([getNamesWith('Planned', 'Held'), getNamesWith('Planned', 'Done')]).toEqual(['close', '']);
});

test('the global search offers to archive an e-mail right after writing one', () => {
  vi.spyOn(app.metadata, 'getModuleNames').mockReturnValue(['Accounts', 'Emails', 'Tags', 'Calls']);
  expect(getNames(getActions('right-menu-list', list, make('Search')))).toBe(
    'create-Accounts-record create-Emails-record archive-Emails-record create-Calls-record',
  );
});

function getActions(place: string, view: ActionView, model: ActionRequest['model']): RecordAction[] {
  if (place === 'edit-menu') return recordActionManager.getEditViewActions({ view, model });
  const [, viewType] = place.split('right-menu-');
  if (viewType) return recordActionManager.getRightMenuActions({ view, model, viewType });
  return recordActionManager.getRecordActions({ view, model, type: place });
}

const getNames = (actions: RecordAction[]) => actions.map(({ name }) => name).join(' ');

test.each([true, 1, '1'])(
  'offers to unmark a favorite, which the server or the device marks with %j',
  (my_favorite) => {
    const actions = getActions('context-menu', list, make('Accounts', { my_favorite }));
    expect(actions.find(({ name }) => name === 'favorite')?.label).toBe('LBL_UNFAVORITE');
  },
);

test('offers nothing that the user has no permission for', () => {
  denied = [
    'edit Accounts',
    'delete Accounts',
    'create Accounts',
    'create Contacts',
    'create Calls',
    'list Contacts',
  ];
  expect(getNames(getActions('context-menu', list, make('Accounts', { phone: '' })))).toBe(
    'favorite email url',
  );
  expect(getNames(getActions('right-menu-detail', card, make('Accounts')))).toBe('share');
  expect(getNames(getActions('right-menu-list', list, make('Search')))).toBe('');
});

test('offers PDFs, escalation and templates for an account if the server supports them', () => {
  const { Accounts } = app.metadata.getModules();
  Object.assign(Accounts ?? {}, { isEscalatable: true });
  Object.assign(app.supportedFeatures, { docMerges: true });
  Object.assign(app.user, { getPreference: () => ({ type: 'korvel' }) });
  Object.assign(app, { cache: { get: () => ({ Accounts: [{ id: 'p1', name: '<b>Plain' }] }) } });
  // The user has opened it from a list of what is near another account.
  const record = make('Accounts', { maps_distance: '2 km' });
  const actions = getActions('right-menu-detail', card, record);
  expect(getNames(actions)).toMatch(/share escalate docmerges pdf-download-p1 pdf-email-p1$/);
  expect(getNames(getActions('context-menu', list, record))).toMatch(/docmerges$/);
  expect(getNames(getActions('context-menu', { ...list, isMapsList: true }, record))).toMatch(/route-to/);
});

test.each([
  ['phone', 'callPhone', [{ phone: '1' }]],
  ['message', 'sendSms', [{ phone: '1' }]],
  ['url', 'openUrl', [{ website: 'a.example' }]],
])('"%s" passes the relevant values to the device', (name, service, values) => {
  const handOver = vi.fn();
  Object.assign(app.deviceServices, { [service]: handOver });
  const account = make('Accounts', { fax: '', blog: 'none' });
  const action = getActions('toolbar', card, account).find((each) => each.name === name);
  recordActionManager.callAction(action, card, account);
  expect(handOver.mock.calls[0]?.[0]).toEqual(values);
});

test('shares a record with its name, also while its screen is loading', async () => {
  const shareRecord = vi.fn();
  Object.assign(app.deviceServices, { shareRecord });
  Object.assign(app.controller.layoutManager, { watchShown: () => () => true });
  const account = app.data.createBean('Accounts', { id: '1' });
  const action = getActions('right-menu-detail', card, account).find(({ name }) => name === 'share');
  recordActionManager.callAction(action, card, account);
  expect(shareRecord).not.toHaveBeenCalled();
  lastRequest().answer({ id: '1', name: 'Bakery' });
  await expect.poll(() => shareRecord.mock.calls[0]?.[0].get('name')).toBe('Bakery');
});
