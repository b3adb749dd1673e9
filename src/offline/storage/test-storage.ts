import { pick } from 'lodash-es';
import { type MemoryDatabase, openMemoryDatabase } from '../../../phone/memory-database';
import { app } from '../../framework/app';
import type { Metadata } from '../../framework/metadata/metadata-types';
import type { FileStore } from '../../plugins/local-file-store';
import { startApp } from '../../test-app';
import type { OfflineStorage } from './offline-storage';
import { SqlStorage } from './sql-storage';

export const SERVER_TIME = '2024-05-01T08:00:00+00:00';

/** An in-memory file store. */
export function createFileStore(files = new Map<string, Blob>()): FileStore & { files: Map<string, Blob> } {
  const describe = (name: string) => ({
    name,
    uri: `file:///data/offlineFiles/${name}`,
    url: `https://phone/offlineFiles/${name}`,
    internalUri: `app://${name}`,
    dir: 'offlineFiles',
    fullPath: `/data/offlineFiles/${name}`,
  });
  let count = files.size;
  return {
    files,
    async saveFile({ fileName = `file${++count}`, content }) {
      files.set(fileName, content);
      return describe(fileName);
    },
    async getFile({ fileName }) {
      const binary = files.get(fileName);
      if (!binary) throw new Error(`There is no file ${fileName}`);
      return { ...describe(fileName), binary };
    },
    async hasFile({ fileName }) {
      return files.has(fileName);
    },
    async deleteFile({ fileName = '' }) {
      files.delete(fileName);
    },
    async clear({ filesToKeep = [] } = {}) {
      for (const name of [...files.keys()]) if (!filesToKeep.includes(name)) files.delete(name);
    },
  };
}

export interface TestStorage {
  storage: SqlStorage;
  database: MemoryDatabase;
  files: ReturnType<typeof createFileStore>;
  /** The metadata that the tables were made for. A test may change it and migrate. */
  metadata: Metadata;
}

const MODULES = [
  ...['Accounts', 'Contacts', 'Opportunities', 'Calls', 'Meetings', 'Leads', 'Notes', 'Documents'],
  ...[
    'CommentLog',
    'EmailParticipants',
    'PurchasedLineItems',
    'Purchases',
    'RevenueLineItems',
    'Tags',
    'Teams',
    'Users',
  ],
];

/** The tables for these modules. They are created once and then copied. */
let tables: Uint8Array<ArrayBuffer> | undefined;

/** An empty storage for some modules of the sample server, on a real database. Sally is signed in. */
export async function createTestStorage(): Promise<TestStorage> {
  startApp({ config: { siteUrl: 'https://crm.example' }, user: { id: 'sally', full_name: 'Sally' } });
  const [database, files] = [await openMemoryDatabase(tables), createFileStore()];
  const metadata = { ...app.metadata.get(), modules: pick(app.metadata.getModules(), MODULES) };
  const storage = new SqlStorage({ database, cache: app.cache, files });
  if (!tables) await storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
  tables ??= await database.copy();
  await storage.setup.check(metadata);
  return { storage, database, files, metadata };
}

/** Makes tables for quotes with their line items, and for mails with their recipients instead. */
export function keepQuotes(storage: OfflineStorage): Promise<unknown> {
  const modules = [
    'Quotes',
    'ProductBundles',
    'Products',
    'ProductBundleNotes',
    'Emails',
    'EmailParticipants',
  ];
  const metadata = { ...app.metadata.get(), modules: pick(app.metadata.getModules(), modules) };
  return storage.setup.migrate(metadata, { serverTime: SERVER_TIME });
}
