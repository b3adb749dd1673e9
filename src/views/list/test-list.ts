/*
 * Prepares the app, makes account records and opens a list in the page, for tests of list views.
 * setUpLists must run first, because it supplies the templates, fields and metadata for the list.
 * openList returns once a request is waiting, and answerPage or answerFromDevice then answers it.
 * Both take the last request, so a test has to answer one before it causes the next.
 */
import { range } from 'lodash-es';
import { expect, vi } from 'vitest';
import { SyncableViewsManager } from '../../app/errors/syncable-views-manager';
import { ActiveComponents } from '../../app/screens/active-components';
import { SettingsStore } from '../../app/stores/settings-store';
import { registerFields } from '../../fields/field-registrations';
import type { ServerNews } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import { ContextMetaManager } from '../../framework/records/context-meta';
import type { Attributes } from '../../framework/records/model';
import { lastRequest } from '../../framework/records/test-app';
import { ContextMenuView } from '../../ui/context-menu/context-menu-view';
import { registerTemplateHelpers } from '../../ui/template-helpers';
import { registerTemplates } from '../../ui/template-inventory';
import { setUpApp } from '../../ui/test-app';
import { configurableListFields } from './configurable-list-fields';
import { type InnerListOptions, InnerListView } from './inner-list-view';
import { listItemDataProviderRegistry } from './item-data/list-item-data-provider';

/** The fields of an account's item, in order: title, end, two below the title, end. */
const FIELDS = [
  { name: 'name', type: 'name' },
  { name: 'date_modified', type: 'datetimecombo' },
  { name: 'city', type: 'text' },
  { name: 'employees', type: 'int' },
  { name: 'status', type: 'enum', options: { New: 'Just met', Closed: 'Done' } },
];

/** Sets up the app for lists, with an account layout from the server's list view. */
export function setUpLists(): void {
  setUpApp();
  registerTemplates(app.template);
  registerTemplateHelpers();
  registerFields();
  // The spreads keep the rest of the config and controller that setUpApp has made. The other
  // entries replace a member of the app as a whole.
  Object.assign(app, {
    activeComponents: new ActiveComponents(),
    baseMetadata: {},
    config: {
      ...app.config,
      fetchLimit: { maxPageSize: 60, maxInfinitePageSize: 1000 },
      infiniteScrollEnabled: false,
      ui: { ...app.config.ui, icons: {}, numberOfAdditionalListFields: { defaultValue: 1, modules: {} } },
    },
    controller: {
      ...app.controller,
      getScreenContextRoot: () => '',
      layoutManager: { recordLayout: {} },
    },
    contextMetaManager: new ContextMetaManager(),
    dialogs: { showConfirm: vi.fn(async () => true), showActionSheet: vi.fn() },
    listItemDataProviders: listItemDataProviderRegistry,
    network: { type: 'wifi' },
    overlayManager: { show: vi.fn(), hide: vi.fn() },
    router: { buildRoute: (module: string, id: string) => `${module}/${id}` },
    listLayouts: configurableListFields,
    settingsStore: new SettingsStore(),
    syncAlertManager: { hideSyncAlert() {} },
    syncableViewsManager: new SyncableViewsManager(),
  });
  // The same fields serve twice: by name as the definitions of the module, and in order as the
  // panel of its list view.
  const { Accounts } = app.metadata.getModules();
  Object.assign(Accounts?.fields ?? {}, Object.fromEntries(FIELDS.map((field) => [field.name, field])));
  Object.assign(Accounts ?? {}, {
    views: { list: { meta: { panels: [{ fields: FIELDS.map((field) => ({ ...field, default: true })) }] } } },
  });
  Object.assign(app.metadata, { getConfig: () => ({}), getHash: () => '1' });
  app.componentRegistry.registerComponent({ baseType: 'context-menu', cmp: ContextMenuView });
  // From here on the metadata is complete, so whatever these calls read from it includes the
  // fields and the layout above.
  app.data.declareModels();
  app.contextMetaManager.initializeContextMeta();
  configurableListFields.onSyncComplete();
}

/**
 * Ids and names count up from first, so a second page can continue without duplicates:
 * makeAccounts(2, 60) gives a60 and a61. The other values are the same in each record, which lets
 * a test count rows by a text such as Porto. A count of 0 gives an empty page.
 */
export function makeAccounts(count: number, first = 0): Attributes[] {
  return range(first, first + count).map((number) => ({
    id: `a${number}`,
    name: `Account ${number}`,
    city: 'Porto',
    employees: 1200,
    status: 'New',
    date_modified: '2026-03-05T10:25:00',
  }));
}

/** A list of accounts at phone size, before its first response. */
export async function openList(options: InnerListOptions = {}): Promise<InnerListView> {
  const context = new Context({ module: 'Accounts' }).prepare();
  const list = app.view.createView({ ...options, name: InnerListView, module: 'Accounts', context });
  // Replaces the whole page, so no rows of an earlier test are left to be counted.
  document.body.innerHTML =
    '<div id="tarvo"><div class="pane" style="height: 600px; position: relative"></div></div>';
  // Attached before it renders, so the height of the pane already applies at that time.
  document.querySelector('.pane')?.append(list.el);
  list.render();
  list.loadData();
  // The load options may be determined asynchronously.
  await expect.poll(() => list.collection.getFetchRequest()).toBeTruthy();
  return list;
}

/** Answers the last request from the device. Returns a function that delivers the server's response. */
export function answerFromDevice(
  records: Attributes[],
  next_offset = -1,
): (news: ServerNews) => Promise<void> {
  // A placeholder for the type checker. The function given to a promise runs at once, so tell is
  // already the real resolve when the lines below use it.
  let tell = (_news: ServerNews) => {};
  const serverNews = new Promise<ServerNews>((resolve) => {
    tell = resolve;
  });
  // The promise is put on the request before the answer, so that it is there when the answer is
  // handled.
  Object.assign(lastRequest(), { serverNews }).answer({ records, next_offset });
  return async (news) => {
    // A promise settles once, so a second call would deliver nothing new.
    tell(news);
    // Callbacks of a promise run in the order they were added. Those added earlier have therefore
    // started when the caller goes on.
    await serverNews;
  };
}

/** Answers the last request with a page. -1 means that it is the last page. */
export function answerPage(records: Attributes[], next_offset: number = -1): void {
  lastRequest().answer({ records, next_offset });
}
