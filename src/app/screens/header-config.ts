/** The buttons that a header can be asked for by name. */
export type HeaderButton = 'back' | 'rightMenu' | 'search' | 'mainMenu' | 'cancel' | 'save';

/** What the header of a screen shows. */
export interface HeaderConfig {
  /** False: the screen has no header. */
  enabled?: boolean | (() => boolean);
  title?: string;
  subtitle?: string;
  back?: boolean;
  mainMenu?: boolean;
  rightMenu?: boolean;
  search?: boolean;
  dashboardHome?: boolean;
  save?: boolean;
  cancel?: boolean;
  saveLabel?: string;
  cancelLabel?: string;
  cancelCss?: string;
  /** The button appears when the record has been read. */
  saveHidden?: boolean;
  /** Shows how the records on the device are doing. */
  offlineEnabled?: boolean;
  /** Another way to ask for buttons; one with a label shows that. */
  buttons?: { [Name in HeaderButton]?: boolean | { label?: string } };
  [member: string]: unknown;
}

/** What a view wants of its screen's header: settings to add, or a function that changes those so far. */
export type ComponentHeaderConfig = HeaderConfig | ((config: HeaderConfig) => HeaderConfig);
