import { difference, isEmpty, isPlainObject, mapValues, pick, pickBy, without } from 'lodash-es';
import type { FileRequestOptions, FileUpload, RequestCallbacks, RequestHandle } from '../api/record-requests';
import { app } from '../app';
import type { FieldDefinition } from '../metadata/metadata-types';
import { membersOf } from '../utils/members';
import { convertAmount, listAmountFields, listReentered } from './amounts';
import { Bean } from './bean';
import { copyRecord } from './bean-copy';
import type { ContextMeta } from './context-meta';
import { doNotCopyFieldNames, doNotCopyFieldTypes, getDoNotCopyFields } from './copy-rules';
import type { Documents } from './documents/document-entries';
import { getMultiAttachmentFields } from './documents/multi-attachments';
import { canHaveFiles, canHavePdf, loadDocuments } from './documents/record-documents';
import { deleteFile, type UploadOptions, uploadFile } from './documents/record-files';
import { MixedBeanCollection } from './mixed-bean-collection';
import type { Attributes, SetOptions } from './model';
import { type AddressParts, type FieldGroups, getAddresses } from './record-addresses';
import type { FetchOptions, SaveOptions } from './sync-options';

/** Actions that are possible if a record has certain fields. */
export type FieldAction = 'phone' | 'message' | 'url' | 'map' | 'doc' | 'email';

/** Details of the event "change:currency_id" when the amounts were converted, too. */
export interface CurrencyChange {
  prevCurrencyId?: string;
  newCurrencyId?: string;
}

/** The last change of a record's currency, until all amounts are back in their own. */
export interface Conversion {
  /** The amounts as they were entered, each with its currency. */
  entered: Record<string, Attributes>;
  /** The amounts and the currency after the change. */
  result: Attributes;
}

/** Gets the values of an answer, and returns those that the record takes over. */
type AnswerFilter = (values: Attributes, options: SetOptions) => Attributes;

/** The class of one module's records. */
export type BeanClass = typeof TarvoBean;

/** A record with everything that screens need: actions, addresses, documents, files and access. */
export class TarvoBean extends Bean {
  // Fields that aren't copied. Extensions can add to them.
  static readonly _doNotCopyFieldNames = doNotCopyFieldNames;
  static readonly _doNotCopyFieldTypes = doNotCopyFieldTypes;
  static readonly _getDoNotCopyFields = getDoNotCopyFields;

  /** Labels that replace those of the sync alerts, by state of the request and method. */
  declare syncLabels: Record<string, Record<string, string>> | null;
  declare docsLoading?: boolean;
  /** Values that a new record got from its parent. */
  declare relatedAttributes?: Attributes;
  declare isCopied?: boolean;
  declare conversion?: Conversion;
  /** The values with which the request for another record has sent this new one. The server may have any of them. */
  declare sentAlong?: Attributes[];
  /** The fields and groups that the user may not change here, although they have the right to: a process locks them. */
  declare lockedFields?: string[];
  declare private answerFilters?: AnswerFilter[];

  override preinitialize(attributes?: Attributes | null, options?: SetOptions): void {
    super.preinitialize(attributes, options);
    this.syncLabels = null;
  }

  /** The values as plain data. The records in collection-type fields become lists. */
  getSnapshot({ fields = Object.keys(this.attributes) }: { fields?: string[] } = {}): Attributes {
    const lists: Attributes = {};
    for (const name of fields) {
      const value = this.get(name);
      if (value instanceof MixedBeanCollection) lists[name] = value.map((record) => record.getSnapshot());
    }
    return { ...this.toJSON({ fields: fields.filter((name) => !(name in lists)) }), ...lists };
  }

  /** Copies the values of another record, except those that a copy must not have. */
  copy(source: TarvoBean, fieldNames?: string[], options?: SetOptions): void {
    copyRecord(this, source, fieldNames, options);
    this.isCopied = true;
  }

  isCopy(): boolean {
    return this.isCopied === true;
  }

  /** Lets a form keep values that answers must not overwrite. Returns a function that removes the filter. */
  filterAnswers(filter: AnswerFilter): () => void {
    this.answerFilters = [...(this.answerFilters ?? []), filter];
    return () => {
      this.answerFilters = without(this.answerFilters, filter);
    };
  }

  override parse(answer: unknown, options: SetOptions = {}): unknown {
    const values = super.parse(answer, options);
    const { answerFilters = [] } = this;
    if (!answerFilters.length || !isPlainObject(values)) return values;
    return answerFilters.reduce((left, filter) => filter(left, options), membersOf(values));
  }

