import { parseJson } from '../sql/column-values';
import { type ProgressPart, selectProgress, storeProgress } from '../sql/progress-statements';
import type { ExchangeProgress } from './offline-storage';
import type { StorageSession } from './storage-session';

export class SqlExchangeProgress implements ExchangeProgress {
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
  }

  read(part: ProgressPart): Promise<unknown> {
    return this.#session.run(async () => {
      const { progress } = this.#session;
      const text = progress.get(part);
      if (progress.delete(part)) return parseJson(text);
      const [[row] = []] = await this.#session.read([selectProgress(part)]);
      return parseJson(row?.value);
    });
  }

  store(part: ProgressPart, value: unknown): Promise<void> {
    const statement = storeProgress(part, value);
    const store = async () => {
      this.#session.progress.delete(part);
      await this.#session.write([statement]);
    };
    return this.#session.run(store, { isQuiet: true });
  }
}
