import { app } from '../../framework/app';
import { membersOf } from '../../framework/utils/members';
import { NavigationInitiator } from '../navigation/navigation-initiator';
import type { ReloadOptions } from './layout-invalidation';
import type { ScreenLayout } from './screen-layout';

const RECORD_SCREENS = ['detail', 'edit'];

/** Loads missing or outdated data of layouts that have just been shown. Resolves when it is there or has failed. */
export async function loadLayouts(layouts: ScreenLayout[]): Promise<void> {
  await loadAll(layouts, isReturning());
}

/** Loads what has changed elsewhere, for layouts that the user hasn't left since. */
export async function reloadLayouts(layouts: ScreenLayout[]): Promise<void> {
  await loadAll(layouts, true);
}

async function loadAll(layouts: ScreenLayout[], isKnown: boolean): Promise<void> {
  const loading = layouts.map((layout) => {
    // A view can navigate to another screen as soon as it appears.
    const options = layout.disposed ? undefined : getLoadOptions(layout, isKnown);
    return options && loadLayout(layout, options);
  });
  await Promise.all(loading);
}

/** The user returns to a screen that was already open. */
export function isReturning(): boolean {
  const initiator = app.navigation.history.getCurrentStep()?.initiator;
  return initiator === NavigationInitiator.UP || initiator === NavigationInitiator.BACK;
}

/**
 * Returns how a layout must load its data, or nothing if its data is still current. `isKnown` tells that the user has seen this
 * screen before.
 */
export function getLoadOptions(layout: ScreenLayout, isKnown: boolean): ReloadOptions | undefined {
  const { context, needLoadParams } = layout;
  const { isDynamic, returnsWithBack, baseType = '' } = layout.getDefinition();
  if ((isDynamic && !returnsWithBack) || !context.isDataFetched()) return {};
  const isOutdated = RECORD_SCREENS.includes(baseType)
    ? !isKnown
    : baseType === 'list' && app.config.ui.forceListReload;
  const missing = needLoadParams && membersOf(needLoadParams);
  if (!missing || (isOutdated && missing.partialLoad)) return isOutdated ? {} : undefined;
  // Load changes from elsewhere in the background, without an alert.
  return { backgroundSync: true, ...missing };
}

function loadLayout(layout: ScreenLayout, options: ReloadOptions): Promise<unknown> {
  const isVisit = RECORD_SCREENS.includes(layout.getDefinition().baseType ?? '');
  const params = { ...options.params, ...(isVisit && { viewed: true }) };
  layout.needLoadParams = undefined;
  if (!options.partialLoad) layout.context.resetLoadFlag();
  return layout.loadData({ ...options, params });
}
