import type { EventHandler } from 'backbone';
import { findRefusedModule } from '../../app/errors/refused-values';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { askEither } from '../../app/utils/ask-either';
import { checkConnection } from '../../app/utils/connection';
import { nameInSentence } from '../../app/utils/names-in-sentences';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { BeanCollection } from '../../framework/records/bean-collection';
import type { Endpoint } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { exclusive } from '../../framework/utils/exclusive';
import { type SwitchContainerOptions, SwitchContainerView } from '../../ui/container/switch-container-view';
import type { SwitchOptions } from '../../ui/container/switcher';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { TarvoView } from '../../ui/tarvo-view';
import type { DraftPlace } from '../drafts/drafts';
import { LeaveGuard } from '../drafts/leave-guard';
import { ConversionDraft } from './conversion-draft';
import type { ConversionModule } from './conversion-modules';
import { ConversionPlan, describeNewRecord } from './conversion-plan';
import { type ActivitiesWish, CONVERTED, ConversionRun } from './conversion-run';
import { endConversion } from './convert-lead';
import { LeadConversionNavigationView, type NavigationState } from './lead-conversion-navigation-view';
import { LeadConversionListSwitcherView } from './lead-conversion-step-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'lead-conversion': typeof LeadConversionView;
  }
}

/** Options that the caller passes when it opens the screen. */
export interface ConversionData {
  leadModel: TarvoBean;
  conversionModules: ConversionModule[];
  /** Runs when the user leaves the screen and the lead is converted, or may be. */
  showLead(lead: TarvoBean): void;
  place: DraftPlace;
  [member: string]: unknown;
}

interface ConversionOptions extends SwitchContainerOptions {
  data: ConversionData;
}

/** Converts a lead to records of other modules, step by step, and sends them all in a single request. */
export class LeadConversionView extends SwitchContainerView {
  declare options: ConversionOptions;
  override _stringType = 'lead-conversion-container';
  override template = 'lead-conversion-view';
  override className = 'lead-conversion';
  override viewSwitcher: SwitchContainerView['viewSwitcher'] = LeadConversionNavigationView;
  override omitSwitcherForOneView = false;
  override lazyRender = false;
  override lazyLoad = false;
  readonly takesNoText = true;
  readonly #leaveGuard = new LeaveGuard(this);
  /** What the conversion will do. The steps show and change it. */
  plan!: ConversionPlan;
  #draft!: ConversionDraft;
  /** The lead is converted, or the user has discarded the choices. */
  #isSettled = false;

