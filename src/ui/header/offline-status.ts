import { getOfflineStatusClass } from '../../app/utils/connection';

const STATUS_CLASSES = 'status-default status-error status-warning status-success';

/** Colours the offline icons inside an element by how the records on the device are doing. */
export function updateOfflineIcons($element: JQuery): void {
  $element
    .find('.offline-icon, .offline-status')
    .removeClass(STATUS_CLASSES)
    .addClass(getOfflineStatusClass());
}
