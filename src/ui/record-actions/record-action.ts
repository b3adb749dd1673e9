import type { Initiator } from '../../app/screens/navigation-target';
import type { RouteWishes } from '../../app/utils/routes';
import type { FieldState } from '../../framework/components/field-states';
import type { FieldDefinition } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { ContextMeta } from '../../framework/records/context-meta';
import type { FieldGroups } from '../../framework/records/record-addresses';
import type { TarvoBean } from '../../framework/records/tarvo-bean';

/** A place that shows record actions: "context-menu", "toolbar", "edit-menu", "right-menu-list" ... */
export type ActionPlace = string;

/** The states of an action. They are calculated for the record each time the action is offered. */
export interface ActionStates {
  isVisible?: boolean;
  isEnabled?: boolean;
  /** Asks the user to choose one of several values. The menu stays open meanwhile. */
  isMultipleChoice?: boolean;
  /** The data that the action needs is still loading. */
  isLoading?: boolean;
  /** Toggles whether the record is a favorite. */
  isFavorite?: boolean;
}

/** A view that offers actions, with the properties and methods that the actions use. */
export interface ActionView {
  module?: string;
  collection?: BeanCollection;
  navigationName?: Initiator;
  /** The modules' fields, grouped by what the user can do with them. */
  modContextData?: Record<string, ContextMeta | undefined>;
  addressFieldsGroups?: FieldGroups;
  /** Replaces all other actions. */
  contextMenuActions?: RecordAction[];
  isActionVisible?(action: RecordAction): boolean;
  /** What the server's rules say about a field of the record. */
  getFieldState?(record: TarvoBean, name: string): FieldState;

  // Lists of related records
  unlinkVisible?: boolean;
  /** The record to which the records of the list are related. */
  parentModel?: TarvoBean;
  relateFields?: FieldDefinition[];
  relationship?: object | null;
  /** The user chooses records in this list. */
  readonly isPicker?: boolean;
  /** The list shows what is near a record. */
  readonly isMapsList?: boolean;

  /** Opens the settings for what the calendar shows. */
  showSettings?(): unknown;
  /** Creates a record in the visible dashlet of a dashboard. */
  createInDashlet?(): void;

  closeContextMenu?(): void;
  /** Renders the action buttons again after something changes for them. */
  _renderActionButtons?(): void;
  getCurrentState?(): { filter?: unknown };
  loadData?(options?: { forceFetch?: boolean }): unknown;
  _buildRecordRoute?(target: { model: TarvoBean; hash: RouteWishes }): string;
  _deleteRecord?(record: TarvoBean, isUnlink?: boolean): unknown;
  onToggleFieldValue?(record: TarvoBean, mark: 'favorite' | 'follow'): void;
}

// Declared as a method, so that an action can narrow the types of the view and the record.
type StateHandler = { handler(view: ActionView, record: TarvoBean): unknown }['handler'];

/** An action that the user can run on a record. One definition serves every place that offers it. */
export interface RecordAction extends ActionStates {
  name: string;
  /** A label key or plain text. */
  label?: string;
  /** Path of the icon in the configuration, such as "actions.call". */
  iconKey?: string;
  /** The module whose icon represents the action in the menu of a screen. */
  iconModule?: string;
  /** The icon for the second state of an action that toggles. */
  extraIconKey?: string;
  types?: ActionPlace[];
  /** The modules whose records have the action. Defaults to all. */
  modules?: string[];
  /** Sorts the actions, lowest first. Actions without a rank come last. */
  rank?: number;
  /** Gets the arguments from the place that runs it: the view, the record and, in a toolbar, the event. */
  handler?(...args: unknown[]): unknown;
  /** Calculate the states that the action doesn't set itself. */
  stateHandlers?: { [State in keyof ActionStates]?: StateHandler };
  isOnlineOnly?: boolean;
  /** If this is the only action of the right menu, the header's button runs it directly. */
  isQuickAction?: boolean;
  /** Closes the menu when the user chooses the action. */
  autoClose?: boolean;
  /** Added by an extension. */
  custom?: boolean;
  [member: string]: unknown;
}
