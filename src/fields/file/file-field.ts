import { camera } from '../../app/utils/camera';
import { compressPicture, isScalable } from '../../app/utils/compress-picture';
import { getFileType } from '../../app/utils/files';
import { identifyFile } from '../../app/utils/identify-file';
import {
  getImageCompressionQuality,
  type ImageQuality,
  setImageCompressionQuality,
} from '../../app/utils/image-quality';
import { addCapture, holdWhileChoosing } from '../../app/utils/pick-file';
import { checkSize, type FileContent, loadFile, readContent } from '../../app/utils/read-file';
import type { FileUpload } from '../../framework/api/record-requests';
import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import type { Attributes } from '../../framework/records/model';
import type { LatestLoad } from '../../framework/utils/latest-load';
import { getCurrentField } from '../base/current-field';
import { TarvoField } from '../base/tarvo-field';
import { type ListText, toPlainText } from '../list-text';
import { chooseQuality } from './choose-quality';
import { fetchFile, type ImportedFileInfo, importFile } from './imported-file';
import { getLatestChoice } from './latest-choice';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    file: typeof FileField;
  }
}

/** Which file to prepare. */
interface FileChoice {
  file?: File;
  isNewFile?: boolean;
  nativeFileInfo?: ImportedFileInfo;
  callback?(error?: unknown): void;
}

/**
 * A single file of a record. The field prepares the selected file and fires "file:field:change". Its view stores the
 * file and sets the record's value.
 */
export class FileField extends TarvoField {
  static override listText?: ListText = toPlainText;

