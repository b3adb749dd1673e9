import { omit, without } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { checkConnection, isOnline, showOnlineOperationWarning } from '../../app/utils/connection';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { saveOnce } from '../../framework/records/save-once';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { generateUUID } from '../../framework/utils';
import { SaveProgress } from '../edit/save-progress';
import {
  dropStoredFilter,
  getStoredFilters,
  putFilter,
  storeFilters,
  storeServerFilter,
} from './filter-store';
import { isTemporaryFilterId, type SavedFilter } from './saved-filter';

const OFFLINE_ALERT = 'filter_warning';

/** A filter to be saved. A new one has no id yet. */
export type FilterToSave = Partial<SavedFilter>;

export interface SaveResult {
  filterId?: string;
  /** The error of the failed request, or a function that tells the user why nothing was sent. */
  error?: unknown;
}

export interface SaveRequest {
  filterDef: FilterToSave;
  callback: (result: SaveResult) => void;
}

/** Saves and deletes the user's own filters for the lists of a module. */
export class FiltersManager {
  readonly #model: TarvoBean | undefined;
  readonly #module: string;
  /** The id for a new filter. It stays the same if saving is repeated. */
  readonly #newId = generateUUID();
  /** Each request shows its own progress. */
  readonly #progress = new SaveProgress({ syncAlert() {} });

  /** The model is the edited filter. */
  constructor(model: TarvoBean | undefined, module: string) {
    this.#model = model;
    this.#module = module;
  }

  /** Stores the filter on the device. */
  localSave({ filterDef, callback }: SaveRequest): void {
    const id = filterDef.id || this.#newId;
    const temporary = isTemporaryFilterId(id);
    const filter = { name: '', ...filterDef, id, temporary, local: true, custom: true };
    storeFilters(this.#module, putFilter(getStoredFilters(this.#module), filter));
    callback({ filterId: id });
  }

  /** Stores the filter on the server, so that the user's other devices can load it. */
  remoteSave({ filterDef, callback }: SaveRequest): void {
    if (!isOnline()) {
      callback({ error: () => showOnlineOperationWarning(OFFLINE_ALERT) });
      return;
    }
    const stored = filterDef.id && !this.#model?.get('local') ? this.#model : undefined;
    // A filter that only existed on the device keeps its id.
    const saving = stored ? this.#update(stored, filterDef) : this.#create(filterDef, filterDef.id);
    saving.then(
      (filter) => {
        // Lists can use it at once. It also replaces one that only existed on the device.
        storeServerFilter(this.#module, filter.toJSON());
        callback({ filterId: filter.id });
      },
      (error) => callback({ error }),
    );
  }

  async #create(filterDef: FilterToSave, id = this.#newId): Promise<TarvoBean> {
    const fields = without(Object.keys(app.metadata.getField({ module: 'Filters' })), '_hash');
    const filter = app.data.createBean('Filters', omit(filterDef, 'id'));
    filter.newId = id;
    await saveOnce(filter, { fields });
    return filter;
  }

  /** Sends the user's changes. Changes from other devices stay unless the user decides otherwise. */
  async #update(filter: TarvoBean, filterDef: FilterToSave): Promise<TarvoBean> {
    try {
      await this.#progress.save(filter.set({ ...filterDef }));
      return filter;
    } catch (error) {
      if (!(error instanceof HttpError && error.isGone)) throw error;
    }
    // It was deleted on another device, but this user wants to keep it.
    takeFailureText();
    const successor = await this.#create(filterDef);
    dropStoredFilter(this.#module, filter.id);
    return successor;
  }

  /** Asks the user to confirm, deletes the edited filter and closes the editor. */
  async deleteCurrentFilter(): Promise<void> {
    const question = app.lang.get('LBL_DELETE_FILTER_CONFIRMATION');
    const action = app.lang.get('LBL_DELETE_BUTTON');
    const isOnShow = app.controller.layoutManager.watchShown();
    const isConfirmed = await app.dialogs.showConfirm(question, { action, isDestructive: true });
    if (!isConfirmed || !(await this.#delete())) return;
    if (isOnShow()) app.controller.goBack();
    app.trigger('app:filters:changed');
  }

  /** Returns false if the filter still exists. */
  async #delete(): Promise<boolean> {
    const { id, local } = this.#model?.attributes ?? {};
    if (!local && !checkConnection(OFFLINE_ALERT)) return false;
    if (!local && id && !(await deleteOnServer(id))) return false;
    dropStoredFilter(this.#module, id);
    return true;
  }
}

function deleteOnServer(id: string): Promise<boolean> {
  return new Promise((resolve) => {
    const filter = app.data.createBean('Filters', { id });
    filter.destroy({
      wait: true,
      success: () => resolve(true),
      error(_filter, { isGone }) {
        // It was already deleted elsewhere, so the user doesn't need to see the error.
        if (isGone) takeFailureText();
        resolve(isGone);
      },
      complete: () => resolve(false),
    });
  });
}
