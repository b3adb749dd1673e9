import { promisify } from 'node:util';
import { vi } from 'vitest';
import { type MemoryDatabase, openMemoryDatabase } from '../../../phone/memory-database';
import { hashOfUser } from '../../../server/crm/users';
import type { AccessMap } from '../../framework/access/access-map';
import { HttpLayer } from '../../framework/api/http-layer';
import { RestClient } from '../../framework/api/rest-client';
import { createMemoryStore, HASH_KEYS, TOKEN_KEYS } from '../../framework/api/tokens';
import { app } from '../../framework/app';
import { EventHub } from '../../framework/event-hub';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import type { DeviceDatabase } from '../../plugins/sql-database';
import { startApp } from '../../test-app';
import type { ConfirmOptions } from '../../ui/overlays/dialogs';
import { buildOfflineLayers, type OfflineLayers } from '../offline-layers';
import { OfflineMode } from '../offline-mode';
import { prepareTables } from '../prepare-tables';
import { DatabaseKeeper } from '../session/database-keeper';
import type { LogRow } from '../sql/log-row';
import { toLogRow } from '../sql/log-statements';
import type { OfflineStorage } from '../storage/offline-storage';
import { createFileStore } from '../storage/test-storage';
import type { TestServer } from './test-server';

/** The modules that the histories use. */
export const MODULES = ['Accounts', 'Contacts', 'Notes'];

/** All modules that the phone stores. Comments and line items are stored with their records. */
export const KEPT = [
  ...[...MODULES, 'CommentLog', 'Opportunities', 'RevenueLineItems', 'Meetings'],
  ...['Quotes', 'ProductBundles', 'Products'],
];

/** A quote with many waiting line items takes some thousand transactions to send. */
export const MOST_WORK = 20_000;

/** Vitest replaces the timers, but not this one. */
const waitForTurn = promisify(setImmediate);

/** Transactions that are running. */
let running = 0;

/** Returns the result; undefined if the work fails or the phone crashes. */
export function attempt<Result>(work: Promise<Result>): Promise<Result | undefined> {
  return Promise.race([work.catch(() => undefined), settle().then(() => undefined)]);
}

/** Waits until everything is done that doesn't need a timer or a held answer. */
export async function settle(): Promise<void> {
  for (let quietTurns = 0; quietTurns < 4; quietTurns++) {
    await waitForTurn();
    if (running) quietTurns = 0;
  }
}

/** The start time of every history. The tables are created only once and store this time. */
export const START = Date.parse('2026-03-02T08:00:00Z');

/** Starts the app's services once for all phones, and replaces the clock. The returned function brings it back. */
export function startServices(): () => void {
  vi.useFakeTimers({
    now: START,
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  });
  startApp({ config: { siteUrl: 'https://crm.example' }, user: { id: 'user-sally', full_name: 'Sally' } });
  const others = Object.keys(app.metadata.getModules()).filter((name) => !KEPT.includes(name));
  app.config.offline.exclude.push(...others);
  Object.assign(app, { network: { type: 'wifi' }, router: { buildRoute: () => '' } });
  return () => vi.useRealTimers();
}

/** Vitest would reset the clock too, so restore it. */
function clearTimers(): void {
  const now = Date.now();
  vi.clearAllTimers();
  vi.setSystemTime(now);
}

/** The tables for the modules above. They are created once and then copied. */
let tables: Uint8Array<ArrayBuffer> | undefined;

/** A question about a conflict. It takes the number of the pressed button, or 0 when it is closed. */
interface Question {
  text: string;
  /** The button that a key would press; 0 if it has no effect. */
  safeButton?: number;
  press(button: number): void;
}

function isAboutConflict(question: string): boolean {
  const [start = ''] = app.lang.get('ERR_MOBILE_OTHER_VALUES').split('{');
  return [app.lang.get('ERR_MOBILE_CONFLICT'), start].some((text) => question.startsWith(text));
}

