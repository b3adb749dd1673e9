import { filter, isEqual, map } from 'lodash-es';
import type { BulkAnswer, BulkPart } from '../../framework/api/bulk-queue';
import { buildBulkRequest, readBulkAnswers } from '../../framework/api/bulk-request';
import { app } from '../../framework/app';
import type { ComponentClass } from '../../framework/components/component-classes';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { versionCompare } from '../../framework/utils';
import { LatestLoad } from '../../framework/utils/latest-load';
import { membersOf } from '../../framework/utils/members';
import { logError } from '../logger';
import type { AsyncBucket } from '../stores/bucket';
import { getForecastModule } from '../utils/forecasts';
import { type DashletEntry, type DashletSettings, readDashlets } from './dashlet-entry';
import { type DashboardPlace, dashletTypes, getEffectiveType } from './dashlet-types';

declare module '../start-up/tarvo' {
  interface Tarvo {
    dashboards: DashboardsManager;
  }
}

/** A component class that shows dashlets. */
export type DashletClass = ComponentClass & {
  isDashlet: true;
  /** Icon key of the dashlet's tile. */
  iconKey?: string;
  prototype: { getTitle?(settings: DashletSettings): string };
};

interface DashboardFilter {
  /** Dashboards of the start page, or of records. */
  type?: 'home' | 'detail';
  module?: string;
}

/** Checks for a marker property, because the base class of dashlets is only loaded with their area. */
export function isDashletClass(cmp: ComponentClass): cmp is DashletClass {
  return Reflect.get(cmp, 'isDashlet') === true;
}

const HOME = 'Home';
/** Cache key for the calendar's days. They share a store with the dashlets' data. */
export const CALENDAR_KEY = 'calendar';
const CACHE_KEY = 'dashboards';

/** With these statuses the user has lost the dashboard. Any other failure may be temporary. */
const GONE = [403, 404];

/** Manages the user's dashboards. Fetches them after each sync and keeps the dashlets that the app can show. */
export class DashboardsManager {
  collection?: BeanCollection;
  #isStarted = false;
  readonly #fetch = new LatestLoad();
  readonly #customTypes = new Map<string, DashletClass>();

  // Lifecycle

  isStarted(): boolean {
    return this.#isStarted;
  }

