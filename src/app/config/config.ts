import { cloneDeep, mergeWith } from 'lodash-es';
import type { AppConfig } from '../../framework/app';
import { type BuiltInConfig, builtInConfig } from './built-in-config';

/** Settings without a built-in value. Only a server or a deployment sets them. */
interface OptionalConfig {
  /** The server allows records on the device. */
  offlineEnabled?: boolean;
  /** Routes that open without signing in. */
  unsecureRoutes?: string[];
  uniqueKey?: string;
  /** Selector of the element that shows the alerts, if the page has one of its own for them. */
  alertsEl?: string;
  /** Base address of the server's REST interface, if it can't be derived from `siteUrl`. */
  serverUrl?: string;
  disableBulkApi?: boolean;
  publicMetadataTypes?: string[];
  /** Default sort order of a module's lists. */
  orderByDefaults?: Record<string, { field: string; direction: 'asc' | 'desc' }>;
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

/** Changes to some settings. Objects are merged, lists are replaced. */
export type ConfigChanges = {
  [Key in keyof AppConfig]?: AppConfig[Key] extends unknown[] | undefined
    ? AppConfig[Key]
    : Partial<AppConfig[Key]>;
};

/** Creates a separate configuration for each start of the app, because the app changes it while it runs. */
export function createConfig(changes: ConfigChanges = {}): AppConfig {
  const replaceLists = (_value: unknown, change: unknown) => (Array.isArray(change) ? change : undefined);
  const config: AppConfig = cloneDeep(builtInConfig);
  mergeWith(config, changes, replaceLists);
  return config;
}
