import { getShownColumns } from '../../sql/links';
import type { LinkPath, OwnChanges } from '../offline-storage';
import type { StorageSession } from '../storage-session';
import { WaitingChanges } from './waiting-changes';

/** Notes when the server is asked, and finds what its answer can't include. */
export class SqlOwnChanges implements OwnChanges {
  readonly askedAt: number;
  readonly #session: StorageSession;

  constructor(session: StorageSession) {
    this.#session = session;
    this.askedAt = session.changeCount;
  }

  async exist(): Promise<boolean> {
    const { changeCount, log } = this.#session;
    return changeCount > this.askedAt || (await this.#session.run(() => log.read())).length > 0;
  }

  find(ids: string[]): Promise<Set<string>> {
    return this.#session.run(async () => {
      const waiting = await WaitingChanges.of(this.#session, ids);
      return new Set(ids.filter((id) => this.#listColumns(waiting, id).size));
    });
  }

  findMoved(ids: string[], decidingFields: string[], owner?: LinkPath): Promise<Set<string>> {
    return this.#session.run(async () => {
      const { model } = this.#session;
      const waiting = await WaitingChanges.of(this.#session, ids);
      const link = owner && model.link(owner.module, owner.link);
      const deciding = [...decidingFields, '_deleted', ...(link ? getShownColumns(link, 'related') : [])];
      const isPairChanged = (relatedId: string) =>
        link &&
        (waiting.holdsPair(link, owner.id, relatedId) ||
          this.#session.isLinkChangedSince(link, { id: owner.id, relatedId }, this.askedAt));
      const isMoved = (id: string) => {
        const changed = this.#listColumns(waiting, id);
        // Every change is a new version.
        if (changed.size) for (const date of ['date_modified', '_client_date_modified']) changed.add(date);
        return deciding.some((name) => changed.has(name)) || isPairChanged(id);
      };
      return new Set(ids.filter(isMoved));
    });
  }

  #listColumns(waiting: WaitingChanges, id: string): Set<string> {
    return new Set([...waiting.columnsOf(id), ...this.#session.listFieldsChangedSince(id, this.askedAt)]);
  }
}
