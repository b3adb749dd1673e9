import type { EventHandler } from 'backbone';
import { isEqual, isMatch, isNil, map } from 'lodash-es';
import { canCreateModule } from '../../framework/access/record-abilities';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import { isFileType } from '../../framework/metadata/field-types';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { BeanCollection } from '../../framework/records/bean-collection';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { coverWhile } from '../../ui/areas/load-patiently';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { pick } from '../../ui/pick';
import type { TarvoView } from '../../ui/tarvo-view';
import { openForm } from '../actions/dynamic-forms';
import { readWhole } from '../actions/read-whole';
import type { Opening } from '../drafts/drafts';
import { EditView } from '../edit/edit-view';
import { TakenValues } from '../edit/taken-values';
import type { ConversionModule } from './conversion-modules';
import type { ConversionPlan } from './conversion-plan';
import { DupeCheckListView } from './dupe-check-list-view';

export interface StepOptions extends ContainerViewOptions {
  module: string;
  model: TarvoBean;
  collection: BeanCollection;
  conversionMetadata: ConversionModule;
  /** Has what this step shows and changes. */
  plan: ConversionPlan;
  /** Searches for duplicates before the step is shown. */
  shouldCheckOnStart?: boolean;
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
  #check?: Promise<void>;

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
      'selection:change': ([record]: TarvoBean[]) => {
        const { plan, module } = this.options;
        plan.choose(module, record && this.collection.indexOf(record));
        this.#announceChoice();
      },
      'edit:click': (record: TarvoBean) => this.showCreateView(record),
    };
  }

  get #list(): DupeCheckListView | undefined {
    return this.getViews().find((view) => view instanceof DupeCheckListView);
  }

  // The choice

  getSelectedItem(): TarvoBean | undefined {
    return this.options.plan.getChosen(this.options.module);
  }

  isRequired(): boolean {
    return Boolean(this.options.conversionMetadata.required);
  }

  /** Replaces the records to choose from. If there is only one, it is selected. A new one has been filled in by the user. */
  async setSelectedItems(records: TarvoBean[] = []): Promise<void> {
    const { plan, module } = this.options;
    const [record, ...others] = records;
    const isChosen = record && !others.length;
    const account = isChosen && record.isNew() ? plan.enter(module, record) : undefined;
    if (!isChosen) plan.offer(module, map(records, 'attributes'));
    else if (record.id) plan.take(module, record.attributes);
    this.showPlan();
    this.#announceChoice();
    // The form of the new record only knows the name of its account.
    const whole = account && (await coverWhile(readWhole(account)));
    if (!whole || this.disposed) return;
    plan.take(whole.module, whole.attributes);
    this.#announceChoice();
  }

  #announceChoice(): void {
    this.#updateHint();
    this.trigger('selection:change', this.getSelectedItem());
  }

  /** Shows what the plan has for this step. Duplicates that arrive late, or of a former new record, don't replace it. */
  showPlan(): void {
    const { plan, module } = this.options;
    const isSearching = this.inSync && plan.isDue(module) && this.#isUpToDate;
    if (!isSearching) this.collection.abortFetchRequest();
    this.model = plan.getNewRecord(module);
    const records = plan.getOffers(module);
    const chosen = records[plan.getChoice(module) ?? -1];
    this.#list?.clearSelection();
    this.collection.reset(records);
    if (chosen) this.#list?.toggleItemSelected(chosen.id ?? chosen.cid, true, true);
    this.#setState({ isBlockedByDependentModels: plan.isBlocked(module), inSync: isSearching });
    this.#updateHint();
  }

  #updateHint(): void {
    const { module } = this.options;
    const chosen = this.getSelectedItem();
    const names = {
      moduleSingular: app.lang.getModuleName(module),
      modulePlural: app.lang.getModuleName(module, { plural: true }),
    };
    const chosenHint = chosen?.isNew() ? 'LBL_CREATING_NEW_RECORD' : 'LBL_SELECTING_EXISTING_RECORD';
    const hint = chosen ? chosenHint : 'LBL_SELECT_DUPLICATE_RECORD';
    this.duplicateListHint = app.lang.get(hint, undefined, names);
    this.$('.lead-step__hint').text(this.duplicateListHint);
  }

  // Duplicates

  isDuplicatesCheckAvailable(): boolean {
    const { conversionMetadata, plan, module } = this.options;
    const { copyData, duplicateCheckRequiredFields = [] } = conversionMetadata;
    const isKnown = duplicateCheckRequiredFields.every((name) => {
      const value = this.model.get(name);
      return !isNil(value) && value !== '';
    });
    return Boolean(copyData) && !this.#check && plan.isDue(module) && this.hasListAccess && isKnown;
  }

  /** Another step may have changed the new record since this one was shown. */
  get #isUpToDate(): boolean {
    const { plan, module } = this.options;
    return isEqual(plan.getNewRecord(module).attributes, this.model.attributes);
  }

  /** Searches for duplicates of the new record. Never rejects: the step shows the error. */
  fetchDuplicates(): Promise<void> {
    if (!this.isDuplicatesCheckAvailable()) return this.#check ?? Promise.resolve();
    this.#setState({ inSync: true, duplicatesCheckFailed: false });
    this.#check = new Promise((resolve) => {
      this.collection.fetch({
        backgroundSync: true,
        success: ({ models }) => {
          const { plan, module } = this.options;
          if (this.#isUpToDate) plan.offer(module, map(models, 'attributes'));
          this.#setState({ inSync: false });
        },
        error: () => this.#setState({ inSync: false, duplicatesCheckFailed: true }),
        complete: () => {
          this.#check = undefined;
          resolve();
        },
      });
    });
    return this.#check;
  }

  #setState(
    state: Partial<Pick<this, 'inSync' | 'duplicatesCheckFailed' | 'isBlockedByDependentModels'>>,
  ): void {
    // The search may have failed because the session has ended.
    if (this.disposed || isMatch(this, state)) return;
    Object.assign(this, state);
    this.#updateHint();
    if (this._rendered) this.render();
  }

  /** The search goes on while the user is on another step, or in a form. */
  override abortActiveRequests(): boolean {
    return false;
  }

  protected override _dispose(): void {
    this.collection.abortFetchRequest();
    super._dispose();
  }

  override async loadData(_options?: LoadOptions): Promise<void> {
    if (this.options.shouldCheckOnStart && !this.duplicatesCheckFailed) await this.fetchDuplicates();
  }

  override onAfterShow(): void {
    super.onAfterShow();
    this.trigger('view:show', this.getSelectedItem());
    this.prepareChoice();
  }

  /** Offers what there is to choose from. If a record is required and there are no duplicates, selects the new one. */
  async prepareChoice(): Promise<void> {
    this.showPlan();
    if (this.duplicatesCheckFailed) return;
    await this.fetchDuplicates();
    // Without the answer, the new record could be a duplicate.
    if (this.disposed || this.isDuplicatesCheckAvailable()) return;
    const isOpen = () => !this.disposed && !this.duplicatesCheckFailed && !this.collection.length;
    if (!this.isRequired() || !isOpen() || !(await this.#canBeMade(this.model)) || !isOpen()) return;
    this.options.plan.propose(this.options.module);
    this.showPlan();
    this.#announceChoice();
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

  // Other records

  /** Opens the form for the new record, or for the one that the user created earlier. */
  async showCreateView(record: TarvoBean = this.model, former?: Opening): Promise<void> {
    const { module, plan } = this.options;
    const initOptions = {
      serverSync: false,
      isRliRequired: true,
      getDisplayFields: this.#getFormFields,
    };
    const opening = former ?? { module, conversion: plan.lead.id };
    // The form changes the record that it gets.
    const model = app.data.createBean(module, copyAttributes(record.attributes));
    TakenValues.of(model).enterDraft(TakenValues.of(record).getDraft());
    const onSaved = (saved: TarvoBean) => {
      TakenValues.of(saved).enterDraft(TakenValues.of(model).getDraft());
      this.setSelectedItems([saved]);
    };
    await openForm(module, { create: true, model }, { initOptions, onSaved, opening });
  }

  onCreateClick(): void {
    if (!this.collection.first()?.isNew()) this.showCreateView();
  }

  async onSearchClick(): Promise<void> {
    const { module } = this.options;
    const title = app.lang.get('LBL_ASSIGN', module, [app.lang.getModuleName(module)]);
    const [record] = (await pick({ module, title, isSearchOpen: true })) ?? [];
    // The list has only some values, such as half of an address. The new records of other steps take them over. Until then, the
    // lead must not be converted.
    const whole = record && (await coverWhile(readWhole(record)));
    if (whole && !this.disposed) this.setSelectedItems([whole]);
  }
}

/** Opens the form of a step on the screen that is on show, where the user was filling it in. */
export async function openStepForm(opening: Opening): Promise<void> {
  const screen = app.controller.layoutManager.getRecordLayout()?.getMainView();
  const steps = screen instanceof ContainerView ? screen.getViews() : [];
  const step = steps
    .filter((each) => each instanceof LeadConversionListSwitcherView)
    .find(({ options }) => options.module === opening.module);
  await step?.showCreateView(undefined, opening);
}
