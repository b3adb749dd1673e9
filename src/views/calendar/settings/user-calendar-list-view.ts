import type { DomEvents } from '../../../framework/components/element-owner';
import { FROM_SERVER } from '../../../framework/records/model';
import type { InnerListOptions } from '../../list/inner-list-view';
import { AssociateListView, type SelectionOptions } from '../../pickers/associate-list-view';

export interface UserCalendarListOptions extends InnerListOptions, SelectionOptions {
  /** The user can remove calendars. */
  canDeleteItems?: boolean;
}

/**
 * Calendars that can be switched on and off. It fires "calendar:delete" with the id of a calendar that the user
 * removes.
 */
export class UserCalendarListView extends AssociateListView {
  declare options: UserCalendarListOptions;
  override listItemTpl = 'user-calendar-list-item';
  override listItemDataProvider = 'calendar-teams';
  override isConfigurableListEnabled = false;
  canDeleteItems = false;

  override initialize(options: UserCalendarListOptions): void {
    this.canDeleteItems = options.canDeleteItems ?? false;
    super.initialize({ ...options, multiselect: true, submitAfterSelect: false, buttonType: 'radio' });
    this.setOfflineEnabled(false);
  }

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .list-item__right-action-icon': this.#onDeleteClick, ...own });
  }

  #onDeleteClick(event: JQuery.ClickEvent): false {
    const id: string = event.currentTarget.closest('article').dataset.id;
    this.collection.remove(id, FROM_SERVER);
    this.trigger('calendar:delete', id);
    return false;
  }
}
