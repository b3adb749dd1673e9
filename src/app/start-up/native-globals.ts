import { ExpressionContext, ExpressionParser, evaluateFormula } from '../../expressions/index';
import { HttpError } from '../../framework/api/http-error';
import { HttpRequest } from '../../framework/api/http-request';
import { RestClient } from '../../framework/api/rest-client';
import { type App, app } from '../../framework/app';
import { type NativeError, onNativeError } from '../device/native-errors';
import { DorvaneExpressionContext } from '../field-rules/dorvane-expression-context';
import { korvelLogicPlugin } from '../field-rules/korvel-logic-plugin';
import { hubHandlers } from './hub-handlers';

/** The client for the server, with its classes. */
const api = {
  getInstance: () => app.api,
  createInstance(options?: ConstructorParameters<typeof RestClient>[0]): RestClient {
    app.api = new RestClient(options);
    return app.api;
  },
  HttpError,
  HttpRequest,
};

/** The language of the server's formulas, and the rules that are written in it. */
const expressions = {
  DorvaneExpressionContext,
  ExpressionContext,
  ExpressionParser,
  evaluateFormula,
  plugin: korvelLogicPlugin,
};

declare global {
  interface Window {
    /** What the app shares with scripts of others. Whoever adds a member leaves the present ones. */
    KORVEL?: { App?: App; Api?: typeof api; expressions?: typeof expressions };
  }
}

/** What the native side of the app, and extensions, reach by name. */
export function publishGlobals(): void {
  Object.assign(window, {
    app,
    App: app,
    KORVEL: Object.assign(window.KORVEL ?? {}, { App: app, Api: api, expressions }),
    alert: (message: string, options?: object) => app.dialogs.showAlert(message, options),
    onNativeError: (error: NativeError, callback?: () => void) => onNativeError(error, callback),
    shouldRotateToOrientation,
    callStateChanged: (calls: string) => app.telephony.callStateChanged(JSON.parse(calls)),
    tarvoAppEventHandlerContext: hubHandlers,
  });
}

/** The app turns with the device, but not upside down. */
export function shouldRotateToOrientation(angle: number): boolean {
  return angle !== 180;
}
