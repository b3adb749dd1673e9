import type { Initiator } from '../../app/screens/navigation-target';
import type { RouteWishes } from '../../app/utils/routes';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ContextMeta } from '../../framework/records/context-meta';
import type { FieldGroups } from '../../framework/records/record-addresses';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A place that offers record actions: "context-menu", "toolbar", "edit-menu", "right-menu-list" ... */
export type ActionPlace = string;

/** What is found out about an action for one record each time it is offered. */
export interface ActionStates {
  isVisible?: boolean;
  isEnabled?: boolean;
  /** Asks which of several values is meant; the menu stays open meanwhile. */
  isMultipleChoice?: boolean;
  /** What the action needs is still being loaded. */
  isLoading?: boolean;
  /** Switches whether the record is a favorite. */
  isFavorite?: boolean;
}

/** A view that offers actions, with what these read of it and do with it. */
export interface ActionView {
  module?: string;
  collection?: BeanCollection;
  navigationName?: Initiator;
  /** The modules' fields by what can be done with them. */
  modContextData?: Record<string, ContextMeta | undefined>;
  addressFieldsGroups?: FieldGroups;
  /** Offered in place of all other actions. */
  contextMenuActions?: RecordAction[];
  isActionVisible?(action: RecordAction): boolean;

  // Lists of related records
  unlinkVisible?: boolean;
  /** The record that those of the list lie around. */
  parentModel?: TarvoBean;
  relateFields?: FieldDefinition[];
  relationship?: object | null;

  /** The calendar's choice of what it shows. */
  showSettings?(): unknown;
  /** A dashboard has the dashlet on show begin something new. */
  createInDashlet?(): void;

  closeContextMenu?(): void;
  /** Draws the buttons of the actions anew: something has changed for them. */
  _renderActionButtons?(): void;
  getCurrentState?(): { filter?: unknown };
  loadData?(options?: { forceFetch?: boolean }): unknown;
  _buildRecordRoute?(target: { model: TarvoBean; hash: RouteWishes }): string;
  _deleteRecord?(record: TarvoBean, isUnlink?: boolean): unknown;
  onToggleFieldValue?(record: TarvoBean, mark: 'favorite' | 'follow'): void;
}

// Declared as a method, so that an action can name the view and the record that it expects.
type StateHandler = { handler(view: ActionView, record: TarvoBean): unknown }['handler'];

/** Something that the user can do with a record, described once for every place that offers it. */
export interface RecordAction extends ActionStates {
  name: string;
  /** A label key, or the text itself. */
  label?: string;
  /** Path of the icon in the configuration, "actions.call" for example. */
  iconKey?: string;
  /** The module whose icon the action has in the menu of a screen. */
  iconModule?: string;
  /** The second icon of an action with two states. */
  extraIconKey?: string;
  types?: ActionPlace[];
  /** The modules whose records have the action; without it all have. */
  modules?: string[];
  /** The lowest comes first; an action without a rank comes last. */
  rank?: number;
  /** Gets what the place hands on: the view, the record and, from a toolbar, the event. */
  handler?(...args: unknown[]): unknown;
  /** Work out the states that the action itself leaves open. */
  stateHandlers?: { [State in keyof ActionStates]?: StateHandler };
  isOnlineOnly?: boolean;
  /** Alone in the right menu, it runs from the header's button. */
  isQuickAction?: boolean;
  /** Closes the menu that it was chosen from. */
  autoClose?: boolean;
  /** Added by an extension. */
  custom?: boolean;
  [member: string]: unknown;
}
