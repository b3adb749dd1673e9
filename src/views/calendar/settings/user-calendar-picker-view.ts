import type { HeaderConfig } from '../../../app/screens/header-config';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { isolate } from '../../../framework/language/isolate';
import type { TarvoBean } from '../../../framework/records/tarvo-bean';
import { pick } from '../../../ui/pick';
import type { ListLoadOptions } from '../../list/list-state';
import {
  type SelectionListOptions,
  SelectionListView,
  type SelectionSettings,
} from '../../pickers/selection-list-view';
import type { CalendarKey } from '../data/user-calendars';
import { findCalendarOwners, OWNER_MODULES } from './find-calendar-owners';

/**
 * Lets the user choose a person or a team, and one of their calendars in the line below the list. "Save" fires
 * "calendar:add" with both.
 */
export class UserCalendarPickerView extends SelectionListView {
  override template = 'user-calendar-picker';
  override className = 'view__filtered-list user-calendar-picker';
  selectedCalendar?: TarvoBean;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .calendar-toolbar__interval': this.#chooseCalendar, ...own });
  }

  override initialize(options: SelectionListOptions): void {
    const initOptions: SelectionSettings = {
      buttonType: 'radio',
      submitAfterSelect: false,
      predefinedFilters: [
        { id: 'all_modules', name: app.lang.get('LBL_ALL_MODULES'), active: true },
        ...OWNER_MODULES.map((module) => ({
          id: module,
          name: app.lang.getModuleName(module, { plural: true }),
          params: { module_list: [module] },
        })),
      ],
      getListStateParams: (load: ListLoadOptions) => {
        const chosen = load.params?.module_list;
        const module_list = Array.isArray(chosen) ? chosen : OWNER_MODULES;
        return { ...load, module_list, endpoint: findCalendarOwners };
      },
    };
    super.initialize(Object.assign(options, { preset: 'none', isSortEnabled: false, initOptions }));
  }

  override isFiltersAvailable(): boolean {
    return true;
  }

  // The calendar

  get calendarText(): string {
    const calendar = this.selectedCalendar?.get('name');
    return calendar === undefined
      ? getCalendarTitle()
      : app.lang.get('LBL_CALENDAR_IS_SELECTED', 'Calendar', { calendar: isolate(String(calendar)) });
  }

  async #chooseCalendar(): Promise<void> {
    const records = await pick({ module: 'Calendar', title: getCalendarTitle(), fullScreen: true });
    if (!records || this.disposed) return;
    [this.selectedCalendar] = records;
    this.$('.user-calendar-picker__text').text(this.calendarText);
  }

  // The header

  override headerConfig(config?: HeaderConfig): HeaderConfig {
    return { ...super.headerConfig(config), saveLabel: undefined };
  }

  /** "Save" says what is missing. */
  override changeSaveBtnState(): void {}

  override onHeaderSaveClick(): boolean {
    // A search or a filter may have hidden the selected owner. Then the user sees no selection.
    const owner = this.getSelectedModels().find((record) => this.collection.get(record));
    const calendarId = this.selectedCalendar?.id;
    if (!owner) {
      showError('LBL_NO_USER_SELECTED');
    } else if (!calendarId) {
      showError('LBL_NO_CALENDAR_SELECTED');
    } else {
      const id = String(owner.get('origId') ?? owner.id);
      const isTeam = owner.module === 'Teams';
      const chosen: CalendarKey = { calendarId, userId: isTeam ? '' : id, teamId: isTeam ? id : '' };
      this.trigger('calendar:add', chosen);
    }
    return true;
  }
}

function getCalendarTitle(): string {
  return app.lang.get('LBL_SEARCH_AND_SELECT', undefined, { module: app.lang.getModuleName('Calendar') });
}

function showError(label: string): void {
  const messages = app.lang.get(label, 'Calendar');
  app.alert.show('calendar_invalid', { level: 'error', messages, autoClose: true });
}
