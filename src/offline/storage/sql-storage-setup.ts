import { logProd } from '../../app/logger';
import { app } from '../../framework/app';
import type { Cache } from '../../framework/cache/cache';
import type { Metadata } from '../../framework/metadata/metadata-types';
import { stripHttpPrefix } from '../../framework/utils';
import type { FileStore } from '../../plugins/local-file-store';
import type { SqlStatement } from '../../plugins/platform-calls';
import { parseJson, readText } from '../sql/column-values';
import { getFileList } from '../sql/file-statements';
import { OfflineModel } from '../sql/offline-model';
import {
  declareTables,
  dropTable,
  getTableInfo,
  listIndexes,
  listTables,
  planMigration,
  type Schema,
  selectSchema,
} from '../sql/schema';
import { serviceTables } from '../sql/service-tables';
import type { StorageSetup } from './offline-storage';
import type { StorageSession } from './storage-session';

/** For whom the tables were made. */
interface Snapshot {
  version: string;
  userId: string;
  siteUrl: string;
  /** The server's time then. */
  serverTime: string;
  /** Tables of modules and of their pairs. */
  tables: string[];
}

const STORAGE_VERSION = '6.0';

/** What the cache tells of the database to those who don't open it. */
const VERSION_KEY = 'offline:version';
const SNAPSHOT_KEY = 'meta:hashes';
const TIME_KEY = 'offline:initialized_ts';

export class SqlStorageSetup implements StorageSetup {
  readonly #session: StorageSession;
  readonly #cache: Pick<Cache, 'get' | 'set' | 'cut'>;
  readonly #files: FileStore;

  constructor(session: StorageSession, cache: Pick<Cache, 'get' | 'set' | 'cut'>, files: FileStore) {
    this.#session = session;
    this.#cache = cache;
    this.#files = files;
  }

  check(metadata: Metadata): Promise<'ready' | 'outdated' | 'missing'> {
    return this.#session.run(async () => {
      this.#session.model = describe(metadata);
      const schema = await this.#readSchema();
      const snapshot = await this.#readSnapshot(schema);
      if (!snapshot || !isOfThisUser(snapshot)) return 'missing';
      return planMigration(schema, declareTables(this.#session.model)).length ? 'outdated' : 'ready';
    });
  }

  migrate(
    metadata: Metadata,
    { serverTime, rebuild = false }: { serverTime: string; rebuild?: boolean },
  ): Promise<{ storageRebuilt: boolean }> {
    return this.#session.run(async () => {
      logProd('Running DB migration tasks');
      const model = describe(metadata);
      const schema = await this.#readSchema();
      const previous = await this.#readSnapshot(schema);
      const isKept = previous !== undefined && isOfThisUser(previous) && !rebuild;
      const tables = declareTables(model);
      const snapshot = {
        version: STORAGE_VERSION,
        userId: String(app.user.id),
        siteUrl: getSite(),
        serverTime: isKept ? previous.serverTime : serverTime,
        tables: tables.map(({ name }) => name),
      };
      const obsolete = isKept
        ? await this.#listObsolete(schema, previous, snapshot.tables)
        : [...schema.tables.keys()];
      for (const name of obsolete) schema.tables.delete(name);
      await this.#session.write([
        ...obsolete.map(dropTable),
        ...planMigration(schema, tables),
        ...(isKept ? obsolete.flatMap(forgetModule) : []),
        ...storeSnapshot(snapshot),
      ]);
      this.#session.model = model;
      this.#cache.set(VERSION_KEY, STORAGE_VERSION);
      this.#cache.set(SNAPSHOT_KEY, snapshot);
      this.#cache.set(TIME_KEY, snapshot.serverTime);
      await this.#clearFiles();
      return { storageRebuilt: !isKept };
    });
  }

  initializedTime(): Promise<string | undefined> {
    return this.#session.run(async () => (await this.#readSnapshot(await this.#readSchema()))?.serverTime);
  }

  drop(): Promise<void> {
    return this.#session.run(async () => {
      logProd('Dropping offline database');
      try {
        const [rows = []] = await this.#session.read([selectSchema]);
        await this.#session.write(listTables(rows).map(dropTable));
        await this.#files.clear();
      } finally {
        for (const key of [VERSION_KEY, SNAPSHOT_KEY]) this.#cache.cut(key);
      }
    });
  }

  async #readSchema(): Promise<Schema> {
    const [rows = []] = await this.#session.read([selectSchema]);
    const names = listTables(rows);
    const columns = await this.#session.read(names.map(getTableInfo));
    return {
      tables: new Map(
        names.map((name, index) => [name, (columns[index] ?? []).map((row) => readText(row, 'name'))]),
      ),
      indexes: listIndexes(rows),
    };
  }

  /** The cache may have been emptied, so the database knows by itself. Those of older versions don't. */
  async #readSnapshot({ tables }: Schema): Promise<Snapshot | undefined> {
    if (tables.has(serviceTables.snapshot.name)) {
      const [[row] = []] = await this.#session.read([{ sql: 'SELECT value FROM _snapshot' }]);
      return parseJson(row?.value) as Snapshot | undefined; // `migrate` wrote it
    }
    const { _userId, userId = _userId, siteUrl } = Object(this.#cache.get(SNAPSHOT_KEY));
    if (!userId || !tables.has(serviceTables.log.name)) return undefined;
    return { version: '', userId, siteUrl, serverTime: String(this.#cache.get(TIME_KEY) ?? ''), tables: [] };
  }

  /** Tables that no module has any longer. Those with changes that wait to be sent stay. */
  async #listObsolete(schema: Schema, previous: Snapshot, wanted: string[]): Promise<string[]> {
    const [rows = []] = await this.#session.read([{ sql: 'SELECT DISTINCT _tx_bean_module FROM _tx_log' }]);
    const waiting = rows.map((row) => readText(row, '_tx_bean_module'));
    return previous.tables.filter(
      (name) => schema.tables.has(name) && !wanted.includes(name) && !waiting.includes(name),
    );
  }

  /** Deletes files that no record waits with any longer. */
  async #clearFiles(): Promise<void> {
    const [rows = []] = await this.#session.read([getFileList]);
    await this.#files.clear({ filesToKeep: rows.map((row) => readText(row, 'file_name')) });
  }
}

function describe(metadata: Metadata): OfflineModel {
  const { exclude } = app.config.offline;
  const { knownMultiAttachments } = app.config.files;
  return new OfflineModel(metadata, {
    exclude,
    optionsOf: (module) => ({ attachmentFields: knownMultiAttachments[module] }),
  });
}

function isOfThisUser({ userId, siteUrl }: Snapshot): boolean {
  return userId === app.user.id && normalize(siteUrl) === getSite();
}

const getSite = () => normalize(app.config.siteUrl);

/** One server can be written in several ways. */
function normalize(siteUrl = ''): string {
  return stripHttpPrefix(siteUrl).replace(/\/+$/, '').toLowerCase();
}

function forgetModule(module: string): SqlStatement[] {
  return [
    { sql: 'DELETE FROM _view_dates WHERE bean_module = ?', params: [module] },
    { sql: 'DELETE FROM _to_be_synced WHERE bean_module = ?', params: [module] },
    { sql: 'DELETE FROM _files_storage WHERE module = ?', params: [module] },
  ];
}

function storeSnapshot(snapshot: Snapshot): SqlStatement[] {
  return [
    { sql: 'DELETE FROM _snapshot' },
    { sql: 'INSERT INTO _snapshot (value) VALUES (?)', params: [JSON.stringify(snapshot)] },
  ];
}
