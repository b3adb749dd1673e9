import type { EventHandler } from 'backbone';
import { isEqual } from 'lodash-es';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { askEither } from '../../app/utils/ask-either';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { copyAttributes } from '../../framework/records/bean-changes';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Attributes } from '../../framework/records/model';
import { getRecordName } from '../../framework/records/record-names';
import type { Endpoint } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import { Drafts } from '../edit/drafts';
import { LeaveGuard } from '../edit/leave-guard';
import { type ConversionModule, createFromLead, getDependentModules } from './conversion-modules';
import { warnOfConvertedLead } from './convert-lead';
import { LeadConversionNavigationView, type NavigationState } from './lead-conversion-navigation-view';
import { LeadConversionListSwitcherView, type StepDraft } from './lead-conversion-step-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'lead-conversion': typeof LeadConversionView;
  }
}

/** Options that the caller passes when it opens the screen. */
export interface ConversionData {
  leadModel: TarvoBean;
  conversionModules: ConversionModule[];
  /** Runs after the lead was converted and the screen was closed. */
  onConverted?(): void;
  /** Runs when the user leaves the screen after a request without a response: the lead may be converted. */
  refreshLead(): void;
  [member: string]: unknown;
}

interface ConversionOptions extends SwitchContainerOptions {
  data: ConversionData;
}

/** The steps by module, and the current one. */
interface ConversionDraft {
  steps: Map<string, StepDraft | undefined>;
  activeIndex?: number;
  sent: Attributes[];
}

const CONVERTED = 'Converted';

/** Who has converted the lead. The user may have changed something since. */
type Converter = 'user' | 'user before the last changes' | 'colleague';

const WARNINGS: Partial<Record<Converter, string>> = {
  'user before the last changes': 'LBL_MOBILE_LEAD_CONVERTED_BEFORE',
  colleague: 'LBL_LEAD_ALREADY_CONVERTED',
};

/** Converts a lead to records of other modules, step by step, and sends them all in a single request. */
export class LeadConversionView extends SwitchContainerView {
  declare options: ConversionOptions;
  static readonly #drafts = new Drafts<ConversionDraft>();
  override _stringType = 'lead-conversion-container';
  override template = 'lead-conversion-view';
  override className = 'lead-conversion';
  override viewSwitcher: SwitchContainerView['viewSwitcher'] = LeadConversionNavigationView;
  override omitSwitcherForOneView = false;
  override lazyRender = false;
  override lazyLoad = false;
  readonly #leaveGuard = new LeaveGuard(this);
  #isConverting = false;
  /** Requests without a response. The server may have carried out one of them. */
  #sent: Attributes[] = [];
  /** The user has left the screen and discarded the choices. */
  #isGivenUp = false;
  /** The user that the draft belongs to. */
  readonly #userId = app.user.get('id');

