import tablesVersion from 'virtual:tables-version';
import { uniq } from 'lodash-es';
import { logProd } from '../../app/logger';
import { getHashCode } from '../../app/utils/plain-text';
import { app } from '../../framework/app';
import type { Cache } from '../../framework/cache/cache';
import type { Metadata } from '../../framework/metadata/metadata-types';
import { stripHttpPrefix } from '../../framework/utils';
import { membersOf } from '../../framework/utils/members';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { parseJson, readText } from '../sql/column-values';
import { NO_PLACE, renew } from '../sql/log-row';
import { countTransactions, forgetErrors, updateTransaction } from '../sql/log-statements';
import { OfflineModel } from '../sql/offline-model';
import { selectAllProgress } from '../sql/progress-statements';
import {
  declareTables,
  dropTable,
  forgetWholeness,
  getTableInfo,
  listColumns,
  listIndexes,
  listTables,
  planMigration,
  type Schema,
  selectSchema,
} from '../sql/schema';
import { serviceTables, type TableDeclaration } from '../sql/service-tables';
import { removeClosedValues } from './closed-values';
import { foldStoredTexts, planFolding } from './fold-stored-texts';
import { OfflineError } from './offline-error';
import type { Deletion, StorageSetup } from './offline-storage';
import type { StorageSession } from './storage-session';

/** The user, server and metadata that the tables were made for. */
interface Snapshot {
  version: string;
  userId: string;
  siteUrl: string;
  /** The id that the server has given itself. It stays when the address changes, but a copy of the server has the same. */
  siteId?: string;
  /** The server's time when the tables were created. */
  serverTime: string;
  /** Tables of modules and of links. */
  tables: string[];
  /** A hash of the columns and indexes. Missing if there was no space to update them. */
  layout?: number;
  /** A hash of the rights with which the user last received records. */
  rights: number;
  /** The records have nothing that the user may not see with these rights. False while changes wait that need some of it. */
  isClean: boolean;
}

type TableNames = Pick<Set<string>, 'has'>;

const STORAGE_VERSION = '6.0';

/** The error code for statements that the database can't run. */
const UNUSABLE = 5;

/** The error of a change that the user may not make. */
const FORBIDDEN = '403';

/** Cache entry that tells that a database exists, without opening it. */
const VERSION_KEY = 'offline:version';
const SNAPSHOT_KEY = 'meta:hashes';
/** The present file is encrypted. */
export const ENCRYPTED_KEY = 'offline:encrypted';
const TIME_KEY = 'offline:initialized_ts';
/** What the tables were last compared with. */
const ORIGIN_KEY = 'offline:origin';

export class SqlStorageSetup implements StorageSetup {
  readonly #session: StorageSession;
  readonly #cache: Pick<Cache, 'get' | 'set' | 'cut'>;
  /** The snapshot from the database, after it was read. */
  #snapshot?: Snapshot;

  constructor(session: StorageSession, cache: Pick<Cache, 'get' | 'set' | 'cut'>) {
    this.#session = session;
    this.#cache = cache;
  }

  get isDamaged(): boolean {
    return this.#session.isDamaged;
  }

