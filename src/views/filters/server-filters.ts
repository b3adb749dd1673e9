import { app } from '../../framework/app';
import { loadContext } from '../../framework/components/load-context';
import { Context } from '../../framework/records/context';
import { getStoredFilters, mergeServerFilters, storeFilters } from './filter-store';

/** The user's filters for the lists of a module, as stored on the server. */
export class ServerFilters {
  readonly #module: string;
  readonly #context = new Context({ module: 'Filters', limit: app.config.fetchLimit.filters }).prepare();

  constructor(module: string) {
    this.#module = module;
  }

  /** Updates the device's copies. Rejects with the request's error. */
  async refresh(): Promise<void> {
    const filter = [{ created_by: app.user.id ?? '', module_name: this.#module }];
    const results = await loadContext(this.#context, { forceFetch: true, filter, message: null });
    // The request was canceled.
    if (!results) return;
    const fetched = this.#context.get('collection')?.toJSON() ?? [];
    storeFilters(this.#module, mergeServerFilters(getStoredFilters(this.#module), fetched));
  }

  abort(): void {
    this.#context.get('collection')?.abortFetchRequest();
  }

  dispose(): void {
    this.#context.clear();
  }
}
