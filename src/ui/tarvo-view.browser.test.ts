import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../framework/app';
import type { ViewField, ViewMetadata } from '../framework/metadata/metadata-types';
import { Context } from '../framework/records/context';
import type { ActionHandlers } from './component-actions';
import { SyncView } from './sync-view';
import { TarvoView, type TarvoViewOptions } from './tarvo-view';
import { setUpApp } from './test-app';

class Edit extends TarvoView {
  override _stringType = 'edit';
}
class TaskEdit extends Edit {}

beforeEach(() => {
  setUpApp({ base: '{{#if meta}}{{field this}}{{/if}}', 'f.base.base': '{{name}}' });
  app.componentRegistry.registerComponent({ cmp: Edit, baseType: 'edit' });
});

function openView<View extends TarvoView>(viewClass: new () => View, options: TarvoViewOptions = {}): View {
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  const { name, type, ...others } = options;
  return app.view.createView<TarvoView>({ context, ...others, name: viewClass }) as View;
}

function toMeta(...fields: (string | ViewField)[]): ViewMetadata {
  return { panels: [{ fields }] };
}

test('a view created from its class uses its own type name to find its metadata', () => {
  const getView = vi.fn(() => toMeta('name'));
  Object.assign(app.metadata, { getView });
  const view = openView(Edit);
  expect([view.name, view.type, view.action]).toEqual(['edit', 'edit', 'edit']);
  expect(getView).toHaveBeenCalledWith('Accounts', 'edit');
});

test("an option that the view's class doesn't know doesn't compile", () => {
  // @ts-expect-error: it is called "korvelLogicEnabled".
  const view = app.view.createView({ name: Edit, korvelLogicEnabeld: false });
  expect(view.plugins).toEqual(['KorvelLogic']);
});

test.each<[typeof TarvoView, boolean | null | undefined, unknown[]]>([
  [Edit, undefined, ['KorvelLogic']],
  [TaskEdit, true, ['KorvelLogic']],
  [Edit, null, []],
  [TarvoView, undefined, []],
])(
  "applies the server's rules for fields in %o with the option %s: %j",
  (viewClass, korvelLogicEnabled, plugins) => {
    expect(openView(viewClass, { korvelLogicEnabled }).plugins ?? []).toEqual(plugins);
  },
);

test.each<[string, string | undefined, string[]]>([
  ['the fields of the metadata', 'Lost', ['name']],
  ['the fields for the current value', 'New', ['status']],
  ['the default fields when the view for the value has no panel', 'Old', ['name']],
])('shows %s', (_which, status, expected) => {
  const getDropdownViews = () => ({
    missing: { New: { meta: toMeta('email') } },
    status: { New: { meta: toMeta('status') }, Old: { meta: { panels: [] } } },
  });
  Object.assign(app.metadata, { getDropdownViews });
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  context.get('model')?.set({ status });
  const view = openView(Edit, { context, meta: toMeta('name') });
  expect(view.displayFields.map(({ name }) => name)).toEqual(expected);
});

test("loads the shown fields, the module's required fields and their dependencies, each once", () => {
  const module = { ...app.metadata.getModule('Accounts'), basicFields: ['id', 'date_modified', 'name'] };
  Object.assign(app.metadata, {
    getModule: (_module: string, part?: 'fields') => (part ? module[part] : module),
  });
  const view = openView(Edit, {
    meta: toMeta({ name: 'status', related_fields: ['status_kind'] }, 'name', 'unknown'),
    initOptions: { populateListFields: ['email', 'nowhere'] },
  });
  expect(view.getFullFieldList()).toEqual(['status', 'name', 'unknown', 'id', 'date_modified', 'email']);
  expect(view.context.get('fields')).toEqual(['id', 'date_modified', 'email', 'status_kind', 'name']);
});

test('runs a handler from the opener for each view, until one call uses it up', async () => {
  const first = openView(TarvoView);
  const onAfterShow = vi.fn((view: TarvoView) => Promise.resolve(view === first));
  const data = { onAfterShow };
  const [second, third] = [openView(TarvoView, { data }), openView(TarvoView, { data })];
  first.options.data = data;
  for (const view of [second, first, third]) {
    view.onAfterShow();
    await Promise.resolve();
  }
  expect(onAfterShow.mock.calls).toEqual([[second], [first]]);
});

test('gets app events only while it is visible', () => {
  const onSync = vi.fn();
  const view = openView(TarvoView, { globalEvents: { 'app:sync': onSync } });
  app.events.trigger('app:sync');
  view.bindGlobalEvents();
  view.bindGlobalEvents();
  app.events.trigger('app:sync');
  view.unbindGlobalEvents();
  app.events.trigger('app:sync');
  expect(onSync).toHaveBeenCalledTimes(1);
});

test('accepts a plain map of app events, which can name its methods', () => {
  const onSync = vi.fn();
  const view = Object.assign(openView(TarvoView), { globalEvents: { 'app:sync': 'onSync' }, onSync });
  view.bindGlobalEvents();
  app.events.trigger('app:sync');
  expect(onSync).toHaveBeenCalledTimes(1);
});

test.each<[href: string, navigated: string[], opened: string[]]>([
  ['#Accounts/a1', ['#Accounts/a1'], []],
  ['tel:+4912345', [], ['tel:+4912345']],
  ['https://shop.example/?a=1', [], ['https://shop.example/?a=1']],
  ['page.html', [], []],
  ['javascript:void(0)', [], []],
])('a tap on a link to %s', (href, navigated, opened) => {
  const view = openView(TarvoView);
  view.$el.append('<a><b>link</b></a>').find('a').attr('href', href);
  let isDone = false;
  view.$el.on('click', (event) => {
    isDone = event.isDefaultPrevented();
    event.preventDefault();
  });
  view.$('b').trigger('click');
  expect(vi.mocked(app.controller.navigate).mock.calls.map(([address]) => address)).toEqual(navigated);
  expect(vi.mocked(app.deviceServices.openUrl).mock.calls.map(([address]) => address)).toEqual(opened);
  expect(isDone).toBe(opened.length > 0);
});

test('calls the method named after an action, and passes the action on when there is none', () => {
  class Listening extends TarvoView implements ActionHandlers {
    onEditViewSave(options: unknown): unknown {
      return options;
    }
  }
  expect(openView(Listening).handleComponentAction('onEditViewSave', 'a1')).toBe('a1');
  expect(openView(TarvoView).handleComponentAction('onEditViewSave', 'a1')).toBe(false);
});

test('views that sync with each other are registered from their start to their end', () => {
  const known = new Set<TarvoView>();
  Object.assign(app, {
    syncableViewsManager: {
      registerView: (view: TarvoView) => known.add(view),
      unregisterView: (view: TarvoView) => known.delete(view),
    },
  });
  const view = openView(SyncView);
  expect([...known]).toEqual([view]);
  view.dispose();
  expect(known.size).toBe(0);
});
