import { isEmpty, noop } from 'lodash-es';
import { awaitAnswer } from '../api/await-answer';
import { app } from '../app';

declare module '../app' {
  interface Services {
    enumOptionsManager: EnumOptionsManager;
  }
}

/** Maps the options' keys to their labels. */
export type EnumOptions = Record<string, string>;

export interface EnumRequest {
  module: string;
  field: string;
  /** A value that must be among the options. If it's missing, they're outdated and loaded again. */
  value?: string;
  shouldRefresh?: boolean;
  /** Keeps the options in memory only, until the app closes. */
  inMemory?: boolean;
}

/** A list of options that is loading or has loaded. All callers that request the same list share this object. */
export interface EnumFetchItem {
  promise: Promise<EnumFetchItem> | null;
  isLoading: boolean;
  isComplete: boolean;
  isFailed?: boolean;
  items?: () => EnumOptions | undefined;
}

/** Loads and caches dropdown options that the server computes. */
export class EnumOptionsManager {
  readonly #memory = new Map<string, EnumOptions>();
  readonly #items = new Map<string, EnumFetchItem>();

  /** If a list fails to load, it's only requested again with `shouldRefresh` or after the cache was cleared. */
  getEnumOptions(request: EnumRequest): EnumFetchItem {
    const { module, field, shouldRefresh } = request;
    if (!module || !field) throw new Error('module and field params are missing.');
    const key = getKey(module, field);
    if (shouldRefresh || isOutdated(this.#items.get(key), request.value)) this.clearCache({ module, field });
    const present = this.#items.get(key);
    if (present) return present;
    const item: EnumFetchItem = { promise: null, isLoading: true, isComplete: false };
    this.#items.set(key, item);
    item.promise = this.#fetch(key, item, request);
    // Avoids an unhandled rejection when the caller doesn't wait for the promise.
    item.promise.catch(noop);
    return item;
  }

  /** Removes one field's options from the cache, or all options from memory. */
  clearCache({ module, field }: { module?: string; field?: string } = {}): void {
    if (!module || !field) {
      this.#memory.clear();
      this.#items.clear();
      return;
    }
    const key = getKey(module, field);
    this.#memory.delete(key);
    this.#items.delete(key);
    app.cache.cut(key);
  }

  async #fetch(
    key: string,
    item: EnumFetchItem,
    { module, field, inMemory }: EnumRequest,
  ): Promise<EnumFetchItem> {
    try {
      const options = await awaitAnswer<EnumOptions | undefined>((callbacks) =>
        app.api.enumOptions(module, field, callbacks),
      );
      if (options && !isEmpty(options)) this.#store(key, options, inMemory);
      return Object.assign(item, { isFailed: false, items: () => this.#read(key) });
    } catch (error) {
      Object.assign(item, { isFailed: true, items: () => undefined });
      throw error;
    } finally {
      Object.assign(item, { promise: null, isLoading: false, isComplete: true });
    }
  }

  #store(key: string, options: EnumOptions, inMemory?: boolean): void {
    if (inMemory) this.#memory.set(key, options);
    else app.cache.set(key, JSON.stringify(options));
  }

  #read(key: string): EnumOptions | undefined {
    const text = app.cache.get(key);
    return this.#memory.get(key) ?? (typeof text === 'string' ? JSON.parse(text) : undefined);
  }
}

function getKey(module: string, field: string): string {
  return `enumoptions:${module}:${field}`;
}

function isOutdated(item: EnumFetchItem | undefined, value: string | undefined): boolean {
  if (!value || !item?.isComplete || item.isFailed) return false;
  const options = item.items?.();
  return options !== undefined && !Object.hasOwn(options, value);
}
