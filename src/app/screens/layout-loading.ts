import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import type { ReloadOptions } from './layout-invalidation';
import type { ScreenLayout } from './screen-layout';

const RECORD_SCREENS = ['detail', 'edit'];

/** Loads the data of layouts that have just been shown, where it is missing or can have changed. */
export function loadLayouts(layouts: ScreenLayout[]): void {
  for (const layout of layouts) {
    // A view can lead on to another screen as soon as it appears.
    if (layout.disposed) continue;
    const options = getLoadOptions(layout, isReturning());
    if (options) loadLayout(layout, options);
  }
}

/** The user comes back to a screen that was open before. */
function isReturning(): boolean {
  const initiator = app.navigation.history.getCurrentStep()?.initiator;
  return initiator === NavigationInitiator.UP || initiator === NavigationInitiator.BACK;
}

/** How a layout is to load its data; nothing when it can stay as it is. */
export function getLoadOptions(layout: ScreenLayout, isReturning: boolean): ReloadOptions | undefined {
  const { context, needLoadParams } = layout;
  const { isDynamic, baseType = '' } = layout.getDefinition();
  if (isDynamic || !context.isDataFetched()) return {};
  // What has changed elsewhere comes in without a word to the user.
  if (needLoadParams) return { backgroundSync: true, ...membersOf(needLoadParams) };
  const isOutdated = RECORD_SCREENS.includes(baseType)
    ? !isReturning
    : baseType === 'list' && app.config.ui.forceListReload;
  return isOutdated ? {} : undefined;
}

function loadLayout(layout: ScreenLayout, options: ReloadOptions): void {
  const isVisit = RECORD_SCREENS.includes(layout.getDefinition().baseType ?? '');
  const params = { ...options.params, ...(isVisit && { viewed: true }) };
  layout.needLoadParams = undefined;
  if (!options.partialLoad) layout.context.resetLoadFlag();
  layout.loadData({ ...options, params });
}