  get #modules(): ConversionModule[] {
    return this.options.data.conversionModules;
  }

  get #lead(): TarvoBean {
    return this.options.data.leadModel;
  }

  override initialize(options: ConversionOptions): void {
    super.initialize(options);
    this.#leaveGuard.start();
  }

  protected override _dispose(): void {
    this.#leaveGuard.end();
    if (!this.#isGivenUp) this.#keepDraft();
    else if (this.#sent.length) this.options.data.refreshLead();
    super._dispose();
  }

  // Choices from before the screen was closed, for example because the session expired

  #keepDraft(): void {
    const steps = new Map(this.#steps.map((step) => [step.options.module, step.getDraft()]));
    const draft = { steps, activeIndex: this.activeIndex, sent: this.#sent };
    LeadConversionView.#drafts.keep(this.#userId, String(this.#lead.id), draft);
  }

  #takeDraft(): void {
    const draft = LeadConversionView.#drafts.take(this.#userId, String(this.#lead.id));
    if (!draft) return;
    this.#sent = draft.sent;
    for (const step of this.#steps) {
      const choice = draft.steps.get(step.options.module);
      if (choice) step.enterDraft(choice);
    }
    this.switchView({ index: draft.activeIndex ?? 0 });
  }

  // The steps

  override getViewDefs({ data }: ConversionOptions): ViewDefinition[] {
    return data.conversionModules.map((entry) => {
      const model = createFromLead(entry, data.leadModel);
      return {
        viewId: `list-switcher-${entry.module}`,
        view: LeadConversionListSwitcherView,
        module: entry.module,
        title: app.lang.getModuleName(entry.module),
        shouldCheckOnStart: entry.duplicateCheckOnStart,
        conversionMetadata: entry,
        model,
        collection: createDuplicatesCollection(model),
      };
    });
  }

  get #steps(): LeadConversionListSwitcherView[] {
    return this.getViews().filter((view) => view instanceof LeadConversionListSwitcherView);
  }

  #getSteps(modules: Iterable<string>): LeadConversionListSwitcherView[] {
    const names = [...modules];
    return this.#steps.filter(({ options }) => names.includes(options.module));
  }

  get #activeStep(): LeadConversionListSwitcherView | undefined {
    return this.#steps[this.activeIndex ?? 0];
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    const step = child instanceof LeadConversionListSwitcherView ? child : undefined;
    return {
      ...super.getChildViewEvents(child),
      'selection:change': () => {
        if (step) this.#updateDependentSteps(step);
        this.#updateNavigation();
      },
      'view:show': () => {
        this.#updateNavigation();
        app.controller.updateHeader(this, (header) => {
          header.setTitle(this.#getTitle());
          return undefined;
        });
      },
    };
  }

  /** If a selection is undone, the steps that depend on it have to be repeated. */
  #updateDependentSteps(step: LeadConversionListSwitcherView): void {
    if (step.getSelectedItem()) return;
    for (const dependent of this.#getSteps(getDependentModules(this.#modules, step.options.module))) {
      if (dependent.getSelectedItem()) dependent.startAgain();
    }
  }

  override switchView(options: SwitchOptions): void {
    const step = this.#steps[options.index];
    if (!step) {
      if (this.#canConvert) this.convert();
      return;
    }
    const { dependentModules = {} } = step.options.conversionMetadata;
    const prerequisites = this.#getSteps(Object.keys(dependentModules));
    step.setBlocked(prerequisites.some((each) => !each.getSelectedItem()));
    for (const each of prerequisites) {
      const record = each.getSelectedItem();
      const { fieldMapping } = dependentModules[each.options.module] ?? {};
      if (record) step.follow(record, fieldMapping);
    }
    super.switchView({ ...options, skipLoad: true });
  }

  // Current position

  override onAfterRender(): void {
    super.onAfterRender();
    this.#takeDraft();
    this.#updateNavigation();
  }

  get #missingSteps(): LeadConversionListSwitcherView[] {
    return this.#steps.filter((step) => step.isRequired() && !step.getSelectedItem());
  }

  get #canConvert(): boolean {
    return !this.#missingSteps.length && this.#steps.some((step) => step.getSelectedItem());
  }

  getNavigationState(): NavigationState {
    const index = this.activeIndex ?? 0;
    const [previous, next] = [this.#modules[index - 1], this.#modules[index + 1]];
    const backBtn = { show: Boolean(previous), label: previous && app.lang.getModuleName(previous.module) };
    if (next)
      return {
        backBtn,
        nextBtn: { enabled: true, label: app.lang.getModuleName(next.module), icon: 'leadConversion.next' },
      };
    const missingRecords = this.#missingSteps
      .map(({ options }) => app.lang.getModuleName(options.module))
      .join(', ');
    return {
      backBtn,
      nextBtn: { enabled: this.#canConvert, label: 'LBL_CONVERT', icon: false },
      validationError:
        missingRecords && app.lang.get('LBL_LEAD_CONVERSION_MISSING_REQUIRED', undefined, { missingRecords }),
    };
  }

  #updateNavigation(): void {
    const { viewSwitcher } = this;
    if (viewSwitcher instanceof LeadConversionNavigationView) viewSwitcher.update(this.getNavigationState());
    const progress = `${Math.round((((this.activeIndex ?? 0) + 1) / this.#modules.length) * 100)}%`;
    this.$('.lead-conversion__progress').attr('data-progress', progress).css('--progress', progress);
  }

  #getTitle(): string {
    const step = this.#activeStep ?? this.#steps[0];
    const entry = step?.options.conversionMetadata ?? this.#modules[0];
    if (!entry) return '';
    const name = app.lang.getModuleName(entry.module);
    return entry.required ? name : `${name} (${app.lang.get('LBL_OPTIONAL')})`;
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return { ...config, title: this.#getTitle(), buttons: { cancel: true } };
  }

  // The conversion

  hasUnsavedChanges(): boolean {
    return this.#steps.some((step) => step.hasEnteredRecord);
  }

  discardChanges(): void {
    for (const step of this.#steps) step.hasEnteredRecord = false;
  }

  override onBeforeLeave({ params, callback }: LeaveQuestion): void {
    this.#leaveGuard.answer({
      params,
      callback: (answer) => {
        this.#isGivenUp = !answer?.cancel;
        callback(answer);
      },
    });
  }

  async convert(): Promise<void> {
    if (this.#isConverting) return;
    this.#isConverting = true;
    const isDone = await this.#convert().finally(() => {
      this.#isConverting = false;
      this.#leaveGuard.setBusy(false);
    });
    if (isDone) this.onConversionSuccess();
  }

  async #convert(): Promise<boolean> {
    const action = await askForActivities();
    if (!action) return false;
    this.#leaveGuard.setBusy(true);
    app.syncAlertManager.onSyncStart('update', this.#lead);
    try {
      const request = this.#describeRequest(action);
      const converter = (await this.#findConverter(request)) ?? (await this.#send(request));
      app.syncAlertManager.onSyncSuccess('update', this.#lead, { hasCustomSuccessAlert: true });
      const warning = WARNINGS[converter];
      if (warning) warnOfConvertedLead(warning);
      return converter === 'user';
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      app.syncAlertManager.onSyncSuccess('update', this.#lead, { hasCustomSuccessAlert: true });
      app.error.handleHttpError(error, undefined, { forceAlert: true });
      return false;
    }
  }

  /**
   * A request for a converted lead would create the records twice. Another user may have converted it in the meantime,
   * or this user with a request whose response got lost. Undefined if the lead isn't converted.
   */
  async #findConverter(request: Attributes): Promise<Converter | undefined> {
    const { status, contact_id } = await readFields(this.#lead, ['status', 'contact_id']);
    if (status !== CONVERTED) return undefined;
    const isOwn = this.#sent.length > 0 && (await this.#hasBecome(String(contact_id ?? '')));
    if (!isOwn) return 'colleague';
    return this.#sent.every((each) => isEqual(each, request)) ? 'user' : 'user before the last changes';
  }

  /** Whether the user has chosen this contact for the lead, or created it. */
  async #hasBecome(id: string): Promise<boolean> {
    const chosen = this.#getSteps(['Contacts'])[0]?.getSelectedItem();
    if (id === (chosen?.id ?? '')) return true;
    if (!id) return false;
    try {
      const { created_by } = await readFields({ module: 'Contacts', id }, ['created_by']);
      return created_by === this.#userId;
    } catch (error) {
      // The user may see the contacts that they create.
      if (error instanceof HttpError && error.isOutOfReach) return false;
      throw error;
    }
  }

  #describeRequest(transfer_activities_action: string): Attributes {
    const chosen = this.#steps.flatMap((step) => {
      const record = step.getSelectedItem();
      return record ? [[step.options.module, describeChoice(record)]] : [];
    });
    return copyAttributes({ modules: Object.fromEntries(chosen), transfer_activities_action });
  }

  async #send(request: Attributes): Promise<Converter> {
    const { module, id } = this.#lead;
    const url = app.api.buildURL(module, 'convert', { id });
    const former = this.#sent;
    this.#sent = [...former, request];
    try {
      await app.api.callAsync('create', url, request, { ignoresAnswer: true });
      return 'user';
    } catch (error) {
      const isConflict = error instanceof HttpError && error.isConflict;
      const isRefused = error instanceof HttpError && error.isRefusal && !isConflict;
      if (isRefused) this.#sent = former;
      // If the connection has sent the request twice and only the second answer arrived, the records exist already.
      const converter = isConflict ? await this.#findConverter(request) : undefined;
      if (!converter) throw error;
      return converter;
    }
  }

  onConversionSuccess(): void {
    this.discardChanges();
    const messages = app.lang.get('LBL_LEAD_CONVERSION_SUCCESS', undefined, {
      name: getRecordName(this.#lead),
    });
    app.alert.show('conversion_success', { level: 'success', messages, autoClose: true });
    const { onConverted } = this.options.data;
    app.controller.goBack();
    onConverted?.();
  }
}

