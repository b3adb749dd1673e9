import { app } from '../../framework/app';

/** Shown in place of a screen whose code failed to load. Offers to try again. */
export function showLoadFailure(): void {
  const view = app.componentRegistry.getViewClass('error');
  if (!view) return;
  app.controller.loadScreen({
    view,
    initOptions: { canTryAgain: true },
    headerConfig: { title: app.config.brandName, mainMenu: true, back: true },
  });
}

/** Explains why a screen can't be shown. With a route, it links to the same place on the server's web pages. */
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
