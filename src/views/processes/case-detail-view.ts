import type { EventHandler } from 'backbone';
import { takeFailureText } from '../../app/errors/take-failure-text';
import type { HeaderConfig } from '../../app/screens/header-config';
import type { LeaveQuestion } from '../../app/screens/leave-check';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { LoadOptions } from '../../framework/components/load-context';
import type { FieldDefinitions } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { formatNameModel } from '../../framework/utils/names';
import { coverWhile } from '../../ui/areas/load-patiently';
import { ContainerView } from '../../ui/container/container-view';
import type { ViewDefinition } from '../../ui/container/view-definition';
import type { PanelData, PopupActionPanelView } from '../../ui/overlays/popup-action-panel-view';
import type { TarvoView } from '../../ui/tarvo-view';
import { EditView } from '../edit/edit-view';
import { chooseFields } from './case-edit-view';
import {
  confirmAction,
  createCaseRecord,
  getSuccessText,
  hasConnection,
  INBOX,
  type ProcessAction,
  type ProcessCase,
  readCase,
  readFrom,
  runAction,
  tellOfStatus,
  tellOfTaken,
} from './process-case';

/** A business process that waits for the user: its record, and the available decisions. */
export class CaseDetailView extends ContainerView {
  declare model: TarvoBean;
  override className = 'process-screen';
  #case?: ProcessCase;
  #record?: TarvoBean;
  #isRunning = false;
  /** The user has left before the process was loaded. */
  #isCut = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click .zulo_show-edit': () => this.openEditScreen(), ...own });
  }

  override getDataView(): string {
    return 'detail';
  }

  get #title(): string {
    return this.#case ? `${this.#case.process} - ${this.#case.activity}` : '';
  }

  override headerConfig(config: HeaderConfig = {}): HeaderConfig {
    return { ...config, title: this.#title, rightMenu: false, back: true, mainMenu: true };
  }

  // The record and the panel

  /** The screen of the record sets its own data view. */
  override setChildDataView(): void {}

  /** Empty until the server has sent the record of the process. */
  override getViewDefs(): ViewDefinition[] {
    if (!this.#case || !this.#record) return [];
    const { module, recordId: modelId } = this.#case;
    const collection = app.data.createBeanCollection(module);
    const context = new Context({ module, modelId, model: this.#record, collection });
    context.addFields(Object.keys(app.metadata.getViewFields({ module, view: 'edit' })));
    return [
      {
        viewId: 'detail',
        view: app.componentRegistry.getViewClass({ baseType: 'detail', module }),
        module,
        modelId,
        context,
        openEditScreen: (data?: Record<string, unknown>) => this.openEditScreen(data),
      },
      {
        viewId: 'actionPanel',
        view: app.componentRegistry.getViewClass('popup-action-panel'),
        isCollapsible: false,
      },
    ];
  }

  /** An extension can replace the panel with one that has the same methods. */
  get #panel(): PopupActionPanelView | undefined {
    return this.viewRefs.actionPanel as PopupActionPanelView | undefined;
  }

  override getChildViewEvents(child: TarvoView): Record<string, EventHandler> {
    return {
      ...super.getChildViewEvents(child),
      'popup:actions:click': (action: ProcessAction) => this.runAction(action),
    };
  }

  // Loading

  override async loadData(options: LoadOptions = {}): Promise<unknown> {
    this.#isCut = false;
    const processCase = await this.#loadCase(options);
    return processCase && this.#show(processCase, options);
  }

  /** Loads what the process is waiting for. Leaves the screen if it isn't waiting for the user. */
  async #loadCase({ backgroundSync }: LoadOptions): Promise<ProcessCase | undefined> {
    const { modelId = '', flowId } = this.context.attributes;
    const endpoint = readFrom('case', modelId, String(flowId));
    if (!this.#case && !hasConnection()) {
      // This screen is still opening.
      setTimeout(() => app.controller.goUp());
      return undefined;
    }
    try {
      // Whoever opens the process or its form learns each time why that fails.
      await this.model.fetchAsync({ view: 'detail', backgroundSync, endpoint, forceAlert: !backgroundSync });
    } catch (error) {
      // Keep visible content unless somebody else has taken over, and ignore the error if the user has left.
      const isLost = error instanceof HttpError && (!this.#case || app.error.isAccessError(error));
      if (!isLost || this.disposed || this.#isRunning) return undefined;
      if (this.#case && error.isForbidden) tellOfTaken();
      leave();
      return undefined;
    }
    const processCase = readCase(this.model.get('case'));
    const { status, module } = processCase;
    const canSeeRecord = app.metadata.getModule(module) && app.acl.hasAccess('view', module);
    if (status === 'FORM' && canSeeRecord) return processCase;
    // The user has just decided, and leaves the screen as soon as the server has answered.
    if (this.#isRunning) return undefined;
    if (status === 'FORM') app.error.handleRenderError({ module, name: INBOX }, 'view_render_denied');
    else tellOfStatus(status, { inboxId: modelId, flowId: String(flowId) });
    leave();
    return undefined;
  }

  /** After a failed decision: the process may have continued elsewhere, or the server has carried out an earlier attempt. */
  async #loadAgain(failure: HttpError, action: ProcessAction): Promise<void> {
    const options = { backgroundSync: true };
    const processCase = await this.#loadCase(options);
    if (!processCase) return;
    const isClaimed = action.name === 'Claim' && !processCase.actions.some(({ name }) => name === 'Claim');
    if (isClaimed) {
      takeFailureText();
      const messages = getSuccessText(action);
      app.alert.show('zulo_alert', { level: 'success', messages, autoClose: true });
    } else if (failure.isConflict) app.error.handleHttpError(failure);
    await this.#show(processCase, options);
  }

  async #show(processCase: ProcessCase, options: LoadOptions): Promise<unknown> {
    const { module } = processCase;
    const area = await app.areas.loadViewForUser({ baseType: 'detail', module });
    if (!area || this.disposed) return undefined;
    this.#case = processCase;
    this.#record ??= this.#createRecord(processCase);
    if (!this.getViews().length) {
      this.initViewDefs(this.options);
      this.render();
      this.onAfterShow();
    }
    this.#panel?.setData(describeCase(processCase));
    app.controller.updateHeader(this, (header) => {
      header.setTitle(this.#title);
      return undefined;
    });
    return this._loadView(this.viewRefs.detail, { ...options, forceFetch: true });
  }

  #createRecord(processCase: ProcessCase): TarvoBean {
    const record = createCaseRecord(processCase);
    this.listenToOnce(record, 'sync', () => {
      const isNameMissing = record.getFieldDefinition('full_name') && !record.get('full_name');
      if (isNameMissing) record.set('full_name', formatNameModel(record.module, record.attributes));
      this.#panel?.toggleVisible(true);
    });
    return record;
  }

  /** Aborts the request when the user leaves the screen. A late response must not open yet another screen. */
  override abortActiveRequests(): boolean {
    this.#isCut = !this.#case && Boolean(this.model.getFetchRequest());
    this.model.abortFetchRequest();
    return super.abortActiveRequests();
  }

  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#isCut) this.loadData();
  }

  // Actions

  /** Keeps the user on the screen while an action runs, because its result determines the next screen. */
  override onBeforeLeave(question: LeaveQuestion): void {
    if (this.#isRunning) question.callback({ cancel: true });
    else super.onBeforeLeave(question);
  }

  /**
   * Runs an action after the user confirms. The record must have all values that the step needs before the process
   * can continue.
   */
  async runAction(action: ProcessAction): Promise<void> {
    const processCase = this.#case;
    if (!processCase || this.#isRunning) return;
    this.#isRunning = true;
    const release = app.interruptions.hold();
    const goOn = await this.#run(processCase, action).finally(() => {
      release();
      this.#isRunning = false;
    });
    goOn?.();
  }

  /** Returns what to do after the action, if anything. */
  async #run(processCase: ProcessCase, action: ProcessAction): Promise<(() => unknown) | undefined> {
    if (action.name !== 'Claim' && !(await this.#isRecordComplete(processCase))) {
      return (await askToEdit(processCase, action)) ? () => this.openEditScreen() : undefined;
    }
    if (!(await confirmAction(processCase, action))) return undefined;
    try {
      await runAction(processCase, action);
    } catch (error) {
      if (!(error instanceof HttpError)) throw error;
      return error.status ? () => this.#loadAgain(error, action) : undefined;
    }
    return () => this.#goOn(processCase, action);
  }

  #goOn({ flowId }: ProcessCase, { name }: ProcessAction): void {
    const isClaimed = name === 'Claim';
    this.propagateComponentAction({
      name: 'edit:view:save',
      options: {
        model: this.model,
        processFlowId: flowId,
        processActionName: name,
        skipNavigation: isClaimed,
      },
    });
    if (isClaimed) this.loadData();
  }

  #isRecordComplete(processCase: ProcessCase): Promise<boolean> {
    const record = this.#record;
    return new Promise((resolve) => {
      if (record) record.isValidAsync(getFieldsToCheck(processCase, record), resolve);
      else resolve(false);
    });
  }

  /** Opens the form for the record within the process, unless somebody else has decided meanwhile. */
  async openEditScreen(data?: Record<string, unknown>): Promise<void> {
    if (!this.#case || !hasConnection()) return;
    const processCase = await coverWhile(this.#loadCase({}));
    if (!processCase) return;
    const { module, recordId: id, flowId } = processCase;
    if (!(await app.areas.loadViewForUser({ baseType: 'edit', module }))) return;
    app.controller.navigate(`${app.router.buildRoute(INBOX, this.model.id, flowId)}/edit`, {
      data: { ...data, case: processCase, record: { id, _module: module } },
    });
  }
}

/** The record has to be as complete as its form in the process would demand. */
function getFieldsToCheck(processCase: ProcessCase, record: TarvoBean): FieldDefinitions {
  const { module, recordId: modelId } = processCase;
  // The rules of a form can change the values.
  const model = createCaseRecord(processCase).set(record.attributes);
  const context = new Context({ module, modelId, model });
  const getDisplayFields = chooseFields(processCase);
  const options = { name: EditView, module, context, serverSync: false, isPart: true, getDisplayFields };
  const form = app.view.createView(options);
  const fields = form.getFieldsToValidate();
  form.dispose();
  return fields;
}

/** The list may still show a process that no longer waits for the user. */
function leave(): void {
  app.controller.layoutManager.noteChange({ module: INBOX });
  app.controller.goUp();
}

function describeCase({ process, activity, dueDate, isOverdue, actions }: ProcessCase): PanelData {
  const label = isOverdue
    ? app.lang.get('LBL_ZULO_LABEL_OVERDUE', INBOX)
    : app.lang.get('LBL_ZULO_LABEL_DUEDATE');
  const due = dueDate ? [{ text: `${label} ${formatTime(dueDate)}`, isError: isOverdue }] : [];
  return {
    title: process,
    content: [{ text: activity }, ...due],
    actions: actions.map((each) => ({ ...each })),
  };
}

/** Formats a time. The server sends either a timestamp or a text in the user's format. */
function formatTime(text: string): string {
  return /^\d{4}-\d\d-\d\dT/.test(text) ? app.date(text).formatUser() : text;
}

function askToEdit({ module }: ProcessCase, { label: actionLabel }: ProcessAction): Promise<boolean> {
  const moduleName = app.lang.getModuleName(module);
  return app.dialogs.showConfirm(app.lang.get('ERR_PA_RECORD_INVALID', INBOX, { moduleName, actionLabel }));
}
