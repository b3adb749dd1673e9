/** One step of a button's action. */
export interface ButtonAction {
  id: string;
  orderNumber: number;
  /** The kind of step, for example "open-url". */
  actionType: string;
  /** The settings of the step, as the administrator entered them. */
  properties: Record<string, unknown>;
}

/** A button that an administrator defined for the records of a module. */
export interface ActionButton {
  buttonId: string;
  label: string;
  /** The button is only shown while this formula is true for the record. */
  formula?: string;
  /** Stop after the first step that fails. */
  stopOnError: boolean;
  orderNumber: number;
  actions: ButtonAction[];
  /** At least one step only works in the web client. */
  hasUnsupportedAction?: boolean;
}
