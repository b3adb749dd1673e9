import type { ActionSubject } from '../../ui/record-actions/built-in-actions';
import type { RecordAction } from '../../ui/record-actions/record-action';

/** What can be done with a record in lists and on its screen. */
export function buildRecordActions(_subject: ActionSubject): RecordAction[] {
  return [];
}

/** What a list or a record's screen offers behind the button at the end of its header. */
export function buildRightMenuActions(_subject: ActionSubject): RecordAction[] {
  return [];
}

/** What a form offers besides saving. */
export function buildEditMenuActions(_subject: ActionSubject): RecordAction[] {
  return [];
}
