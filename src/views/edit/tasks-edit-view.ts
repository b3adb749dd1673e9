import type { Attributes } from '../../framework/records/model';
import { EditView } from './edit-view';
import type { SaveStep } from './save-chain';

/** The form of a call or meeting shows the person from whose record it is created as a guest. */
const GUESTS = 'invitees';

/** The edit screen of activities. It always shows the parent record. */
export class TasksEditView extends EditView {
  /** Send the contact with every save. */
  #sendsContact = false;

  override canDisplay(): boolean {
    return true;
  }

  override _getSavingTasks(extraFields: string[]): SaveStep[] {
    const fields = this.#sendsContact ? [...extraFields, 'contact_id'] : extraFields;
    return [{ name: 'origin', run: async () => this.#leaveOrigin() }, ...super._getSavingTasks(fields)];
  }

  /** Whether the user has removed the record from which this one is created, or replaced it. */
  protected hasLeftOrigin(): boolean {
    const id = this.#originId;
    return Boolean(id && this.unsaved?.hasRemoved(id, [GUESTS, 'contact_id', 'parent_id']));
  }

  get #originId(): string | undefined {
    return this.context.get('parentModel')?.id;
  }

  /** A task for a contact without a company is about that contact, and the user can choose another one to talk to. */
  get #hasOtherContact(): boolean {
    const contactId = this.model?.get('contact_id');
    const isFromContact = this.context.get('parentModule') === 'Contacts';
    return isFromContact && Boolean(contactId) && contactId !== this.#originId;
  }

  /** Through the link of a record that the user has removed or replaced, the server would add it again. */
  #leaveOrigin(): undefined {
    const { model } = this;
    const hasLeft = this.hasLeftOrigin() || this.#hasOtherContact;
    if (!this.isCreate || !this.context.has('link') || !hasLeft) return;
    // The form of a meeting only shows the contact as a guest.
    if (model?.getRecords(GUESTS) && model.get('contact_id') === this.#originId) {
      model.set({ contact_id: '', contact_name: '' });
    }
    this.unsaved?.leaveLink();
  }

  /** An activity created from a contact belongs to the contact's company and names the contact. */
  override _populateParentInfo(parent: Attributes, module: string): void {
    if (module !== 'Contacts' || !parent.account_id) {
      this.#setParent({ parent_id: parent.id, parent_type: module, parent_name: parent.name });
      return;
    }
    const contact = { contact_id: parent.id, contact_name: parent.full_name || parent.name };
    if (this.unsaved?.fillIn(contact)) this.#sendsContact = true;
    const { account_id: parent_id, account_name: parent_name } = parent;
    this.#setParent({ parent_id, parent_type: 'Accounts', parent_name });
  }

  #setParent(values: Attributes): void {
    if (this.unsaved?.fillIn(values)) this._sendParentId = true;
  }
}
