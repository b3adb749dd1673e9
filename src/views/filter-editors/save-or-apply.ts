import { pick } from 'lodash-es';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { TarvoView } from '../../ui/tarvo-view';
import { LeaveGuard } from '../drafts/leave-guard';
import { dismissValueAlerts, revealFirstError } from '../edit/field-errors';
import { NAME, offerName } from '../edit/offer-name';
import { FiltersManager, type FilterToSave, type SaveResult } from '../filters/filters-manager';
import { FILTER_TEMP_ID, isTemporaryFilterId, type SavedFilter } from '../filters/saved-filter';

/** Attributes of the edited filter. */
export const FIELD_PERMANENT = 'is_filter_permanent';
const FIELD_ON_SERVER = '_filterSyncToServer';

/** The switch at the top of every filter editor. On: the filter is saved under a name. Off: it is applied once. */
export const permanentField: ViewField = { name: FIELD_PERMANENT, label: 'LBL_FILTER_SAVE', type: 'bool' };

/** Determines whether the filter is stored on the server, so that the user's other devices can load it. */
export const serverField: ViewField = {
  name: FIELD_ON_SERVER,
  label: 'LBL_FILTER_SYNC_TO_SERVER',
  type: 'bool',
};

/** The screen on which the user edits a filter. */
export interface FilterForm extends TarvoView {
  model?: TarvoBean;
  /** The user's input, without the id. */
  describeFilter(): FilterToSave;
  /** Checks the values of the conditions, and marks those that aren't valid. */
  areConditionsValid?(): Promise<boolean>;
  /** Runs when the screen opens and when the user switches between saving and applying. */
  onModeShown?(isPermanent: boolean): void;
}

/** The attributes of the edited filter. The server only gets those that the user changes. */
export function describeEdited(filter: Partial<SavedFilter>, module: string) {
  const { id, filter_definition, filter_template = filter_definition } = filter;
  return {
    ...pick(filter, ['id', 'name', 'local', 'custom', 'date_modified']),
    module,
    filter_definition,
    filter_template,
    is_filter_permanent: Boolean(id) && !isTemporaryFilterId(id),
  };
}

/**
 * The common logic of all filter editors. A filter is either saved under its name, or applied until the user selects
 * another one. A filter that is stored on the server stays there.
 */
export class SaveOrApply {
  readonly #form: FilterForm;
  readonly #record: TarvoBean;
  readonly #manager: FiltersManager;
  readonly #isServers: boolean;
  /** The editor stays open while the filter is being saved, because the server may reject it. */
  readonly leaveGuard: LeaveGuard;
  #isSaving = false;

  constructor(form: FilterForm, record: TarvoBean, module: string) {
    this.#form = form;
    this.#record = record;
    this.#manager = new FiltersManager(record, module);
    this.leaveGuard = new LeaveGuard({
      el: form.el,
      hasUnsavedChanges: () => false,
      discardChanges: () => {},
    });
    this.#isServers = this.#isPermanent && !record.get('local');
    record.set({ [FIELD_ON_SERVER]: this.#isServers });
    form.listenTo(record, `change:${FIELD_PERMANENT}`, () => this.show());
    form.on('view:after:render', () => this.show());
    form.on('view:detach', dismissValueAlerts);
    let isNamed = this.#isPermanent;
    form.$el.on('input', NAME, () => {
      isNamed = true;
    });
    offerName(form, () => !isNamed);
  }

  get #isPermanent(): boolean {
    return Boolean(this.#record.get(FIELD_PERMANENT));
  }

  /** Shows the fields for the current mode, and names the header's button after what it does. */
  show(): void {
    const isPermanent = this.#isPermanent;
    if (!isPermanent) this.#record.set({ [FIELD_ON_SERVER]: false });
    this.#enable(FIELD_PERMANENT, !this.#isServers);
    this.#enable('name', isPermanent);
    this.#enable(FIELD_ON_SERVER, isPermanent && !this.#isServers);
    app.controller.updateHeader(this.#form, (header) => {
      header.setSaveBtnLabel(isPermanent ? 'LBL_SAVE_BUTTON_LABEL' : 'LBL_APPLY_BUTTON_LABEL');
      return undefined;
    });
    this.#form.onModeShown?.(isPermanent);
  }

  #enable(name: string, isEnabled: boolean): void {
    this.#form.getField(name)?.setDisabled(!isEnabled);
  }

  /** Saves or applies the filter and closes the editor. After an error, the editor stays open. */
  async finish(): Promise<void> {
    if (this.#isSaving) return;
    this.#isSaving = true;
    this.leaveGuard.setBusy(true);
    app.syncAlertManager.showOverlay();
    const filter = this.#form.describeFilter();
    const { filterId, error } = (await this.#isValid()) ? await this.#save(filter) : {};
    app.syncAlertManager.hideOverlay();
    this.leaveGuard.setBusy(false);
    this.#isSaving = false;
    if (typeof error === 'function') error();
    if (!filterId || this.#form.disposed) return;
    app.controller.goBack();
    app.trigger('app:filters:changed', this.#isUseful(filter) ? filterId : undefined);
  }

  async #isValid(): Promise<boolean> {
    const fields = this.#form.displayFields.map(({ name = '', ...field }) =>
      Object.assign({ name }, this.#record.getFieldDefinition(name), field),
    );
    const isFormValid = await this.#record.doValidateAsync(fields);
    const areConditionsValid = (await this.#form.areConditionsValid?.()) ?? true;
    if (isFormValid && areConditionsValid) return true;
    showInvalid();
    revealFirstError(this.#form.el);
    return false;
  }

  #save(filter: FilterToSave): Promise<SaveResult> {
    const { id } = this.#record;
    const savedId = isTemporaryFilterId(id) ? undefined : id;
    const filterDef = { ...filter, id: this.#isPermanent ? savedId : FILTER_TEMP_ID };
    const isForServer = Boolean(this.#record.get(FIELD_ON_SERVER));
    return new Promise((callback) => {
      if (isForServer) this.#manager.remoteSave({ filterDef, callback });
      else this.#manager.localSave({ filterDef, callback });
    });
  }

  /** A filter without conditions is only saved for later. It is only selected if it replaces the applied filter. */
  #isUseful({ filter_template }: FilterToSave): boolean {
    const replacesApplied = !this.#isPermanent && isTemporaryFilterId(this.#record.id);
    return !filter_template || filter_template.length > 0 || replacesApplied;
  }

  delete(): void {
    this.#manager.deleteCurrentFilter();
  }
}

function showInvalid(): void {
  const messages = app.lang.get('ERR_MOBILE_VALIDATION', 'Filters');
  app.alert.show('validation_error', { level: 'error', messages, autoClose: true });
}
