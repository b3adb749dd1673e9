import { app } from '../../framework/app';
import type {
  LayoutDefinition,
  OpenAgain,
  ScreenOptions,
  ScreenRequest,
  ViewRequest,
} from './screen-options';

/** Converts a request for a view to screen options. */
export function toScreenOptions(request: ScreenRequest): ScreenOptions & { layouts: LayoutDefinition[] } {
  if (typeof request === 'function') return { layouts: [{ views: request }] };
  const { isDynamic, fullScreen, applyMaskToList, isInitialLoadEnabled, action } = request;
  const common = { isDynamic, fullScreen, applyMaskToList, isInitialLoadEnabled, action };
  const place: LayoutDefinition = fullScreen ? { fullScreen, appendTo: 'root' } : {};
  if (request.view) {
    const { baseType, module, mixed, returnsWithBack } = request;
    const openAgain = request.openAgain ?? (returnsWithBack ? repeat(request) : undefined);
    return { ...common, layouts: [{ ...toLayout(request), baseType, module, mixed, openAgain, ...place }] };
  }
  const primary = { ...toLayout(request.primary), ...place };
  const beside = app.isTablet && request.secondary ? [toLayout(request.secondary)] : [];
  return { ...common, layouts: [...beside, primary] };
}

/** The repeated request has the same function, which tells that the user returns to the same screen. */
function repeat(request: Extract<ScreenRequest, ViewRequest>): OpenAgain {
  const openAgain = () => app.controller.loadScreen({ ...request, openAgain });
  return openAgain;
}

function toLayout({ view, ...request }: ViewRequest): LayoutDefinition {
  const { initOptions, data, context, headerConfig, openAgain, returnsWithBack } = request;
  return { views: view, initOptions, data, context, headerConfig, openAgain, returnsWithBack };
}
