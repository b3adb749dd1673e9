import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { icons } from '../../app/config/icons';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { ProcessInboxHeaderEditView } from './process-inbox-header-edit-view';

const showConfirm = vi.fn();
const showActionSheet = vi.fn();
let header: ProcessInboxHeaderEditView;

beforeEach(() => {
  vi.resetAllMocks();
  setUpApp();
  registerTemplates(app.template);
  Object.assign(app, {
    alert: { ...app.alert, dismissAlerts: vi.fn(), show: vi.fn() },
    config: { ...app.config, ui: { ...app.config.ui, icons } },
    dialogs: { showConfirm, showActionSheet },
    offlineEnabled: false,
  });
  Object.assign(app.lang, {
    get: (key: string, _module?: string, names: string[] = []) => [key, ...names].join(' '),
    getModuleName: (module: string) => module,
  });
  Object.assign(app.controller, {
    layoutManager: { isDynamicLayoutLoaded: () => false },
    getScreenContext: () => ({ data: { record: { _module: 'Accounts' } } }),
  });
});

afterEach(() => header.dispose());

function open(caseActions: object[]): void {
  const config = { save: true, cancel: true };
  const context = new Context({ module: 'zulo_Inbox', caseActions });
  header = app.view.createView({ name: ProcessInboxHeaderEditView, config, context });
  header.render();
}

const tap = (button: string) => header.$(`.header__btn--${button}`).trigger('click');

test.each([
  [[], '', []],
  [['Claim'], 'Claim', []],
  [['Approve', 'Reject'], 'Approve', ['Approve', 'Reject']],
])('the decisions %j give the save button "%s" and the menu %j', (names, save, menu) => {
  const onSelected = vi.fn();
  const caseActions = names.map((name) => ({ name, label: name, onSelected: () => onSelected(name) }));
  open(caseActions);
  expect(header.$('.header-title').text()).toBe('LBL_EDIT Accounts');
  const getSaveLabel = () => header.$('.header__btn--save').not('.hide, .hide *').text();
  expect(getSaveLabel()).toBe('');
  const record = app.data.createBean('Accounts', { id: 'a1' });
  header.context.set('recordModel', record);
  expect(getSaveLabel()).toBe(save);
  tap('save');
  expect(onSelected.mock.calls).toEqual(names.slice(0, 1).map((name) => [name]));
  tap('caret');
  expect(showActionSheet.mock.calls.map(([labels]) => labels)).toEqual(menu.length ? [menu] : []);
});

test('the header of a process follows the current record of its screen', () => {
  const caseActions = [{ name: 'Claim', label: 'Claim', onSelected: vi.fn() }];
  open(caseActions);
  const [first, second] = ['a1', 'a2'].map((id) => app.data.createBean('Accounts', { id }));
  header.context.set('recordModel', first);
  header.context.set('recordModel', second);
  const isDisabled = () => header.$('.header__btn--save').hasClass('disabled');
  first?.trigger('data:sync:start');
  expect(isDisabled()).toBe(false);
  second?.trigger('data:sync:start');
  expect(isDisabled()).toBe(true);
});
