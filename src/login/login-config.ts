/** What the app remembers of one way to sign in: a server, how the user signs in there, and as whom. */
export interface LoginConfig {
  id: string;
  /** User name of the last sign-in. */
  loginName: string;
  /** The server's address as the user typed it; always empty in a browser. */
  loginUrl: string;
  /** The address that requests go to. */
  siteUrl: string;
  /** The user signs in on a page of the server. */
  isSSO: boolean;
  /** The user signs in through an identity service. Not set before the server was asked. */
  isIdm?: boolean;
  useHttps: boolean;
  /** When the configuration was last signed in with, in milliseconds. */
  loginTS?: number;
  /** Version of the server's interface, such as "11_20". */
  restVersion?: string;

  /** Key of a size in the configuration's `ui.fontSizes`. */
  fontSize?: string;
  isSecureModeEnabled?: boolean;
  /** The start screen, such as "Modules:Accounts". */
  default_view?: string;
  /** Steps of the first-run assistant that the user has seen. */
  setupBuddy?: { viewed?: Record<string, boolean> };
}
