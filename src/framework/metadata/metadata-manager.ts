import { isEmpty, omit } from 'lodash-es';
import { HttpError } from '../api/http-error';
import { app } from '../app';
import { deepCopy } from '../utils';
import { FIELD_TYPES } from './field-types';
import { mergeMetadata } from './merge-metadata';
import { BASE_HASH, MetadataCache } from './metadata-cache';
import { MetadataReader } from './metadata-reader';
import { requestLabels, requestMetadata, SYNC_FAILED } from './metadata-requests';
import type { Metadata, ModuleFlags, ModuleMetadata } from './metadata-types';
import type { MetadataReducer } from './reduction';

declare module '../app' {
  interface Services {
    metadata: MetadataManager;
    /**
     * The app's metadata before the first sync. A server's metadata is merged into a copy of it. Only complete once the area
     * "newMetadata" is there.
     */
    baseMetadata: Metadata;
    /** Application labels to keep even if no metadata uses them. */
    _app_strings: string[];
    /** Option lists to keep even if no field uses them. */
    _app_list_strings: string[];
    /** Labels to keep in every module. */
    _mod_strings: string[];
  }
}

export interface MetadataSyncOptions {
  getPublic?: boolean;
  /** The types of metadata to request. Defaults to those of the configuration. */
  metadataTypes?: string[];
  params?: Record<string, unknown>;
  language?: string;
  /** Applies the server's metadata even if the app already has it. */
  forceRefresh?: boolean;
  /** Runs when everything is loaded, before the app changes. If it fails, the app stays as it is. */
  beforeChange?: () => Promise<void>;
}

const HASH_KEY = 'meta:hash';
const PUBLIC_HASH_KEY = 'meta:public:hash';

/** Stores the server's modules, fields, views, labels and currencies, in memory and in the cache. */
export class MetadataManager extends MetadataReader {
  /** Maps the server's field types to the app's. */
  readonly fieldTypeMap = { ...FIELD_TYPES };
  /** Comes with the area "newMetadata", because a start with stored metadata does without it. */
  reducer?: MetadataReducer;
  /** The hash keys of the metadata that the server has sent since the start. */
  readonly #applied = new Set<string>();
  readonly #cache = new MetadataCache();
  /** Modules that the current user may not see, with their flags. */
  readonly #hidden = new Map<string, [module?: ModuleMetadata, flags?: ModuleFlags]>();
  #isSyncing = false;

  /** Loads the metadata of the last run from the cache. It was reduced before it was stored. */
  init(): void {
    const cached = app.config.cacheMeta ? this.#cache.read() : undefined;
    if (!cached) return;
    if (cached.config) app.setConfig(cached.config);
    if (cached._hash !== BASE_HASH) detectFeatures(cached);
    if (cached._hash) app.cache.set(HASH_KEY, cached._hash);
    this.metadata = cached;
  }

  /** The hash that tells the server which metadata the app has. */
  getHash(isPublic = false): string {
    return String(app.cache.get(getHashKey(isPublic)) || this.metadata._hash || '');
  }

  isSyncing(): boolean {
    return this.#isSyncing;
  }

