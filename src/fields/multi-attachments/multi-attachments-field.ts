import { awaitHere } from '../../app/screens/await-here';
import { isScalable } from '../../app/utils/compress-picture';
import { checkConnection } from '../../app/utils/connection';
import { isBlob, isImage, validateFile } from '../../app/utils/files';
import { getImageCompressionQuality, setImageCompressionQuality } from '../../app/utils/image-quality';
import { pickFile } from '../../app/utils/pick-file';
import { prepareAttachment } from '../../app/utils/prepare-attachment';
import { app } from '../../framework/app';
import type { DocumentEntry, Documents } from '../../framework/records/documents/document-entries';
import type { MixedBeanCollection } from '../../framework/records/mixed-bean-collection';
import { downloadFile } from '../../plugins/download-file';
import { coverWhile } from '../../ui/areas/load-patiently';
import { getCurrentField } from '../base/current-field';
import { chooseQuality } from '../file/choose-quality';
import { type ImportedFileInfo, importFile } from '../file/imported-file';
import { SelectableListField } from '../selectable/selectable-list-field';
import { dropExtension, getDistinctName, renameFile, splitFileName } from './file-names';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    'multi-attachments': typeof MultiAttachmentsField;
  }
}

/** A file in the list. A new file is a File itself or has one in its `blob`. */
export type AttachmentItem = {
  id?: string;
  name?: string;
  filename?: string;
  isImage?: boolean;
  /** The record's own file, which comes before the attachments. */
  isFromField?: boolean;
  blob?: File;
  korvel_document_id?: string;
};

const FILE_TYPE_FIELD = 'file_mime_type';

/** The files of a record. New ones stay in the field's value until the record is saved. */
export class MultiAttachmentsField extends SelectableListField {
  supportedTypes = ['*/*'];
  items: AttachmentItem[] = [];
  /** A photo was too large. In another quality, it can be small enough. */
  #isPhotoRefused = false;
  /** Loaded when the user opens the first document. */
  #documents?: Promise<Documents>;

  /** The name of the field with the record's own file. */
  get fileField(): string {
    return String(this.def.modulefield ?? 'filename');
  }

  /** The value as a collection, if each attachment is a record. */
  get attachments(): MixedBeanCollection | undefined {
    return this.model.getRecords(this.name);
  }

  /** The value as a plain list. */
  get entries(): AttachmentItem[] {
    const value: unknown = this.model.get(this.name);
    return Array.isArray(value) ? value : [];
  }

  override initActions(): void {
    this.actions = {
      addAction: {
        visible: true,
        label: 'LBL_ATTACHMENT_ADD',
        iconKey: 'edit.email.attach',
        handler: () => this.addActionClick(),
      },
      downloadAllAction: {
        visible: false,
        isForReaders: true,
        label: 'LBL_DOWNLOAD_ALL',
        iconKey: 'edit.download',
        handler: () => this.downloadArchive(),
      },
      changeQualityAction: {
        visible: false,
        label: '',
        iconKey: 'edit.picture',
        handler: () => this.showImageQualitySelection(),
      },
    };
  }

  override bindDataChange(): void {
    super.bindDataChange();
    // The server can have other documents than before.
    this.listenTo(this.model, 'sync', () => {
      this.#documents = undefined;
    });
  }

  // Display

  override onBeforeRender(): void {
    this.prepareItems();
    super.onBeforeRender();
  }

  prepareItems(): void {
    const filename = String(this.model.get(this.fileField) ?? '');
    const type = String(this.model.get(FILE_TYPE_FIELD) ?? '');
    const { id } = this.model;
    const own = {
      isFromField: true,
      id,
      name: filename,
      filename,
      isImage: isImage({ type, name: filename }),
    };
    const others = this.attachments?.map(({ attributes }): AttachmentItem => attributes) ?? this.entries;
    this.items = [...(filename ? [own] : []), ...others];
  }

  override format(): unknown {
    return this.items;
  }

  override updateVisibleActions(): void {
    const { downloadAllAction, changeQualityAction } = this.actions;
    if (downloadAllAction) downloadAllAction.visible = this.items.some(({ id }) => id);
    if (changeQualityAction) {
      const rate = getImageCompressionQuality()?.label;
      changeQualityAction.visible =
        this.#isPhotoRefused || this.items.some((item) => isBlob(item) && isImage(item));
      changeQualityAction.label = app.lang.get('LBL_IMAGE_QUALITY_BTN', undefined, { rate });
    }
    super.updateVisibleActions();
  }

  override isValueEmpty(): boolean {
    return !this.items.length;
  }

  override getPlaceholderText(): string {
    return super.getPlaceholderText() || app.lang.get('LBL_MULTIATTACHMENTS_NO_FILE_SELECTED');
  }

  // Adding files

  override async addActionClick(): Promise<void> {
    const accept = this.supportedTypes.join(',');
    const cleanUp = (removeInput: () => void) => this.view.once('view:dispose', removeInput);
    const files = await pickFile({ accept, cleanUp });
    getCurrentField(this)?.addFiles(files);
  }

  async onImportNativeDocument(info: ImportedFileInfo): Promise<void> {
    await importFile(this, info, async (file) => getCurrentField(this)?.addFiles([file]));
  }

  /** Adds the valid files in the order in which the user picked them, and reports the errors of the others. */
  async addFiles(files: File[]): Promise<void> {
    const photos = files.filter(isLargePhoto);
    // Nothing must take the form away before it has the photos.
    const sizes = photos.length
      ? await coverWhile(measureScaled(photos).finally(app.interruptions.hold()))
      : undefined;
    const field = getCurrentField(this);
    if (field) field.#add(files, sizes);
  }

