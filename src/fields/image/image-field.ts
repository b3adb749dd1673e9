import { logError } from '../../app/logger';
import { compressPicture } from '../../app/utils/compress-picture';
import {
  getImageCompressionQuality,
  type ImageQuality,
  setImageCompressionQuality,
} from '../../app/utils/image-quality';
import type { FileContent } from '../../app/utils/read-file';
import type { FileUpload } from '../../framework/api/record-requests';
import type { TarvoView } from '../../ui/tarvo-view';
import { getCurrentField } from '../base/current-field';
import { chooseQuality } from '../file/choose-quality';
import { FileField } from '../file/file-field';
import type { ListText } from '../list-text';
import { findStoredPicture } from './stored-picture';

declare module '../../ui/component-registry' {
  interface FieldTypes {
    image: typeof ImageField;
  }
}

/** A form keeps the selected files until it is saved. */
interface FileKeeper extends TarvoView {
  getChosenFile?(field: string): FileUpload | undefined;
}

/** A picture of a record: the stored one, or the one that the user just selected. */
export class ImageField extends FileField {
  static override listText?: ListText = () => '';

  declare view: FileKeeper;
  override supportedTypes = ['image/jpeg', 'image/png', 'image/gif', 'image/heic'];
  /** The URL of the visible picture. An object URL has to be revoked. */
  #url = '';

  override onAfterRender(): void {
    super.onAfterRender();
    // These events don't bubble.
    this.$('.avatar__picture').on({
      load: ({ target }) => target.classList.remove('hide'),
      error: () => this.#onPictureMissing(),
    });
    if (!this.value) return;
    const { fileData } = this.view.getChosenFile?.(this.name) ?? {};
    if (fileData) this.#show(URL.createObjectURL(new Blob([fileData.binary], { type: fileData.type })));
    else this.#showStoredPicture();
  }

  async #showStoredPicture(): Promise<void> {
    const { model, name, value, context } = this;
    try {
      const screen = String(context.get('name') ?? 'detail');
      const { url, isMissing } = await findStoredPicture(model, name, screen);
      if (this.disposed || this.value !== value) return;
      this.cacheDisabled = isMissing;
      this.#show(url);
    } catch (error) {
      logError(error);
      this.#onPictureMissing();
    }
  }

  /** Shows the fallback below the picture. The screen looks for the picture again the next time it is shown. */
  #onPictureMissing(): void {
    this.cacheDisabled = true;
    this.$('.avatar__picture').addClass('hide');
    this.$('.picture-icon').removeClass('hide');
    this.$('.field__control .avatar').addClass('avatar--placeholder');
  }

  /** A record's card saves the picture at once, so the user selects the quality first. */
  override async takeFile(file: File): Promise<void> {
    if (this.view.name !== 'record-card') return super.takeFile(file);
    try {
      const source = await this.latestChoice.run(() => this.readFile(file));
      const former = getImageCompressionQuality();
      const quality = source && (await chooseQuality(source));
      const error = quality && (await getCurrentField(this)?.prepare(async () => source, quality));
      // Later photos aren't refused for the same reason.
      if (error && former) setImageCompressionQuality(former.scaleFactor);
    } catch (error) {
      getCurrentField(this)?.reportError(error);
    }
  }

  /** Other devices have to be able to show the picture. */
  protected override compress(source: FileContent, quality?: ImageQuality): Promise<FileContent> {
    return compressPicture(source, quality);
  }

  override showFile(file: FileContent): void {
    super.showFile(file);
    this.#show(URL.createObjectURL(new Blob([file.binary], { type: file.type })));
  }

  override showState(): void {
    super.showState();
    const isSet = Boolean(this.value);
    this.$('.avatar').toggleClass('avatar--placeholder', !isSet);
    if (!isSet) this.#show('');
  }

  #show(url: string): void {
    URL.revokeObjectURL(this.#url);
    this.#url = url;
    this.$('.avatar__picture')
      .attr('src', url || null)
      .toggleClass('hide', !url);
  }

  override dispose(): void {
    URL.revokeObjectURL(this.#url);
    super.dispose();
  }
}