/** The user's answer only applies to this attempt. Undefined if the user closes the question: a conversion is final. */
async function askForActivities(): Promise<'move' | 'donothing' | undefined> {
  const wish = app.metadata.getConfig().leadConvActivityOpt;
  if (wish === 'donothing') return 'donothing';
  const answer = await askEither(app.lang.get('LBL_MOVE_RELATED_ACTIVITIES_PROMPT'));
  if (answer === undefined) return undefined;
  return answer && wish === 'move' ? 'move' : 'donothing';
}

async function readFields({ module, id }: Pick<TarvoBean, 'module' | 'id'>, names: string[]) {
  const url = app.api.buildURL(module, undefined, { id }, { fields: names.join() });
  return membersOf(await app.api.callAsync('read', url));
}

/** An existing record is only named. The user hasn't changed it, and the app may know it only in part. */
const describeChoice = (record: TarvoBean) => (record.isNew() ? describeRecord(record) : { id: record.id });

function describeRecord(record: TarvoBean): Attributes {
  return app.data.getEditableFields(record, Object.keys(record.attributes));
}

/** Asks the server for duplicates of the new record with its current values. */
function createDuplicatesCollection(record: TarvoBean): BeanCollection {
  const endpoint: Endpoint = (_method, _collection, _options, callbacks) =>
    app.api.call(
      'create',
      app.api.buildURL(record.module, 'duplicateCheck'),
      describeRecord(record),
      callbacks,
    );
  return app.data.createBeanCollection(record.module).setOption({ endpoint });
}
