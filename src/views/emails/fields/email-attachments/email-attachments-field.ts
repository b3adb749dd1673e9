import { pick as pickValues } from 'lodash-es';
import { MultiAttachmentsField } from '../../../../fields/multi-attachments/multi-attachments-field';
import { app } from '../../../../framework/app';
import type { Attributes } from '../../../../framework/records/model';
import type { TarvoBean } from '../../../../framework/records/tarvo-bean';
import { pick } from '../../../../ui/pick';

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
    await app.dialogs.showActionSheet(
      ways.map(({ label }) => app.lang.get(label)),
      {
        title: app.lang.get('LBL_MOBILE_EMAIL_CHOOSE_ATTACHMENT'),
        onSelectCb: (index) => ways[index]?.add(),
      },
    );
  }

  async #pickDocuments(): Promise<void> {
    const selections = this.items.flatMap(({ korvel_document_id: id }) => id ?? []);
    const title = app.lang.get('LBL_ASSIGN', 'Documents', [app.lang.getModuleName('Documents')]);
    const records = await pick({ module: 'Documents', title, multiselect: true, selections });
    if (records && !this.disposed) await this.onDocumentsSelected(records);
  }

  /** Attaches the chosen documents. Removes those that are no longer chosen, and keeps all other files. */
  async onDocumentsSelected(records: TarvoBean[]): Promise<void> {
    if (!records.length) return;
    const present: Attributes[] = this.attachments?.map(({ attributes }) => attributes) ?? this.entries;
    const documents = await Promise.all(
      records.map(async (record) => {
        const attached = present.find(({ korvel_document_id: id }) => id === record.id);
        return attached ?? describeDocument(record);
      }),
    );
    const files = present.filter(({ korvel_document_id: id }) => !id);
    const attachments = [...files, ...documents.filter((document) => document !== undefined)];
    if (this.attachments) this.attachments.reset(attachments.map((each) => this.#toRecord(each)));
    else this.model.set(this.name, attachments);
  }

  /** An existing attachment keeps its record. */
  #toRecord(attributes: Attributes): TarvoBean {
    const present = this.attachments?.find((record) => record.attributes === attributes);
    return present ?? app.data.createBean('Notes', attributes);
  }
}

/** Converts a document's file to an attachment. Undefined if it can't be loaded. */
async function describeDocument(record: TarvoBean): Promise<Attributes | undefined> {
  const isRead = await record.fetchAsync({ params: { skipOfflineRead: true } }).then(
    () => true,
    () => false,
  );
  if (!isRead) return undefined;
  const { attributes: document } = record;
  return {
    _link: 'attachments',
    korvel_document_id: record.id,
    upload_id: document.document_revision_id,
    name: document.filename,
    filename: document.filename,
    file_mime_type: document.latest_revision_file_mime_type,
    file_size: Number.parseInt(String(document.latest_revision_file_size), 10),
    file_ext: document.latest_revision_file_ext,
    file_source: 'DocumentRevisions',
  };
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
