import type { RequestCallbacks, RequestHandle } from '../api/record-requests';
import type { FieldDefinition } from '../metadata/metadata-types';
import { Bean } from './bean';
import type { Attributes } from './model';
import type { FetchOptions, SaveOptions } from './sync-options';

/** Kinds of action that a record's fields allow. */
export type RecordAction = 'phone' | 'message' | 'url' | 'map' | 'doc' | 'email';

/** A document of a record, ready to be opened. */
export interface DocumentEntry {
  id?: string;
  /** The file in the device's own storage. */
  fsEntry?: unknown;
  /** Download address with a placeholder for the token; absent for a file on the device. */
  url?: string;
  openExternally?: boolean;
  file_mime_type: string;
  filename: string;
  /** The download sends the token itself. */
  oauth?: boolean;
  fieldName: string | number;
}

/** A record with everything that screens ask of it: actions, addresses, documents, files and access. */
export declare class TarvoBean extends Bean {
  syncLabels: Record<string, Record<string, string>> | null;
  docsLoading?: boolean;
  relatedAttributes?: Attributes;

  getSnapshot(options?: { fields?: string[] }): Attributes;
  getAvailableActions(meta: unknown): Partial<Record<RecordAction, true>>;
  getAddresses(groups: Record<string, FieldDefinition[]>): Record<string, Record<string, unknown>>[];
  getDocuments(fields?: FieldDefinition[]): Promise<Record<string, DocumentEntry>[]>;
  canHaveAttachments(): boolean;
  getFieldsDataArray(fields: FieldDefinition[], pattern?: RegExp): Record<string, unknown>[];
  getAccessibleFields(fields: FieldDefinition[], action?: string): FieldDefinition[];
  getAccessibleFieldsGroups(
    groups: Record<string, FieldDefinition[]>,
    action?: string,
  ): Record<string, FieldDefinition[]>;
  isDataDefined(fields: FieldDefinition[], pattern?: RegExp): boolean;
  hasActiveEmail(fields: FieldDefinition[]): boolean;
  hasDeleteAccess(): boolean;
  hasEditAccess(): boolean;
  hasUnlinkAccess(relateFields: FieldDefinition[] | undefined, link: Record<string, unknown>): boolean;
  isCloseActionAvailable(): boolean;
  changeCurrencyId(currencyId: string, options?: { silent?: boolean; silentField?: string }): void;
  getFiles(callbacks?: RequestCallbacks, options?: object): RequestHandle;
  uploadFile(field: string, files: unknown, callbacks?: RequestCallbacks, options?: object): RequestHandle;
  deleteFile(field: string, files: unknown, callbacks?: RequestCallbacks, options?: object): RequestHandle;
  /** Loads the record; gives the server's answer. */
  fetchAsync(options?: FetchOptions<this>): Promise<unknown>;
  /** Saves the record; gives the record, or nothing when there was nothing to save. */
  saveAsync(attributes?: Attributes | null, options?: SaveOptions<this>): Promise<this | undefined>;
}

/** The class of one module's records. */
export type BeanClass = typeof TarvoBean;
