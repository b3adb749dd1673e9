import type { EventHandler } from 'backbone';
import dayjs from 'dayjs';
import { isEmpty, pickBy, range } from 'lodash-es';
import { logError } from '../../../app/logger';
import type { LeaveQuestion } from '../../../app/screens/leave-check';
import { calendarConstants } from '../../../app/utils/calendar-constants';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import type { ViewField } from '../../../framework/metadata/metadata-types';
import { Context } from '../../../framework/records/context';
import type { Attributes } from '../../../framework/records/model';
import {
  type SwitchContainerOptions,
  SwitchContainerView,
} from '../../../ui/container/switch-container-view';
import type { ViewDefinition } from '../../../ui/container/view-definition';
import type { TarvoView } from '../../../ui/tarvo-view';
import { SettingsGuard } from '../../drafts/settings-guard';
import { toEndpoint } from '../data/to-endpoint';
import {
  type CalendarGroup,
  type CalendarKey,
  findCalendar,
  mergeCalendars,
  NO_CALENDARS,
  type UserCalendar,
  type UserCalendars,
} from '../data/user-calendars';
import { UserCalendarListView } from './user-calendar-list-view';
import { UserCalendarPickerView } from './user-calendar-picker-view';

const { CalendarFilters, WEEK_LENGTH, WEEK_START } = calendarConstants;
const { MY, OTHER } = CalendarFilters;

/** The tabs, in order. */
const TABS: { group: CalendarGroup; title: string; canDeleteItems: boolean }[] = [
  { group: MY, title: 'LBL_CALENDAR_MY_CALENDARS', canDeleteItems: false },
  { group: OTHER, title: 'LBL_CALENDAR_OTHER_CALENDARS', canDeleteItems: true },
];

/** The settings that the user has changed. */
export interface CalendarSettingChanges {
  weekStart?: unknown;
  userCalendars?: UserCalendars;
  [name: string]: unknown;
}

/**
 * Settings for the visible calendars and the first day of the week. Nothing is stored until the user saves. Then it
 * fires "calendar:settings:change" with the changes.
 */
