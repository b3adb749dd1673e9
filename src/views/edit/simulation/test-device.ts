/*
 * Puts offline storage between the app and the server for a simulated history. `start` opens an
 * in-memory database, builds the layers on it and redirects the app's record requests to them.
 * `stop` closes both but leaves `app.api` redirected, so the app needs a new client before the
 * next start, as `FormHistory` gives it.
 */
import { type MemoryDatabase, openMemoryDatabase } from '../../../../phone/memory-database';
import { app } from '../../../framework/app';
import { buildOfflineLayers, type OfflineLayers } from '../../../offline/offline-layers';
import { OfflineMode } from '../../../offline/offline-mode';
import { prepareTables } from '../../../offline/prepare-tables';
import { createFileStore } from '../../../offline/storage/test-storage';

const KEPT = [
  ...['Contacts', 'Meetings', 'Opportunities', 'Purchases', 'RevenueLineItems'],
  ...['Quotes', 'ProductBundles', 'Products', 'ProductBundleNotes'],
];

/** The tables are only created once for the same modules. */
const tables = new Map<string, Uint8Array<ArrayBuffer>>();

/** A phone that stores some modules, and the changes waiting for the server. */
export class TestDevice {
  readonly layers: OfflineLayers;
  readonly #database: MemoryDatabase;

  /**
   * The layers take the current `app.api.recordRequests` as their way to the server, so this must
   * run before `start` replaces it. Otherwise they would send to themselves.
   */
  private constructor(database: MemoryDatabase) {
    this.#database = database;
    this.layers = buildOfflineLayers({
      database,
      cache: app.cache,
      files: createFileStore(),
      server: app.api.recordRequests,
      ping: (action, callbacks) => app.api.ping(action, callbacks),
    });
  }

  static async start(kept = KEPT): Promise<TestDevice> {
    const key = kept.join();
    const others = Object.keys(app.metadata.getModules()).filter((name) => !kept.includes(name));
    app.config.offline.exclude = others;
    const device = new TestDevice(await openMemoryDatabase(tables.get(key)));
    await prepareTables(device.layers);
    // Copied before the app uses the device, so the records of a history never get into the tables
    // of the next one.
    if (!tables.has(key)) tables.set(key, await device.#database.copy());
    app.augment('offline', new OfflineMode());
    app.api.recordRequests = device.layers.requests;
    app.offline?.enter(device.layers);
    device.layers.syncManager.start();
    return device;
  }

  /** The waiting changes as text. */
  async readLog(): Promise<string> {
    // `FormHistory` searches this text for values that never reached the server.
    return JSON.stringify(await this.#database.transaction([{ sql: 'SELECT * FROM _tx_log' }]));
  }

  stop(): void {
    this.layers.close();
    app.offline?.leave();
    this.#database.close();
  }
}