  /** Downloads metadata and labels if the server's are newer than the app's. */
  sync(callback?: (error?: unknown) => void, options: MetadataSyncOptions = {}): void {
    this.#isSyncing = true;
    this.#refresh(options).then(
      () => this.#end(callback),
      (error) => this.#end(callback, error, options.getPublic),
    );
  }

  /** Whether another tab of the browser has stored newer metadata or preferences. */
  isOutdated(): boolean {
    const differ = (stored: unknown, own: unknown) => Boolean(stored && own && stored !== own);
    const hasNewMetadata =
      this.#applied.has(HASH_KEY) && differ(app.cache.get(HASH_KEY), this.metadata._hash);
    return (
      !this.#isSyncing && (hasNewMetadata || differ(app.cache.get('userpref:hash'), app.user.get('_hash')))
    );
  }

  /**
   * Reduces metadata to what the app supports, then merges it into the stored metadata, or replaces that with `reset`.
   */
  set(metadata: Metadata, isPublic = false, reset = false): void {
    // The next user may see the hidden modules, so store them too.
    const hidden = [...this.#hidden.keys()];
    for (const name of hidden) this.showModule(name);
    const previous = this.metadata;
    const hash = this.getHash();
    try {
      this.#getReducer().tidy(metadata);
      this.#apply(metadata, isPublic, reset);
    } catch (error) {
      // If the app can't read the new metadata, it keeps the previous one.
      this.metadata = previous;
      if (previous.config) app.setConfig(previous.config);
      app.cache.set(HASH_KEY, hash);
      throw error;
    } finally {
      if (app.config.cacheMeta && !isPublic) this.#cache.write(this.metadata);
      for (const name of hidden) this.hideModule(name);
    }
  }

  /** Removes a module that the current user may not see. The next user may, even if the metadata stays the same. */
  hideModule(name: string): void {
    const { modules = {}, modules_info = {} } = this.metadata;
    if (Object.hasOwn(modules, name)) this.#hidden.set(name, [modules[name], modules_info[name]]);
    delete modules[name];
    delete modules_info[name];
  }

  /** Restores a module that was hidden from another user. */
  showModule(name: string): void {
    const { modules = {}, modules_info = {} } = this.metadata;
    const [module, flags] = this.#hidden.get(name) ?? [];
    if (module) modules[name] = module;
    if (flags) modules_info[name] = flags;
    this.#hidden.delete(name);
  }

  /** Loads what `set` needs. */
  async prepare(): Promise<void> {
    if (!this.reducer) await app.areas.load('newMetadata');
  }

  /** Whether this version of the app has cached metadata. A start with it doesn't need `prepare`. */
  isCurrent(): boolean {
    return this.#cache.isCurrent();
  }

  /** Whether metadata is cached for the next start. */
  isCached(): boolean {
    return this.#cache.isComplete();
  }

  clearCache(): void {
    this.#cache.clear();
    for (const key of [HASH_KEY, PUBLIC_HASH_KEY]) app.cache.cut(key);
  }

  async #refresh(options: MetadataSyncOptions): Promise<void> {
    const { getPublic: isPublic = false, params } = options;
    const configured = isPublic ? app.config.publicMetadataTypes : app.config.metadataTypes;
    const types = options.metadataTypes ?? configured ?? [];
    const answer = await requestMetadata({ types, params, public: isPublic });
    if (isEmpty(answer)) throw SYNC_FAILED;
    app.logger.debug('Updating metadata');
    if (this.#isUnchanged(answer, isPublic) && !options.forceRefresh) {
      app.logger.debug('Skipping update as metadata hash matches');
      return;
    }
    if (!types.length || (types.includes('server_info') && !isPublic)) checkServer(answer);
    if (!answer.labels && !answer.ordered_labels) return;
    const { labels, language } = await requestLabels(answer, options.language);
    // Files of the app that can't be loaded are a matter of the connection, too.
    await this.prepare().catch(() => Promise.reject(new HttpError({})));
    await options.beforeChange?.();
    // Don't set the language earlier: without its labels, the next sync would assume that they're loaded.
    app.lang.setCurrentLanguage(language);
    this.set({ ...omit(answer, 'labels'), ...omit(labels, '_hash') }, isPublic);
    this.#applied.add(getHashKey(isPublic));
  }

  /** Only compare with metadata that the server has sent since the start: the first response is always applied. */
  #isUnchanged({ _hash }: Metadata, isPublic: boolean): boolean {
    return this.#applied.has(getHashKey(isPublic)) && this.getHash(isPublic) === _hash;
  }

  #end(callback?: (error?: unknown) => void, error?: unknown, isPublic = false): void {
    this.#isSyncing = false;
    if (error instanceof HttpError) {
      app.logger.debug('Failed fetching metadata');
      if (!isPublic) app.error.handleHttpError(error);
    }
    callback?.(error);
  }

  #apply(metadata: Metadata, isPublic: boolean, reset: boolean): void {
    const isFromServer = !reset && metadata._hash !== BASE_HASH;
    const reducer = this.#getReducer();
    reducer.prepare(metadata);
    if (isFromServer) this.#makeRoom(metadata);
    // The features and the reduction depend on the server's settings.
    if (metadata.config) app.setConfig(metadata.config);
    if (isFromServer) detectFeatures(metadata);
    const server = { ...this.getServerInfo(), ...metadata.server_info };
    if (isFromServer) reducer.dropSupersededModules(this.metadata, server, app.baseMetadata);
    reducer.reduce(metadata, server, isFromServer);
    if (metadata._hash) app.cache.set(getHashKey(isPublic), metadata._hash);
    this.metadata = reset ? metadata : mergeMetadata(this.metadata, metadata);
  }

  #getReducer(): MetadataReducer {
    if (!this.reducer) throw new Error('New metadata needs `app.metadata.prepare()` first.');
    return this.reducer;
  }

  /**
   * Metadata of another server must not remain, so the new metadata is merged into the app's own. The cache keeps the
   * old metadata until the new one is stored, because the phone can close the app in between.
   */
  #makeRoom(metadata: Metadata): void {
    const current = this.getHash();
    if (current === metadata._hash || current === BASE_HASH) return;
    if (metadata.modules) {
      this.metadata = {};
      app.cache.cut(PUBLIC_HASH_KEY);
      this.#apply(deepCopy(app.baseMetadata), false, true);
    } else {
      metadata._hash = current;
    }
  }

  // For extensions

  /** Returns a copy for a record, which may be changed. Otherwise returns the stored object itself. */
  copy<Value>(value: Value, { bean }: { bean?: unknown } = {}): Value {
    return bean instanceof app.Bean ? deepCopy(value) : value;
  }

  reset(): void {
    this.metadata = {};
    this.#hidden.clear();
    this.clearCache();
  }
}

function detectFeatures(metadata: Metadata): void {
  app.supportedFeaturesDetector.init();
  app.supportedFeaturesDetector.updateByMetadata(metadata);
}

function getHashKey(isPublic: boolean): string {
  return isPublic ? PUBLIC_HASH_KEY : HASH_KEY;
}

function checkServer({ server_info }: Metadata): void {
  const compatibility = app.isServerCompatible(server_info);
  if (compatibility !== true) throw compatibility;
}
