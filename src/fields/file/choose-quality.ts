import type { ImageQuality } from '../../app/utils/image-quality';
import { app } from '../../framework/app';
import type { SourceImage } from '../../ui/overlays/image-quality-selector-view';

/**
 * Asks how much pictures are to be scaled down. Gives nothing when the user leaves it as it was. The answer has the
 * picture at that quality, if it was converted already.
 */
export function chooseQuality(fileData: SourceImage): Promise<ImageQuality | undefined> {
  const view = app.componentRegistry.getViewClass('image-quality-selector');
  if (!view) return Promise.resolve(undefined);
  const [selector] = app.controller.loadScreen({
    view,
    initOptions: { fileData },
    isDynamic: true,
    fullScreen: false,
    applyMaskToList: true,
  });
  return new Promise((resolve) => {
    selector?.on('image:quality:change', resolve);
    // Also after a way back, which no button has told of.
    selector?.on('image:quality:cancel view:dispose', () => resolve(undefined));
  });
}
