import { logError } from '../../../app/logger';
import { calendar } from '../../../app/utils/calendar';
import { isOnline } from '../../../app/utils/connection';
import { HttpError } from '../../../framework/api/http-error';
import { app } from '../../../framework/app';
import { LatestLoad } from '../../../framework/utils/latest-load';
import { versionCompare } from '../../../framework/utils/versions';
import type { ActivitiesByPeriod, DateFields } from './calendar-activity';
import type { CalendarBackEnd } from './calendar-back-end';
import { calculateDateRange, type PeriodRequest } from './date-range';
import { KeptDays } from './kept-days';
import { LegacyCalendarProvider } from './legacy-calendar-provider';
import { RequestTracker } from './request-tracker';
import { ServerCalendarProvider } from './server-calendar-provider';

declare module '../../../framework/app' {
  interface Services {
    /** Comes with the calendar. */
    calendarDataProvider?: CalendarDataProvider;
  }
}

declare module '../../../framework/event-hub' {
  interface AppEvents {
    /** Days have come from the server, or from what the device has kept of them. */
    'calendar:loaded': [from: 'server' | 'device'];
  }
}

/** The first version of the server's interface that has calendars. */
const WITH_CALENDARS = '11_14';

/** Where the calendar's screens get everything from, whatever the server can do. */
export class CalendarDataProvider {
  /** The modules that the calendar can show to this user ... */
  availableModules: string[] = [];
  /** ... and those that the user wants to see. */
  listModules: string[] = [];
  readonly #requests = new RequestTracker();
  readonly #start = new LatestLoad();
  readonly #keptDays = new KeptDays();
  #backEnd?: CalendarBackEnd;

  get isInitialized(): boolean {
    return this.#backEnd !== undefined;
  }

  /** The calendars to choose from, where the server has such. */
  get calendars(): ServerCalendarProvider | undefined {
    return this.#backEnd instanceof ServerCalendarProvider ? this.#backEnd : undefined;
  }

  /** Gets ready for the user who has signed in. A failure leaves the provider as it was; the next call tries again. */
  async initialize(): Promise<void> {
    if (this.isInitialized) return;
    const hasCalendars = versionCompare(app.loginManager.getRestVersion(), WITH_CALENDARS, '>=');
    const BackEnd = hasCalendars ? ServerCalendarProvider : LegacyCalendarProvider;
    try {
      const ready = await this.#start.run(async () => {
        const backEnd = new BackEnd(this.#requests);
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

  /** Takes what the user has chosen in the settings. */
  applyUserConfiguration(): void {
    this.#backEnd?.applyConfiguration();
    const candidates = this.#backEnd?.getCandidateModules() ?? [];
    this.availableModules = candidates.filter(
      (module) => app.metadata.getModule(module) && app.acl.hasAccess('list', module),
    );
    this.listModules = this.availableModules.filter(isSwitchedOn);
  }

  /** The user signs out: nothing that still comes is for the next one. */
  reset(): void {
    this.#start.drop();
    this.abortActiveRequests();
    this.#backEnd = undefined;
    this.#keptDays.forget();
    this.applyUserConfiguration();
  }

  /** True when something was being loaded. */
  abortActiveRequests(): boolean {
    return this.#requests.abortAll();
  }

  getDateFieldsNames(module: string): DateFields | undefined {
    return this.#backEnd?.getDateFieldsNames(module);
  }

  /** What takes place in the period, as far as the search text is found in it. */
  async loadActivities(request: PeriodRequest, query = ''): Promise<ActivitiesByPeriod> {
    const period = calculateDateRange(request, calendar.getWeekStart());
    const text = query.trim();
    const load = async () => this.#backEnd?.loadActivities(period, this.listModules, text);
    const loaded = isOnline() ? await load().catch(endUnlessUnreachable) : undefined;
    app.events.trigger('calendar:loaded', loaded ? 'server' : 'device');
    if (!loaded) return this.#keptDays.recall(period, text);
    const { moduleRecords, missingModules = [] } = loaded;
    if (!text && !missingModules.length) {
      this.#keptDays
        .keep({ ...period, moduleRecords })
        .catch((error) => logError('Days were not kept', error));
    }
    if (missingModules.length) {
      const modules = missingModules.map((module) => app.lang.getModuleName(module, { plural: true }));
      const names = { modules: modules.join(', ') };
      const messages = app.lang.get('LBL_MOBILE_CALENDAR_INCOMPLETE', undefined, names);
      app.alert.show('calendar_incomplete', { level: 'warning', messages, autoClose: true });
    }
    return { ...period, moduleRecords };
  }
}

function isSwitchedOn(module: string): boolean {
  const value = app.settingsStore.getSetting({ store: 'calendar', name: `module:${module}` });
  return value === undefined || Boolean(value);
}

/** A server that can't be reached leaves what is known. Any other failure is for the user to hear. */
function endUnlessUnreachable(error: unknown): undefined {
  const isUnreachable = error instanceof HttpError && !error.status && error.textStatus !== 'abort';
  if (!isUnreachable) throw error;
}
