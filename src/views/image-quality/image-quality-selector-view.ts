import type { HeaderConfig } from '../../app/screens/header-config';
import { humanFileSize } from '../../app/utils/file-size';
import {
  getCompressionQualityList,
  getImageCompressionQuality,
  type ImageQuality,
  type SourceImage,
  setImageCompressionQuality,
  staysUnchanged,
} from '../../app/utils/image-quality';
import { app } from '../../framework/app';
import type { ViewField } from '../../framework/metadata/metadata-types';
import { Context } from '../../framework/records/context';
import { StaticView } from '../../ui/static-view';
import type { TarvoViewOptions } from '../../ui/tarvo-view';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'image-quality-selector': typeof ImageQualitySelectorView;
  }
}

interface ImageQualityOptions extends TarvoViewOptions {
  initOptions?: TarvoViewOptions['initOptions'] & { fileData?: SourceImage };
}

/** Asks how much to scale down a picture, and shows the resulting size. */
export class ImageQualitySelectorView extends StaticView {
  override _stringType = 'image-quality-selector';
  override template = 'image-quality-selector';
  override className = 'image-quality__view';
  readonly #qualities = getCompressionQualityList();
  #image: SourceImage = {};

  override initialize(options: ImageQualityOptions): void {
    super.initialize(options);
    this.#image = options.initOptions?.fileData ?? {};
    this.#measure();
  }

  /** The choice is stored in a record, so that fields can show and change it. */
  override initViewContext(): Context {
    const { scaleFactor } = getImageCompressionQuality() ?? {};
    return new Context({ model: app.data.createBean(undefined, { scaleFactor }) });
  }

  override bindDataChange(): void {
    if (this.model) this.listenTo(this.model, 'change:scaleFactor', this.#measure);
  }

  headerConfig(): HeaderConfig {
    return { title: app.lang.get('LBL_IMAGE_QUALITY_SELECTOR_HEADER'), cancel: true, save: true };
  }

  override getDisplayFields(): ViewField[] {
    const options = Object.fromEntries(this.#qualities.map(({ scaleFactor, label }) => [scaleFactor, label]));
    const label = 'LBL_IMAGE_QUALITY_SELECTOR_LABEL';
    return [{ name: 'scaleFactor', type: 'radioenum', view: 'edit', label, isRadio: true, options }];
  }

  getImageQuality(): ImageQuality | undefined {
    const chosen = Number(this.model?.get('scaleFactor'));
    return this.#qualities.find(({ scaleFactor }) => scaleFactor === chosen);
  }

  /** The size of the picture at the selected quality. Undefined until it is calculated. */
  get size(): string | undefined {
    const { binary } = this.getImageQuality() ?? {};
    return binary && humanFileSize(binary.byteLength)?.toString(true);
  }

  #measure(): void {
    const chosen = this.getImageQuality();
    const { binary: inputBinary, type, orientation } = this.#image;
    if (!inputBinary || !chosen) return;
    const { scaleFactor, quality } = chosen;
    if (staysUnchanged(scaleFactor, type)) chosen.binary = inputBinary;
    this.#showSize();
    if (chosen.binary) return;
    const callback = ({ binary }: { binary?: ArrayBuffer }) => {
      // The user may have selected another quality or left in the meantime.
      if (!binary || this.disposed || this.getImageQuality() !== chosen) return;
      chosen.binary = binary;
      this.#showSize();
    };
    const { resizeImage } = app.tarvo.utils.fileUtils;
    resizeImage({ type, orientation, inputBinary, scaleFactor, quality, callback });
  }

  #showSize(): void {
    this.$('.image-quality__size').text(this.size ?? '');
  }

  onHeaderSaveClick(): boolean {
    const quality = this.getImageQuality();
    if (quality) setImageCompressionQuality(quality.scaleFactor);
    this.trigger('image:quality:change', quality);
    app.controller.goBack();
    return true;
  }

  /** The screen then closes like any other. */
  onHeaderCancelClick(): void {
    this.trigger('image:quality:cancel');
  }

  protected override _dispose(): void {
    this.#image = {};
    super._dispose();
  }
}
