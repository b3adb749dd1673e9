/** Kinds of component that plugins can be mixed into. */
export type PluginKind = 'view' | 'field' | 'layout' | 'model' | 'collection';

type EventMap = Record<string, unknown>;

/** Members to mix into a component. */
export interface Plugin {
  events?: EventMap;
  onAttach?: (component: Pluggable, plugin: Plugin) => void;
  onDetach?: (component: Pluggable, plugin: Plugin) => void;
  [member: string]: unknown;
}

/** A plugin by its name, or by an object of one member: its name and options. */
export type PluginEntry = string | Record<string, Plugin>;

export interface Pluggable {
  plugins?: PluginEntry[];
  disabledPlugins?: string[];
  events?: unknown;
}

/** Mixes named plugins into views, fields, layouts, records and collections. */
export declare class PluginManager {
  register(name: string, kinds: PluginKind | PluginKind[], plugin: Plugin): void;
  attach(component: Pluggable, kind: PluginKind): void;
  detach(component: Pluggable, kind: PluginKind): void;
}

declare module '../app' {
  interface Services {
    plugins: PluginManager;
  }
}
