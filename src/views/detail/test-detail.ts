/*
 * Builds the detail screen of an account for tests and plays the part of the server. The setup has
 * to run first, because it fills the global `app` with the stubs, metadata and components from
 * which the screen is then created. A test can stop before the first response, to see what is
 * shown while loading, or start from a loaded record. Later requests for the numbers of related
 * records are answered with the bodies built at the end.
 */
import { icons } from '../../app/config/icons';
import type { HttpError } from '../../framework/api/http-error';
import type { RequestCallbacks } from '../../framework/api/record-requests';
import { buildEndpointUrl } from '../../framework/api/urls';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { subpanelUtils } from '../../framework/records/relations/subpanels';
import { lastRequest } from '../../framework/records/test-app';
import { SwitchContainerView } from '../../ui/container/switch-container-view';
import { OverlayManager } from '../../ui/overlays/overlay-manager';
import { setUpLists } from '../list/test-list';
import { DetailView } from './detail-view';
import { RecordCardView } from './record-card-view';
import { RecordSummaryView } from './record-summary-view';
import { RelatedRecordsView } from './related-records-view';

/**
 * The values of a loaded record. `city` is in the response but not among the panel's fields below.
 */
const ACCOUNT = { id: 'a1', name: 'Harbour Bakery', city: 'Porto', employees: 12, phone: '+351 21' };
const FIELDS = [{ name: 'name' }, { name: 'phone', type: 'phone' }, { name: 'employees', type: 'int' }];

/** Sets up the app with the screen of an account that has contacts and calls. */
export function setUpDetail(): void {
  // This has to come first: the assignments below spread and extend the members of `app` as they
  // stand after it.
  setUpLists();
  Object.assign(app, {
    alert: { ...app.alert, dismiss() {} },
    api: {
      ...app.api,
      buildURL: (...place: [string, string]) => buildEndpointUrl('', ...place),
      toBulkUrl: (url: string) => url,
      // Takes the same path as single requests. `call` is looked up at the time of use, so a test
      // that replaces it later also catches the bulk requests.
      bulk: (data: unknown, callbacks: RequestCallbacks) => app.api.call('create', 'bulk', data, callbacks),
    },
    error: { ...app.error, isAccessError: ({ isGone }: HttpError) => isGone },
    lang: { ...app.lang, getModuleName: (module: string) => module },
    metadata: Object.assign(app.metadata, { fieldTypeMap: {} }),
    overlayManager: new OverlayManager(),
    router: { buildRoute: (...segments: string[]) => segments.join('/') },
    subpanelUtils,
    supportedFeatures: { bulkApi: true },
    tarvo: {
      ...app.tarvo,
      dashboards: { getDashboards: () => [] },
    },
  });
  Object.assign(app.controller.layoutManager, { invalidateLayouts() {} });
  Object.assign(app.config.fetchLimit, { bulkQueryRelatedRecords: 10 });
  Object.assign(app.config.ui, { icons });
  const { Accounts } = app.metadata.getModules();
  // The panel set on the next line names `phone`, so the module needs a definition of it. If there
  // were no Accounts module, these assignments would go to a throwaway object without an error.
  Object.assign(Accounts?.fields ?? {}, { phone: { name: 'phone', type: 'phone' } });
  Object.assign(Accounts?.views ?? {}, { detail: { meta: { panels: [{ fields: FIELDS }] } } });
  const components = [
    { context: { link: 'contacts' }, module: 'Contacts', label: 'Contacts', creatable: true },
    { context: { link: 'calls' }, module: 'Calls', label: 'Calls', creatable: true },
  ];
  Object.assign(Accounts ?? {}, { layouts: { subpanels: { meta: { components } } } });
  app.contextMetaManager.initializeContextMeta();
  // The type name is read from an instance, so one of each view is created just for that.
  for (const cmp of [DetailView, RecordCardView, RecordSummaryView, RelatedRecordsView]) {
    app.componentRegistry.registerComponent({ cmp, baseType: new cmp()._stringType });
  }
  app.componentRegistry.registerComponent({ cmp: SwitchContainerView, baseType: 'switch-container' });
}

/** Opens the screen at phone size before its first response, with the values that other screens already know. */
export function openRecord(known: Attributes = {}): DetailView {
  // The known values are in the model before the screen exists, so its first rendering can already
  // show them.
  const context = new Context({ module: 'Accounts', modelId: 'a1' }).prepare();
  context.get('model')?.set(known);
  const screen = app.view.createView({ name: DetailView, module: 'Accounts', context });
  // Replaces what an earlier test left in the document. The screen is attached before it is
  // rendered, so that it has a real size, 375 by 800 pixels, from the start.
  document.body.innerHTML = '<div id="tarvo" style="height: 800px; position: relative; width: 375px"></div>';
  document.body.firstElementChild?.append(screen.el);
  screen.render();
  screen.bindGlobalEvents();
  screen.onAfterShow();
  // Loading comes last. The helper below relies on the request sent here being the latest one.
  screen.loadData();
  return screen;
}

/**
 * Opens the screen and answers its request at once. Given values win over the defaults: {
 * employees: 3 } changes that number and keeps the name and the phone.
 */
export function openLoadedRecord(values: Attributes = {}): DetailView {
  const screen = openRecord();
  lastRequest().answer({ ...ACCOUNT, ...values });
  return screen;
}

/** The response to a request for numbers, with the given number of records for each group. */
export function toAnswers(...counts: number[]): object[] {
  // toAnswers(2, 0) gives two responses, the first with two records and the second with none. The
  // records of a response are one and the same empty object, so only their number means anything.
  return counts.map((length) => ({
    status: 200,
    contents: { records: Array(length).fill({}), next_offset: -1 },
  }));
}
