import { app } from '../app';

/** A component whose metadata says under which id it remembers how the user left it. */
export interface RememberingComponent {
  module?: string;
  meta?: { last_state?: { id?: string; defaults?: Record<string, unknown> } };
}

/** How the user left lists, tabs and panels: values of the cache, apart for each user. */
export class LastState {
  readonly #defaults = new Map<string, unknown>();

  /** The stored value, else the one that a component has registered. */
  get(key: string | undefined): unknown {
    return key ? (app.cache.get(toCacheKey(key)) ?? this.defaults(key)) : undefined;
  }

  set(key: string | undefined, value: unknown): void {
    if (key && value !== undefined) app.cache.set(toCacheKey(key), value);
  }

  remove(key: string): void {
    app.cache.cut(toCacheKey(key));
  }

  defaults(key: string): unknown {
    return this.#defaults.get(key);
  }

  /** The key of one value; nothing without the id that a component keeps its state under. */
  buildKey(name: string, id: string | undefined, module?: string): string | undefined {
    if (!id) return undefined;
    return module ? `${module}:${id}:${name}` : `${id}:${name}`;
  }

  key(name: string, component: RememberingComponent): string | undefined {
    return this.buildKey(name, component.meta?.last_state?.id, component.module);
  }

  /** Enters the values that the component starts with. */
  register(component: RememberingComponent): void {
    for (const [name, value] of Object.entries(component.meta?.last_state?.defaults ?? {})) {
      const key = this.key(name, component);
      if (key) this.#defaults.set(key, value);
    }
  }

  /** Asks that the value survive a cleaning of the cache, which keeps every value anyway. */
  preserve(_key: string): void {}
}

function toCacheKey(key: string): string {
  return `${app.user.id}:last-state:${key}`;
}
