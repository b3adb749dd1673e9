import { app } from '../../framework/app';
import type { ViewClass } from '../../framework/components/view-manager';
import { Context } from '../../framework/records/context';

/** Covers the app with a screen that asks a new user a question. Calls back with the answer. */
export function openSetupScreen(view: ViewClass, onAnswer: (isWanted: boolean) => void): void {
  app.controller.loadScreen({
    view,
    context: new Context({ create: true, callback: onAnswer }),
    headerConfig: { enabled: false },
    isDynamic: true,
    fullScreen: true,
  });
}

/** Passes the user's answer to the caller of `openSetupScreen`, once. */
export function answerSetupScreen(context: Context, isWanted = false): void {
  const { callback } = context.attributes;
  context.unset('callback');
  if (typeof callback === 'function') callback(isWanted);
}
