import { isEmpty, isObject, isUndefined, mapValues, omit, omitBy, pickBy } from 'lodash-es';
import type { Highlight } from '../api/global-search';
import type { RequestHandle, RequestMethod } from '../api/record-requests';
import { app } from '../app';
import { lookUp } from '../metadata/look-up';
import type { FieldDefinition, FieldDefinitions } from '../metadata/metadata-types';
import { membersOf } from '../utils/members';
import { deepCopy } from '../utils/objects';
import { copyAttributes, getAccessChanges } from './bean-changes';
import type { BeanCollection } from './bean-collection';
import {
  allowErasedFields,
  checkFields,
  runValidationTasks,
  type ValidationErrors,
  type ValidationTask,
} from './bean-validation';
import { getCollectionField, setCollectionField } from './collection-fields';
import { hasValueOf, isSetByServer } from './known-values';
import { MixedBeanCollection } from './mixed-bean-collection';
import { type Attributes, FROM_SERVER, Model, type SetOptions } from './model';
import type { PluginEntry } from './plugin-manager';
import { isSameFieldValue } from './record-versions';
import type {
  FetchOptions,
  FieldSet,
  SaveOptions,
  SyncOptions,
  SyncResult,
  SyncSettings,
} from './sync-options';

/** The record's link to its parent record. */
export interface BeanLink {
  /** The parent's link field. */
  name: string;
  bean: Bean;
  /** The link doesn't exist on the server yet. */
  isNew?: boolean;
}

/**
 * A record of a module: its current values, the last values from the server, and the methods to load and save it.
 *
 * The event library sets the initial values before the class members of a subclass are initialized. So members are
 * only declared, here and in subclasses, and are initialized in `preinitialize`.
 */
export class Bean extends Model {
  // All records of a module share these. The data manager sets them on the prototype of the module's class.
  declare module: string;
  declare private givenFields?: FieldDefinitions;
  declare plugins?: PluginEntry[];

  declare link?: BeanLink;
  /**
   * The id of a new record that is saved together with its parent. If both are sent again, the server doesn't create a
   * duplicate.
   */
  declare newId?: string;
  /** The search matches in the record. */
  declare searchInfo?: { highlighted?: Record<string, Highlight> };
  /** The record has been loaded from the server. */
  declare dataFetched?: boolean;
  /** An answer is currently being applied. */
  declare inSync?: boolean | null;
  declare offlineReadDisabled?: boolean;
  /** An e-mail that is archived without being sent. */
  declare isArchiveCreate?: boolean;
  declare original_assigned_user_id?: unknown;

  declare _syncedAttributes: Attributes;
  declare _persistentOptions?: SyncSettings;
  declare _activeFetchRequest: RequestHandle | null;
  declare _validationTasks: Map<string, ValidationTask>;
  declare _relatedCollections: Map<string, BeanCollection>;
  declare private ownFields?: FieldDefinitions;
  declare private ownDefaults?: Attributes;

  override preinitialize(attributes?: Attributes | null, _options?: SetOptions): void {
    const module = attributes?._module;
    if (typeof module === 'string' && module !== this.module) {
      this.module = module;
      this.moduleFields = undefined;
    }
    this._syncedAttributes = {};
    this._activeFetchRequest = null;
    this._validationTasks = new Map();
    this._relatedCollections = new Map();
    app.plugins.attach(this, 'model');
  }

  override initialize(_attributes?: Attributes | null, _options?: SetOptions): void {
    // Do this before setting the defaults, because the server doesn't have them.
    this.setSyncedAttributes(this.attributes);
    this.on('sync', this.onSync);
    if (this.isNew()) {
      const missing = pickBy(this._defaults, (_value, name) => !this.has(name));
      this.set(deepCopy(missing), { silent: true });
    }
    this.addValidationTask('dorvane', (fields, errors, next) => {
      next(null, fields, Object.assign(errors, checkFields(this, fields)));
    });
  }

  dispose(): void {
    app.plugins.detach(this, 'model');
  }

  override toString(): string {
    return `bean:${this.module}/${this.id ?? '<no-id>'}`;
  }

  // Fields and values

