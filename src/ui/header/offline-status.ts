import { getOfflineStatusClass } from '../../app/utils/connection';

const STATUS_CLASSES = 'status-default status-error status-warning status-success';

/** Colors the offline icons inside an element according to the state of the records on the device. */
export function updateOfflineIcons($element: JQuery): void {
  $element
    .find('.offline-icon, .offline-status')
    .removeClass(STATUS_CLASSES)
    .addClass(getOfflineStatusClass());
}