export class CalendarSettingsView extends SwitchContainerView {
  override _stringType = 'calendar-settings';
  override template = 'calendar-settings';
  override className = 'calendar-settings';
  override fallbackFieldTemplate = 'edit';
  override viewSwitcher = SwitchContainerView.SwitcherTypes.TABS;
  override lazyRender = false;
  override lazyLoad = false;
  /** The calendars as edited here. The server doesn't know about added or removed ones yet. */
  #calendars: UserCalendars = app.calendarDataProvider?.calendars?.getLocalCalendars() ?? NO_CALENDARS;
  #hasChangedCalendars = false;
  #initialValues: Attributes = {};
  readonly #guard = new SettingsGuard(this, () => this.#hasChangedCalendars || !isEmpty(this.#changedValues));

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .calendar-action__add': () => this.#openPicker(), ...own });
  }

  override initialize(options: SwitchContainerOptions): void {
    super.initialize(options);
    this.action = 'edit';
    const stored = app.settingsStore.getCachedItem('calendar');
    const values = this.#settingNames.map((name) => [name, stored[name] ?? (isModule(name) || undefined)]);
    this.#initialValues = pickBy(Object.fromEntries(values), (value) => value !== undefined);
    this.model?.set(this.#initialValues, { silent: true });
    // The user hasn't chosen it.
    this.listenTo(this.model, 'default:taken', (name: string) => {
      this.#initialValues[name] = this.model?.get(name);
    });
  }

  override isEditView(): boolean {
    return true;
  }

  /** The server supports calendars. Otherwise the user chooses among modules. */
  get hasCalendars(): boolean {
    return app.calendarDataProvider?.calendars !== undefined;
  }

  // Settings

  override getDisplayFields(): ViewField[] {
    const modules = this.hasCalendars ? [] : (app.calendarDataProvider?.availableModules ?? []);
    const weekdays = range(WEEK_LENGTH).map((day) => [day, dayjs().day(day).format('dddd')]);
    return [
      ...(modules.length
        ? [{ name: 'moduleslabel', type: 'label', label: 'LBL_MOBILE_CALENDAR_MODULES' }]
        : []),
      ...modules.map((module) => ({
        name: `module:${module}`,
        type: 'bool',
        mode: 'toggler',
        label: app.lang.getModuleName(module, { plural: true }),
      })),
      {
        name: 'weekStart',
        type: 'enum',
        label: 'LBL_MOBILE_CALENDAR_WEEK_START',
        default: String(WEEK_START),
        options: Object.fromEntries(weekdays),
      },
    ];
  }

  get #settingNames(): string[] {
    return this.displayFields.map(({ name = '' }) => name).filter((name) => name !== 'moduleslabel');
  }

  get #changedValues(): Attributes {
    const values = Object.fromEntries(this.#settingNames.map((name) => [name, this.model?.get(name)]));
    return pickBy(values, (value, name) => value !== this.#initialValues[name]);
  }

  // Calendars

  override getViewDefs(): ViewDefinition[] {
    if (!this.hasCalendars) return [];
    return TABS.map(({ group, title, canDeleteItems }) => {
      const collection = app.data.createBeanCollection('Calendar');
      collection.setOption({ endpoint: toEndpoint(() => this.#loadGroup(group)) });
      return {
        viewId: group,
        title,
        view: UserCalendarListView,
        module: 'Calendar',
        context: new Context({ module: 'Calendar', collection }),
        selections: this.#getSelectedIds(group),
        korvelLogicEnabled: false,
        canDeleteItems,
      };
    });
  }

  async #loadGroup(group: CalendarGroup): Promise<{ records: object[]; next_offset: number }> {
    const stored = this.#calendars[group];
    const fromServer = (await app.calendarDataProvider?.calendars?.loadCalendars(group, stored)) ?? [];
    // The user has changed the calendars meanwhile.
    if (this.#calendars[group] !== stored) return this.#loadGroup(group);
    this.#calendars = { ...this.#calendars, [group]: mergeCalendars(fromServer, stored, group) };
    const records = this.#calendars[group].map((calendar) => ({
      ...calendar,
      id: getItemId(group, calendar),
      displayName: group === OTHER ? getNameWithOwner(calendar) : calendar.name,
    }));
    return { records, next_offset: -1 };
  }

  #getSelectedIds(group: CalendarGroup): string[] {
    const selected = this.#calendars[group].filter((calendar) => calendar.selected);
    return selected.map((calendar) => getItemId(group, calendar));
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const events = super.getChildViewEvents(child);
    if (!(child instanceof UserCalendarListView)) return events;
    return {
      ...events,
      'selection:change': () => this.#onSelectionChange(child),
      'calendar:delete': (id: string) => this.#changeCalendars(OTHER, (all) => all.filter(hasOtherId(id))),
    };
  }

  override bindViewEvents(child: TarvoView): void {
    super.bindViewEvents(child);
    if (!(child instanceof UserCalendarListView)) return;
    this.listenTo(child.collection, 'sync remove', () => {
      child._setSelectedIds(this.#getSelectedIds(getGroup(child)));
      this.updateSwitcherSubtitle(this.getViewIndex(child), child.collection.length);
    });
  }

  /** A calendar that was just added may not be in the list yet. It stays selected. */
  #onSelectionChange(list: UserCalendarListView): void {
    const group = getGroup(list);
    const ids = list.getSelectedIds();
    this.#changeCalendars(group, (all) =>
      all.map((calendar) => {
        const id = getItemId(group, calendar);
        return list.collection.get(id) ? { ...calendar, selected: ids.includes(id) } : calendar;
      }),
    );
  }

  #changeCalendars(group: CalendarGroup, change: (calendars: UserCalendar[]) => UserCalendar[]): void {
    this.#calendars = { ...this.#calendars, [group]: change(this.#calendars[group]) };
    this.#hasChangedCalendars = true;
  }

  #openPicker(): void {
    const collection = Object.assign(app.data.createMixedBeanCollection(), { isStaticModuleList: true });
    const [picker] = app.controller.loadScreen({
      view: UserCalendarPickerView,
      context: new Context({ collection }),
      headerConfig: { title: app.lang.get('LBL_CALENDAR_ADD_CALENDAR', 'Calendar') },
      isDynamic: true,
      fullScreen: true,
    });
    if (!(picker instanceof UserCalendarPickerView)) return;
    this.listenTo(picker, 'calendar:add', (chosen: CalendarKey) => {
      app.controller.disposeDynamic();
      this.#addCalendar(chosen);
    });
  }

  async #addCalendar(chosen: CalendarKey): Promise<void> {
    if (findCalendar(this.#calendars[OTHER], chosen, OTHER)) {
      showMessage('LBL_CALENDAR_ALREADY_ADDED', 'warning');
      return;
    }
    this.#changeCalendars(OTHER, (all) => [...all, { ...chosen, id: chosen.calendarId, selected: true }]);
    this.switchView({ index: TABS.findIndex(({ group }) => group === OTHER), skipLoad: true });
    // Only the server knows the calendar's name.
    await this.reloadCurrentView({ forceFetch: true });
  }

  // Saving

  override onBeforeLeave(question: LeaveQuestion): void {
    this.#guard.answer(question);
  }

  onHeaderSaveClick(): boolean {
    this.save();
    return true;
  }

  save(): void {
    if (!this.#showsSomething()) {
      showMessage('LBL_MOBILE_CALENDAR_ERROR_NO_MODULE');
      return;
    }
    const changes: CalendarSettingChanges = this.#changedValues;
    if (!isEmpty(changes)) app.settingsStore.setSetting({ store: 'calendar', name: changes });
    if (this.#hasChangedCalendars) this.#saveCalendars(changes);
    this.#guard.isSettled = !this.#hasChangedCalendars;
    if (isEmpty(changes)) app.controller.goUp();
    else this.trigger('calendar:settings:change', changes);
  }

  #showsSomething(): boolean {
    if (this.hasCalendars) return TABS.some(({ group }) => this.#getSelectedIds(group).length > 0);
    return this.#settingNames.some((name) => isModule(name) && Boolean(this.model?.get(name)));
  }

  #saveCalendars(changes: CalendarSettingChanges): void {
    try {
      app.calendarDataProvider?.calendars?.saveUserCalendars(this.#calendars);
      changes.userCalendars = this.#calendars;
      this.#hasChangedCalendars = false;
    } catch (error) {
      logError('Failed to save calendars', error);
      showMessage('LBL_SAVE_USER_CALENDARS_ERROR');
    }
  }
}

function isModule(name: string): boolean {
  return name.startsWith('module:');
}

function getGroup(list: UserCalendarListView): CalendarGroup {
  return list.options.viewId === OTHER ? OTHER : MY;
}

/** Users can share a calendar, and the first user and the first team have the same id. */
function getItemId(group: CalendarGroup, { userId, teamId, calendarId }: UserCalendar): string {
  return [group, userId || teamId, calendarId].join('_');
}

function hasOtherId(id: string) {
  return (calendar: UserCalendar) => getItemId(OTHER, calendar) !== id;
}

function getNameWithOwner({ userName, teamName, name = '' }: UserCalendar): string {
  return `${userName || teamName || ''} ${name}`;
}

function showMessage(label: string, level: 'error' | 'warning' = 'error'): void {
  app.alert.show('calendar_msg', { level, messages: app.lang.get(label, 'Calendar'), autoClose: true });
}