/** A phone with offline mode on. It can crash at any time and keeps its stored data when it restarts. */
export class TestPhone {
  layers!: OfflineLayers;
  /** The phone crashes before or after the n-th next transaction. */
  death?: { in: number; when: 'before' | 'after' };
  /** A callback that runs at the n-th next transaction. */
  interruption?: { in: number; happen: () => void };
  /** Transactions since the last check. Endless work is stopped, so that the test can report it. */
  work = 0;
  /** All transactions so far. */
  transactions = 0;
  /** The open questions about conflicts. */
  questions: Question[] = [];
  /** Called with each new change, before it can be sent. */
  onWrite = (_row: LogRow) => {};
  wasFull = false;
  /** The server has reported that its metadata has changed. */
  needsSync = false;
  readonly #server: TestServer;
  readonly #tokens = createMemoryStore();
  readonly #cache = new Map<string, unknown>();
  readonly files = createFileStore();
  #database!: MemoryDatabase;
  /** Counts the runs of the app. Objects of earlier runs can't read or write anything. */
  #run = 0;
  isDead = true;

  private constructor(server: TestServer) {
    this.#server = server;
    this.signIn();
  }

  signIn(): void {
    const { access_token, refresh_token } = this.#server.crm.sessions.open('user-sally');
    this.#tokens.set(TOKEN_KEYS.access, access_token);
    this.#tokens.set(TOKEN_KEYS.refresh, refresh_token);
  }

  static async create(server: TestServer): Promise<TestPhone> {
    const phone = new TestPhone(server);
    phone.#database = await openMemoryDatabase(tables);
    phone.takeMetadata();
    await phone.start();
    tables ??= await phone.#database.copy();
    return phone;
  }

