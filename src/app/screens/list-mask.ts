import $ from 'jquery';
import { app } from '../../framework/app';
import type { LayoutManager } from './layout-manager';
import type { ScreenOptions } from './screen-options';

const MASK = 'hide-content-column';

/** Covers the list beside a record on a tablet while the user must not use it. Removes the cover afterwards. */
export function updateListMask(layoutManager: LayoutManager, screen: ScreenOptions = {}): void {
  if (!app.isTablet) return;
  if (!needsMask(layoutManager, screen)) {
    app.overlayManager.hide(MASK);
    return;
  }
  const layout = layoutManager.getRecordLayout();
  if (layout) layout._applyMaskToList = true;
  app.overlayManager.show(MASK, {
    $appendTo: $(layoutManager.rootLayout.el),
    isInert: true,
    templateOptions: { additionalClass: 'overlay--visible' },
  });
}

/** Uncovers the list for a screen that opens in its place. An input there couldn't take the focus otherwise. */
export function removeListMask({ isDynamic, fullScreen }: ScreenOptions): void {
  if (isDynamic && fullScreen) app.overlayManager.hide(MASK);
}

function needsMask(
  layoutManager: LayoutManager,
  { applyMaskToList, isDynamic, fullScreen }: ScreenOptions,
): boolean {
  // The full-screen layout is in the list's own pane.
  if (layoutManager.isDynamicFullScreenLayoutLoaded()) return false;
  if (applyMaskToList !== undefined) return applyMaskToList;
  const layout = layoutManager.getRecordLayout();
  if (!layout || layoutManager.getLayouts().length < 2) return false;
  const isPopUp = Boolean(isDynamic && !fullScreen);
  return isPopUp || layout._applyMaskToList || layout.getDefinition().baseType === 'edit';
}
