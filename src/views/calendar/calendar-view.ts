import type { EventHandler } from 'backbone';
import dayjs, { type Dayjs } from 'dayjs';
import { debounce, isEmpty } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { HeaderConfig } from '../../app/screens/header-config';
import { isOnline } from '../../app/utils/connection';
import { toStoredDate } from '../../fields/date/date-text';
import { app } from '../../framework/app';
import type { GlobalEvents } from '../../framework/components/component';
import type { DomEvents } from '../../framework/components/element-owner';
import { getTimeZone } from '../../framework/format/time-zones';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { ActionsBarView } from '../../ui/header/actions-bar-view';
import type { TarvoView } from '../../ui/tarvo-view';
import { CalendarListView } from './agenda/calendar-list-view';
import { CalendarToolbarView } from './calendar-toolbar-view';
import { CalendarDayView } from './day/calendar-day-view';
import { CalendarDatePickerView, DisplayMode } from './picker/calendar-date-picker-view';
import { type CalendarSettingChanges, CalendarSettingsView } from './settings/calendar-settings-view';

interface IntervalChange {
  first: number;
  active: number;
  isManualScroll: boolean;
}

const ALERT = 'calendar_init';

/** The calendar: the agenda or a single day, with a toolbar and a date picker above. */
export class CalendarView extends ContainerView {
  override _stringType = 'calendar';
  override template = 'calendar';
  override className = 'calendar';
  readonly menuType = 'calendar';
  /** True for the agenda, false for a single day. */
  isListVisible = true;
  isDatePickerExpanded = false;
  hasFailed = false;
  failureTitle = '';
  failureText = '';
  /** The day on which the calendar was last loaded. */
  #loadedOn?: number;
  /** The time zone of the days that the calendar's parts show. */
  #timeZone = getTimeZone();

  override initialize(options: ContainerViewOptions): void {
    super.initialize(options);
    if (!this.isReady) this.#prepare();
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .calendar__retry': this.#retry, ...own });
  }

  override globalEvents(): GlobalEvents {
    return {
      ...super.globalEvents(),
      'network:changed': this.#onNetworkChange,
      'offline:tx:delete': this.#refreshSoon,
      'calendar:loaded': (from) => this.$('.calendar__offline').toggleClass('hide', from === 'server'),
    };
  }