  /** Patterns for the accepted MIME types. */
  supportedTypes = ['*/*'];
  /** The original file. Each quality is converted from it. */
  source?: FileContent;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .input_upload': this.onInputClick,
      'click .file-remove': this.onRemoveClick,
      'click .btn--image_quality': this.onQualityClick,
      ...own,
    });
  }

  get inputAccept(): string {
    return addCapture(this.supportedTypes.join(','));
  }

  get canUpload(): boolean {
    return app.supportedFeatures.fileUpload && app.acl.hasAccessToModel('edit', this.model, this.name);
  }

  get qualityLabel(): string {
    return app.lang.get('LBL_IMAGE_QUALITY_BTN', undefined, { rate: getImageCompressionQuality()?.label });
  }

  override getPlaceholderText(): string {
    return super.getPlaceholderText() || app.lang.get('LBL_MULTIATTACHMENTS_NO_FILE_SELECTED');
  }

  /** The input holds the selected file, not the record's value. */
  override bindDomChange(): void {}

  override readInput(): Attributes {
    return {};
  }

  override onAfterRender(): void {
    super.onAfterRender();
    // The record can change while the user chooses, which draws another input. The choice still arrives at this one.
    this.el.querySelector('.input_upload')?.addEventListener('change', this.onInputChange.bind(this));
    this.$el.attr('file-id', String(this.value ?? ''));
    this.showState();
  }

  // Selecting a file

  onInputClick(event: JQuery.TriggeredEvent): void {
    if (!this.canUpload) {
      event.preventDefault();
      return;
    }
    camera.checkCameraAccess().catch(() => {});
    holdWhileChoosing(event.currentTarget);
  }

  async onInputChange({ target }: Event): Promise<void> {
    if (!(target instanceof HTMLInputElement)) return;
    const [file] = target.files ?? [];
    if (!file) return;
    // Whatever has waited for the choice must not take the form away before it has the file.
    await getCurrentField(this)?.takeFile(file).finally(app.interruptions.hold());
    // Lets the user select the same file again.
    target.value = '';
  }

  /** Accepts the file that the user picked. */
  async takeFile(file: File): Promise<void> {
    await this.prepareFile({ file, isNewFile: true });
  }

  /**
   * Prepares a file: the given one, one from another app, or that in the input. The same file is only read again if it's
   * marked as new. Calls back with the error, if there is one.
   */
  async prepareFile({ callback, ...choice }: FileChoice = {}): Promise<void> {
    const error = await this.prepare(() => this.#readChoice(choice));
    callback?.(error);
  }

  async #readChoice({ file, isNewFile, nativeFileInfo }: FileChoice): Promise<FileContent> {
    if (nativeFileInfo) return this.readFile(await fetchFile(nativeFileInfo));
    const chosen = file ?? this.el.querySelector<HTMLInputElement>('.input_upload')?.files?.[0];
    if (chosen && (isNewFile || !this.source)) return this.readFile(chosen);
    if (this.source) return this.source;
    throw new Error(app.lang.get('LBL_MULTIATTACHMENTS_NO_FILE_SELECTED'));
  }

  /** Phones don't know the type of every file. */
  protected async readFile(chosen: File): Promise<FileContent> {
    const file = await identifyFile(chosen);
    if (file.type && !getFileType(file.type, this.supportedTypes)) {
      throw new Error(app.lang.get('ERR_MOBILE_FILE_NOT_SUPPORTED'));
    }
    // A photo can be small enough after it was scaled.
    return isScalable(file) ? readContent(file) : loadFile(file);
  }

  /** A document is stored as it is if it can't be scaled. */
  protected compress(source: FileContent, quality?: ImageQuality): Promise<FileContent> {
    return compressPicture(source, quality).catch(() => source);
  }

  /** Accepts a file from another app. */
  async onImportNativeDocument(info: ImportedFileInfo): Promise<void> {
    await importFile(this, info, async (file) => getCurrentField(this)?.takeFile(file));
  }

  /** The latest file that the user selected for this field. */
  get latestChoice(): LatestLoad {
    return getLatestChoice(this.view, this.name);
  }

  /**
   * Prepares a file for upload, and reports the progress to the view. A file that is selected later replaces it. Returns
   * the error, if there is one.
   */
  async prepare(readFile: () => Promise<FileContent>, quality?: ImageQuality): Promise<unknown> {
    this.trigger('file:field:change', undefined, 'preparing');
    let scaled: FileContent | undefined;
    try {
      const file = await this.latestChoice.run(async () => {
        const source = await readFile();
        const fileData = await this.compress(source, quality);
        scaled = source;
        checkSize({ ...fileData, size: fileData.binary.byteLength });
        return { source, fileData };
      });
      if (file) getCurrentField(this)?.takePrepared(file);
      return undefined;
    } catch (error) {
      getCurrentField(this)?.reportError(error);
      // The form was drawn again. A photo that is too large can be small enough in another quality.
      const field = getCurrentField(this);
      if (field && !field.value) field.source = scaled;
      field?.showState();
      return error;
    }
  }

  takePrepared({ source, fileData }: Record<'source' | 'fileData', FileContent>): void {
    this.source = source;
    this.showFile(fileData);
    this.trigger('file:field:change', { fieldName: this.name, fileData } satisfies FileUpload, 'prepared');
  }

  reportError(error: unknown): void {
    const message = error instanceof Error && error.message;
    this.trigger('file:field:change', message || app.lang.get('ERR_MOBILE_FILE_PROCESSING'), 'error');
  }

  /** Converts the picture again in another quality. */
  async onQualityClick(): Promise<void> {
    const { source } = this;
    const former = getImageCompressionQuality();
    const quality = source && (await chooseQuality(source));
    if (!quality || source !== this.source) return;
    const error = await this.prepare(async () => source, quality);
    if (!error || !former) return;
    // The picture stays as it was.
    setImageCompressionQuality(former.scaleFactor);
    const field = getCurrentField(this);
    if (field) field.source = source;
    field?.showState();
  }

  // Removing the file

  onRemoveClick(): void {
    this.latestChoice.drop();
    this.source = undefined;
    this.value = '';
    this.showState();
    this.trigger('file:field:clear');
  }

  // Display

  showFile({ name }: FileContent): void {
    this.value = name;
    this.showState();
  }

  /** Updates the field to show whether it has a file. */
  showState(): void {
    const isSet = Boolean(this.value);
    this.$('.value').text(String(this.value ?? ''));
    this.$('.value').toggleClass('hide', !isSet);
    this.$('.picture-icon, .placeholder').toggleClass('hide', isSet);
    this.$('.file-remove').toggleClass('hide', !isSet || this.isRequired());
    const isScalable = this.source !== undefined && isPicture(this.source);
    this.$('.btn--image_quality').toggleClass('hide', !isScalable).text(this.qualityLabel);
  }

  override dispose(): void {
    this.source = undefined;
    super.dispose();
  }
}

function isPicture({ type }: FileContent): boolean {
  return getFileType(type) === 'image';
}
