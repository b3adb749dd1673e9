import { cloneDeep, mergeWith } from 'lodash-es';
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
  /** Order of a module's lists when nothing else sets one. */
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

/** Some settings with other values: objects are merged, lists replaced. */
export type ConfigChanges = {
  [Key in keyof AppConfig]?: AppConfig[Key] extends unknown[] | undefined
    ? AppConfig[Key]
    : Partial<AppConfig[Key]>;
};

/** A configuration of its own for one start of the app, which changes it while it runs. */
export function createConfig(changes: ConfigChanges = {}): AppConfig {
  const replaceLists = (_value: unknown, change: unknown) => (Array.isArray(change) ? change : undefined);
  const config: AppConfig = cloneDeep(builtInConfig);
  mergeWith(config, changes, replaceLists);
  return config;
}
