import { app } from '../../framework/app';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import { membersOf } from '../../framework/utils/members';
import { HeaderEditView } from '../../ui/header/header-edit-view';
import type { HeaderOptions } from '../../ui/header/header-view';
import type { RecordAction } from '../../ui/record-actions/record-action';

/** A decision that the user can make in a business process. */
interface CaseAction {
  name: string;
  label: string;
  onSelected(): unknown;
}

/** The header of the screen that edits the record of a business process. Its buttons are the decisions. */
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

  /** The context gets the record only after it is loaded. */
  #follow(record?: TarvoBean): void {
    if (this.model) this.stopListening(this.model);
    this.model = record;
    super.bindDataChange();
    if (record) this.onModelRead();
  }

  /** A single decision is on the save button. With several, the menu beside it shows them all. */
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
