import { sortBy } from 'lodash-es';
import { app } from '../../framework/app';
import { callNative } from '../../plugins/native-bridge';
import type { StorageInformation } from '../../plugins/native-calls';
import type { SqlStatement } from '../../plugins/platform-calls';
import { countRecords, findUnrelatedRecords, findViewedBefore } from '../sql/clean-up-statements';
import { readText } from '../sql/column-values';
import type { ModuleTable } from '../sql/module-table';
import type { StorageSpace, StorageStats } from './offline-storage';
import { getCollectionFields } from './records/collection-fields';
import { isDocument, OWNERS } from './records/owners';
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
    for (const { moduleName, recordsCount } of sortBy(modules, ({ moduleName: name }) =>
      LAST_MODULES.indexOf(name),
    )) {
      const table = this.#session.model.table(moduleName);
      if (table) await this.#session.run(() => this.#cleanUpModule(table, recordsCount, expirationDate));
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
  async #cleanUpModule(table: ModuleTable, count: number, expirationDate: string): Promise<void> {
    const limit = getModuleLimit(table.name);
    const { recordsToKeepPercentage } = app.config.offline.cleanUp;
    const surplus = Math.ceil(count - limit + ((100 - recordsToKeepPercentage) / 100) * limit);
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
    const orphans = this.#findOrphans(table);
    if (orphans.length) return [...orphans, anyRecord];
    if (app.config.offline.staticModules.includes(table.name)) return [anyRecord];
    return [
      findViewedBefore(table, { expirationDate, exceptOf: String(app.user.id), limit }),
      findViewedBefore(table, { expirationDate, limit }),
      anyRecord,
    ];
  }

  #findOrphans(table: ModuleTable): SqlStatement[] {
    const owner = OWNERS[table.name];
    if (!owner || !isDocument(owner)) return [];
    const { model } = this.#session;
    const collected = getCollectionFields(model, owner).flatMap(({ links }) => links);
    const links = [...collected, ...model.links(owner)].filter(
      ({ relatedModule }) => relatedModule === table.name,
    );
    return links.slice(0, 1).map((link) => findUnrelatedRecords(table, link));
  }
}

/** The maximum number of records that are stored of a module. */
export function getModuleLimit(module: string): number {
  const { default: common, modules } = app.config.offline.dbLimits;
  return modules[module] ?? common;
}
