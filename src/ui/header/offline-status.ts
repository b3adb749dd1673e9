import { getOfflineStatusClass } from '../../app/utils/connection';

declare module '../../framework/event-hub' {
  interface AppEvents {
    /** The records on the device are doing better or worse. */
    'offline:status:update': [];
  }
}

const STATUS_CLASSES = 'status-default status-error status-warning status-success';

/** Colours the offline icons inside an element by how the records on the device are doing. */
export function updateOfflineIcons($element: JQuery): void {
  $element
    .find('.offline-icon, .offline-status')
    .removeClass(STATUS_CLASSES)
    .addClass(getOfflineStatusClass());
}
