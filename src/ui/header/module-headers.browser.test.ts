/*
 * These tests cover two edit headers whose save button does more than request saving: one sends
 * emails, the other carries out decisions of a business process. A header gets its data through
 * the attributes of its context, and the tests tap its buttons and look at the mocks for dialogs,
 * alerts and requested actions. The mocks and the current header are shared by the whole file, so
 * the mocks are reset before a test and the header is disposed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { icons } from '../../app/config/icons';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { registerTemplates } from '../template-inventory';
import { setUpApp } from '../test-app';
import { EmailHeaderEditView } from './email-header-edit-view';
import type { HeaderEditView } from './header-edit-view';
import { ProcessInboxHeaderEditView } from './process-inbox-header-edit-view';

const showConfirm = vi.fn();
const showActionSheet = vi.fn();
const onAction = vi.fn();
/**
 * Set by open. Each test has to open a header, because afterEach disposes it without a check.
 */
let header: HeaderEditView;

beforeEach(() => {
  // The shared mocks live as long as the file, so without this the calls of one test would count
  // in the next.
  vi.resetAllMocks();
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, {
    alert: { ...app.alert, dismissAlerts: vi.fn(), show: vi.fn() },
    config: { ...app.config, ui: { ...app.config.ui, icons } },
    dialogs: { showConfirm, showActionSheet },
    network: { type: 'wifi' },
    offlineEnabled: false,
  });
  Object.assign(app.lang, {
    // Returns the key followed by the inserted names, so a text shows both: "LBL_EDIT" with the
    // name "Accounts" becomes "LBL_EDIT Accounts". Plain labels such as "Claim" pass unchanged.
    get: (key: string, _module?: string, names: string[] = []) => [key, ...names].join(' '),
    getModuleName: (module: string) => module,
  });
  Object.assign(app.controller, {
    layoutManager: { isDynamicLayoutLoaded: () => false },
    // The title of a process header names the module of this record, not the module in the
    // header's own context.
    getScreenContext: () => ({ data: { record: { _module: 'Accounts' } } }),
  });
});

afterEach(() => header.dispose());

/**
 * The header stays outside the document, so the tests search it through header.$ instead of the
 * page.
 */
function open(viewClass: new () => HeaderEditView, attributes: Attributes): void {
  const config = { save: true, cancel: true };
  header = app.view.createView({ name: viewClass, config, context: new Context(attributes) });
  header.on('component:action', ({ name }) => onAction(name));
  header.render();
}

const tap = (button: string) => header.$(`.header__btn--${button}`).trigger('click');

function openEmail(state: string) {
  const model = app.data.createBean('Emails', { state, name: 'Hello' });
  open(EmailHeaderEditView, { module: 'Emails', create: true, model });
  return model;
}

test('emails can only be sent with a connection', () => {
  const email = openEmail('Draft');
  // The connection is lost after rendering, so the header has to check it at the time of the tap.
  app.network.type = 'none';
  tap('save');
  expect(app.alert.show).toHaveBeenCalledWith('send_email_warning', expect.anything());
  // The refused email stays a draft and requests nothing, so the same email can be sent once the
  // connection is back.
  expect([email.get('state'), onAction.mock.calls]).toEqual(['Draft', []]);
  app.network.type = 'wifi';
  tap('save');
  expect([email.get('state'), onAction.mock.calls]).toEqual(['Ready', [['header:save:click']]]);
});

// Without decisions there is nothing to save. One decision takes the save button, and the caret
// offers nothing more. Of several, the first takes the button and the caret lists them all,
// including the first.
test.each([
  [[], '', []],
  [['Claim'], 'Claim', []],
  [['Approve', 'Reject'], 'Approve', ['Approve', 'Reject']],
])('the decisions %j give the save button "%s" and the menu %j', (names, save, menu) => {
  const onSelected = vi.fn();
  const caseActions = names.map((name) => ({ name, label: name, onSelected: () => onSelected(name) }));
  open(ProcessInboxHeaderEditView, { module: 'zulo_Inbox', caseActions });
  expect(header.$('.header-title').text()).toBe('LBL_EDIT Accounts');
  // Leaves out a button that is hidden itself or lies inside a hidden element.
  const getSaveLabel = () => header.$('.header__btn--save').not('.hide, .hide *').text();
  expect(getSaveLabel()).toBe('');
  const record = app.data.createBean('Accounts', { id: 'a1' });
  // The header starts to follow the record on this change and treats it as read, which brings the
  // save button out.
  header.context.set('recordModel', record);
  expect(getSaveLabel()).toBe(save);
  tap('save');
  // The save button runs the first decision directly; slice gives no expected call when there are
  // none.
  expect(onSelected.mock.calls).toEqual(names.slice(0, 1).map((name) => [name]));
  tap('caret');
  expect(showActionSheet.mock.calls.map(([labels]) => labels)).toEqual(menu.length ? [menu] : []);
});

// When the record changes, the header must stop listening to the former one. Otherwise a request
// for "a1" would disable the button while the user works on "a2".
test('the header of a process follows the current record of its screen', () => {
  const caseActions = [{ name: 'Claim', label: 'Claim', onSelected: vi.fn() }];
  open(ProcessInboxHeaderEditView, { module: 'zulo_Inbox', caseActions });
  const [first, second] = ['a1', 'a2'].map((id) => app.data.createBean('Accounts', { id }));
  header.context.set('recordModel', first);
  header.context.set('recordModel', second);
  const isDisabled = () => header.$('.header__btn--save').hasClass('disabled');
  first?.trigger('data:sync:start');
  expect(isDisabled()).toBe(false);
  second?.trigger('data:sync:start');
  expect(isDisabled()).toBe(true);
});
