import { pick as pickValues } from 'lodash-es';
import { checkConnection } from '../../../../app/utils/connection';
import { getCurrentField } from '../../../../fields/base/current-field';
import { pickSeveral } from '../../../../fields/base/pick-several';
import { MultiAttachmentsField } from '../../../../fields/multi-attachments/multi-attachments-field';
import { app } from '../../../../framework/app';
import type { TarvoBean } from '../../../../framework/records/tarvo-bean';
import { Dialogs } from '../../../../ui/overlays/dialogs';
import { webDialogs } from '../../../../ui/overlays/web-dialogs';
import { attachDocument, findFiles } from './attached-documents';

declare module '../../../../ui/component-registry' {
  interface FieldTypes {
    'email-attachments': typeof EmailAttachmentsField;
  }
}

/** Where the content of a file comes from, if the server already has it. */
const ORIGIN = ['korvel_document_id', 'upload_id', 'file_source'];

/** The attachments of an e-mail: files from the device, or documents from the server. */
export class EmailAttachmentsField extends MultiAttachmentsField {
  hidden = false;

  /** The button for adding files is on the surrounding screen. */
  override updateVisibleActions(): void {
    if (this.actions.addAction) this.actions.addAction.visible = false;
    super.updateVisibleActions();
  }

  override getPlaceholderText(): string {
    return '';
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this.hidden = !this.items.length;
    this.getFieldElement().toggleClass('hide', this.hidden);
  }

  override async addActionClick(): Promise<void> {
    if (!app.metadata.getModule('Documents') || !app.acl.hasAccess('view', 'Documents')) {
      return super.addActionClick();
    }
    const ways = [
      { label: 'LBL_MOBILE_EMAIL_LOCAL_ATTACHMENT', add: () => super.addActionClick() },
      { label: 'LBL_MOBILE_EMAIL_KORVEL_DOCUMENT_ATTACHMENT', add: () => this.#pickDocuments() },
    ];
    // A web view only opens the file chooser shortly after a tap in the page, and the phone's own dialogs aren't part of it.
    await new Dialogs(webDialogs).showActionSheet(
      ways.map(({ label }) => app.lang.get(label)),
      {
        title: app.lang.get('LBL_MOBILE_EMAIL_CHOOSE_ATTACHMENT'),
        onSelectCb: (index) => ways[index]?.add(),
      },
    );
  }

  async #pickDocuments(): Promise<void> {
    if (!checkConnection('multi_attach')) return;
    const selections = this.items.flatMap(({ korvel_document_id: id }) => id ?? []);
    const title = app.lang.get('LBL_ASSIGN', 'Documents', [app.lang.getModuleName('Documents')]);
    await pickSeveral(this, { module: 'Documents', title, selections });
  }

  override enterChosen(records: TarvoBean[]): Promise<void> {
    return this.onDocumentsSelected(records);
  }

  /**
   * Attaches the chosen documents. Removes those that are no longer chosen, and keeps all other files. The documents are
   * in the list at once, so that they are part of everything that the user does while their files are being looked up.
   */
  async onDocumentsSelected(records: TarvoBean[]): Promise<void> {
    if (!records.length) return;
    const { attachments } = this;
    const present = attachments?.models ?? this.entries.map((entry) => app.data.createBean('Notes', entry));
    const documents = records.map((record) => {
      const attached = present.find((attachment) => attachment.get('korvel_document_id') === record.id);
      return attached ?? attachDocument(record);
    });
    const files = present.filter((attachment) => !attachment.get('korvel_document_id'));
    const list = attachments ?? app.data.createBeanCollection('Notes');
    list.reset([...files, ...documents]);
    // Errors are reported to the user.
    await findFiles(list).catch(() => {});
    const field = getCurrentField(this);
    if (attachments) field?.render();
    else field?.model.set({ [this.name]: list.map(({ attributes }) => attributes) });
  }
}

/**
 * Describes a file of an e-mail that is being forwarded. A file belongs to one e-mail, so the server gives the new one
 * a file of its own with the same content.
 */
export function copyAttachment({ id, attributes: file }: TarvoBean): TarvoBean {
  const origin = file.upload_id ? pickValues(file, ORIGIN) : { upload_id: id, file_source: 'Notes' };
  const description = pickValues(file, 'name', 'filename', 'file_mime_type', 'file_size', 'file_ext');
  return app.data.createBean('Notes', { ...description, ...origin, _link: 'attachments' });
}