  override initialize(options: ConversionOptions): void {
    const { leadModel, conversionModules } = options.data;
    this.#draft = new ConversionDraft(String(leadModel.id));
    this.plan = new ConversionPlan(conversionModules, leadModel, this.#draft.take(conversionModules));
    this.activeIndex = this.plan.currentIndex;
    super.initialize(options);
    this.#leaveGuard.start();
  }

  protected override _dispose(): void {
    const { leadModel, showLead } = this.options.data;
    this.#leaveGuard.end();
    // A request without a response may have converted it.
    const isOutdated = leadModel.get('status') === CONVERTED || this.plan.sent.length > 0;
    if (this.#isSettled && isOutdated) showLead(leadModel);
    super._dispose();
  }

  /** What returns if the phone closes the app. The form of a step returns on top of its conversion. */
  describeDraft(): ReturnType<ConversionDraft['describe']> | undefined {
    const isCovered = !this.el.isConnected;
    return this.hasUnsavedChanges() || isCovered
      ? this.#draft.describe(this.plan, this.options.data.place)
      : undefined;
  }

  // The steps

  override getViewDefs({ data }: ConversionOptions): ViewDefinition[] {
    const { plan } = this;
    return data.conversionModules.map((entry) => ({
      viewId: `list-switcher-${entry.module}`,
      view: LeadConversionListSwitcherView,
      module: entry.module,
      title: app.lang.getModuleName(entry.module),
      shouldCheckOnStart: entry.duplicateCheckOnStart,
      conversionMetadata: entry,
      plan,
      model: plan.getNewRecord(entry.module),
      collection: createDuplicatesCollection(plan, entry.module),
    }));
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'selection:change': () => {
        // The form of another step can have chosen something here.
        if (child !== this.#activeStep) this.#activeStep?.showPlan();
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

  get #activeStep(): LeadConversionListSwitcherView | undefined {
    return this.currentView instanceof LeadConversionListSwitcherView ? this.currentView : undefined;
  }

  /** Only a tap on "Convert", the button after the last step, converts the lead. */
  override onSwitchView(options: SwitchOptions): void {
    if (this.plan.modules[options.index]) super.onSwitchView(options);
    else if (this.plan.canConvert) this.convert();
  }

  override switchView(options: SwitchOptions): void {
    this.plan.currentIndex = options.index;
    super.switchView({ ...options, skipLoad: true });
  }

  // Current position

  override onAfterRender(): void {
    super.onAfterRender();
    this.#updateNavigation();
  }

  getNavigationState(): NavigationState {
    const { modules, currentIndex: index } = this.plan;
    const [previous, next] = [modules[index - 1], modules[index + 1]];
    const backBtn = { show: Boolean(previous), label: previous && app.lang.getModuleName(previous.module) };
    if (next)
      return {
        backBtn,
        nextBtn: { enabled: true, label: app.lang.getModuleName(next.module), icon: 'leadConversion.next' },
      };
    const missing = this.plan.getMissing().map(({ module }) => app.lang.getModuleName(module));
    const missingRecords = missing.join(', ');
    return {
      backBtn,
      nextBtn: { enabled: this.plan.canConvert, label: 'LBL_CONVERT', icon: false },
      validationError:
        missingRecords && app.lang.get('LBL_LEAD_CONVERSION_MISSING_REQUIRED', undefined, { missingRecords }),
    };
  }

  #updateNavigation(): void {
    const { viewSwitcher } = this;
    if (viewSwitcher instanceof LeadConversionNavigationView) viewSwitcher.update(this.getNavigationState());
    const { modules, currentIndex } = this.plan;
    const progress = `${Math.round(((currentIndex + 1) / modules.length) * 100)}%`;
    this.$('.lead-conversion__progress').attr('data-progress', progress).css('--progress', progress);
  }

  #getTitle(): string {
    const entry = this.plan.modules[this.plan.currentIndex];
    if (!entry) return '';
    const name = app.lang.getModuleName(entry.module);
    return entry.required ? name : `${name} (${app.lang.get('LBL_OPTIONAL')})`;
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return { ...config, title: this.#getTitle(), buttons: { cancel: true } };
  }

  // The conversion

  hasUnsavedChanges(): boolean {
    return !this.#isSettled && this.plan.hasBegun;
  }

  discardChanges(): void {
    this.#isSettled = true;
  }

  /** The choices return when the user signs in again. */
  keepChanges(): void {
    this.#draft.keep(this.plan, this.options.data.place);
  }

  override onBeforeLeave(question: LeaveQuestion): void {
    this.#leaveGuard.answer(question);
  }

  /** Closes the screen if the lead is converted, also if a colleague has done it. */
  readonly convert = exclusive(async () => {
    if (!checkConnection()) return;
    const leftOut = this.plan.getLeftOut();
    if (leftOut.length && !(await confirmWithout(leftOut))) return;
    const wish = await askForActivities();
    if (!wish) return;
    this.#leaveGuard.setBusy(true);
    const isDone = await this.#convert(wish).finally(() => this.#leaveGuard.setBusy(false));
    if (isDone) this.onConversionSuccess();
  });

  onConversionSuccess(): void {
    app.controller.goBack();
  }

  async #convert(wish: ActivitiesWish): Promise<boolean> {
    const { leadModel } = this.options.data;
    app.syncAlertManager.onSyncStart('update', leadModel);
    try {
      const converter = await new ConversionRun(this.plan).run(wish);
      if (converter) {
        // The end of the conversion returns what nobody has stored.
        this.keepChanges();
        this.discardChanges();
        await endConversion(leadModel, converter);
      } else {
        // A chosen record may be gone.
        this.#activeStep?.prepareChoice();
        this.#updateNavigation();
      }
      return Boolean(converter);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      app.error.handleHttpError(error, this.#findRefused(error), { forceAlert: true });
      return false;
    } finally {
      app.syncAlertManager.onSyncSuccess('update', leadModel, { hasCustomSuccessAlert: true });
    }
  }

  /** The new record with the field that the server's message names, such as one that has become required. */
  #findRefused(error: HttpError): TarvoBean | undefined {
    const modules = this.plan.modules.map(({ module }) => module);
    const created = modules.filter((module) => this.plan.getChosen(module)?.isNew());
    const refused = findRefusedModule(error, created);
    return refused ? this.plan.getChosen(refused) : undefined;
  }
}

/** With a tap, the user can have deselected what they have entered. */
function confirmWithout(records: TarvoBean[]): Promise<boolean> {
  const names = records.map(
    (record) => `${app.lang.getModuleName(record.module)}: ${nameInSentence(record)}`,
  );
  const question = [app.lang.get('LBL_MOBILE_CONVERT_WITHOUT'), '', ...names].join('\n');
  return app.dialogs.showConfirm(question, { action: app.lang.get('LBL_CONVERT') });
}

/** The user's answer only applies to this attempt. Undefined if the user closes the question: a conversion is final. */
async function askForActivities(): Promise<ActivitiesWish | undefined> {
  const wish = app.metadata.getConfig().leadConvActivityOpt;
  if (wish === 'donothing') return 'donothing';
  const answer = await askEither(app.lang.get('LBL_MOVE_RELATED_ACTIVITIES_PROMPT'));
  if (answer === undefined) return undefined;
  return answer && wish === 'move' ? 'move' : 'donothing';
}

/** Asks the server for duplicates of the new record with its current values. */
function createDuplicatesCollection(plan: ConversionPlan, module: string): BeanCollection {
  const endpoint: Endpoint = (_method, _collection, _options, callbacks) =>
    app.api.call(
      'create',
      app.api.buildURL(module, 'duplicateCheck'),
      describeNewRecord(plan.getNewRecord(module)),
      callbacks,
    );
  return app.data.createBeanCollection(module).setOption({ endpoint });
}
