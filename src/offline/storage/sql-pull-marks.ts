import { app } from '../../framework/app';
import type { SqlStatement } from '../../plugins/platform-calls';
import { readText } from '../sql/column-values';
import {
  markToBeSynced,
  type NewMark,
  type PullMark,
  readToBeSynced,
  removeMarks,
} from '../sql/mark-statements';
import { storeProgress } from '../sql/progress-statements';
import type { PullMarks } from './offline-storage';
import type { StorageSession } from './storage-session';

export class SqlPullMarks implements PullMarks {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  add(module: string, marks: NewMark[], progress: unknown): Promise<void> {
    return this.#session.run(async () => {
      await this.#session.write([
        ...planMarks(this.#session, module, marks),
        storeProgress('pull', progress),
      ]);
    });
  }

  read(module: string, limit: number): Promise<PullMark[]> {
    return this.#session.run(async () => {
      const [rows = []] = await this.#session.read([readToBeSynced(module, limit)]);
      return rows.map((row) => ({
        id: readText(row, 'bean_id'),
        action: row.action === 'delete' ? 'delete' : 'update',
        number: Number(row.number),
      }));
    });
  }

  remove(marks: PullMark[], progress: unknown): Promise<void> {
    return this.#session.run(async () => {
      await this.#session.write([...removeMarks(marks), storeProgress('pull', progress)]);
    });
  }
}

/** None while the pull is disabled, because nothing else removes marks. */
export function planMarks({ model }: StorageSession, module: string, marks: NewMark[]): SqlStatement[] {
  const table = app.config.offline.syncManager.executors.wins.enabled ? model.table(module) : undefined;
  return table ? marks.map((mark) => markToBeSynced(table, mark)) : [];
}
