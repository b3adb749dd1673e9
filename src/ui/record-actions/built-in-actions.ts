import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from './record-action';

/** What the actions are for: a record or a list of records, and the view that offers them. */
export interface ActionSubject {
  view: ActionView;
  model: TarvoBean | BeanCollection;
  /** Variant of the screen, such as "relationships". */
  viewSubType?: string;
}

/** The app's own actions. The screens' code provides them, because they open screens. */
export interface BuiltInActions {
  /** For list items and the toolbars of records. */
  buildRecordActions(subject: ActionSubject): RecordAction[];
  /** For the menu of a whole screen. */
  buildRightMenuActions(subject: ActionSubject): RecordAction[];
  /** For the menu beside the save button of a form. */
  buildEditMenuActions(subject: ActionSubject): RecordAction[];
}

declare module '../../framework/app' {
  interface Services {
    builtInActions: BuiltInActions;
  }
}
