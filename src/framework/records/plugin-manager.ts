import { isEmpty, isFunction } from 'lodash-es';

/** The kinds of component that support plugins. */
export type PluginKind = 'view' | 'field' | 'layout' | 'model' | 'collection';

/** Members to add to a component. */
export interface Plugin {
  /** DOM events and their handlers. They override the component's own. */
  events?: object;
  onAttach?: (component: Pluggable, plugin: Plugin) => void;
  onDetach?: (component: Pluggable, plugin: Plugin) => void;
  [member: string]: unknown;
}

/** The name of a plugin, or an object that maps the name to additional members. */
export type PluginEntry = string | Record<string, Plugin>;

export interface Pluggable {
  plugins?: PluginEntry[];
  disabledPlugins?: string[];
  events?: object;
}

/** Adds plugins to views, fields, layouts, records and collections. */
export class PluginManager {
  readonly #plugins = new Map<string, Plugin>();

  register(name: string, kinds: PluginKind | PluginKind[], plugin: Plugin): void {
    for (const kind of [kinds].flat()) this.#plugins.set(`${kind}:${name}`, plugin);
  }

  /** Adds the plugins that the component lists, except disabled ones. */
  attach(component: Pluggable, kind: PluginKind): void {
    for (const { plugin, options } of this.#getPluginsOf(component, kind)) {
      const own = { ...plugin.events, ...options?.events };
      // Without additional events, keep the component's own, which may be a function.
      const events = isEmpty(own) ? component.events : { ...getEvents(component), ...own };
      Object.assign(component, plugin, options, { events });
      plugin.onAttach?.call(component, component, plugin);
    }
  }

  detach(component: Pluggable, kind: PluginKind): void {
    for (const { plugin } of this.#getPluginsOf(component, kind)) {
      plugin.onDetach?.call(component, component, plugin);
    }
  }

  #getPluginsOf(component: Pluggable, kind: PluginKind): { plugin: Plugin; options?: Plugin }[] {
    const entries = (component.plugins ?? []).flatMap((entry): [string, Plugin?][] =>
      typeof entry === 'string' ? [[entry]] : Object.entries(entry),
    );
    return entries.flatMap(([name, options]) => {
      const plugin = this.#plugins.get(`${kind}:${name}`);
      return plugin && !component.disabledPlugins?.includes(name) ? { plugin, options } : [];
    });
  }
}

function getEvents({ events = {} }: Pluggable): object {
  return isFunction(events) ? events() : events;
}

declare module '../app' {
  interface Services {
    plugins: PluginManager;
  }
}
