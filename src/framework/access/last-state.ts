import { app } from '../app';

/** A component whose metadata has an id for remembering how the user left it. */
export interface RememberingComponent {
  module?: string;
  meta?: { last_state?: { id?: string; defaults?: Record<string, unknown> } };
}

/** Remembers how the user left lists, tabs and panels. The values are cached per user. */
export class LastState {
  readonly #defaults = new Map<string, unknown>();

  /** The stored value, or the default that a component has registered. */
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

  /** The cache key of a value, or nothing if the component has no id for its state. */
  buildKey(name: string, id: string | undefined, module?: string): string | undefined {
    if (!id) return undefined;
    return module ? `${module}:${id}:${name}` : `${id}:${name}`;
  }

  key(name: string, component: RememberingComponent): string | undefined {
    return this.buildKey(name, component.meta?.last_state?.id, component.module);
  }

  /** Registers the default values of a component. */
  register(component: RememberingComponent): void {
    for (const [name, value] of Object.entries(component.meta?.last_state?.defaults ?? {})) {
      const key = this.key(name, component);
      if (key) this.#defaults.set(key, value);
    }
  }

  // For extensions

  /** Asks to keep a value when the cache is cleaned. The cache keeps every value anyway. */
  preserve(_key: string): void {}
}

function toCacheKey(key: string): string {
  return `${app.user.id}:last-state:${key}`;
}
