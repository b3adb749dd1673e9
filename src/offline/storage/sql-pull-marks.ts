import { app } from '../../framework/app';
import { readText } from '../sql/column-values';
import {
  markToBeSynced,
  type NewMark,
  type PullMark,
  readToBeSynced,
  removeMarks,
} from '../sql/mark-statements';
import type { PullMarks } from './offline-storage';
import type { StorageSession } from './storage-session';

export class SqlPullMarks implements PullMarks {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  add(module: string, marks: NewMark[]): Promise<void> {
    return this.#session.run(async () => {
      // Only the pull removes marks, so don't set any when it is disabled.
      if (!app.config.offline.syncManager.executors.wins.enabled) return;
      const table = this.#session.table(module);
      await this.#session.write(marks.map((mark) => markToBeSynced(table, mark)));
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

  remove(marks: PullMark[]): Promise<void> {
    return this.#session.run(async () => {
      await this.#session.write(removeMarks(marks));
    });
  }
}
