import { isEmpty, isFunction } from 'lodash-es';

/** Kinds of component that plugins can be mixed into. */
export type PluginKind = 'view' | 'field' | 'layout' | 'model' | 'collection';

/** Members to mix into a component. */
export interface Plugin {
  /** DOM events and their handlers, laid over the component's own. */
  events?: object;
  onAttach?: (component: Pluggable, plugin: Plugin) => void;
  onDetach?: (component: Pluggable, plugin: Plugin) => void;
  [member: string]: unknown;
}

/** A plugin by its name, or by an object of one member: the name, with options to mix in as well. */
export type PluginEntry = string | Record<string, Plugin>;

export interface Pluggable {
  plugins?: PluginEntry[];
  disabledPlugins?: string[];
  events?: object;
}

/** Mixes named plugins into views, fields, layouts, records and collections. */
export class PluginManager {
  readonly #plugins = new Map<string, Plugin>();

  register(name: string, kinds: PluginKind | PluginKind[], plugin: Plugin): void {
    for (const kind of [kinds].flat()) this.#plugins.set(`${kind}:${name}`, plugin);
  }

  /** Mixes in the plugins that the component names, except those that it refuses. */
  attach(component: Pluggable, kind: PluginKind): void {
    for (const { plugin, options } of this.#getPluginsOf(component, kind)) {
      const own = { ...plugin.events, ...options?.events };
      // A component without further events goes on choosing its own.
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
