import type { ConfigType } from 'dayjs';
import { groupBy, mapValues, partition, pickBy } from 'lodash-es';
import { logError } from '../../../app/logger';
import { calendar } from '../../../app/utils/calendar';
import { isOnline } from '../../../app/utils/connection';
import { app } from '../../../framework/app';
import { isKnown } from '../../../framework/records/known-values';
import { TarvoBean } from '../../../framework/records/tarvo-bean';
import { LatestLoad } from '../../../framework/utils/latest-load';
import { versionCompare } from '../../../framework/utils/versions';
import { isForSeries, SyncActions } from '../../../offline/sql/log-row';
import {
  type ActivitiesByPeriod,
  type ActivityChange,
  changeActivity,
  type DateFields,
  isFoundBy,
  isSameActivity,
  type Period,
} from './calendar-activity';
import type { CalendarBackEnd, LoadedActivities } from './calendar-back-end';
import { calculateDateRange, type PeriodRequest } from './date-range';
import { isWithin, KeptDays } from './kept-days';
import { LegacyCalendarProvider } from './legacy-calendar-provider';
import { type OwnVersion, readUnsent, readVersions } from './own-versions';
import { RequestTracker } from './request-tracker';
import { ServerCalendarProvider } from './server-calendar-provider';
import { endUnlessUnreachable } from './unreachable-server';

declare module '../../../framework/app' {
  interface Services {
    /** Set when the calendar's code is loaded. */
    calendarDataProvider?: CalendarDataProvider;
  }
}

declare module '../../../framework/event-hub' {
  interface AppEvents {
    /** Days were loaded from the server, or from the device's copy. */
    'calendar:loaded': [from: 'server' | 'device'];
  }
}

interface PeriodOptions {
  /** The number of days, weeks or months. */
  count?: number;
  /** A text to search for. */
  query?: string;
}

/** The first API version with calendars. */
const WITH_CALENDARS = '11_14';

/** Provides the data for all calendar screens, independent of the server's version. */
export class CalendarDataProvider {
  /** The modules that this user can see in the calendar ... */
  availableModules: string[] = [];
  /** ... and those that the user has switched on. */
  listModules: string[] = [];
  readonly #requests = new RequestTracker();
  readonly #start = new LatestLoad();
  readonly #keptDays = new KeptDays();
  /** Ends when the kept days have all changes. */
  #keeping: Promise<unknown> = Promise.resolve();
  #backEnd?: CalendarBackEnd;

  constructor() {
    app.events.on('data:sync:success', (method, record, { relate, params }) => {
      const isDeleted = method === 'delete';
      // An unlinked record still exists.
      if (method === 'read' || (isDeleted && relate)) return;
      if (!(record instanceof TarvoBean)) return;
      this.#follow(this.#keepChange({ record, isDeleted }));
      const isNewSeries = method === 'create' && record.get('repeat_type');
      // Without a connection, only the first event changes for now.
      if (isOnline() && (params?.all_recurrences || isNewSeries)) this.#forgetDays();
    });
    app.events.on('offline:tx:success', ({ tx }) => {
      const { _tx_bean_module: module, _tx_bean_id: id, _tx_action: action } = tx;
      if (isForSeries(tx)) this.#forgetDays();
      else this.#follow(this.#keepStored(module, id, action === SyncActions.DELETE));
    });
    // The user may just have seen in the record that a colleague has moved it.
    app.events.on('offline:data:updated', ({ module, id, action }) => {
      if (module && id) this.#follow(this.#keepStored(module, id, action === 'delete'));
    });
  }

  get isInitialized(): boolean {
    return this.#backEnd !== undefined;
  }

  /** The provider of calendars, if the server supports them. */
  get calendars(): ServerCalendarProvider | undefined {
    return this.#backEnd instanceof ServerCalendarProvider ? this.#backEnd : undefined;
  }