  /** The field definitions of the module, which all its records share: those of the metadata, unless others are set. */
  get moduleFields(): FieldDefinitions | undefined {
    return this.givenFields ?? app.metadata.getModule(this.module, 'fields');
  }

  set moduleFields(definitions: FieldDefinitions | undefined) {
    this.givenFields = definitions;
  }

  /**
   * The record's own field definitions, which a screen can change. They are copied on first use, because most records
   * are rows of lists and don't need them. The module's class has no copy: all records would share it.
   */
  get fields(): FieldDefinitions {
    if (this === this.constructor.prototype) return this.moduleFields ?? {};
    this.ownFields ??= deepCopy(this.moduleFields ?? {});
    return this.ownFields;
  }

  set fields(definitions: FieldDefinitions) {
    this.ownFields = definitions;
  }

  /**
   * The initial values of a new record. They are collected when a record needs them: a server can have thousands of
   * fields.
   */
  get _defaults(): Attributes | undefined {
    return this.ownDefaults ?? collectDefaults(this.moduleFields);
  }

  set _defaults(values: Attributes | undefined) {
    this.ownDefaults = values;
  }

  /** A field's definition. Read-only. */
  getFieldDefinition(name: string): FieldDefinition | undefined {
    return lookUp(this.ownFields ?? this.moduleFields, name);
  }

  fieldsOfType(type: string): FieldDefinition[] {
    return Object.values(this.ownFields ?? this.moduleFields ?? {}).filter((field) => field.type === type);
  }

  override set(values: Partial<Attributes> | null | undefined, options?: SetOptions): this;
  override set(name: string, value: unknown, options?: SetOptions): this;
  override set(
    entry: string | Partial<Attributes> | null | undefined,
    second?: unknown,
    third?: SetOptions,
  ): this {
    if (!entry) return this;
    if (typeof entry === 'string') return this.set({ [entry]: second }, third);
    const options: SetOptions = membersOf(second);
    const collections = Object.entries(this.getCollectionFields(entry));
    const names = collections.map(([name]) => name);
    const result = super.set(names.length ? omit(entry, names) : entry, options);
    for (const [name, content] of collections) setCollectionField(this, name, content, options);
    return result;
  }

  override get<Name extends keyof Attributes & string>(name: Name): Attributes[Name] {
    if (this.isCollectionField(name)) getCollectionField(this, name);
    return super.get(name);
  }

  /** The records in a collection-type field. */
  getRecords(name: string): MixedBeanCollection | undefined {
    const value: unknown = this.get(name);
    return value instanceof MixedBeanCollection ? value : undefined;
  }

  /** Selects the values of collection-type fields. */
  getCollectionFields(values: Partial<Attributes>): Attributes {
    const names = Object.keys(values).filter((name) => this.isCollectionField(name));
    return Object.fromEntries(names.map((name) => [name, values[name]]));
  }

  /** The records related through a link. They are created on first use and kept. */
  getRelatedCollection(link: string): BeanCollection {
    return this._relatedCollections.get(link) ?? app.data.createRelatedCollection(this, link);
  }

  _setRelatedCollection(link: string, collection: BeanCollection): void {
    this._relatedCollections.set(link, collection);
  }

  /** The values as plain data. Collection-type fields are replaced by the changes of their links. */
  override toJSON(options: { fields?: string[] } = {}): Attributes {
    const json: Attributes = {};
    for (const name of options.fields ?? Object.keys(this.attributes)) {
      const value = this.get(name);
      if (value instanceof MixedBeanCollection) Object.assign(json, value.getDelta());
      else json[name] = value;
    }
    return json;
  }

  getDefault(): Attributes;
  getDefault(name: string): unknown;
  getDefault(name?: string): unknown {
    if (name === undefined) return { ...this._defaults };
    return this.ownDefaults ? this.ownDefaults[name] : lookUp(this.moduleFields, name)?.default;
  }

  // Changes

  /** The values that were last sent to or received from the server. */
  getSynced(): Attributes;
  getSynced(name: string): unknown;
  getSynced(name?: string): unknown {
    return name === undefined ? this._syncedAttributes : this._syncedAttributes[name];
  }

  setSyncedAttributes(attributes: Attributes = {}): void {
    this._syncedAttributes = copyAttributes(attributes);
  }