  /**
   * Every start waits for this check, so it only reads the snapshot of the last migration and not the tables
   * themselves. Until outdated tables are migrated, the storage continues to use them as they are.
   */
  check(metadata: Metadata): Promise<'ready' | 'outdated' | 'missing'> {
    return this.#run(async () => {
      const model = describe(metadata);
      const snapshot = await this.#getSnapshot();
      if (!snapshot || !isOfThisUser(snapshot)) return 'missing';
      const origin = getOrigin(metadata, snapshot);
      if (!origin || origin !== this.#cache.get(ORIGIN_KEY)) {
        const tables = declareTables(model);
        if (snapshot.layout !== getLayout(tables) || snapshot.tables.length > tables.length)
          return 'outdated';
        this.#tellCache(snapshot);
        this.#cache.set(ORIGIN_KEY, origin);
      }
      this.#session.model = model;
      await this.#followRights(model, snapshot);
      return 'ready';
    });
  }

  async migrate(
    metadata: Metadata,
    { serverTime, startOver }: { serverTime: string; startOver?: Deletion },
  ): Promise<{ storageRebuilt: boolean }> {
    const result = await this.#run(async () => {
      // The caller asks the user then, so this is no failure of the device.
      if (startOver && !(await this.#deleteAll(startOver))) return undefined;
      logProd('Running DB migration tasks');
      let model = describe(metadata);
      const schema = await this.#readSchema();
      const previous = await this.#getSnapshot();
      const isKept = previous !== undefined && isOfThisUser(previous);
      if (!isKept && (await this.#countChanges(schema.tables))) throw OfflineError.UnsentChangesError;
      const tables = declareTables(model);
      const obsolete = isKept
        ? await this.#listObsolete(schema, previous, tables)
        : [...schema.tables.keys()];
      for (const name of obsolete) schema.tables.delete(name);
      const snapshot: Snapshot = {
        version: STORAGE_VERSION,
        userId: String(app.user.id),
        siteUrl: getSite(),
        siteId: getSiteId(),
        serverTime: isKept ? previous.serverTime : serverTime,
        tables: uniq([...schema.tables.keys(), ...tables.map(({ name }) => name)]),
        layout: getLayout(tables),
        rights: isKept ? previous.rights : getRights(),
        isClean: isKept ? previous.isClean : true,
      };
      const update = (plan: SqlStatement[]) =>
        this.#session.write([
          ...obsolete.map(dropTable),
          ...plan,
          ...(isKept
            ? [
                ...obsolete.flatMap(forgetModule),
                // What the server had no place for may have one again.
                forgetErrors([NO_PLACE]),
                planFolding(model.modules.filter((name) => schema.tables.has(name))),
              ]
            : []),
          ...storeSnapshot(snapshot),
        ]);
      try {
        await update(planMigration(schema, tables));
      } catch (error) {
        if (error !== OfflineError.OutOfSpaceError) throw error;
        // The records can be used without the rest. The next start tries again.
        delete snapshot.layout;
        const planMinimal = () => planMigration(schema, declareTables(model), { isMinimal: true });
        if (planMinimal().length) model = describe(metadata, { isFolded: false });
        const plan = planMinimal();
        if (plan.length) await update(plan);
      }
      this.#session.model = model;
      this.#session.progress.clear();
      this.#snapshot = snapshot;
      this.#tellCache(snapshot);
      this.#cache.cut(ORIGIN_KEY);
      await this.#followRights(model, snapshot);
      await this.#session.clearFiles();
      return { storageRebuilt: !isKept };
    });
    if (!result) throw OfflineError.UnsentChangesError;
    return result;
  }

  finish(): Promise<void> {
    return foldStoredTexts(this.#session).catch(() => {}); // the session has logged the failure
  }

  initializedTime(): Promise<string | undefined> {
    return this.#session.run(async () => (await this.#getSnapshot())?.serverTime);
  }

  countChanges(): Promise<number> {
    return this.#session.run(async () => this.#countChanges(await this.#listTables()));
  }

  hasForeignChanges(): Promise<boolean> {
    return this.#run(async () => {
      const snapshot = await this.#getSnapshot();
      const isForeign = !snapshot || !isOfThisUser(snapshot);
      return isForeign && (await this.#countChanges(await this.#listTables())) > 0;
    });
  }

  findFormerAddress(): Promise<string | undefined> {
    return this.#run(async () => {
      const { siteId, siteUrl, userId } = (await this.#getSnapshot()) ?? {};
      const isPossible = siteId && siteId === getSiteId() && userId === app.user.id;
      return isPossible && siteUrl !== getSite() ? siteUrl : undefined;
    });
  }

  followServer(): Promise<void> {
    return this.#run(async () => {
      const snapshot = await this.#getSnapshot();
      if (!snapshot) return;
      const next = { ...snapshot, siteUrl: getSite() };
      await this.#session.write(storeSnapshot(next));
      this.#snapshot = next;
    });
  }

  drop(options: Deletion = {}): Promise<boolean> {
    return this.#session.run(() => this.#deleteAll(options));
  }

  async #deleteAll({ withChanges = false }: Deletion): Promise<boolean> {
    if (!withChanges && (await this.#mayHaveChanges())) return false;
    logProd('Dropping offline database');
    this.#snapshot = undefined;
    try {
      await this.#deleteRecords();
      await this.#session.files.clear();
    } finally {
      // A full phone can't delete anything. The next start tries again.
      if (!this.#session.isOutOfSpace)
        for (const key of [VERSION_KEY, SNAPSHOT_KEY, ORIGIN_KEY]) this.#cache.cut(key);
    }
    return true;
  }

  /** In a damaged file, perhaps nobody can tell. */
  async #mayHaveChanges(): Promise<boolean> {
    try {
      return (await this.#countChanges(await this.#listTables())) > 0;
    } catch (error) {
      if (this.isDamaged) return true;
      throw error;
    }
  }

  async #deleteRecords(): Promise<void> {
    try {
      const tables = await this.#listTables();
      if (!this.isDamaged) await this.#session.write([...tables].map(dropTable));
    } catch (error) {
      if (!this.isDamaged) throw error;
    }
    if (!this.isDamaged) return;
    await this.#session.replaceFile();
    this.#cache.cut(ENCRYPTED_KEY);
  }

  /**
   * The server leaves out what the user may not see, so the device removes it, too. With other rights, the records can lack
   * fields. If the phone has no space for these changes, the records can be used without them, and the next start tries again.
   */
  async #followRights(model: OfflineModel, snapshot: Snapshot): Promise<void> {
    const rights = getRights();
    const isChanged = rights !== snapshot.rights;
    // The server can get another id while its tables stay the same.
    const siteId = getSiteId() ?? snapshot.siteId;
    if (!isChanged && snapshot.isClean && siteId === snapshot.siteId) return;
    try {
      const next = { ...snapshot, rights, siteId, isClean: await removeClosedValues(this.#session) };
      const refused = (await this.#session.log.read()).filter(({ _tx_error }) => _tx_error === FORBIDDEN);
      await this.#session.write([
        ...(isChanged ? declareTables(model).flatMap(forgetWholeness) : []),
        // What the user had no right to change may be allowed now.
        ...(isChanged ? refused.map((row) => updateTransaction(renew(row))) : []),
        ...storeSnapshot(next),
      ]);
      this.#snapshot = next;
    } catch (error) {
      if (error !== OfflineError.OutOfSpaceError) throw error;
    }
  }

  /** The cache may have been cleared in the meantime. */
  #tellCache(snapshot: Snapshot): void {
    this.#cache.set(VERSION_KEY, snapshot.version);
    this.#cache.set(SNAPSHOT_KEY, snapshot);
    this.#cache.set(TIME_KEY, snapshot.serverTime);
  }

  /** If even these statements fail, the database is unusable: its file may be damaged. */
  #run<Result>(task: () => Promise<Result>): Promise<Result> {
    return this.#session.run(async () => {
      try {
        return await task();
      } catch (error) {
        const isUnclear = error instanceof OfflineError && error.code === '0';
        throw isUnclear ? new OfflineError(UNUSABLE, error.message, error.label, error.err) : error;
      }
    });
  }

  async #listTables(): Promise<Set<string>> {
    const [rows = []] = await this.#session.read([selectSchema]);
    return new Set(listTables(rows));
  }

  async #countChanges(tables: TableNames): Promise<number> {
    if (!tables.has(serviceTables.log.name)) return 0;
    const [[row] = []] = await this.#session.read([countTransactions()]);
    return Number(row?.total);
  }

  async #readSchema(): Promise<Schema> {
    const [rows = []] = await this.#session.read([selectSchema]);
    const names = listTables(rows);
    const columns = await this.#session.read(names.map(getTableInfo));
    return {
      tables: new Map(names.map((name, index) => [name, listColumns(columns[index] ?? [])])),
      indexes: listIndexes(rows),
    };
  }

  async #getSnapshot(): Promise<Snapshot | undefined> {
    this.#snapshot ??= await this.#readSnapshot();
    return this.#snapshot;
  }

  /**
   * The snapshot is in the database because the cache may have been cleared. Before storage version 6, it was only in the cache.
   */
  async #readSnapshot(): Promise<Snapshot | undefined> {
    try {
      // The download needs its progress next. Another transaction would delay the first screen.
      const [snapshots, progress = []] = await this.#session.read([selectSnapshot, selectAllProgress]);
      for (const row of progress) this.#session.progress.set(readText(row, 'part'), readText(row, 'value'));
      return readSnapshot(snapshots);
    } catch (error) {
      const tables = await this.#listTables();
      if (!tables.has(serviceTables.snapshot.name)) return this.#readOldSnapshot(tables);
      // The update adds the other table if it is missing.
      if (tables.has(serviceTables.progress.name)) throw error;
      const [snapshots] = await this.#session.read([selectSnapshot]);
      return readSnapshot(snapshots);
    }
  }

  #readOldSnapshot(tables: TableNames): Snapshot | undefined {
    const { _userId, userId = _userId, siteUrl } = membersOf(this.#cache.get(SNAPSHOT_KEY));
    if (!userId || !tables.has(serviceTables.log.name)) return undefined;
    return {
      version: '',
      userId: String(userId),
      siteUrl: String(siteUrl),
      serverTime: String(this.#cache.get(TIME_KEY) ?? ''),
      tables: [],
      rights: getRights(),
      isClean: false,
    };
  }

  /** Tables of modules that no longer exist. Tables with waiting changes stay. */
  async #listObsolete(schema: Schema, previous: Snapshot, wanted: TableDeclaration[]): Promise<string[]> {
    const [rows = []] = await this.#session.read([{ sql: 'SELECT DISTINCT _tx_bean_module FROM _tx_log' }]);
    const kept = [...wanted.map(({ name }) => name), ...rows.map((row) => readText(row, '_tx_bean_module'))];
    return previous.tables.filter((name) => schema.tables.has(name) && !kept.includes(name));
  }
}

