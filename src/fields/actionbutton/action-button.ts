/** A step of what a button does. */
export interface ButtonAction {
  id: string;
  orderNumber: number;
  /** What kind of step it is: "open-url" for example. */
  actionType: string;
  /** Its settings, as the server's administrator has made them. */
  properties: Record<string, unknown>;
}

/** A button that the server's administrator has made for the records of a module. */
export interface ActionButton {
  buttonId: string;
  label: string;
  /** The button is there only while this is true for the record. */
  formula?: string;
  /** A step that fails is the last one. */
  stopOnError: boolean;
  orderNumber: number;
  actions: ButtonAction[];
  /** One of its steps is known to the web client alone. */
  hasUnsupportedAction?: boolean;
}