  /** Shows the dashboards from the last fetch. */
  start(): void {
    this.#isStarted = true;
    this.collection = app.data.createBeanCollection('Dashboards', this.#getCached());
  }

  reset(): void {
    this.#isStarted = false;
    this.#fetch.drop();
  }

  /** Forgets the dashboards when the user signs out, including those still loading. */
  resetCollection(): void {
    this.#fetch.drop();
    this.collection?.reset();
  }

  // Dashboards

  /** Returns the dashboards in the server's order. */
  getDashboards({ type, module }: DashboardFilter = {}): TarvoBean[] {
    if (!this.#isStarted) return [];
    return (this.collection?.models ?? []).filter((dashboard) => {
      const owner = dashboard.get('dashboard_module');
      const fits = !type || (owner === HOME) === (type === 'home');
      return fits && (!module || owner === module);
    });
  }

  getDashboard(id?: string): TarvoBean | undefined {
    return id ? this.collection?.get(id) : undefined;
  }

  getDashboardDashlets(id?: string): DashletEntry[] {
    // `#keepShowable` has already checked the data in the collection.
    return (membersOf(this.getDashboard(id)?.get('metadata')).dashlets ?? []) as DashletEntry[];
  }

  getDashletConfig(dashboardId: string, dashletId: string): DashletEntry | undefined {
    return this.getDashboardDashlets(dashboardId).find(({ id }) => id === dashletId);
  }

  isDashletAvailable(dashboardId: string, dashletId: string): boolean {
    return this.getDashletConfig(dashboardId, dashletId) !== undefined;
  }

  /** Returns the title of a dashlet. */
  getDashletTitle(settings: DashletSettings): string {
    const { type = '', module, label = '' } = settings;
    const key = this.#customTypes.get(type)?.prototype.getTitle?.(settings) ?? label;
    const isAboutForecasts = type === 'bubblechart' && !module;
    const names = app.lang.getAppListStrings('moduleList');
    const values = type === 'dashablelist' ? { module: names[module ?? ''] ?? module } : settings;
    return app.lang.get(key, isAboutForecasts ? getForecastModule() : module, values);
  }

  // Fetching

  /** Fetches the dashboards of the start page and of every module that the user can see. */
  async fetchDashboards({ notifyIfChanged = false } = {}): Promise<void> {
    const dashboards = await this.#fetch.run(() => this.#read());
    if (!dashboards) return;
    const isChanged = !isEqual(map(this.#getCached(), getVersion).sort(), map(dashboards, getVersion).sort());
    app.cache.set(CACHE_KEY, dashboards);
    this.collection?.reset(dashboards, { silent: true });
    this.cleanUnusedDashletsCache().catch(logError);
    if (notifyIfChanged && isChanged) app.events.trigger('app:dashboards:changed');
  }

  /** Fetches the list first, then each dashboard by itself, because the list doesn't include the dashlets. */
  async #read(): Promise<Attributes[]> {
    const known = this.#getCached();
    const modules = [...app.metadata.getModuleNames({ filter: 'visible' }), HOME];
    const lists = await sendBulk(modules.map(buildListRequest));
    const found = modules.flatMap(
      (module, index) => readAnswer(lists[index]) ?? filter(known, { dashboard_module: module }),
    );
    const details = await sendBulk(found.map(buildReadRequest));
    const dashboards = found.flatMap(({ id }, index) => readAnswer(details[index]) ?? filter(known, { id }));
    return dashboards.flatMap((dashboard) => this.#keepShowable(dashboard));
  }

  /** Keeps the dashlets that the app can show. Drops the dashboard if none remain. */
  #keepShowable({ metadata, ...dashboard }: Attributes): Attributes[] {
    const module = String(dashboard.dashboard_module);
    const place = { module, isRecordDashboard: module !== HOME };
    const shown = new Map<string, DashletEntry>();
    // If several dashlets have the same id, the last one counts.
    for (const dashlet of readDashlets(metadata).reverse()) {
      if (!shown.has(dashlet.id) && this.canCreateDashlet(dashlet, place)) shown.set(dashlet.id, dashlet);
    }
    const dashlets = [...shown.values()].reverse();
    return dashlets.length ? [{ ...dashboard, metadata: { dashlets, components: null } }] : [];
  }

  // Dashlets

  canCreateDashlet(dashlet: DashletEntry, place: DashboardPlace): boolean {
    const type = getEffectiveType(dashlet.view);
    const { canShow } = dashletTypes[type] ?? {};
    if (!this.isDashletSupported(dashlet, place)) return false;
    return this.#customTypes.has(type) || !canShow || canShow(dashlet, place);
  }

  /** Whether the server has the dashlet's type and module. The user may still lack the rights for it. */
  isDashletSupported({ view, context }: DashletEntry, place: Pick<DashboardPlace, 'module'>): boolean {
    const type = getEffectiveType(view);
    if (type === 'activitystream-dashlet' && place.module === 'Emails') return false;
    const module = context?.module ?? view.module;
    const hasModule = !module || dashletTypes[type]?.isModuleAgnostic || app.metadata.getModule(module);
    const { minServerVersion } = app.config.dashboards.dashlets[type] ?? {};
    const isSince = minServerVersion && versionCompare(app.serverInfo.version, minServerVersion, '>=');
    return Boolean(hasModule && (this.#customTypes.has(type) || isSince));
  }

  /** Registers an extension's class for a type of dashlet. */
  registerDashlet(type: string, dashletClass: DashletClass): void {
    this.#customTypes.set(type, dashletClass);
    app.componentRegistry.registerComponent({ cmp: dashletClass, baseType: type });
    // The dashboards were read before this type was known.
    if (this.#isStarted) this.fetchDashboards().catch(logError);
  }

  getDashletTypeRegistry(): ReadonlyMap<string, DashletClass> {
    return this.#customTypes;
  }

  /** Resets the start screen if it no longer exists. */
  verifyDefaultView(): void {
    const [view, dashboardId, dashletId] = app.loginManager.getSetting('default_view')?.split(':') ?? [];
    if (view !== 'Dashboards' || !dashboardId) return;
    const exists = dashletId
      ? this.isDashletAvailable(dashboardId, dashletId)
      : this.getDashboard(dashboardId) !== undefined;
    if (!exists) app.loginManager.removeSetting('default_view');
  }

  // Data kept on the device

  #getCached(): Attributes[] {
    const cached = app.cache.get(CACHE_KEY);
    return Array.isArray(cached) ? cached : [];
  }

  cleanDashboardsCache(): void {
    this.#fetch.drop();
    app.cache.cut(CACHE_KEY);
  }

  /** Cache for the data of dashlets, by dashlet id, and for the calendar's days. */
  get cacheDashletStore(): AsyncBucket | undefined {
    return app.tarvo.stores.dashlets;
  }

  async cleanDashletsCache(): Promise<void> {
    await this.cacheDashletStore?.cutAll();
  }

  /** Deletes cached data of dashlets that are no longer on any dashboard. */
  async cleanUnusedDashletsCache(): Promise<void> {
    const store = this.cacheDashletStore;
    if (!store) return;
    const stored = Object.keys(await store.getAll());
    const dashlets = this.getDashboards().flatMap(({ id }) => map(this.getDashboardDashlets(id), 'id'));
    const used = new Set([CALENDAR_KEY, ...dashlets]);
    await Promise.all(stored.filter((id) => !used.has(id)).map((id) => store.cut(id)));
  }
}

const getVersion = ({ id, date_modified }: Attributes) => `${id} ${date_modified}`;

async function sendBulk(requests: BulkPart[]): Promise<BulkAnswer[]> {
  return readBulkAnswers(await app.api.callAsync('create', app.api.buildURL('bulk'), { requests }));
}

function buildListRequest(module: string): BulkPart {
  const isForRecords = module === HOME ? [] : [{ view_name: 'record' }];
  const shared = app.supportedFeatures.shareableDashboards && {
    $or: [{ $favorite: '' }, { default_dashboard: 1 }],
  };
  const conditions = [...isForRecords, { ...shared, dashboard_module: module }];
  return buildBulkRequest({ module: 'Dashboards', params: { filter: conditions }, limit: -1 });
}

function buildReadRequest({ id }: Attributes): BulkPart {
  return buildBulkRequest({ module: 'Dashboards', attributes: { id } });
}

/** Reads the dashboards from one part of a bulk response. Returns nothing if that request failed. */
function readAnswer({ status = 0, contents }: BulkAnswer = { contents: null }): Attributes[] | undefined {
  const answer = membersOf(contents);
  if (status !== 200) return GONE.includes(status) ? [] : undefined;
  if (Array.isArray(answer.records)) return answer.records;
  return answer.metadata ? [answer] : [];
}