  /** Starts the app with the stored data. `answer` answers its questions, except those about conflicts. */
  async start(answer = () => true): Promise<void> {
    this.#run += 1;
    this.isDead = false;
    this.questions = [];
    this.#showDialogs(answer);
    clearTimers();
    const run = this.#run;
    const isAlive = () => run === this.#run && !this.isDead;
    app.augment('events', new EventHub());
    app.events.on('offline:tx:create', async ({ txOptions: { txId } }) => {
      const row = (await this.readLog()).find(({ _tx_uid }) => _tx_uid === txId);
      if (row) this.onWrite(row);
    });
    app.augment('api', this.#createClient(isAlive));
    app.augment('offline', new OfflineMode());
    app.error.handleHttpError = ({ status }) => {
      this.needsSync ||= status === 412;
    };
    this.layers = buildOfflineLayers({
      database: this.#open(isAlive),
      cache: {
        get: (key) => structuredClone(this.#cache.get(key)),
        set: (key, value) => void (isAlive() && this.#cache.set(key, structuredClone(value))),
        cut: (key) => void this.#cache.delete(key),
      },
      files: this.files,
      server: app.api.recordRequests,
      ping: (action, callbacks) => app.api.ping(action, callbacks),
    });
    // The phone may crash again during the start.
    if (!(await attempt(this.#keeper.takeOver()))) return;
    await this.#prepareTables();
    app.api.recordRequests = this.layers.requests;
    app.offline?.enter(this.layers);
    this.layers.syncManager.start();
  }

  get #keeper(): DatabaseKeeper {
    return new DatabaseKeeper(this.layers);
  }

  /** The server disables offline mode and enables it again. */
  async switchOffAndOn(): Promise<void> {
    await attempt(this.layers.storage.setup.drop());
    await this.start();
  }

  /**
   * The user signs out, a colleague signs in, and the user comes back. With `isForced` the session just ends. Everyone
   * who is asked about losing changes gives the same answer. Returns whether anyone was asked.
   */
  async lend({ isAgreed, isForced }: { isAgreed: boolean; isForced: boolean }): Promise<boolean> {
    let wasAsked = false;
    const answer = () => {
      wasAsked = true;
      return isAgreed;
    };
    this.#showDialogs(answer);
    if (isForced || (await attempt(this.#keeper.confirmSignOut()))) {
      for (const id of ['user-max', 'user-sally']) {
        this.layers.close();
        app.user.set('id', id);
        await this.start(answer);
      }
    }
    return wasAsked;
  }

  /** Questions about conflicts stay open. `answer` answers all others. */
  #showDialogs(answer: () => boolean): void {
    const showConfirm = async (text: string, { callback, safeButton }: ConfirmOptions = {}) => {
      if (!isAboutConflict(text)) return answer();
      const button = await new Promise<number>((press) => this.questions.push({ text, safeButton, press }));
      callback?.(button);
      return button === 2;
    };
    Object.assign(app, { dialogs: { showConfirm } });
  }

  /** Cancels all planned crashes and interruptions. */
  calm(): void {
    this.death = undefined;
    this.interruption = undefined;
  }

  /** Reads the storage for a check, without triggering planned crashes or interruptions. */
  async inspect<Result>(look: (storage: OfflineStorage) => Promise<Result>): Promise<Result> {
    const { death, interruption } = this;
    this.calm();
    const result = await look(this.layers.storage);
    Object.assign(this, { death, interruption });
    return result;
  }

  /** The waiting changes in their order; none if the tables don't exist. */
  async readLog(): Promise<LogRow[]> {
    const select = { sql: 'SELECT * FROM _tx_log ORDER BY rowid' };
    const [rows = []] = await this.#database.transaction([select]).catch(() => []);
    return rows.map(toLogRow);
  }

  /** The stored records of a module that aren't deleted; none if the tables don't exist. */
  async readStored(module: string, condition = '"_deleted" = 0'): Promise<SqlRow[]> {
    const select = { sql: `SELECT * FROM "${module}" WHERE ${condition}` };
    const [rows = []] = await this.#database.transaction([select]).catch(() => []);
    return rows;
  }

  /** A minute later, the phone sends its changes and gets those of others. */
  async exchange(): Promise<void> {
    vi.setSystemTime(Date.now() + 60_000);
    await this.layers.syncManager.sync();
    await settle();
  }

  /** Loads the server's new metadata, as users do when the app asks them to sync. */
  async sync(): Promise<void> {
    this.needsSync = false;
    this.takeMetadata();
    await this.#prepareTables();
  }

  async #prepareTables(): Promise<void> {
    const beforeRebuild = () => this.layers.bulkDownload.clear();
    await attempt(prepareTables(this.layers, { beforeRebuild }));
  }

  expireToken(): void {
    this.#tokens.set(TOKEN_KEYS.access, 'expired');
  }

  /** The records with the waiting changes, without files and settings. */
  backUp(): Promise<Uint8Array<ArrayBuffer>> {
    return this.#database.copy();
  }

  /** The phone gets older records back. */
  async restore(backup: Uint8Array<ArrayBuffer>): Promise<void> {
    this.isDead = true;
    this.#database = await openMemoryDatabase(backup);
    await this.start();
  }

  setFull(isFull: boolean): void {
    this.wasFull ||= isFull;
    this.#database.isFull = isFull;
  }

  /** As while a sync is due: requests go without the hashes, so that the server answers them. */
  withholdHashes(): void {
    for (const key of HASH_KEYS) this.#tokens.cut(key);
  }

  /** The app has the new metadata now, but the tables don't follow before `sync`. */
  takeMetadata(): void {
    const { metadata, crm } = this.#server;
    this.#tokens.set('meta:hash', metadata.hash);
    const user = crm.users.find('user-sally');
    this.#tokens.set('userpref:hash', user && hashOfUser(user));
    app.user.set({ acl: structuredClone(user?.acl) as AccessMap | undefined });
    if (app.metadata.getHash() === metadata.hash) return;
    app.metadata.set(structuredClone({ ...metadata.labels('en_us'), ...metadata.select([]) }));
  }

  #createClient(isAlive: () => boolean): RestClient {
    return new RestClient({
      serverUrl: '/rest/v11_20',
      http: new HttpLayer(this.#server.connect(isAlive, this)),
      keyValueStore: this.#tokens,
      defaultErrorHandler: (error) => app.error.handleHttpError(error),
    });
  }

  #open(isAlive: () => boolean): DeviceDatabase {
    const never = new Promise<never>(() => {});
    return {
      name: ':memory:',
      canEncrypt: false,
      encrypt: async () => {},
      replaceFile: () => this.#database.replaceFile(),
      transaction: async (statements: SqlStatement[]) => {
        this.work += 1;
        this.transactions += 1;
        if (!isAlive() || this.work > MOST_WORK) return never;
        this.#interrupt();
        const { death } = this;
        if (death?.in) death.in -= 1;
        else if (death) {
          this.death = undefined;
          if (death.when === 'after') await this.#database.transaction(statements).catch(() => {});
          this.isDead = true;
          return never;
        }
        // A transaction takes some time, so other things can happen in the meantime.
        running += 1;
        await waitForTurn();
        running -= 1;
        return isAlive() ? this.#database.transaction(statements) : never;
      },
    };
  }

  #interrupt(): void {
    const { interruption } = this;
    if (interruption?.in) interruption.in -= 1;
    else if (interruption) {
      this.interruption = undefined;
      interruption.happen();
    }
  }

  /** The app ends, but its stored data stays. */
  leave(): void {
    this.isDead = true;
    clearTimers();
  }

  close(): void {
    this.leave();
    this.#database.close();
  }
}
