import { guessFormat, parseDate } from '../../expressions/dates';
import { ExpressionContext, ExpressionParser, evaluateFormula } from '../../expressions/index';
import { HttpError } from '../../framework/api/http-error';
import { HttpRequest } from '../../framework/api/http-request';
import { RestClient } from '../../framework/api/rest-client';
import { type App, app } from '../../framework/app';
import { formatDate } from '../../framework/format/date-formats';
import { roundTime } from '../../framework/format/time-zones';
import { type NativeError, onNativeError } from '../device/native-errors';
import { forms } from '../field-rules/added-actions';
import { DorvaneExpressionContext } from '../field-rules/dorvane-expression-context';
import { korvelLogicPlugin } from '../field-rules/korvel-logic-plugin';
import { hubHandlers } from './hub-handlers';

/** The REST client and its classes. */
const api = {
  getInstance: () => app.api,
  createInstance(options?: ConstructorParameters<typeof RestClient>[0]): RestClient {
    app.api = new RestClient(options);
    return app.api;
  },
  HttpError,
  HttpRequest,
};

/** The parser for the server's formulas, and the rules that use it. */
const expressions = {
  DorvaneExpressionContext,
  ExpressionContext,
  ExpressionParser,
  evaluateFormula,
  plugin: korvelLogicPlugin,
};

/** Date helpers for formulas, which put the month first. */
const util = {
  DateUtils: {
    parse: (value: unknown, format?: string) =>
      parseDate(value, format === 'user' ? undefined : format || undefined),
    guessFormat,
    formatDate: (date: Date, _withTime: boolean, format: string) => formatDate(date, format),
    roundTime,
    getUserTime: () => new Date(),
  },
};

declare global {
  interface Window {
    /** The object that the app shares with other scripts. Add members, but keep the existing ones. */
    KORVEL?: {
      App?: App;
      Api?: typeof api;
      expressions?: typeof expressions;
      util?: typeof util;
      forms?: typeof forms;
    };
  }
}

/** Publishes what the native side of the app and extensions access by name. */
export function publishGlobals(): void {
  const { KORVEL = {} } = window;
  // Scripts that ran before the app may have added members, such as actions of their own.
  Object.assign(expressions, KORVEL.expressions);
  Object.assign(util, KORVEL.util);
  Object.assign(forms, KORVEL.forms);
  Object.assign(window, {
    app,
    App: app,
    KORVEL: Object.assign(KORVEL, { App: app, Api: api, expressions, util, forms }),
    alert: (message: string, options?: object) => app.dialogs.showAlert(message, options),
    onNativeError: (error: NativeError, callback?: () => void) => onNativeError(error, callback),
    shouldRotateToOrientation,
    callStateChanged: (calls: string) => app.telephony.callStateChanged(JSON.parse(calls)),
    tarvoAppEventHandlerContext: hubHandlers,
  });
}

/** The app rotates with the device, but never upside down. */
export function shouldRotateToOrientation(angle: number): boolean {
  return angle !== 180;
}
