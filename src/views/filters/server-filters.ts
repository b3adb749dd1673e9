import { app } from '../../framework/app';
import { loadContext } from '../../framework/components/load-context';
import { Context } from '../../framework/records/context';
import { getStoredFilters, mergeServerFilters, storeFilters } from './filter-store';

/** The filters that the user has on the server for the lists of a module. */
export class ServerFilters {
  readonly #module: string;
  readonly #context = new Context({ module: 'Filters', limit: app.config.fetchLimit.filters }).prepare();

  constructor(module: string) {
    this.#module = module;
  }

  /** Brings the copies on the device up to date. Fails with the error of the request. */
  async refresh(): Promise<void> {
    const filter = [{ created_by: app.user.id ?? '', module_name: this.#module }];
    const results = await loadContext(this.#context, { forceFetch: true, filter, message: null });
    // Somebody has given up the request.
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
