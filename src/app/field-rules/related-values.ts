import { isEqual, uniqWith } from 'lodash-es';
import type { RelatedFieldRequest } from '../../expressions/index';
import { app } from '../../framework/app';
import type { Bean } from '../../framework/records/bean';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { versionCompare } from '../../framework/utils/versions';
import { isOnline } from '../utils/connection';

/** Thrown by a formula that needs a value which isn't there. The formula can be tried again when it has arrived. */
export class ValueMissing extends Error {
  readonly arrival?: Promise<unknown>;

  constructor(arrival?: Promise<unknown>) {
    super('A related value is missing');
    this.arrival = arrival;
  }
}

/** Values are asked for, and kept, by the first name of their function. */
const FIRST_NAMES: Record<string, string> = { rollupCurrencySum: 'rollupSum', rollupAvg: 'rollupAve' };

/** Servers before this one read the questions from the address. */
const POST_VERSION = '10.0';

/**
 * What is known of the records that are related to one record. It is kept beside the record, whose own values it would
 * be taken for otherwise.
 */
export class RelatedValues {
  static readonly #byRecord = new WeakMap<Bean, RelatedValues>();

  readonly #record: TarvoBean;
  readonly #values = new Map<string, unknown>();
  readonly #records = new Map<string, TarvoBean>();
  /** What has been loaded or is on its way. */
  readonly #loads = new Map<string, Promise<unknown> | 'done'>();

  constructor(record: TarvoBean) {
    this.#record = record;
  }

  static of(record: TarvoBean): RelatedValues {
    const values = RelatedValues.#byRecord.get(record) ?? new RelatedValues(record);
    RelatedValues.#byRecord.set(record, values);
    return values;
  }

  /** What the server has answered; a count of all records has no name. */
  get(link: string, kind: string, name = ''): unknown {
    return this.#values.get(getKey(link, kind, name));
  }

  /** Asks the server for all that formulas need to know, once. Gives nothing when it has answered, or can't. */
  ask(questions: RelatedFieldRequest[]): Promise<unknown> | undefined {
    if (!isOnline()) return undefined;
    const named = questions.map((question) => ({
      ...question,
      type: FIRST_NAMES[question.type] ?? question.type,
    }));
    const unique = uniqWith(named, isEqual);
    return this.#loadOnce(JSON.stringify(unique), async () => this.#take(await this.#request(unique)));
  }

  /** Another record, as far as it has been loaded. */
  getRecord(module: string, id: string): TarvoBean | undefined {
    return this.#records.get(`${module}/${id}`);
  }

  /** Loads fields of another record, once. Gives nothing when they are there. */
  loadRecord(module: string, id: string, fields: string[]): Promise<unknown> | undefined {
    return this.#loadOnce(`${module}/${id}/${fields}`, async () => {
      const record = this.getRecord(module, id) ?? app.data.createBean(module, { id });
      await record.fetchAsync({ fields, backgroundSync: true });
      this.#records.set(`${module}/${id}`, record);
    });
  }

  /** What fails can be tried again. */
  #loadOnce(key: string, load: () => Promise<void>): Promise<unknown> | undefined {
    const known = this.#loads.get(key);
    if (known) return known === 'done' ? undefined : known;
    const loading = load().then(
      () => this.#loads.set(key, 'done'),
      (error) => {
        this.#loads.delete(key);
        throw error;
      },
    );
    this.#loads.set(key, loading);
    return loading;
  }

  #request(fields: RelatedFieldRequest[]): Promise<unknown> {
    const { module, id } = this.#record;
    const isPost = versionCompare(app.metadata.getServerInfo().version, POST_VERSION, '>=');
    const query = isPost ? undefined : { module, fields: JSON.stringify(fields) };
    const url = app.api.buildURL('ExpressionEngine', 'related', { id }, query);
    return isPost
      ? app.api.callAsync('create', url, { id, action: 'related', module, fields })
      : app.api.callAsync('read', url);
  }

  /** Reads `{ link: { rollupSum: { amount: '15.00' }, count: 1 } }`. */
  #take(answer: unknown): void {
    for (const [link, byKind] of Object.entries(membersOf(answer))) {
      for (const [kind, values] of Object.entries(membersOf(byKind))) {
        const entries = typeof values === 'object' ? Object.entries(membersOf(values)) : [['', values]];
        for (const [name, value] of entries) this.#values.set(getKey(link, kind, String(name)), value);
      }
    }
  }
}

function getKey(link: string, kind: string, name: string): string {
  return [link, kind, name].join(' ');
}
