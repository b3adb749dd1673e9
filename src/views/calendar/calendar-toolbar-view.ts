import type { EventHandler } from 'backbone';
import dayjs from 'dayjs';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { ContainerView } from '../../ui/container/container-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { SearchBoxView } from '../filters/search-box-view';

type ActionName = 'toggleUp' | 'toggleDown' | 'day' | 'list' | 'search' | 'add';

/**
 * The bar above the calendar with the month and the actions. It fires "toggle:date:picker", "toggle:view:mode",
 * "action:create" with a module, and "search" with a text.
 */
export class CalendarToolbarView extends ContainerView {
  override template = 'calendar-toolbar';
  override className = 'calendar-toolbar';
  /** True for the agenda, false for a single day. */
  isListMode = true;
  isDatePickerVisible = false;
  #date = dayjs();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .calendar-toolbar__interval': () => this.#togglePicker(),
      'click [data-action=day], [data-action=list]': () => this.#toggleMode(),
      'click [data-action=search]': () => this.#searchBox?.showSearch(),
      'click [data-action=add]': () => this.#chooseModule(),
      ...own,
    });
  }

  override getViewDefs(): ViewDefinition[] {
    return [{ viewId: 'search', view: app.componentRegistry.getViewClass('search-box') }];
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'search:text': (text: string) => this.trigger('search', text),
    };
  }

  get #searchBox(): SearchBoxView | undefined {
    return this.getViews().find((view) => view instanceof SearchBoxView);
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.#showDate();
    this.updateActionsVisibility();
  }

  /** Shows the month of the given day. */
  setDate(day: number): void {
    this.#date = dayjs(day);
    this.#showDate();
  }

  #showDate(): void {
    this.$('.calendar-toolbar__date').text(this.#date.format('MMMM YYYY'));
  }

  setExpanded(isExpanded: boolean): void {
    this.isDatePickerVisible = isExpanded;
    this.updateActionsVisibility();
  }

  hideSearchProgress(): void {
    this.#searchBox?.hideProgress();
  }

  /** The modules in which the user can create records. */
  get #creatableModules(): string[] {
    return app.calendarDataProvider?.listModules.filter(canCreateModule) ?? [];
  }

  updateActionsVisibility(): void {
    const isVisible: Record<ActionName, boolean> = {
      toggleUp: this.isDatePickerVisible,
      toggleDown: !this.isDatePickerVisible,
      day: this.isListMode,
      list: !this.isListMode,
      search: true,
      add: this.#creatableModules.length > 0,
    };
    for (const [name, isShown] of Object.entries(isVisible)) {
      this.$(`[data-action="${name}"]`).toggleClass('hide', !isShown);
    }
    this.$('.calendar-toolbar__interval').attr('aria-expanded', String(this.isDatePickerVisible));
  }

  #togglePicker(): void {
    this.setExpanded(!this.isDatePickerVisible);
    this.trigger('toggle:date:picker', this.isDatePickerVisible);
  }

  #toggleMode(): void {
    this.isListMode = !this.isListMode;
    this.updateActionsVisibility();
    // The pressed button is hidden now. The other one is in its place.
    this.$('[data-action=day], [data-action=list]').not('.hide').trigger('focus');
    this.trigger('toggle:view:mode', this.isListMode);
  }

  #chooseModule(): void {
    const modules = this.#creatableModules;
    const labels = modules.map((module) =>
      app.lang.get('LBL_MOBILE_CALENDAR_CREATE_MSG', undefined, {
        moduleName: app.lang.getModuleName(module),
      }),
    );
    app.dialogs.showActionSheet(labels, {
      title: app.lang.get('LBL_MOBILE_CALENDAR_CREATE_TITLE'),
      onSelectCb: (index: number) => this.trigger('action:create', modules[index]),
    });
  }
}
