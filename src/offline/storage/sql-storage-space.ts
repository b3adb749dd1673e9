import { sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import { isDocument } from '../../framework/records/parts';
import { callNative } from '../../plugins/native-bridge';
import type { StorageInformation } from '../../plugins/native-calls';
import type { SqlStatement } from '../../plugins/platform-calls';
import { countRecords, findViewedBefore } from '../sql/clean-up-statements';
import { readText } from '../sql/column-values';
import type { ModuleTable } from '../sql/module-table';
import { NO_LIMIT } from '../sql/statement';
import type { StorageSpace, StorageStats } from './offline-storage';
import { getDocumentModule, removeDocuments } from './remove-documents';
import { removeCopies } from './sql-server-copies';
import type { StorageSession } from './storage-session';

/** These records belong to others, so they are cleaned up last. */
const LAST_MODULES = ['EmailParticipants', 'Quotes', 'ProductBundles', 'Products', 'ProductBundleNotes'];

const UNKNOWN: StorageInformation = { dbSize: -1, totalDiskSpace: -1, freeDiskSpace: -1 };

export class SqlStorageSpace implements StorageSpace {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  get isOutOfSpace(): boolean {
    return this.#session.isOutOfSpace || app.config.offline.debug.outOfSpace;
  }

  async getStats(modules = this.#session.model.modules): Promise<StorageStats> {
    const count = await this.#session.run(async () => {
      const [[row = {}] = []] = modules.length ? await this.#session.read([countRecords(modules)]) : [];
      return Object.fromEntries(modules.map((module) => [module, Number(row[module])]));
    });
    return { count, ...(await this.#getStorageSize()) };
  }

  async compact({
    modules,
    expirationDate,
  }: {
    modules: { moduleName: string; recordsCount: number }[];
    expirationDate: string;
  }): Promise<void> {
    for (const { moduleName } of sortBy(modules, ({ moduleName: name }) => LAST_MODULES.indexOf(name))) {
      const table = this.#session.model.table(moduleName);
      if (table) await this.#session.run(() => this.#cleanUpModule(table, expirationDate));
    }
  }

  async analyze(): Promise<void> {
    await this.#session.run(async () => {
      await this.#session.write([{ sql: 'ANALYZE' }]).catch(() => {});
    });
  }

  async #getStorageSize(): Promise<StorageInformation> {
    const storage = { type: app.config.offline.storageAdapter, dbName: this.#session.database.name };
    return callNative('StorageInfo', 'getInfo', storage).catch(() => UNKNOWN);
  }

  /** Relaxes the conditions step by step until enough records are chosen. */
  async #cleanUpModule(table: ModuleTable, expirationDate: string): Promise<void> {
    // The clean-up of another module may have removed some of its records.
    const [[counts = {}] = []] = await this.#session.read([countRecords([table.name])]);
    const count = Number(counts[table.name]);
    const limit = getModuleLimit(table.name);
    if (count <= limit) return;
    const { recordsToKeepPercentage } = app.config.offline.cleanUp;
    const surplus = Math.ceil(count - limit + ((100 - recordsToKeepPercentage) / 100) * limit);
    const documents = this.#session.model.table(getDocumentModule(table.name));
    if (documents && isDocument(documents.name)) {
      const order = this.#listChoices(documents, NO_LIMIT, expirationDate);
      await removeDocuments(this.#session, table.name, surplus, order);
      return;
    }
    let chosen: string[] = [];
    for (const select of this.#listChoices(table, surplus, expirationDate)) {
      if (count - chosen.length <= limit) break;
      const [rows = []] = await this.#session.read([select]);
      chosen = rows.map((row) => readText(row, 'id'));
    }
    // The related records stay, because they are still valid when these records are loaded again.
    await removeCopies(this.#session, table.name, chosen, { keepsChildren: true });
  }

  #listChoices(table: ModuleTable, limit: number, expirationDate: string): SqlStatement[] {
    const anyRecord = findViewedBefore(table, { limit });
    if (app.config.offline.staticModules.includes(table.name)) return [anyRecord];
    return [
      findViewedBefore(table, { expirationDate, exceptOf: String(app.user.id), limit }),
      findViewedBefore(table, { expirationDate, limit }),
      anyRecord,
    ];
  }
}

/** The maximum number of records that are stored of a module. */
export function getModuleLimit(module: string): number {
  const { default: common, modules } = app.config.offline.dbLimits;
  return modules[module] ?? common;
}
