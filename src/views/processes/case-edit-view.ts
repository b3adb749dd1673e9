import type { LeaveQuestion } from '../../app/screens/leave-check';
import { HttpError } from '../../framework/api/http-error';
import { app } from '../../framework/app';
import { toViewField } from '../../framework/components/panel-fields';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { ContainerView } from '../../ui/container/container-view';
import type { ContainerViewOptions, ViewDefinition } from '../../ui/container/view-definition';
import { handOutTexts } from '../drafts/lost-texts';
import { type EditView, getEditForm } from '../edit/edit-view';
import {
  confirmAction,
  createCaseRecord,
  getSuccessText,
  INBOX,
  isWaiting,
  listFormFields,
  type ProcessAction,
  type ProcessCase,
  runAction,
  tellOfTaken,
} from './process-case';

interface CaseEditOptions extends ContainerViewOptions {
  /** Passed by the screen of the process, which opens this one. */
  data?: ContainerViewOptions['data'] & { case?: ProcessCase };
}

/** The form for the record of a process. It is saved with the user's decision on the process. */
export class CaseEditView extends ContainerView {
  declare options: CaseEditOptions;
  declare model: TarvoBean;
  override className = 'process-form';
  #isRunning = false;

  get #case(): ProcessCase | undefined {
    return this.options.data?.case;
  }

  override initialize(options: CaseEditOptions): void {
    const { context, data } = options;
    const actions = data?.case?.actions.map((action) => ({
      ...action,
      onSelected: () => this.runAction(action),
    }));
    context?.set({ caseActions: actions });
    super.initialize(options);
  }

  /** The form sets its own data view. */
  override setChildDataView(): void {}

  override getViewDefs({ data }: CaseEditOptions): ViewDefinition[] {
    const processCase = data?.case;
    if (!processCase) return [];
    const { module, recordId: modelId } = processCase;
    const model = createCaseRecord(processCase);
    // The process needs the record, so it can't be deleted.
    model.hasDeleteAccess = () => false;
    // From now on the header follows the record.
    this.listenToOnce(model, 'sync', () => this.context.set({ recordModel: model }));
    return [
      {
        viewId: 'edit',
        view: app.componentRegistry.getViewClass({ baseType: 'edit', module }),
        module,
        modelId,
        context: new Context({ module, modelId, model }),
        getDisplayFields: chooseFields(processCase),
      },
    ];
  }

  /**
   * The process determines what the user can do with the record. When this screen is opened by its address, open the
   * process first.
   */
  override onAfterShow(): void {
    super.onAfterShow();
    if (this.#case) return;
    const process = app.router.buildRoute(INBOX, this.model.id, String(this.context.get('flowId')));
    setTimeout(() => app.controller.navigate(process));
  }

  // Actions

  override onBeforeLeave(question: LeaveQuestion): void {
    if (this.#isRunning) question.callback({ cancel: true });
    else super.onBeforeLeave(question);
  }

  async runAction(action: ProcessAction): Promise<void> {
    if (this.#isRunning) return;
    this.#isRunning = true;
    const release = app.interruptions.hold();
    await this.#run(action).finally(() => {
      release();
      this.#isRunning = false;
    });
  }

  /** Saves the record's related data. The record's own values are sent with the decision. */
  async #run(action: ProcessAction): Promise<void> {
    const processCase = this.#case;
    const form = getEditForm(this.viewRefs.edit);
    if (!processCase || !form?.model || !(await confirmAction(processCase, action))) return;
    form.skipNavigationAfterSave = true;
    form.model.syncLabels = { finished: { update: getSuccessText(action) } };
    let isOpen = true;
    const isStillDue = async () => {
      try {
        isOpen = await isWaiting(processCase);
      } catch (error) {
        if (!(error instanceof HttpError && error.isForbidden)) throw error;
        isOpen = false;
        tellOfTaken();
      }
      return isOpen;
    };
    const { result } = await form.save([], {
      isStillDue,
      sendInstead: async (values) => {
        try {
          await runAction(processCase, action, values);
        } catch (error) {
          // Somebody else may have decided first, or the server has carried this out.
          const isWaitingStill = error instanceof HttpError && error.status && (await isStillDue());
          if (isWaitingStill) tellOfFailure(form, error);
          throw error;
        }
      },
    });
    if (result !== 'saved') {
      if (isOpen) return;
      handOut(form);
    }
    this.propagateComponentAction({
      name: 'edit:view:save',
      options: {
        model: this.model,
        processFlowId: processCase.flowId,
        processActionName: action.name,
      },
    });
  }
}

/** The line items are saved before the decision. */
function tellOfFailure({ parts, unsaved }: EditView, error: HttpError): void {
  if (error.isConflict) app.error.handleHttpError(error);
  if (!parts?.records || !unsaved?.isHalfSaved) return;
  const messages = app.lang.get('LBL_MOBILE_DECISION_FAILED');
  app.alert.show('zulo_alert', { level: 'info', messages, autoClose: true });
}

/** The process has gone on without what the user has entered. They can copy what they have written. */
function handOut(form: EditView): void {
  app.controller.layoutManager.noteChange({ module: INBOX });
  const [, draft] = form.describeDraft() ?? [];
  form.discardChanges();
  if (draft) handOutTexts(draft);
}

/** Returns a function that chooses the fields of the record's form. */
export const chooseFields =
  (processCase: ProcessCase) =>
  (fields: ViewField[], conditional: ViewField[] | null): ViewField[] =>
    listFormFields(processCase, fields, conditional).map((field) => applyRules(field, processCase));

/** Applies the rules of the process to a field. A read-only field can only be edited if the process requires it. */
export function applyRules(field: ViewField, processCase: ProcessCase): ViewField {
  const { name = '', fields } = field;
  const { required, readonly, reclaim } = processCase;
  const members = fields && { fields: fields.map((member) => applyRules(toViewField(member), processCase)) };
  const isRequired = !reclaim && required.includes(name);
  if (reclaim || readonly.includes(name)) {
    // Nor can the user unlock the field to change line items along with the record.
    return { ...field, ...members, required: isRequired, readonly: true, cascadable: false };
  }
  return { ...field, ...members, ...(isRequired && { required: true, staysRequired: true }) };
}
