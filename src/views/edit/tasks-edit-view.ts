import { app } from '../../framework/app';
import type { Attributes } from '../../framework/records/model';
import { EditView } from './edit-view';
import type { SaveOutcome, SaveRequest } from './save-chain';

/** The edit screen of activities. It always shows the parent record. */
export class TasksEditView extends EditView {
  /** Send the contact with every save. */
  #sendsContact = false;

  override canDisplay(): boolean {
    return true;
  }

  override save(extraFields: string[] = [], request?: SaveRequest): Promise<SaveOutcome> {
    return super.save(this.#sendsContact ? [...extraFields, 'contact_id'] : extraFields, request);
  }

  /** An activity created from a contact belongs to the contact's company and names the contact. */
  override _populateParentInfo(parent: Attributes, module: string): void {
    if (module !== 'Contacts' || !parent.account_id) {
      this.#setParent({ parent_id: parent.id, parent_type: module, parent_name: parent.name });
      return;
    }
    if (this.#mayEdit('contact_name')) {
      this.model?.set({ contact_id: parent.id, contact_name: parent.full_name || parent.name });
      this.#sendsContact = true;
    }
    const { account_id: parent_id, account_name: parent_name } = parent;
    this.#setParent({ parent_id, parent_type: 'Accounts', parent_name });
  }

  #setParent(values: Attributes): void {
    if (!this.#mayEdit('parent_name')) return;
    this.model?.set(values);
    this._sendParentId = true;
  }

  #mayEdit(field: string): boolean {
    return app.acl.hasAccessToModel('edit', this.model, field);
  }
}