  /** Prepares the provider for the signed-in user. After an error it stays unchanged, and the next call tries again. */
  async initialize(): Promise<void> {
    if (this.isInitialized) return;
    try {
      const ready = await this.#start.run(async () => {
        const backEnd = this.#createBackEnd();
        await backEnd.loadConfiguration();
        return backEnd;
      });
      if (!ready) return;
      this.#backEnd = ready;
      this.applyUserConfiguration();
    } catch (error) {
      logError('Failed to initialize the calendar', error);
    }
  }

  #createBackEnd(): CalendarBackEnd {
    const hasCalendars = versionCompare(app.loginManager.getRestVersion(), WITH_CALENDARS, '>=');
    return new (hasCalendars ? ServerCalendarProvider : LegacyCalendarProvider)(this.#requests);
  }

  /** Applies the user's calendar settings. */
  applyUserConfiguration(): void {
    this.#backEnd?.applyConfiguration();
    this.availableModules = this.#backEnd?.getCandidateModules().filter(isAvailable) ?? [];
    this.listModules = this.availableModules.filter(isSwitchedOn);
  }

  /** The user has chosen what the calendar shows. */
  applyChoice(): void {
    this.applyUserConfiguration();
    this.#forgetDays();
  }

  /** Runs when the user signs out: late responses must not reach the next user. */
  reset(): void {
    this.#start.drop();
    this.abortActiveRequests();
    this.#backEnd = undefined;
    this.#keptDays.forget();
    this.applyUserConfiguration();
  }

  /** Returns true if a request was canceled. */
  abortActiveRequests(): boolean {
    return this.#requests.abortAll();
  }

  getDateFieldsNames(module: string): DateFields | undefined {
    return this.#backEnd?.getDateFieldsNames(module);
  }

  /** Loads the activities of a period that match the search text. */
  async loadActivities(request: PeriodRequest, query = ''): Promise<ActivitiesByPeriod> {
    const period = calculateDateRange(request, calendar.getWeekStart());
    const text = query.trim();
    const load = async () => this.#backEnd?.loadActivities(period, this.listModules, text);
    const loaded = isOnline() ? await load().catch(endUnlessUnreachable) : undefined;
    app.events.trigger('calendar:loaded', loaded ? 'server' : 'device');
    if (!loaded) {
      await this.#keeping;
      return this.#addUnsent(await this.#keptDays.recall(period, text), text);
    }
    const { moduleRecords, missingModules = [] } = loaded;
    if (!text) this.#keep(period, loaded);
    if (missingModules.length) {
      const modules = missingModules.map((module) => app.lang.getModuleName(module, { plural: true }));
      const names = { modules: modules.join(', ') };
      const messages = app.lang.get('LBL_MOBILE_CALENDAR_INCOMPLETE', undefined, names);
      app.alert.show('calendar_incomplete', { level: 'warning', messages, autoClose: true });
    }
    return this.#addUnsent({ ...period, moduleRecords }, text);
  }

  /** Shows the activities as the user has left them, also while the server doesn't have all of that. */
  async #addUnsent(loaded: ActivitiesByPeriod, text: string): Promise<ActivitiesByPeriod> {
    const versions = await readUnsent(this.listModules);
    if (!versions.length) return loaded;
    let activities = Object.values(loaded.moduleRecords).flat();
    for (const version of versions) {
      const change = this.#describeChange(version);
      if (!change) continue;
      const [[former], others] = partition(activities, isSameActivity(change));
      const activity = changeActivity(former ?? (await this.#keptDays.find(change)), change);
      const isShown = activity && isWithin(loaded, activity) && isFoundBy(text)(activity);
      activities = isShown ? [...others, activity] : others;
    }
    return { ...loaded, moduleRecords: groupBy(activities, '_module') };
  }

  #keep(period: Period, { moduleRecords, missingModules = [] }: LoadedActivities): void {
    if (missingModules.length) return;
    this.#keptDays.keep({ ...period, moduleRecords }).catch((error) => logError('Days were not kept', error));
  }

  /**
   * The server has changed the other events of a series along with the one that the device knows, or the user has chosen other
   * calendars. Without a connection, the days are unknown until the calendar has shown them again.
   */
  #forgetDays(): void {
    this.#follow(this.#keptDays.clear());
  }

  /**
   * Without a connection, the calendar shows what the user has added, moved or deleted since the last load. What still waits is
   * added whenever days are shown, because the user can undo it.
   */
  async #keepChange(version: OwnVersion): Promise<void> {
    const change = this.#describeChange(version);
    if (!change) return;
    const unsent = await readUnsent([change._module]);
    if (unsent.some(({ record }) => record.id === change.id)) return;
    await this.#keptDays.change(change);
  }

  #follow(change: Promise<void>): void {
    const former = this.#keeping;
    const kept = change.catch((error) => logError('A change was not kept', error));
    this.#keeping = kept.then(() => former);
  }

  /** Takes over what the device has of a record since the server has answered. */
  async #keepStored(module: string, id: string, isDeleted: boolean): Promise<void> {
    const versions = isDeleted
      ? [{ record: app.data.createBean(module, { id }), isDeleted }]
      : await readVersions(module, [id]);
    for (const version of versions) await this.#keepChange(version);
  }

  /**
   * Some lists only know a part of the record. Before the user opens the calendar, the device's settings tell what it will show.
   */
  #describeChange({ record, isDeleted }: OwnVersion): ActivityChange | undefined {
    const { id, module = '', attributes } = record;
    const backEnd = this.#backEnd ?? this.#createBackEnd();
    if (!this.isInitialized) backEnd.applyConfiguration();
    const fields = backEnd.getDateFieldsNames(module);
    const isShown =
      backEnd.getCandidateModules().includes(module) && isAvailable(module) && isSwitchedOn(module);
    if (!id || !fields || !isShown) return undefined;
    const { dateStartField: date_start, dateEndField: date_end } = fields;
    const known = pickBy({ name: 'name', date_start, date_end }, (name) => isKnown(record, name));
    const values = mapValues(known, (name) => String(attributes[name] ?? ''));
    const noTimes = isDeleted && { date_start: '', date_end: '' };
    const isOwn = !isDeleted && attributes.assigned_user_id === app.user.id && backEnd.showsOwn(module);
    return { id: String(id), _module: module, ...values, ...noTimes, isOwn };
  }

  // For extensions

  /** Loads the activities of one or more days, starting with the date. */
  loadActivitiesByDay(date: ConfigType, options?: PeriodOptions): Promise<ActivitiesByPeriod> {
    return this.loadActivities({ ...options, interval: 'day', startDate: date }, options?.query);
  }

  /** Starts with the week that contains the date. */
  loadActivitiesByWeek(date: ConfigType, options?: PeriodOptions): Promise<ActivitiesByPeriod> {
    return this.loadActivities({ ...options, interval: 'week', startDate: date }, options?.query);
  }

  /** Starts with the month that contains the date. */
  loadActivitiesByMonth(date: ConfigType, options?: PeriodOptions): Promise<ActivitiesByPeriod> {
    return this.loadActivities({ ...options, interval: 'month', startDate: date }, options?.query);
  }
}

function isAvailable(module: string): boolean {
  return Boolean(app.metadata.getModule(module)) && app.acl.hasAccess('list', module);
}

function isSwitchedOn(module: string): boolean {
  const value = app.settingsStore.getSetting({ store: 'calendar', name: `module:${module}` });
  return value === undefined || Boolean(value);
}
