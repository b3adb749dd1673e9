import { app } from '../../framework/app';

/** Says why a screen can't be shown. With a route, it links to the same place on the server's own pages. */
export function showErrorScreen(code: number, korvelRoute?: string): void {
  const view = app.componentRegistry.getViewClass('error');
  if (!view) return;
  app.controller.loadScreen({
    view,
    isDynamic: true,
    fullScreen: true,
    applyMaskToList: false,
    initOptions: { showGeneralError: true, code, korvelRoute },
    headerConfig: { title: app.config.brandName, mainMenu: true },
  });
}
