/** Buttons that a header can show, by name. */
export type HeaderButton = 'back' | 'rightMenu' | 'search' | 'mainMenu' | 'cancel' | 'save';

/** What the header of a screen shows. */
export interface HeaderConfig {
  /** False hides the header. */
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
  /** The save button appears once the record has loaded. */
  saveHidden?: boolean;
  /** Shows the status of the offline records. */
  offlineEnabled?: boolean;
  /** Another way to request buttons. A button with a label shows it. */
  buttons?: { [Name in HeaderButton]?: boolean | { label?: string } };
  [member: string]: unknown;
}

/** Changes that a view makes to its screen's header: settings to add, or a function that changes the existing ones. */
export type ComponentHeaderConfig =
  HeaderConfig | ((config: HeaderConfig, container?: object) => HeaderConfig);
