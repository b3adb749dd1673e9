import type { EventHandler } from 'backbone';
import { isNil } from 'lodash-es';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import { isFileType } from '../../framework/metadata/field-types';
import type { ViewField } from '../../framework/metadata/metadata-types';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context } from '../../framework/records/context';
import { rememberValues } from '../../framework/records/remembered-values';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { pick } from '../../ui/pick';
import type { TarvoView } from '../../ui/tarvo-view';
import { openForm } from '../actions/dynamic-forms';
import { readWhole } from '../actions/read-whole';
import { EditView } from '../edit/edit-view';
import type { ConversionModule, FieldMapping } from './conversion-modules';
import { DupeCheckListView } from './dupe-check-list-view';
import { FollowedRecords } from './followed-records';

export interface StepOptions extends ContainerViewOptions {
  module: string;
  model: TarvoBean;
  collection: BeanCollection;
  conversionMetadata: ConversionModule;
  /** Searches for duplicates before the step is shown. */
  shouldCheckOnStart?: boolean;
}

/** The state of a step, including the user's choice. */
export interface StepDraft {
  model: TarvoBean;
  records: TarvoBean[];
  chosen: number;
  hasEnteredRecord: boolean;
  followed: FollowedRecords;
}

/** A step of a lead's conversion: the user selects a duplicate, another existing record or a new one. */
export class LeadConversionListSwitcherView extends ContainerView {
  declare options: StepOptions;
  declare model: TarvoBean;
  declare collection: BeanCollection;
  override template = 'lead-conversion-list-switcher';
  override className = 'lead-step scroll';
  inSync = false;
  duplicatesCheckFailed = false;
  /** A record must be selected in another step first. */
  isBlockedByDependentModels = false;
  duplicateListHint = '';
  hasListAccess = false;
  hasCreateAccess = false;
  /** Says what to select first. */
  blockedNotice = '';
  /** The user has filled in the form. The new record is sent with the conversion. */
  hasEnteredRecord = false;
  #check?: Promise<void>;
  #hasBeenShown = false;
  #followed = new FollowedRecords();

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .lead-step__search': this.onSearchClick,
      'click .lead-step__create': this.onCreateClick,
      'click .lead-step__retry': () => this.fetchDuplicates(),
      ...own,
    });
  }

  override initialize(options: StepOptions): void {
    const { module, conversionMetadata } = options;
    super.initialize(options);
    this.hasListAccess = app.acl.hasAccess('list', module);
    this.hasCreateAccess = canCreateModule(module);
    const [parent] = Object.keys(conversionMetadata.dependentModules ?? {});
    if (parent) {
      const names = { module: app.lang.getModuleName(parent) };
      this.blockedNotice = app.lang.get('LBL_MOBILE_CHOOSE_FIRST', undefined, names);
    }
    this.#updateHint();
  }

  override getViewDefs({ module, collection }: StepOptions): ViewDefinition[] {
    return [
      {
        viewId: 'duplicates',
        view: DupeCheckListView,
        context: new Context({ module, collection, skipFetch: true }),
        module,
        subType: 'dupecheck',
        multiselect: false,
        submitAfterSelect: false,
        buttonType: 'radio',
        isPtrEnabled: false,
        isPaginationEnabled: false,
        korvelLogicEnabled: false,
      },
    ];
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'selection:change': () => this.#onSelectionChange(),
      'edit:click': (record: TarvoBean) => this.showCreateView(record),
    };
  }

  get #list(): DupeCheckListView | undefined {
    return this.getViews().find((view) => view instanceof DupeCheckListView);
  }

  // The choice

  getSelectedItem(): TarvoBean | undefined {
    return this.#list?.getSelectedModels()[0];
  }

  isRequired(): boolean {
    return Boolean(this.options.conversionMetadata.required);
  }

  /** Replaces the records to choose from. If there is only one, it is selected. */
  setSelectedItems(records: TarvoBean[] = []): void {
    if (records.length) this.#endCheck();
    this.#list?.clearSelection();
    this.collection.reset(records);
    const [record, ...others] = records;
    if (record && !others.length) this.#list?.toggleItemSelected(record.id ?? record.cid, true);
    else this.#onSelectionChange();
  }

  #onSelectionChange(): void {
    this.#updateHint();
    this.trigger('selection:change', this.getSelectedItem());
  }

  #updateHint(): void {
    const { module } = this.options;
    const chosen = this.getSelectedItem();
    const chosenHint = this.collection.first()?.isNew()
      ? 'LBL_CREATING_NEW_RECORD'
      : 'LBL_SELECTING_EXISTING_RECORD';
    const names = {
      moduleSingular: app.lang.getModuleName(module),
      modulePlural: app.lang.getModuleName(module, { plural: true }),
    };
    const hint = chosen ? chosenHint : 'LBL_SELECT_DUPLICATE_RECORD';
    this.duplicateListHint = app.lang.get(hint, undefined, names);
    this.$('.lead-step__hint').text(this.duplicateListHint);
  }

  /** Undefined until the user has reached the step. */
  getDraft(): StepDraft | undefined {
    if (!this.#hasBeenShown) return undefined;
    const { model, collection, hasEnteredRecord } = this;
    const chosen = this.getSelectedItem();
    const records = [...collection.models];
    const followed = this.#followed;
    return { model, records, chosen: chosen ? records.indexOf(chosen) : -1, hasEnteredRecord, followed };
  }

  /** Restores the state on another screen for the same lead. */
  enterDraft({ model, records, chosen, hasEnteredRecord, followed }: StepDraft): void {
    this.#hasBeenShown = true;
    this.#followed = followed;
    this.hasEnteredRecord = hasEnteredRecord;
    this.model.set(model.clone().attributes);
    const copies = records.map((record) => this.#copy(record));
    this.#list?.clearSelection();
    this.collection.reset(copies);
    this.collection.dataFetched = true;
    const choice = copies[chosen];
    if (choice) this.#list?.toggleItemSelected(choice.id ?? choice.cid, true);
  }

  // Duplicates

  isDuplicatesCheckAvailable(): boolean {
    const { copyData, duplicateCheckRequiredFields = [] } = this.options.conversionMetadata;
    const isKnown = duplicateCheckRequiredFields.every((name) => {
      const value = this.model.get(name);
      return !isNil(value) && value !== '';
    });
    return Boolean(copyData) && !this.#check && !this.collection.dataFetched && this.hasListAccess && isKnown;
  }

  /** Searches for duplicates of the new record. Never rejects: the step shows the error. */
  fetchDuplicates(): Promise<void> {
    if (!this.isDuplicatesCheckAvailable()) return this.#check ?? Promise.resolve();
    this.#setState({ inSync: true, duplicatesCheckFailed: false });
    this.#check = new Promise((resolve) => {
      this.collection.fetch({
        backgroundSync: true,
        success: () => this.#setState({ inSync: false }),
        error: () => this.#setState({ inSync: false, duplicatesCheckFailed: true }),
        complete: () => {
          this.#check = undefined;
          resolve();
        },
      });
    });
    return this.#check;
  }

  /** Stops the search: duplicates that arrive late would replace the user's choice. */
  #endCheck(): void {
    this.collection.abortFetchRequest();
    this.collection.dataFetched = true;
    if (this.inSync) this.#setState({ inSync: false });
  }

  #setState(state: Partial<Pick<this, 'inSync' | 'duplicatesCheckFailed'>>): void {
    // The search may have failed because the session has ended.
    if (this.disposed) return;
    Object.assign(this, state);
    this.#updateHint();
    if (this._rendered) this.render();
  }

  setBlocked(isBlocked: boolean): void {
    if (this.isBlockedByDependentModels === isBlocked) return;
    this.isBlockedByDependentModels = isBlocked;
    if (this._rendered) this.render();
  }

  /**
   * Fills the new record from the one that is selected in another step. What the user has selected or entered here stays.
   * Otherwise the step starts again, because the new values can have other duplicates.
   */
  follow(record: TarvoBean, mapping?: FieldMapping): void {
    if (!this.#followed.follow(record, this.model, mapping)) return;
    const chosen = this.getSelectedItem();
    if (chosen && !chosen.isNew()) this.setSelectedItems([chosen]);
    else if (chosen && this.hasEnteredRecord) this.setSelectedItems([this.#copy(this.model)]);
    else this.startAgain();
  }

  /** Undoes the selection. The duplicates are searched for when the user returns to the step. */
  startAgain(): void {
    this.#endCheck();
    this.setSelectedItems();
    this.collection.dataFetched = false;
  }

  override async loadData(_options?: LoadOptions): Promise<void> {
    if (this.options.shouldCheckOnStart && !this.duplicatesCheckFailed) await this.fetchDuplicates();
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.trigger('view:show', this.getSelectedItem());
    this.#prepareChoice();
  }

  /** If a record is required and there are no duplicates, select the new one. */
  async #prepareChoice(): Promise<void> {
    this.#hasBeenShown = true;
    if (this.duplicatesCheckFailed) return;
    await this.fetchDuplicates();
    if (this.disposed || this.duplicatesCheckFailed || !this.isRequired() || this.collection.length) return;
    const record = this.#copy(this.model);
    if (await this.#canBeMade(record)) this.setSelectedItems([record]);
  }

  /** The module's own edit screen validates more than single fields, but only if it was opened. */
  async #canBeMade(record: TarvoBean): Promise<boolean> {
    const { module } = this.options;
    if (!this.hasCreateAccess) return false;
    if (app.componentRegistry.hasOwnView({ baseType: 'edit', module })) return true;
    const context = new Context({ module, create: true, model: record, collection: this.collection });
    const getDisplayFields = this.#getFormFields;
    const options = { name: EditView, module, context, serverSync: false, isPart: true, getDisplayFields };
    const form = app.view.createView(options);
    const isValid = await new Promise<boolean>((resolve) =>
      record.isValidAsync(form.getFieldsToValidate(), resolve),
    );
    form.dispose();
    return isValid;
  }

  readonly #getFormFields = (fields: ViewField[], conditional: ViewField[] | null): ViewField[] => {
    const { hiddenFields = {} } = this.options.conversionMetadata;
    // The conversion request can't include files. Without this, a chosen picture would be lost.
    const canBeSent = ({ name = '' }: ViewField) => !isFileType(this.model.getFieldDefinition(name)?.type);
    const lock = (field: ViewField) =>
      field.name && field.name in hiddenFields ? { ...field, readonly: true, required: false } : field;
    return (conditional ?? fields).filter(canBeSent).map(lock);
  };

  #copy(record: TarvoBean): TarvoBean {
    return app.data.createBean(this.options.module, record.clone().attributes);
  }

  // Other records

  /** Opens the form for the new record, or for the one that the user created earlier. */
  async showCreateView(record: TarvoBean = this.model): Promise<void> {
    const { module } = this.options;
    const initOptions = {
      serverSync: false,
      isRliRequired: true,
      getDisplayFields: this.#getFormFields,
    };
    const onSaved = (saved: TarvoBean) => {
      this.hasEnteredRecord = true;
      // The form opens with these values again, even if the user selects another record in between.
      this.model.set(saved.clone().attributes);
      this.setSelectedItems([saved]);
    };
    const makeValues = rememberValues({ model: record });
    const openAgain = () => findStep(module)?.showCreateView(makeValues().model);
    const values = { create: true, model: this.#copy(record) };
    await openForm(module, values, { initOptions, onSaved, openAgain });
  }

  onCreateClick(): void {
    if (!this.collection.first()?.isNew()) this.showCreateView();
  }

  async onSearchClick(): Promise<void> {
    const { module } = this.options;
    const title = app.lang.get('LBL_ASSIGN', module, [app.lang.getModuleName(module)]);
    const [record] = (await pick({ module, title, isSearchOpen: true })) ?? [];
    // The list has only some values, such as half of an address. The new records of other steps take them over.
    const whole = record && (await readWhole(record));
    if (whole && !this.disposed) this.setSelectedItems([whole]);
  }
}

/** The step on the screen that is on show. */
function findStep(module: string): LeadConversionListSwitcherView | undefined {
  const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const steps = screen instanceof ContainerView ? screen.getViews() : [];
  return steps
    .filter((step) => step instanceof LeadConversionListSwitcherView)
    .find((step) => step.options.module === module);
}