function describe(metadata: Metadata, { isFolded = true } = {}): OfflineModel {
  const { exclude } = app.config.offline;
  const { knownMultiAttachments } = app.config.files;
  return new OfflineModel(metadata, {
    exclude,
    optionsOf: (module) => ({ attachmentFields: knownMultiAttachments[module], isFolded }),
  });
}

/**
 * Identifies everything that determines the tables, so that they are only compared after a change. Unknown if the
 * server sends no hash.
 */
function getOrigin({ _hash, server_info }: Metadata, { layout }: Snapshot): string | undefined {
  const { files, offline } = app.config;
  const settings = [offline.exclude, files.knownMultiAttachments];
  return _hash && JSON.stringify([tablesVersion, _hash, server_info, settings, layout]);
}

const getRights = () => getHashCode(JSON.stringify(app.user.getAcls()));

const getLayout = (tables: TableDeclaration[]) => getHashCode(JSON.stringify(tables));

function isOfThisUser({ userId, siteUrl }: Snapshot): boolean {
  return userId === app.user.id && normalize(siteUrl) === getSite();
}

const getSite = () => normalize(app.config.siteUrl);

const getSiteId = () => app.metadata.getServerInfo().site_id;

/** The same server address can be written in several ways. */
function normalize(siteUrl = ''): string {
  return stripHttpPrefix(siteUrl).replace(/\/+$/, '').toLowerCase();
}

const selectSnapshot: SqlStatement = { sql: 'SELECT value FROM _snapshot' };

function readSnapshot([row]: SqlRow[] = []): Snapshot | undefined {
  return parseJson(row?.value) as Snapshot | undefined; // `migrate` wrote it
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
