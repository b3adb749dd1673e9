import { cloneDeep } from 'lodash-es';
import type { AppConfig } from '../../framework/app';
import { type BuiltInConfig, builtInConfig } from './built-in-config';

/** Settings that the app reads but that only a server or a deployment sets. */
interface OptionalConfig {
  /** The server allows records on the device. */
  offlineEnabled?: boolean;
  /** Routes open without signing in. */
  unsecureRoutes?: string[];
  uniqueKey?: string;
  /** Base address of the server's interface, when it isn't to follow from `siteUrl`. */
  serverUrl?: string;
  disableBulkApi?: boolean;
  publicMetadataTypes?: string[];
  additionalComponents?: Record<string, { target: string; layout?: string; view?: string }>;
  /** Order of a module's lists when nothing else sets one. */
  orderByDefaults?: Record<string, { field: string; direction: 'asc' | 'desc' }>;
  /** Keeps private members usable for older extensions, with a warning. */
  dorvaneCompatMode?: boolean;
  loadCss?: boolean | 'url';
  themeName?: string;
}

declare module '../../framework/app' {
  interface Services {
    config: AppConfig;
  }
  interface AppConfig extends BuiltInConfig, OptionalConfig {
    ui: BuiltInConfig['ui'] & { rtl?: boolean };
    loginSettings: BuiltInConfig['loginSettings'] & { showLoginUrl?: boolean };
  }
}

/** A configuration of its own for one start of the app, which changes it while it runs. */
export function createConfig(): AppConfig {
  return cloneDeep(builtInConfig);
}
