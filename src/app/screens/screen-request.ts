import { app } from '../../framework/app';
import type { LayoutDefinition, ScreenOptions, ScreenRequest, ViewRequest } from './screen-options';

/** Converts a request for a view to screen options. */
export function toScreenOptions(request: ScreenRequest): ScreenOptions & { layouts: LayoutDefinition[] } {
  if (typeof request === 'function') return { layouts: [{ views: request }] };
  const { isDynamic, fullScreen, applyMaskToList, isInitialLoadEnabled, action } = request;
  const common = { isDynamic, fullScreen, applyMaskToList, isInitialLoadEnabled, action };
  const place: LayoutDefinition = fullScreen ? { fullScreen, appendTo: 'root' } : {};
  if (request.view) {
    const { baseType, module, mixed, returnsWithBack } = request;
    const openAgain = returnsWithBack ? () => app.controller.loadScreen(request) : request.openAgain;
    return { ...common, layouts: [{ ...toLayout(request), baseType, module, mixed, openAgain, ...place }] };
  }
  const primary = { ...toLayout(request.primary), ...place };
  const beside = app.isTablet && request.secondary ? [toLayout(request.secondary)] : [];
  return { ...common, layouts: [...beside, primary] };
}

function toLayout({ view, ...request }: ViewRequest): LayoutDefinition {
  const { initOptions, data, context, headerConfig, openAgain, returnsWithBack } = request;
  return { views: view, initOptions, data, context, headerConfig, openAgain, returnsWithBack };
}
