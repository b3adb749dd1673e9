import { logError } from '../../app/logger';
import { callSafely } from '../../framework/call-safely';
import { SerialQueue } from '../../framework/utils/serial-queue';
import type { FileStore } from '../../plugins/local-file-store';
import type { SqlRow, SqlStatement } from '../../plugins/platform-calls';
import { type DeviceDatabase, isDamage } from '../../plugins/sql-database';
import { fromText, toText } from './draft-text';
import type { KeptDraft } from './drafts';

const TABLE = 'CREATE TABLE IF NOT EXISTS drafts (user TEXT, screen TEXT, content TEXT, files TEXT)';

/** The drafts of a user that wait until the device has answered earlier requests. */
interface Turn {
  drafts: { screen: string; text: string; files: Map<string, Blob> }[];
  hasDrafts: Promise<boolean>;
}

/** The copies of drafts on the device. Each belongs to a user, who finds it again on the same screen. */
export class DraftStore {
  readonly #open: () => Promise<DeviceDatabase>;
  readonly #files: FileStore;
  readonly #queue = new SerialQueue();
  /** The next turn of each user. */
  readonly #turns = new Map<string, Turn>();
  #database?: DeviceDatabase;
  /** The names of files that the device has. */
  #stored = new Set<string>();

  constructor(open: () => Promise<DeviceDatabase>, files: FileStore) {
    this.#open = open;
    this.#files = files;
  }

  /** Returns the user's drafts by screen, the latest one last. */
  read(user: string): Promise<Map<string, KeptDraft>> {
    return this.#queue.run(async () => {
      const sql = 'SELECT screen, content, files FROM drafts WHERE user = ? ORDER BY rowid';
      const [rows = []] = await this.#transact([{ sql, params: [user] }]);
      const drafts = new Map<string, KeptDraft>();
      for (const row of rows) {
        const files = await this.#readFiles(row);
        // Another version of the app may have written it. The others still return.
        const draft = callSafely('Reading a draft', () => fromText(String(row.content), files));
        if (draft) drafts.set(String(row.screen), draft);
      }
      return drafts;
    });
  }

  /** Whether the user has drafts. */
  has(user: string): Promise<boolean> {
    return this.#queue.run(async () => {
      const sql = 'SELECT 1 FROM drafts WHERE lower(user) = lower(?) LIMIT 1';
      const [rows = []] = await this.#transact([{ sql, params: [user] }]);
      return rows.length > 0;
    });
  }

  /** Gives the drafts of a user to the same one at the new address of the server. */
  move(former: string, user: string): Promise<unknown> {
    const sql = 'UPDATE drafts SET user = ? WHERE lower(user) = lower(?)';
    return this.#queue.run(() => this.#transact([{ sql, params: [user, former] }]));
  }

  async #readFiles(row: SqlRow): Promise<Map<string, ArrayBuffer | Blob>> {
    const contents = new Map<string, ArrayBuffer | Blob>();
    for (const fileName of listFiles(row)) {
      const file = await this.#files.getFile({ fileName }).catch(logError);
      if (!file) continue;
      contents.set(fileName, file.binary);
      this.#stored.add(fileName);
    }
    return contents;
  }

  /**
   * Replaces all drafts of the user. Resolves with whether there are still any, also of other users. The phone may close the
   * app soon, so what is already waiting is replaced, too, and not written before this.
   */
  replace(user: string, newDrafts: Map<string, KeptDraft>): Promise<boolean> {
    // The user can go on while the device is still writing.
    const drafts = [...newDrafts].map(([screen, draft]) => ({ screen, ...toText(draft) }));
    const waiting = this.#turns.get(user);
    if (waiting) return Object.assign(waiting, { drafts }).hasDrafts;
    const hasDrafts = this.#queue.run(() => {
      this.#turns.delete(user);
      return this.#write(user, turn.drafts);
    });
    const turn: Turn = { drafts, hasDrafts };
    this.#turns.set(user, turn);
    return hasDrafts;
  }

  async #write(user: string, drafts: Turn['drafts']): Promise<boolean> {
    const rows = drafts.map(({ screen, text, files }) => ({
      sql: 'INSERT INTO drafts (user, screen, content, files) VALUES (?, ?, ?, ?)',
      params: [user, screen, text, JSON.stringify([...files.keys()])],
    }));
    // The text doesn't wait for a large file.
    const [all] = await Promise.all([
      this.#transact([
        { sql: 'DELETE FROM drafts WHERE user = ?', params: [user] },
        ...rows,
        { sql: 'SELECT files FROM drafts' },
      ]),
      this.#storeFiles(drafts.flatMap(({ files }) => [...files])),
    ]);
    const left = all.at(-1) ?? [];
    await this.#clearFiles(left.flatMap(listFiles));
    return left.length > 0;
  }

  /** On a full device, a draft has to do without its file. The user learns that when it returns. */
  async #storeFiles(files: [name: string, content: Blob][]): Promise<void> {
    for (const [fileName, content] of files) {
      if (this.#stored.has(fileName)) continue;
      const isStored = await this.#files.saveFile({ fileName, content }).then(Boolean, logError);
      if (isStored) this.#stored.add(fileName);
    }
  }

  async #clearFiles(filesToKeep: string[]): Promise<void> {
    if ([...this.#stored].every((name) => filesToKeep.includes(name))) return;
    await this.#files.clear({ filesToKeep }).catch(logError);
    this.#stored = new Set(filesToKeep);
  }

  async #transact(statements: SqlStatement[]): Promise<SqlRow[][]> {
    this.#database ??= await this.#open();
    const database = this.#database;
    const run = () => database.transaction([{ sql: TABLE }, ...statements]);
    const [, ...answers] = await run().catch(async (error) => {
      if (!isDamage(error)) throw error;
      // The others are lost, but not what the user writes from now on.
      await database.replaceFile();
      return run();
    });
    return answers;
  }
}

function listFiles({ files }: SqlRow): string[] {
  return JSON.parse(String(files));
}