  /** Whether the last `set` changed the field. For a collection-type field: whether it has unsaved link changes. */
  override hasChanged(name?: string): boolean {
    const value = name && this.attributes[name];
    return value instanceof MixedBeanCollection ? value.hasDelta() : super.hasChanged(name);
  }

  /** The changes of the last `set`. With a reference, the reference's values that differ from the record's. */
  override changedAttributes(reference?: Attributes): Attributes | false {
    if (!reference) return super.changedAttributes();
    const changed = pickBy(reference, (_value, name) => this.differsFrom(name, reference));
    return isEmpty(changed) ? false : changed;
  }

  /** For each field of the record that differs from the reference, the reference's value. */
  getChangeDiff(reference: Attributes = {}, skip: string[] = []): Attributes {
    const names = Object.keys(omit(this.attributes, skip));
    const changed = names.filter((name) => this.differsFrom(name, reference));
    return Object.fromEntries(changed.map((name) => [name, reference[name]]));
  }

  private isCollectionField(name: string): boolean {
    return this.getFieldDefinition(name)?.type === 'collection';
  }

  private differsFrom(name: string, reference: Attributes): boolean {
    if (this.isCollectionField(name)) return getCollectionField(this, name)?.hasDelta() ?? false;
    const own = this.attributes[name];
    const value = reference[name];
    // A value that the other version lacks may not be empty on the server, so an empty one counts, too.
    if (value === undefined || own === undefined) return own !== value;
    // The device doesn't know whether the box was checked, so clearing it is an answer.
    if (own === false && !hasValueOf(reference, name)) return true;
    const { type, calculated } = this.getFieldDefinition(name) ?? {};
    // A total that only the server can calculate is stored without a value.
    const isUnknown = calculated && value === null && Number.isNaN(own);
    return !isUnknown && !isSameFieldValue(type, own, value);
  }

  // Validation

  addValidationTask(name: string, task: ValidationTask): void {
    this._validationTasks.set(name, task);
  }

  removeValidationTask(name: string): void {
    this._validationTasks.delete(name);
  }

  /** Runs all validation tasks on the fields, by default on all fields. */
  isValidAsync(
    fields: FieldSet = this.fields,
    callback?: (isValid: boolean, errors: ValidationErrors) => void,
  ): void {
    const erased = this.get('_erased_fields');
    runValidationTasks([...this._validationTasks.values()], fields, (found) => {
      const errors = allowErasedFields(found, Array.isArray(erased) ? erased : []);
      callback?.(isEmpty(errors), errors);
    });
  }

  /** Validates the fields, and fires events with the errors of each field. */
  override doValidate(fields?: FieldSet, callback?: (isValid: boolean) => void): void {
    this.trigger('validation:start');
    this.isValidAsync(fields, (isValid, errors) => {
      if (isValid) this.trigger('validation:success');
      else this.announceErrors(errors);
      this.trigger('validation:complete', isValid);
      callback?.(isValid);
    });
  }

  /** The same with a promise, which resolves with whether the fields are valid. */
  doValidateAsync(fields?: FieldSet): Promise<boolean> {
    return new Promise((resolve) => this.doValidate(fields, resolve));
  }

  private announceErrors(errors: ValidationErrors): void {
    app.error.handleValidationError(this);
    for (const [name, broken] of Object.entries(errors)) this.trigger(`error:validation:${name}`, broken);
    this.trigger('error:validation', errors);
  }

  // Loading and saving

  override sync(method: RequestMethod, _model: unknown, options: SyncOptions): SyncResult {
    return app.data.sync(method, this, options);
  }

  /** Loads the record. Aborts a running load. */
  override fetch(options?: FetchOptions<this>): SyncResult {
    this.abortFetchRequest();
    const request = super.fetch({ ...this._persistentOptions, ...options });
    this._activeFetchRequest = request || null;
    return request;
  }

  /** The request of the last load, which may have ended. */
  getFetchRequest(): RequestHandle | null {
    return this._activeFetchRequest;
  }

  abortFetchRequest(): void {
    this._activeFetchRequest?.abort();
  }