  /** Changes no longer wait: the server has them now, or they are gone, because somebody else has deleted the activity. */
  readonly #refreshSoon = debounce(() => {
    if (!this.disposed) this.loadData();
  }, 250);

  /** Without a connection, the visible days become outdated. Refresh when it returns. */
  #onNetworkChange(): void {
    if (!isOnline()) this.$('.calendar__offline').removeClass('hide');
    else if (this.isReady) this.loadData();
    else this.#retry();
  }

  // Its parts

  /** The server's calendar configuration is loaded. */
  get isReady(): boolean {
    return Boolean(app.calendarDataProvider?.isInitialized);
  }

  /** If the configuration can't be loaded, only a notice is shown. */
  async #prepare(): Promise<void> {
    app.alert.show(ALERT, {
      level: 'load',
      messages: app.lang.get('LBL_LOADING'),
      closeable: false,
      autoClose: false,
    });
    await app.calendarDataProvider?.initialize();
    app.alert.dismiss(ALERT);
    if (this.disposed) return;
    this.hasFailed = !this.isReady;
    if (this.hasFailed) this.#explainFailure();
    else this.initViewDefs(this.options);
    if (!this._rendered) return;
    this.render();
    if (this.hasFailed) return;
    this.onAfterShow();
    await this.loadData();
  }

  /** Does nothing while an attempt is running. */
  #retry(): void {
    if (!this.hasFailed) return;
    this.hasFailed = false;
    this.#prepare();
  }

  #explainFailure(): void {
    const text = takeFailureText();
    const isReachable = isOnline();
    this.failureTitle = isReachable
      ? 'LBL_MOBILE_CALENDAR_INITIALIZATION_ERROR'
      : 'LBL_MOBILE_CALENDAR_NEEDS_CONNECTION';
    this.failureText = isReachable ? text : '';
  }

  override getViewDefs(): ViewDefinition[] {
    if (!this.isReady) return [];
    const onItemFocus = (day: number) => this.#followAgenda(day);
    const onSearch = (notice: string) => this.$('.calendar__notice').text(notice);
    const actions = [
      { label: 'LBL_MOBILE_CALENDAR_TODAY', handler: () => this.#showToday() },
      { isSeparator: true },
      { icon: 'calendar.refresh', description: 'LBL_MOBILE_REFRESH', handler: () => this.loadData() },
    ];
    return [
      { viewId: 'toolbar', view: CalendarToolbarView },
      { viewId: 'datePicker', view: CalendarDatePickerView },
      { viewId: 'list', view: CalendarListView, onItemFocus, onSearch },
      { viewId: 'dayView', view: CalendarDayView },
      { viewId: 'footer', view: ActionsBarView, actions },
    ].map((definition) => ({ module: 'Calendar', ...definition }));
  }

  get #toolbar(): CalendarToolbarView | undefined {
    return this.getViews().find((view) => view instanceof CalendarToolbarView);
  }

  get #picker(): CalendarDatePickerView | undefined {
    return this.getViews().find((view) => view instanceof CalendarDatePickerView);
  }

  get #agenda(): CalendarListView | undefined {
    return this.getViews().find((view) => view instanceof CalendarListView);
  }

  get #dayView(): CalendarDayView | undefined {
    return this.getViews().find((view) => view instanceof CalendarDayView);
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return { ...config, title: app.lang.get('LBL_MOBILE_CALENDAR'), rightMenu: true, mainMenu: true };
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const events = super.getChildViewEvents(child);
    if (child instanceof CalendarToolbarView) {
      return {
        ...events,
        'toggle:date:picker': this.#expandPicker,
        'toggle:view:mode': this.#switchMode,
        'action:create': this.#create,
        search: this.#search,
      };
    }
    if (!(child instanceof CalendarDatePickerView)) return events;
    return {
      ...events,
      'interval:change': this.#onPickerScroll,
      'selection:change': (day: number) => this.#openDate(day),
    };
  }

  // Drawing

  override onAfterRender(): void {
    super.onAfterRender();
    if (this.isReady) this.#showParts();
  }

  get #isPickerVisible(): boolean {
    return this.isDatePickerExpanded || !this.isListVisible;
  }

  #showParts(): void {
    const isVisible = {
      datePicker: this.#isPickerVisible,
      list: this.isListVisible,
      dayView: !this.isListVisible,
    };
    for (const [id, isShown] of Object.entries(isVisible)) {
      const $place = this.$(`[data-container-id="${id}"]`).toggleClass('hide', !isShown);
      if (isShown && !this.viewRefs[id]) this.#addPart(id, $place);
    }
    this.$('.calendar__notice').toggleClass('hide', !this.isListVisible);
    const isMonth = this.isListVisible || this.isDatePickerExpanded;
    this.#picker?.switchMode(isMonth ? DisplayMode.MONTH : DisplayMode.WEEK);
    if (!this.isListVisible) this.#dayView?.onReveal();
  }

  /** The date picker and the day view are only created when the user first opens them. */
  #addPart(id: string, $place: JQuery): void {
    const part = this.createViewById(id);
    if (part instanceof CalendarDayView) part.query = this.#agenda?.query ?? '';
    $place.append(part.el);
    part.render();
    part.onAfterShow();
    const collections = [this.#agenda, this.#dayView].flatMap((view) => view?.collection ?? []);
    this.#picker?.trackChanges(collections);
  }

  // Loading

  /** Loads the visible view. In the morning, it goes on from the day before to today. */
  override async loadData(): Promise<void> {
    if (!this.isReady) return;
    const hasMoved = this.#timeZone !== getTimeZone();
    if (hasMoved) this.#startAgain();
    const today = dayjs().startOf('day').valueOf();
    const isNewDay = hasMoved || (this.#loadedOn !== today && this.#loadedOn === this.#focusedDate);
    this.#loadedOn = today;
    if (isNewDay) this.#selectDate(today, { isRefresh: true });
    else await this._loadView(this.isListVisible ? this.#agenda : this.#dayView);
  }

  /** All parts know a day by its midnight, which comes at another time in each time zone. After a flight, show today. */
  #startAgain(): void {
    this.#timeZone = getTimeZone();
    this.#loadedOn = undefined;
    for (const part of this.getViews()) part.dispose();
    this.render();
    this.onAfterShow();
  }

  /** The calendar loads when it returns. Until then, the agenda can't tell which day is at its top. */
  override onDetachFromDom(): void {
    super.onDetachFromDom();
    this.#refreshSoon.cancel();
  }

  /** The user has often just changed something when they come back. */
  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#loadedOn) this.loadData();
    else this.#retry();
  }

  async #search(text: string): Promise<void> {
    const [shown, hidden] = this.isListVisible
      ? [this.#agenda, this.#dayView]
      : [this.#dayView, this.#agenda];
    if (hidden) hidden.query = text;
    await shown?.search(text);
    this.#toolbar?.hideSearchProgress();
  }

  // Days

  /** The day that the user is looking at. */
  get #focusedDate(): number {
    const day = this.isListVisible ? this.#agenda?.getFocusedListItem() : this.#picker?.selectedDate;
    return day ?? dayjs().startOf('day').valueOf();
  }

  async #selectDate(day: number, options?: { isRefresh?: boolean }): Promise<void> {
    this.#picker?.setSelectedDate(day);
    await this.#openDate(day, options);
  }

  /**
   * After midnight, the agenda still marks the day before as today until it loads. Screen readers go on at the heading of the
   * day, unless the user has left the button.
   */
  async #showToday(): Promise<void> {
    const { activeElement } = document;
    const today = dayjs().startOf('day').valueOf();
    const selection = this.#selectDate(today, { isRefresh: this.#loadedOn !== today });
    this.#loadedOn = today;
    await selection;
    const heading = this.isListVisible
      ? '.calendar-list__date[aria-current]'
      : '.calendar-datepicker__footer';
    if (document.activeElement === activeElement) this.$(heading)[0]?.focus({ preventScroll: true });
  }

  async #openDate(day: number, options?: { isRefresh?: boolean }): Promise<void> {
    this.#toolbar?.setDate(day);
    if (this.isListVisible) await this.#agenda?.focusDate(day, options);
    else await this.#dayView?.openDay(day, this.isDatePickerExpanded ? 'month' : 'week');
  }

  /** When the user scrolls the picker, go to the first day of the week or month. */
  #onPickerScroll({ first, active, isManualScroll }: IntervalChange): void {
    if (!isManualScroll) return;
    this.#picker?.setSelectedDate(first, true);
    this.#toolbar?.setDate(active);
  }

  #followAgenda(day: number): void {
    // The agenda may still be scrolling after the user has switched to the day view.
    if (!this.isListVisible) return;
    this.#toolbar?.setDate(day);
    if (this.#isPickerVisible) this.#picker?.setSelectedDate(day);
  }

  #expandPicker(isExpanded: boolean): void {
    const day = this.#focusedDate;
    this.isDatePickerExpanded = isExpanded;
    this.#showParts();
    this.#picker?.setSelectedDate(day);
    if (!this.isListVisible) this.#openDate(day);
  }

  /** Switches between agenda and day view, and keeps the day. */
  #switchMode(isListMode: boolean): void {
    const day = this.#focusedDate;
    this.isListVisible = isListMode;
    this.isDatePickerExpanded = false;
    this.#toolbar?.setExpanded(false);
    this.#showParts();
    this.#picker?.setSelectedDate(day);
    this.#openDate(day, { isRefresh: true });
  }

  // Settings

  showSettings(): void {
    if (!this.isReady) return;
    const [settings] = app.controller.loadScreen({
      view: CalendarSettingsView,
      context: new Context({ module: 'Calendar', create: true }).prepare(),
      headerConfig: { title: app.lang.get('LBL_MOBILE_CALENDAR_SETTINGS'), save: true, cancel: true },
      isDynamic: true,
      fullScreen: true,
    });
    if (!(settings instanceof CalendarSettingsView)) return;
    this.listenTo(settings, 'calendar:settings:change', this.#applySettings);
  }

  /** The calendar reloads when it is shown again. */
  #applySettings(changes: CalendarSettingChanges): void {
    const { weekStart, ...choice } = changes;
    if (!isEmpty(choice)) app.calendarDataProvider?.applyChoice();
    if (weekStart !== undefined) {
      this.isDatePickerExpanded = false;
      this.#toolbar?.setExpanded(false);
      this.#picker?.applySettings();
      this.#showParts();
    }
    this.#toolbar?.updateActionsVisibility();
    app.controller.disposeDynamic();
  }

  // New activities

  /** Starts a new activity on the visible day at the current time of day, but never in the past. */
  #create(module: string): void {
    const now = dayjs().second(0).millisecond(0);
    // Forms round up to the next half hour. Avoid rounding up to midnight.
    const minute = now.hour() === 23 ? Math.min(now.minute(), 30) : now.minute();
    const focused = dayjs(this.#focusedDate).hour(now.hour()).minute(minute);
    const start = focused.isAfter(now) ? focused : now;
    const { dateStartField, dateEndField } = app.calendarDataProvider?.getDateFieldsNames(module) ?? {};
    app.controller.navigate({
      url: app.router.buildRoute(module, undefined, 'create'),
      initiator: this.navigationName,
      data: {
        defaultFieldsValues: {
          ...toFieldValue(module, dateStartField, start),
          ...(module === 'Tasks' && toFieldValue(module, dateEndField, start.add(30, 'minute'))),
        },
      },
    });
  }
}

/** Some calendars show days without a time, such as when deals should close. */
function toFieldValue(module: string, name: string | undefined, time: Dayjs): Attributes {
  if (!name) return {};
  return { [name]: toStoredDate(time.toDate(), app.metadata.getField({ module, name })?.type) };
}