  /** Loads the record and resolves with the server's answer. */
  fetchAsync(options: FetchOptions<this> = {}): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.fetch({
        ...options,
        success: (_record, answer) => resolve(answer),
        error: (_record, error) => reject(error),
        complete: (request) => {
          options.complete?.(request);
          reject(new DOMException('The record was not loaded.', 'AbortError'));
        },
      });
    });
  }

  /** Saves the record. Resolves with the record, or with undefined if there was nothing to save. */
  saveAsync(attributes?: Attributes | null, options: SaveOptions<this> = {}): Promise<this | undefined> {
    return new Promise((resolve, reject) => {
      this.save(attributes, {
        ...options,
        success: resolve,
        error: (_record, error) => reject(error),
        complete: (request) => {
          options.complete?.(request);
          reject(new DOMException('The record was not saved.', 'AbortError'));
        },
      });
    });
  }

  // Actions

  /** The actions that are possible with the record's fields. */
  getAvailableActions(meta: ContextMeta): Partial<Record<FieldAction, true>> {
    const hasPhone = meta.phoneFields.length > 0;
    const actions: Record<FieldAction, boolean> = {
      phone: hasPhone,
      message: hasPhone,
      url: meta.urlFields.length > 0,
      map: !isEmpty(meta.addressFieldsGroups),
      doc: this.canHaveDocuments(Object.values(meta.docFields)),
      email: meta.emailFields.length > 0,
    };
    return mapValues(pickBy(actions), () => true as const);
  }

  hasEditAccess(): boolean {
    const isLocked = app.config.modules.nonEditableModules.includes(this.module);
    return !isLocked && app.acl.hasAccessToModel('edit', this);
  }

  /** Whether the user may delete the record. Closed deals can't be deleted. */
  hasDeleteAccess(): boolean {
    const { nonDeletableModules, nonDeletableSalesStages } = app.config.modules;
    const stages = [this.get('sales_status'), this.get('sales_stage')].map(String);
    return (
      !nonDeletableModules.includes(this.module) &&
      !Number(this.get('closed_revenue_line_items')) &&
      !stages.some((stage) => nonDeletableSalesStages.includes(stage)) &&
      app.acl.hasAccessToModel('delete', this)
    );
  }

  /** Whether the user may remove the link to this record. For most links, that changes a field of the record. */
  hasUnlinkAccess(relateFields: FieldDefinition[] | undefined, link: LinkDefinition): boolean {
    if (link.relationship_type === 'many-to-many') return true;
    if (relateFields?.length) return relateFields.every((field) => this.canEdit(field.name));
    return !link.via_parent_id || this.canEdit(link.relationship_role_column);
  }

  isCloseActionAvailable(): boolean {
    const closed = app.tarvo.utils.getClosedStatusValue(this.module);
    const isLocked = app.config.modules.nonEditableModules.includes(this.module);
    return Boolean(closed) && this.get('status') !== closed && !isLocked && this.canEdit('status');
  }

  /** Whether the app may change a field for the user, for example when it copies values from a chosen record. */
  canEdit(field = ''): boolean {
    const { lockedFields = [] } = this;
    const isLocked = [field, this.getFieldDefinition(field)?.group].some(
      (name) => name && lockedFields.includes(name),
    );
    return !isLocked && app.acl.hasAccessToModel('edit', this, field);
  }

  // Field values

  getAccessibleFields(fields: FieldDefinition[], action = 'read'): FieldDefinition[] {
    return fields.filter((field) => app.acl.hasAccessToModel(action, this, field.name));
  }

  /** Returns the label and value of each field that isn't empty. With a pattern, the value must match it. */
  getFieldsDataArray(fields: FieldDefinition[], pattern?: RegExp): Record<string, unknown>[] {
    return fields.flatMap((field) => {
      const value = this.get(field.name);
      if (!value || (pattern && !pattern.test(String(value)))) return [];
      const definition = this.getFieldDefinition(field.name);
      const label = field.label ?? definition?.label ?? definition?.vname ?? field.name;
      return [{ [app.lang.get(label, this.module)]: value }];
    });
  }

  /** Whether the record has an e-mail address that may be used. */
  hasActiveEmail(fields: FieldDefinition[]): boolean {
    return fields.some((field) => {
      const entries = this.get(field.name);
      return Array.isArray(entries) && entries.some(isActiveAddress);
    });
  }

  /** The addresses that aren't empty, each with its label as the key. */
  getAddresses(groups: FieldGroups): Record<string, AddressParts>[] {
    return getAddresses(this, groups);
  }

  /** The fields with amounts in the record's currency. */
  getAmountFields(): FieldDefinition[] {
    return listAmountFields(this.fieldsOfType('currency'), this.attributes);
  }

  /** An amount that was entered again in a new currency differs, too, although it has the same number. */
  override getChangeDiff(reference: Attributes = {}, skip: string[] = []): Attributes {
    const amounts = this.getAmountFields().map(({ name }) => name);
    const reentered = difference(listReentered(amounts, reference, this.attributes), skip);
    return { ...super.getChangeDiff(reference, skip), ...pick(reference, reentered) };
  }

  /** Converts all amounts to another currency. A record without a currency uses the base currency. */
  changeCurrencyId(currencyId: string, options: { silent?: boolean; silentField?: string } = {}): void {
    const previous = String(this.get('currency_id') || app.currency.getBaseCurrencyId());
    const fields = this.getAmountFields().map(({ name }) => name);
    const amounts = pickBy(this.attributes, (value, name) => value && fields.includes(name));
    const last = this.conversion?.result.currency_id === previous ? this.conversion : undefined;
    // Back in its first currency, an amount is the same as before, even if the rates have changed in between.
    const entered = mapValues(amounts, (amount, name) => {
      const isKept = Number(last?.result[name]) === Number(amount);
      return (isKept && last?.entered[name]) || { [name]: amount, currency_id: previous };
    });
    const converted = mapValues(entered, (values, name) =>
      convertAmount(name, values, { currency_id: currencyId }),
    );
    const result = { ...converted, currency_id: currencyId };
    const isBack = Object.values(entered).every(({ currency_id }) => currency_id === currencyId);
    this.conversion = isBack ? undefined : { entered, result };
    this.set(result, { silent: true });
    // The rate of the former currency. The server knows the new one.
    if (this.isNew()) this.unset('base_rate', { silent: true });
    if (!options.silent) {
      for (const name of fields) {
        if (name !== options.silentField) this.trigger(`change:${name}`, this, this.get(name), options);
      }
    }
    const change: CurrencyChange = { prevCurrencyId: previous, newCurrencyId: currencyId };
    this.trigger('change:currency_id', change);
  }

  // Documents and files

  /** Loads the record's documents and prepares them for opening. Also fires "docs:ready". */
  async getDocuments(fields?: FieldDefinition[]): Promise<Documents> {
    this.docsLoading = true;
    try {
      const documents = await loadDocuments(this, fields);
      this.docsLoading = false;
      this.trigger('docs:ready', documents);
      return documents;
    } finally {
      this.docsLoading = false;
    }
  }

  canHaveAttachments(): boolean {
    return Boolean(
      this.getFieldDefinition('attachment_list') || getMultiAttachmentFields(this.module).length,
    );
  }

  /** Whether the record may have documents. */
  canHaveDocuments(fields: FieldDefinition[]): boolean {
    return canHaveFiles(this, fields) || canHavePdf(this) || this.canHaveAttachments();
  }

  /** Loads the list of the record's files. */
  getFiles(callbacks?: RequestCallbacks, options?: FileRequestOptions): RequestHandle {
    const path = { module: this.module, id: this.id ?? '' };
    return app.api.file('read', path, undefined, callbacks, { passOAuthToken: false, ...options });
  }

  uploadFile(
    field: string,
    files: FileUpload,
    callbacks?: RequestCallbacks,
    options?: UploadOptions,
  ): RequestHandle {
    return uploadFile(this, field, files, callbacks, options);
  }

  deleteFile(
    field: string,
    _files?: unknown,
    callbacks?: RequestCallbacks,
    options?: UploadOptions,
  ): RequestHandle {
    return deleteFile(this, field, callbacks, options);
  }

  // For extensions

  getAccessibleFieldsGroups(groups: FieldGroups, action?: string): FieldGroups {
    const accessible = mapValues(groups, (fields) => this.getAccessibleFields(fields, action));
    return pickBy(accessible, (fields) => fields.length > 0);
  }

  /** Copies the values of one object to another. */
  merge(target: Attributes, source: Attributes): Attributes {
    return Object.assign(target, source);
  }

  isDataDefined(fields: FieldDefinition[], pattern?: RegExp): boolean {
    return fields.some((field) => {
      const value = this.get(field.name);
      return pattern ? typeof value === 'string' && pattern.test(value) : Boolean(value);
    });
  }
}

/** The definition of a link in a subpanel or field. */
interface LinkDefinition {
  relationship_type?: string;
  via_parent_id?: unknown;
  relationship_role_column?: string;
}

function isActiveAddress(entry: unknown): boolean {
  const { invalid_email, opt_out } = membersOf(entry);
  return !Number(invalid_email ?? 0) && !Number(opt_out ?? 0);
}
