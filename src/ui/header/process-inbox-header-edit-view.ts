import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import type { RecordAction } from '../record-actions/record-action';
import { HeaderEditView } from './header-edit-view';
import type { HeaderOptions } from './header-view';

/** What the user can decide in a business process. */
interface CaseAction {
  name: string;
  label: string;
  onSelected(): unknown;
}

/** The header of the screen on which the record of a business process is edited: its buttons are the decisions. */
export class ProcessInboxHeaderEditView extends HeaderEditView {
  #caseActions: RecordAction[] = [];

  override initialize(options: HeaderOptions): void {
    super.initialize(options);
    const given = this.context.get('caseActions');
    const caseActions: CaseAction[] = Array.isArray(given) ? given : [];
    this.#caseActions = caseActions.map((action, rank) => {
      const { name, label } = action;
      return { name, label, types: ['edit-menu'], handler: () => action.onSelected(), rank };
    });
    const [main] = this.#caseActions;
    this.setConfig({ title: getTitle(), save: Boolean(main), saveLabel: main && this.getActionLabel(main) });
  }

  override bindDataChange(): void {
    super.bindDataChange();
    this.listenTo(this.context, 'change:recordModel', (_context, record?: TarvoBean) => this.#follow(record));
  }

  /** The context learns of the record when that has been read. */
  #follow(record?: TarvoBean): void {
    if (this.model) this.stopListening(this.model);
    this.model = record;
    super.bindDataChange();
    if (record) this.onModelRead();
  }

  /** One decision has the save button for itself; of several the caret offers all. */
  protected override getMoreActions(): RecordAction[] {
    return this.#caseActions.length > 1 ? this.#caseActions : [];
  }

  override onSaveClick(): void {
    app.alert.dismissAlerts();
    this.#caseActions[0]?.handler?.();
  }
}

function getTitle(): string {
  const module = String(membersOf(app.controller.getScreenContext().data?.record)._module ?? '');
  return app.lang.get('LBL_EDIT', module, [app.lang.getModuleName(module)]);
}
