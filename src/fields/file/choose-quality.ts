import type { ImageQuality, SourceImage } from '../../app/utils/image-quality';
import { app } from '../../framework/app';

/**
 * Asks how much to scale down pictures. Returns nothing if the user keeps the current quality. If the picture was
 * already converted to the new quality, the result contains it.
 */
export async function chooseQuality(fileData: SourceImage): Promise<ImageQuality | undefined> {
  const view = await app.areas.loadViewForUser('image-quality-selector');
  if (!view) return undefined;
  const [selector] = app.controller.loadScreen({
    view,
    initOptions: { fileData },
    isDynamic: true,
    fullScreen: false,
    applyMaskToList: true,
  });
  return new Promise((resolve) => {
    selector?.on('image:quality:change', resolve);
    // Also handles the back button, which doesn't fire a button event.
    selector?.on('image:quality:cancel view:dispose', () => resolve(undefined));
  });
}
