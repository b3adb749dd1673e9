import { getHashCode } from '../app/utils/plain-text';

/** Where, as whom and how somebody signs in. */
export interface SignIn {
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
}

/** What the app remembers of a sign-in. */
export interface LoginConfig extends SignIn {
  id: string;
  /** When the configuration was last signed in with, in milliseconds. */
  loginTS?: number;
  /** Version of the server's interface, such as "11_20". */
  restVersion?: string;

  /** Key of a size in the configuration's `ui.fontSizes`. */
  fontSize?: string;
  isSecureModeEnabled?: boolean;
  /** The start screen, such as "Modules:Accounts". */
  default_view?: string;
  /** The version of the app in which the user saw each step of the tutorial. */
  tutorialPrefs?: { viewed: Record<string, string> };
  /** Steps of the first-run assistant that the user has seen. */
  setupBuddy?: { viewed?: Record<string, boolean> };
  /** Which of the rules for asking how the user likes the app is in force, and since when, in milliseconds. */
  kAttemptIndex?: number;
  kStartDate?: number;
  /** Visits since then. */
  kSessionCount?: number;
  /** When the user last said how they like the app, in milliseconds. */
  kLastFeedbackSubmitDate?: number;
  /** The user was asked whether to download records to the device. */
  'offline:bulkload:driver:setupShown'?: boolean;
  /** The download may use a mobile connection. */
  'offline:bulkload:driver:allowCellular'?: boolean;
}

/** The configuration that a sign-in starts from; its id never changes. */
export const DEFAULT_ID = 'default';

/**
 * Whether both are the same user at the same server. Ids can't tell: anybody can make up an address that has the id of
 * another one.
 */
export function isSameUser(one: Partial<SignIn>, other: Partial<SignIn>): boolean {
  return one.siteUrl === other.siteUrl && (one.loginName ?? '') === (other.loginName ?? '');
}

const PLAIN_SCHEME = 'no-ssl://';

/** The same server, way to sign in and user name always give the same id. A flag that isn't set counts too. */
export function getConfigId({ siteUrl = '', isIdm, isSSO, loginName = '' }: Partial<LoginConfig>): string {
  return String(Math.abs(getHashCode([siteUrl, isIdm, isSSO, loginName].map(String).join(':'))));
}

/** Completes an address as a user types it. "no-ssl://" in front asks for a plain connection in any case. */
export function normalizeServerUrl(typed: string, useHttps: boolean): string {
  const text = typed.trim();
  const isPlain = text.startsWith(PLAIN_SCHEME);
  const address = isPlain ? text.slice(PLAIN_SCHEME.length) : text.replace(/^https?:\/\//i, '');
  const isSecure = !isPlain && (useHttps || isHttps(text));
  return `${isSecure ? 'https' : 'http'}://${address}`.replace(/\/+$/, '');
}

/** Completes the values that make up a way to sign in. The rest comes from the default configuration. */
export function completeConfig(
  values: Partial<LoginConfig>,
  defaults: LoginConfig,
  isNative: boolean,
): LoginConfig {
  const config = { ...defaults, ...values };
  if (values.loginUrl) config.siteUrl = normalizeServerUrl(values.loginUrl, config.useHttps);
  if (!isNative) config.loginUrl = '';
  config.id = values.id === DEFAULT_ID ? DEFAULT_ID : getConfigId(config);
  return config;
}

/** Whether an address asks for a secure connection. */
export function isHttps(address: string): boolean {
  return /^https:\/\//i.test(address);
}
