import { app } from '../app';
import type { Metadata } from './metadata-types';

const DATA_KEY = 'meta:data';
/** The names of the stored modules. */
const MODULES_KEY = 'meta:modules';
/** Marks stored data as incomplete. No server has this hash, so the first response after the next start asks for a sync. */
export const INCOMPLETE_HASH = 'incomplete';
const getModuleKey = (module: string) => `meta:module:${module}`;

/**
 * Stores the metadata for the next start. Each module has its own entry, so that a start only parses the modules that
 * it uses, and a sync only writes the modules that have changed.
 */
export class MetadataCache {
  /** The stored metadata, or undefined if a part of it is missing. */
  read(): Metadata | undefined {
    if (!this.isComplete()) return undefined;
    const modules = {};
    for (const name of getNames()) addOnUse(modules, name, app.cache.defer(getModuleKey(name)));
    return { ...(app.cache.get(DATA_KEY) as Metadata), modules }; // `write` wrote it
  }

  write({ modules = {}, ...others }: Metadata): void {
    const names = Object.keys(modules);
    for (const name of getNames()) if (!Object.hasOwn(modules, name)) app.cache.cut(getModuleKey(name));
    for (const name of names) app.cache.set(getModuleKey(name), modules[name]);
    app.cache.set(MODULES_KEY, names);
    app.cache.set(DATA_KEY, others);
    // If the device is full, some modules stay in their old state.
    app.cache.whenStored().catch(() => app.cache.set(DATA_KEY, { ...others, _hash: INCOMPLETE_HASH }));
  }

  isComplete(): boolean {
    const isStored = app.cache.has(DATA_KEY) && app.cache.has(MODULES_KEY);
    return isStored && getNames().every((name) => app.cache.has(getModuleKey(name)));
  }

  clear(): void {
    for (const key of [...getNames().map(getModuleKey), MODULES_KEY, DATA_KEY]) app.cache.cut(key);
  }
}

function getNames(): string[] {
  return (app.cache.get(MODULES_KEY) ?? []) as string[]; // `write` wrote them
}

/** Adds a member whose value is read when it is first used. After that, it's a member like any other. */
function addOnUse(table: object, name: string, read: () => unknown): void {
  const common = { enumerable: true, configurable: true };
  const set = (value: unknown) =>
    void Object.defineProperty(table, name, { ...common, value, writable: true });
  const get = () => {
    set(read());
    return Reflect.get(table, name);
  };
  Object.defineProperty(table, name, { ...common, get, set });
}
