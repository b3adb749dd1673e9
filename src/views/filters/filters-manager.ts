import { omit, without } from 'lodash-es';
import { takeFailureText } from '../../app/errors/take-failure-text';
import { checkConnection, isOnline, showOnlineOperationWarning } from '../../app/utils/connection';
import { app } from '../../framework/app';
import type { Model } from '../../framework/records/model';
import { saveOnce } from '../../framework/records/save-once';
import { generateUUID } from '../../framework/utils';
import { getStoredFilters, putFilter, storeFilters, storeServerFilter } from './filter-store';
import { FILTER_TEMP_ID, isTemporaryFilterId, type SavedFilter } from './saved-filter';

const OFFLINE_ALERT = 'filter_warning';
const NOT_FOUND = 404;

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
  readonly #model: Model | undefined;
  readonly #module: string;
  /** The id for a new filter. It stays the same if saving is repeated. */
  readonly #newId = generateUUID();

  /** The model is the edited filter. */
  constructor(model: Model | undefined, module: string) {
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
    const fields = without(Object.keys(app.metadata.getField({ module: 'Filters' })), '_hash');
    const isOnServer = Boolean(filterDef.id) && !this.#model?.get('local');
    const filter = app.data.createBean('Filters', isOnServer ? { ...filterDef } : omit(filterDef, 'id'));
    // A filter that only existed on the device keeps its id.
    filter.newId = filterDef.id || this.#newId;
    const saving = isOnServer ? filter.saveAsync(null, { fields }) : saveOnce(filter, { fields });
    saving.then(
      () => {
        // Lists can use it at once. It also replaces one that only existed on the device.
        storeServerFilter(this.#module, filter.toJSON());
        callback({ filterId: filter.id });
      },
      (error) => callback({ error }),
    );
  }

  /** Asks the user to confirm, deletes the edited filter and closes the editor. */
  async deleteCurrentFilter(): Promise<void> {
    const question = app.lang.get('LBL_DELETE_FILTER_CONFIRMATION');
    const action = app.lang.get('LBL_DELETE_BUTTON');
    const isConfirmed = await app.dialogs.showConfirm(question, { action, isDestructive: true });
    if (!isConfirmed || !(await this.#delete())) return;
    app.controller.goBack();
    app.trigger('app:filters:changed');
  }

  deleteTemporaryFilter(): void {
    this.#removeStored(FILTER_TEMP_ID);
  }

  /** Returns false if the filter still exists. */
  async #delete(): Promise<boolean> {
    const { id, local } = this.#model?.attributes ?? {};
    if (!local && !checkConnection(OFFLINE_ALERT)) return false;
    if (!local && id && !(await deleteOnServer(id))) return false;
    this.#removeStored(id);
    return true;
  }

  #removeStored(id: unknown): void {
    const others = getStoredFilters(this.#module).filter((filter) => filter.id !== id);
    storeFilters(this.#module, others);
  }
}

function deleteOnServer(id: string): Promise<boolean> {
  return new Promise((resolve) => {
    const filter = app.data.createBean('Filters', { id });
    filter.destroy({
      wait: true,
      success: () => resolve(true),
      error(_filter, { status }) {
        // It was already deleted elsewhere, so the user doesn't need to see the error.
        if (status === NOT_FOUND) takeFailureText();
        resolve(status === NOT_FOUND);
      },
      complete: () => resolve(false),
    });
  });
}
