import type { BeanCollection } from '../../framework/records/bean-collection';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { ActionView, RecordAction } from './record-action';

/** What actions are wanted for: a record or a list of records, in the view that offers them. */
export interface ActionSubject {
  view: ActionView;
  model: TarvoBean | BeanCollection;
  /** Variant of the screen, "relationships" for example. */
  viewSubType?: string;
}

/** The app's own actions. They lead to screens, so the screens' side provides them. */
export interface BuiltInActions {
  /** For the items of lists and the toolbars of records. */
  buildRecordActions(subject: ActionSubject): RecordAction[];
  /** For the menu of a whole screen. */
  buildRightMenuActions(subject: ActionSubject): RecordAction[];
  /** Beside the save button of a form. */
  buildEditMenuActions(subject: ActionSubject): RecordAction[];
}

declare module '../../framework/app' {
  interface Services {
    builtInActions: BuiltInActions;
  }
}
