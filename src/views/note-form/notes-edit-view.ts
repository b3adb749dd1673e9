import { union } from 'lodash-es';
import { isOnline } from '../../app/utils/connection';
import { LostFile } from '../../app/utils/prepare-attachment';
import { FileField } from '../../fields/file/file-field';
import { MultiAttachmentsField } from '../../fields/multi-attachments/multi-attachments-field';
import { app } from '../../framework/app';
import type { FieldDefinitions, ViewField } from '../../framework/metadata/metadata-types';
import {
  getMultiAttachmentFields,
  type MultiAttachmentField,
} from '../../framework/records/documents/multi-attachments';
import { FROM_SERVER } from '../../framework/records/model';
import type { SaveOptions } from '../../framework/records/sync-options';
import type { TarvoBean } from '../../framework/records/tarvo-bean';
import type { EditViewOptions } from '../edit/edit-view';
import type { SaveStep, SaveStop } from '../edit/save-chain';
import { TasksEditView } from '../edit/tasks-edit-view';
import { AttachmentFiles } from './attachment-files';

/** The file field of a note that can have only one file. */
const FILE_FIELD = 'filename';

/** The form for notes, with any number of attached files. */
export class NotesEditView extends TasksEditView {
  #attachments?: AttachmentFiles;

  override initialize(options: EditViewOptions): void {
    super.initialize(options);
    if (this.model) this.#attachments = new AttachmentFiles(this, this.model);
  }

  /** A copy doesn't include the files, because the server can't duplicate them. */
  override _setDuplicateOptions(options: EditViewOptions): void {
    super._setDuplicateOptions(options);
    const { name } = this._multiAttachField ?? {};
    if (name) options.context?.get('model')?.set(name, [], FROM_SERVER);
  }

  /** Undefined on servers that store only one file per note. */
  get _multiAttachField(): MultiAttachmentField | undefined {
    return getMultiAttachmentFields(this.options.module ?? 'Notes')[0];
  }

  get isMultiAttachCollection(): boolean {
    return Boolean(this._multiAttachField?.isCollection);
  }

  override getDataView(): string {
    return this.isMultiAttachCollection ? 'record' : super.getDataView();
  }

  // Fields

  override getDisplayFields(): ViewField[] {
    const fields = super.getDisplayFields();
    const { name } = this._multiAttachField ?? {};
    if (!name || fields.some((field) => field.name === name)) return fields;
    const attachments = {
      name,
      type: 'multi-attachments',
      label: 'LBL_ATTACHMENTS',
      link: 'attachments',
      module: this.module,
      modulefield: FILE_FIELD,
    };
    return fields.map((field) => (field.name === FILE_FIELD ? attachments : field));
  }

  getMultiAttachmentFields(): ViewField[] {
    return this.displayFields.filter(({ type }) => type === 'multi-attachments');
  }

  get #attachmentNames(): string[] {
    return this.getMultiAttachmentFields().flatMap(({ name }) => name ?? []);
  }

  override getFieldsToValidate(): FieldDefinitions {
    const fields = super.getFieldsToValidate();
    // The files can be a collection of records, which are checked as well.
    const own = this.#attachmentNames.map((name) => {
      const type = this.model?.getFieldDefinition(name)?.type;
      return [name, { ...fields[name], name, type }];
    });
    return { ...fields, ...Object.fromEntries(own) };
  }

  override onAfterRender(): void {
    super.onAfterRender();
    this._handleFileImport();
  }

  /** Attaches the file that another app has shared with this one. */
  _handleFileImport(): void {
    const { data } = this.options;
    const { fileUrl, fileMimeType, filename, isImported } = data ?? {};
    if (!data || !fileUrl || isImported || !this.isCreate) return;
    data.isImported = true;
    const field = this.getField(this._multiAttachField?.name ?? FILE_FIELD);
    if (!(field instanceof MultiAttachmentsField || field instanceof FileField)) return;
    const name = String(filename ?? '');
    // The user has chosen the file, so leaving the form must not lose it silently.
    this.unsaved?.begin();
    field.onImportNativeDocument({
      fileUrl: String(fileUrl),
      fileMimeType: String(fileMimeType ?? ''),
      fileName: name,
      filename: name,
    });
  }

  // Saving

  override getModelSaveOptions(fields: string[]): SaveOptions<TarvoBean> {
    const options = super.getModelSaveOptions(fields);
    return { ...options, params: { ...options.params, view: this.getDataView() } };
  }

  /** Every save includes the list of files. */
  override getFieldsToSave(): string[] {
    const changed = super.getFieldsToSave();
    return changed.length ? union(changed, this.#attachmentNames) : changed;
  }

  override getUploadsCount(): number {
    return super.getUploadsCount() + (this.#attachments?.countFiles(this.#attachmentNames) ?? 0);
  }

  override async _syncAttachments(): Promise<SaveStop | undefined> {
    if (!this.serverSync) return undefined;
    this.#attachments?.startSave();
    try {
      for (const name of this.#attachmentNames) await this.#attachments?.save(name);
      return undefined;
    } catch (error) {
      if (!(error instanceof LostFile)) throw error;
      app.alert.show('lost_file', { level: 'error', messages: error.message, autoClose: false });
      return 'cancelled';
    }
  }

  override _getSavingTasks(extraFields: string[]): SaveStep[] {
    return [
      ...super._getSavingTasks(extraFields),
      { name: 'links of attachments', run: () => this.#linkAttachments() },
    ];
  }

  /** If the attachments are a collection, the device tracks them itself. */
  async #linkAttachments(): Promise<undefined> {
    if (app.offlineEnabled && this.serverSync) await this.#attachments?.linkNotes(isOnline());
  }

  // Deleting

  /** If the note is attached to another one, unlinks it first, so that the device's data stays correct. */
  override deleteRecord(options?: Parameters<TasksEditView['deleteRecord']>[0]): void {
    const { id, attributes } = this.model ?? {};
    const parentId = attributes?.note_parent_id;
    if (!app.offlineEnabled || this.isMultiAttachCollection || !id || !parentId) {
      super.deleteRecord(options);
      return;
    }
    const parent = app.data.createBean('Notes', { id: String(parentId) });
    const complete = () => super.deleteRecord(options);
    app.data
      .createRelatedBean(parent, id, 'attachments')
      .destroy({ relate: true, skipNavigation: true, complete });
  }
}
