import { randomUUID } from 'node:crypto';
import type { SampleFile } from '../module-definition.ts';
import type { RecordStore, StoredRecord } from './record-store.ts';
import type { Schema } from './schema.ts';

export type StoredFile = Pick<SampleFile, 'name' | 'type'> & { content: Uint8Array };

/** The content of files in records, and of files that were uploaded before their records. */
export class FileStore {
  readonly #files = new WeakMap<StoredRecord, Map<string, StoredFile>>();
  readonly #ahead = new Map<string, StoredFile>();

  constructor(schema: Schema, records: RecordStore, samples: SampleFile[]) {
    for (const { module, id, field, name, type, content } of samples) {
      const fieldType = schema.module(module).fields.get(field)?.type ?? '';
      this.attach(records.get(module, id), field, fieldType, { name, type, content: Buffer.from(content) });
    }
  }

  get(record: StoredRecord, field: string): StoredFile | undefined {
    return this.#files.get(record)?.get(field);
  }

  /** Stores a file in a field of a record, and sets the fields that describe it. */
  attach(record: StoredRecord, field: string, fieldType: string, file: StoredFile): void {
    const files = this.#files.get(record) ?? new Map<string, StoredFile>();
    this.#files.set(record, files.set(field, file));
    if (fieldType === 'image') {
      // The value is part of the picture's address, so a new picture needs a new value.
      record[field] = randomUUID();
      return;
    }
    record[field] = file.name;
    record.document_revision_id = randomUUID();
    record.file_mime_type = file.type;
    record.file_size = file.content.length;
  }

  detach(record: StoredRecord, field: string): void {
    this.#files.get(record)?.delete(field);
    record[field] = '';
  }

  /** Stores a file that was uploaded before its record. */
  keep(guid: string, file: StoredFile): void {
    this.#ahead.set(guid, file);
  }

  kept(guid: string): StoredFile | undefined {
    return this.#ahead.get(guid);
  }
}
