import version from 'virtual:metadata-version';
import { app } from '../app';
import { mergeMetadata } from './merge-metadata';
import type { Metadata } from './metadata-types';

const DATA_KEY = 'meta:data';
/** The names of the stored modules. */
const MODULES_KEY = 'meta:modules';
/** Hash of the metadata that the app ships with. It means that no server's metadata is stored yet. */
export const BASE_HASH = '_base_';
/** Marks stored data as incomplete. No server has this hash, so the first response after the next start asks for a sync. */
export const INCOMPLETE_HASH = 'incomplete';
/** With the version of the code that has stored it. Users can get an older one again when a release is withdrawn. */
interface StoredData extends Metadata {
  _version: string;
}

const getModuleKey = (module: string) => `meta:module:${module}`;

/**
 * Stores the metadata for the next start. Each module has its own entry, so that a start only parses the modules that
 * it uses, and a sync only writes the modules that have changed.
 */
export class MetadataCache {
  /** What `isComplete` has parsed, for `read`. With many modules, parsing it takes long. */
  #checked?: StoredData;

  /** The stored metadata, or undefined if a part of it is missing. */
  read(): Metadata | undefined {
    const data = this.#checked ?? readData();
    this.#checked = undefined;
    if (!data || !isWhole(data)) return undefined;
    const modules = {};
    for (const name of getNames()) {
      const readModule = app.cache.defer(getModuleKey(name));
      addOnUse(modules, name, () => readModule() ?? noteDamage(data));
    }
    const { _version, ...others } = data;
    return { ...(_version === version ? others : adopt(others)), modules };
  }

  write({ modules = {}, ...others }: Metadata): void {
    this.#checked = undefined;
    const names = Object.keys(modules);
    for (const name of getNames()) if (!Object.hasOwn(modules, name)) app.cache.cut(getModuleKey(name));
    for (const name of names) app.cache.set(getModuleKey(name), modules[name]);
    app.cache.set(MODULES_KEY, names);
    const data: StoredData = { ...others, _version: version };
    app.cache.set(DATA_KEY, data);
    // If the device is full, some modules stay in their old state.
    app.cache.whenStored().catch(() => noteDamage(data));
  }

  isComplete(): boolean {
    this.#checked = readData();
    return this.#checked !== undefined && isWhole(this.#checked);
  }

  /** Whether this version of the app has stored complete data. */
  isCurrent(): boolean {
    return this.isComplete() && this.#checked?._version === version;
  }

  clear(): void {
    this.#checked = undefined;
    for (const key of [...getNames().map(getModuleKey), MODULES_KEY, DATA_KEY]) app.cache.cut(key);
  }
}

/** A module can't be read. The first response after the next start asks for a sync. */
function noteDamage(data: StoredData): void {
  app.cache.set(DATA_KEY, { ...data, _hash: INCOMPLETE_HASH });
}

function getNames(): string[] {
  return (app.cache.get(MODULES_KEY) ?? []) as string[]; // `write` wrote them
}

function readData(): StoredData | undefined {
  return app.cache.get(DATA_KEY) as StoredData | undefined; // `write` wrote it
}

function isWhole({ _hash, _version }: StoredData): boolean {
  // No server's metadata is stored yet, so the new version brings all of it.
  if (_version !== version && _hash === BASE_HASH) return false;
  return app.cache.has(MODULES_KEY) && getNames().every((name) => app.cache.has(getModuleKey(name)));
}

/**
 * Prepares what another version of the app has stored. It lacks the new screens, and what that version didn't keep of the
 * server's metadata, so the app asks the server again. Until then it works, with its own texts for new labels.
 */
function adopt(data: Metadata): Metadata {
  const { app_strings, mod_strings } = app.baseMetadata;
  return { ...mergeMetadata({ app_strings, mod_strings }, data), _hash: INCOMPLETE_HASH };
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
