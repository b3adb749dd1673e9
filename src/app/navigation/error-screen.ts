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

/**
 * Explains why the screen of an address can't be shown. With a route, it links to the same place on the server's web
 * pages.
 */
export function showErrorScreen(code: number, url: string, korvelRoute?: string): void {
  const view = app.componentRegistry.getViewClass('error');
  if (!view) return;
  // The screen below stays open, and may be a form.
  const back = app.navigation.history.getCurrentStep() !== null;
  const [screen] = app.controller.loadScreen({
    view,
    isDynamic: true,
    fullScreen: true,
    applyMaskToList: false,
    initOptions: { showGeneralError: true, code, korvelRoute },
    headerConfig: { title: app.config.brandName, mainMenu: true, back },
  });
  app.navigation.history.showRefused(url);
  screen?.on('view:dispose', () => app.navigation.history.showRefused());
}