  /**
   * Saves the fields in `options.fields`. Sends nothing if the server computes all of them, or if `fieldsToValidate`
   * contains invalid fields.
   */
  override save(attributes?: Attributes | null, options: SaveOptions<this> = {}): SyncResult {
    const { wait } = options;
    // Which fields are sent, and whether they are valid, depends on the new values.
    if (!wait) this.set(attributes, options);
    const fields = options.fields && this._filterOutCalculatedFields(options.fields);
    if (options.fields?.length && !fields?.length) {
      options.success?.();
      options.complete?.();
      return undefined;
    }
    const lastModified = this.get('date_modified');
    const settings = { lastModified: lastModified ? String(lastModified) : undefined, ...options, fields };
    const send = () => super.save(wait ? attributes : null, settings);
    if (!options.fieldsToValidate) return send();
    let request: SyncResult;
    this.doValidate(options.fieldsToValidate, (isValid) => {
      if (isValid) request = send();
      else options.complete?.();
    });
    return request;
  }

  /**
   * Removes fields that the server computes. The primary e-mail address is always sent, whatever its definition says.
   */
  _filterOutCalculatedFields(names: string[]): string[] {
    return names.filter((name) => {
      const field = this.moduleFields?.[name];
      return name === 'email1' || (field && !isSetByServer(this, name));
    });
  }

  favorite(flag?: unknown, options?: SaveOptions<this>): SyncResult {
    return this.save({ my_favorite: Boolean(flag) }, { ...options, favorite: true });
  }

  follow(flag: unknown = false, options?: SaveOptions<this>): SyncResult {
    return this.save({ following: flag }, { ...options, following: true });
  }

  isFavorite(): boolean {
    return this.get('my_favorite') === '1' || this.get('my_favorite') === true;
  }

  /** Default options of all loads. */
  getOption(): SyncSettings | undefined;
  getOption(name: string): unknown;
  getOption(name?: string): unknown {
    return name === undefined ? this._persistentOptions : this._persistentOptions?.[name];
  }

  setOption(options: SyncSettings): this;
  setOption(name: string, value: unknown): this;
  setOption(entry: string | SyncSettings, value?: unknown): this {
    this._persistentOptions = {
      ...this._persistentOptions,
      ...(isObject(entry) ? entry : { [entry]: value }),
    };
    return this;
  }

  private onSync(_record: unknown, _answer: unknown, options?: SyncSettings): void {
    const access = getAccessChanges(this.getSynced('_acl'), this.get('_acl'));
    for (const name of access.fields) this.trigger(`acl:change:${name}`);
    if (access.hasChanged) {
      this.trigger('acl:change', Object.fromEntries(access.fields.map((name) => [name, true])));
    }
    // After a file upload, screens fire this event without a method, and a form keeps its lists when it is read again. The
    // link changes aren't saved then.
    if (options?.method && options.method !== 'read') this.resetLinkChanges();
    this.setSyncedAttributes(this.attributes);
  }

  private resetLinkChanges(): void {
    for (const value of Object.values(this.attributes)) {
      if (value instanceof MixedBeanCollection) value.resetDelta();
    }
  }

  // For extensions

  /** Sets default values for this record's fields, and applies them to fields without a value. */
  setDefault(values: Attributes): this;
  setDefault(name: string, value: unknown): this;
  setDefault(entry: string | Attributes, value?: unknown): this {
    this._defaults = { ...this._defaults, ...(isObject(entry) ? entry : { [entry]: value }) };
    const missing = pickBy(this._defaults, (_value, name) => this.get(name) === undefined);
    return this.set(deepCopy(missing), { silent: true });
  }

  /** Restores the last values from the server. Other fields keep their values. */
  revertAttributes(options: SetOptions = {}): void {
    const changed = this.changedAttributes(this._syncedAttributes) || {};
    this.set(copyAttributes(changed), { ...FROM_SERVER, ...options, revert: true });
    if (!options.silent) this.trigger('attributes:revert');
  }

  removeAllValidationTasks(): void {
    this._validationTasks.clear();
  }

  unsetOption(name?: string): this {
    if (name) return this.setOption(name, undefined);
    this._persistentOptions = {};
    return this;
  }
}

function collectDefaults(fields?: FieldDefinitions): Attributes | undefined {
  const defaults = omitBy(
    mapValues(fields, (field) => field.default),
    isUndefined,
  );
  return isEmpty(defaults) ? undefined : defaults;
}