  #add(files: File[], sizes?: Map<File, number>): void {
    const taken = files.filter((file) => {
      const { name, type } = file;
      const size = sizes?.get(file) ?? file.size;
      const errors = validateFile({ name, type, size }, { maxSize: true, mimeType: this.supportedTypes });
      if (errors) reportErrors(errors);
      return !errors;
    });
    if (files.some((file) => isScalable(file) && !taken.includes(file))) {
      this.#isPhotoRefused = true;
      this.redraw();
    }
    if (!taken.length) return;
    const added = taken.map((file) =>
      Object.assign(renameFile(file, getDistinctName(file)), { isImage: isImage(file) }),
    );
    if (!this.attachments) this.model.set(this.name, [...this.entries, ...added]);
    this.attachments?.add(
      added.map((blob) => {
        const { name, isImage } = blob;
        return app.data.createBean('Notes', { name, isImage, blob, _link: 'attachments' });
      }),
    );
  }

  // Actions on a file

  /** The index of the first attachment, after the record's own file. */
  get #offset(): number {
    return this.items[0]?.isFromField ? 1 : 0;
  }

  override onItemDelete(index: number): void {
    const position = index - this.#offset;
    if (position < 0) {
      this.model.unset(this.fileField);
      this.model.unset(FILE_TYPE_FIELD);
      this.render();
      return;
    }
    const attachment = this.attachments?.at(position);
    if (attachment) this.attachments?.remove(attachment);
    else
      this.model.set(
        this.name,
        this.entries.filter((_entry, each) => each !== position),
      );
  }

  override onItemLongTap(index: number): void {
    const item = this.items[index];
    if (item && isBlob(item) && this.isInput) this.renameFile(index);
  }

  /** The user can change the name but not the extension. */
  renameFile(index: number): void {
    const item = this.items[index];
    if (!item) return;
    const { name = '' } = item;
    const [base, extension] = splitFileName(name);
    app.dialogs.showPrompt(app.lang.get('LBL_ATTACHMENT_RENAME_MSG'), {
      title: app.lang.get('LBL_ATTACHMENT_RENAME_TITLE'),
      defaultText: base,
      callback: ({ buttonIndex, input1 = '' }) => {
        const entered = dropExtension(input1.trim(), extension);
        if (buttonIndex !== 2 || !entered || entered === base) return;
        // Other files may have arrived before this one.
        const field = getCurrentField(this);
        const place = field?.items.indexOf(item) ?? -1;
        if (field && place >= 0) field.#setFileName(place - field.#offset, entered + extension);
      },
    });
  }

  #setFileName(position: number, name: string): void {
    const rename = (file: File) => Object.assign(renameFile(file, name), { isImage: isImage(file) });
    const attachment = this.attachments?.at(position);
    const blob: unknown = attachment?.get('blob');
    if (blob instanceof File) attachment?.set({ name, blob: rename(blob) });
    const entries = this.entries.map((entry, index) =>
      index === position && entry instanceof File ? rename(entry) : entry,
    );
    if (!attachment) this.model.set(this.name, entries, { silent: true });
    this.render();
  }

  override onItemClick(index: number): void {
    const item = this.items[index];
    if (item && !isBlob(item)) this.viewFile(item);
  }

  async viewFile({ id }: AttachmentItem): Promise<void> {
    this.#documents ??= this.model.getDocuments();
    const isWanted = (entry: DocumentEntry) =>
      entry.id ? entry.id === id : entry.fieldName === this.fileField && id === this.model.id;
    const documents = await awaitHere(this.#documents);
    const found = documents?.find((document) => Object.values(document).some(isWanted));
    // The list may be incomplete after a failed request, so the next tap loads it again.
    if (!found) this.#documents = undefined;
    else app.deviceServices.openDoc([found]);
  }

  /** Downloads all files as one archive. */
  downloadArchive(): void {
    if (!checkConnection('multi_attach')) return;
    const { module, id = '' } = this.model;
    const path = { id, field: this.fileField };
    downloadFile(() => {
      const download_token = app.api.getDownloadToken();
      return app.api.buildURL(module, 'file', path, {
        forceDownload: true,
        link_name: this.def.link,
        download_token,
      });
    });
  }

  /** The quality stays as it was if a photo would be too large to be sent. */
  async showImageQualitySelection(): Promise<void> {
    const former = getImageCompressionQuality();
    if (!(await chooseQuality({}))) return;
    const photos = (getCurrentField(this)?.items ?? [])
      .map((item) => item.blob ?? item)
      .filter((item) => item instanceof File)
      .filter(isLargePhoto);
    const sizes = photos.length ? await coverWhile(measureScaled(photos)) : undefined;
    const errors = [...(sizes ?? [])].map(([{ name, type }, size]) =>
      validateFile({ name, type, size }, { maxSize: true }),
    );
    const error = errors.find((each) => each);
    if (error) reportErrors(error);
    if (error && former) setImageCompressionQuality(former.scaleFactor);
    getCurrentField(this)?.redraw();
  }
}

function reportErrors(errors: Record<string, string>): void {
  app.alert.show('multi_attach', { level: 'warning', messages: Object.values(errors), autoClose: true });
}

function isLargePhoto(file: File): boolean {
  return isScalable(file) && validateFile(file, { maxSize: true }) !== null;
}

/** The sizes that photos have when they are sent. */
async function measureScaled(photos: File[]): Promise<Map<File, number>> {
  const sizes = new Map<File, number>();
  for (const photo of photos) {
    // When the form is saved, the user is told of a file that can't be read.
    const { binary } = await prepareAttachment(photo).catch(() => ({ binary: new ArrayBuffer() }));
    sizes.set(photo, binary.byteLength);
  }
  return sizes;
}
