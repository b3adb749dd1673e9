import { randomUUID } from 'node:crypto';
import { ApiError } from '../http/api-error.ts';
import type { SampleRecord } from '../module-definition.ts';
import { toMoment } from './field-kinds.ts';
import type { Schema } from './schema.ts';

export interface StoredRecord extends SampleRecord {
  _module: string;
  date_entered: string;
  /** Increases with every change. Clients send it to say which version they know. */
  date_modified: string;
  deleted?: boolean;
}

/** The records of all modules. Deleted ones are kept, because clients ask which records were deleted. */
export class RecordStore {
  readonly #living = new Map<string, Map<string, StoredRecord>>();
  readonly #deleted = new Map<string, Map<string, StoredRecord>>();
  /** Increases with every change that could affect a list or its order. */
  changes = 0;
  /** Called for each record that was changed or deleted. */
  onChange: (record: StoredRecord) => void = () => {};

  constructor(schema: Schema, records: Record<string, SampleRecord[]>) {
    for (const { name, fields } of schema.modules.values()) {
      const dates = [...fields].filter(([, field]) => field.type.startsWith('datetime')).map(([key]) => key);
      this.#deleted.set(name, new Map());
      this.#living.set(
        name,
        new Map((records[name] ?? []).map((record) => [record.id, takeIn(name, record, dates)])),
      );
    }
  }

  all(module: string): Iterable<StoredRecord> {
    return this.#living.get(module)?.values() ?? [];
  }

  /** All records, including deleted ones. */
  *withDeleted(module: string): Iterable<StoredRecord> {
    yield* this.all(module);
    yield* this.#deleted.get(module)?.values() ?? [];
  }

  find(module: string, id: unknown): StoredRecord | undefined {
    return typeof id === 'string' ? this.#living.get(module)?.get(id) : undefined;
  }

  /** Finds a record that isn't deleted, and throws if there isn't one. */
  get(module: string, id: unknown): StoredRecord {
    const record = this.find(module, id);
    if (!record) throw new ApiError('not_found', `There is no such record in ${module}`);
    return record;
  }

  /** Creates an empty record, with the id from the client if it sent one. */
  create(module: string, givenId?: unknown): StoredRecord {
    const id = typeof givenId === 'string' && givenId !== '' ? givenId : randomUUID();
    const now = toSeconds(Date.now());
    const record: StoredRecord = { id, _module: module, date_entered: now, date_modified: now };
    this.changes += 1;
    this.#deleted.get(module)?.delete(id);
    this.#living.get(module)?.set(id, record);
    return record;
  }

  /**
   * Marks a record as changed. Clients only compare its date by the second, so two changes within one second get dates
   * a second apart.
   */
  touch(record: StoredRecord): void {
    this.changes += 1;
    record.date_modified = toSeconds(Math.max(Date.now(), Date.parse(record.date_modified) + 1000));
    this.onChange(record);
  }

  remove(record: StoredRecord): void {
    record.deleted = true;
    this.#living.get(record._module)?.delete(record.id);
    this.#deleted.get(record._module)?.set(record.id, record);
    this.touch(record);
  }
}

function takeIn(module: string, sample: SampleRecord, dates: string[]): StoredRecord {
  const now = toSeconds(Date.now());
  const record: StoredRecord = { date_entered: now, date_modified: now, ...sample, _module: module };
  for (const name of dates) record[name] = toMoment(record[name]) ?? '';
  return record;
}

function toSeconds(milliseconds: number): string {
  return `${new Date(milliseconds).toISOString().slice(0, 19)}Z`;
}
