import { upperFirst } from 'lodash-es';
import { HttpError } from '../api/http-error';
import { app } from '../app';
import { addCrashReportBreadcrumb } from '../breadcrumbs';
import { callSafely } from '../call-safely';
import type { LabelContext } from '../language/language';
import { type FailedComponent, showRenderError } from './render-errors';

declare module '../app' {
  interface Services {
    error: Errors;
  }
}

/** The type of the service. The app declares the handlers that it adds here through declaration merging. */
export interface Errors extends ErrorService {}

/** A failed request, its record or collection, and its sync options. */
export type HttpFailure = [error: HttpError, record?: unknown, options?: Record<string, unknown>];
export type HttpErrorHandler = (...failure: HttpFailure) => void;

interface OldErrorOptions {
  statusCodes?: Record<number, HttpErrorHandler>;
  disableOnError?: boolean;
}

/** Browsers report this when a size observer continues in the next frame. It's not an error. */
const RESIZE_NOTICE = /^ResizeObserver loop/;

/** Label of the message for each validator. */
const VALIDATOR_LABELS: Record<string, string> = {
  maxValue: 'ERROR_MAXVALUE',
  minValue: 'ERROR_MINVALUE',
  maxLength: 'ERROR_MAX_FIELD_LENGTH',
  minLength: 'ERROR_MIN_FIELD_LENGTH',
  datetime: 'ERROR_DATETIME',
  required: 'ERROR_FIELD_REQUIRED',
  email: 'ERR_MOBILE_EMAIL',
  primaryEmail: 'ERROR_PRIMARY_EMAIL',
  duplicateEmail: 'ERROR_DUPLICATE_EMAIL',
  number: 'ERROR_NUMBER',
  isBefore: 'ERROR_IS_BEFORE',
  isAfter: 'ERROR_IS_AFTER',
  greaterThan: 'ERROR_IS_GREATER_THAN',
  lessThan: 'ERROR_IS_LESS_THAN',
  tagNameInvalid: 'ERROR_TAG_NAME_INVALID',
};

/** Methods by status that only extensions define. */
const ADDED_HANDLERS: Record<number, string> = {
  400: 'handleUnspecified400Error',
  405: 'handleMethodNotAllowedError',
  412: 'handleHeaderPreconditionFailed',
  424: 'handleMethodFailureError',
  500: 'handleServerError',
  502: 'handleServerError',
  503: 'handleServerError',
};

/**
 * Selects the handler of a failed request by status and code. Each handler is a method, which the app overrides to tell
 * the user. By default they all call `handleStatusCodesFallback`.
 */
export class ErrorService {
  /** The labels of the messages for invalid values. Extensions use them, too. */
  readonly errorName2Keys = VALIDATOR_LABELS;

  /** Handlers by HTTP status. Other statuses go to the fallback. */
  readonly statusCodes: Record<number, HttpErrorHandler> = {
    0: (...failure) => this.#handleNoAnswer(...failure),
    200: (...failure) => this.#handleNoAnswer(...failure),
    400: (...failure) => this.#handleByCode(failure, this.#getDefaultHandler(400)),
    401: (...failure) => this.#handleByCode(failure, this.handleUnauthorizedError),
    403: (...failure) => this.handleForbiddenError(...failure),
    404: (...failure) => this.handleNotFoundError(...failure),
    409: (...failure) => this.handleMethodConflictError(...failure),
  };

  /** Handlers by the server's error code. For status 400 and 401 they take precedence over the status's handler. */
  readonly errorCodes = new Map<string, HttpErrorHandler>([
    ['invalid_grant', (...failure) => this.handleInvalidGrantError(...failure)],
    ['need_login', (...failure) => this.handleNeedLoginError(...failure)],
  ]);

  #isCatching = false;

  init(): void {
    this.enableOnError();
  }

  handleHttpError(error: HttpError, record?: unknown, options?: Record<string, unknown>): void {
    addCrashReportBreadcrumb('handleHttpError', { code: error.code, status: error.status });
    const handler = this.statusCodes[error.status] ?? this.#getDefaultHandler(error.status);
    const handle = () => {
      handler.call(this, error, record, options);
      return true;
    };
    // If an extension's handler fails, the user still learns of the error, and the caller goes on.
    const isHandled = callSafely(`The handler of status ${error.status}`, handle);
    if (!isHandled) this.handleStatusCodesFallback(error, record, options);
  }

  /** Handles all failures without a handler of their own. */
  handleStatusCodesFallback(...[error]: HttpFailure): void {
    app.logger.error(String(error));
  }

  handleTimeoutError(...failure: HttpFailure): void {
    this.handleStatusCodesFallback(...failure);
  }

  handleInvalidGrantError(...failure: HttpFailure): void {
    this.handleUnauthorizedError(...failure);
  }

  handleNeedLoginError(...failure: HttpFailure): void {
    this.handleUnauthorizedError(...failure);
  }

  handleUnauthorizedError(...failure: HttpFailure): void {
    this.handleStatusCodesFallback(...failure);
  }

  handleForbiddenError(...failure: HttpFailure): void {
    this.handleStatusCodesFallback(...failure);
  }

  handleNotFoundError(...failure: HttpFailure): void {
    this.handleStatusCodesFallback(...failure);
  }

  handleMethodConflictError(...failure: HttpFailure): void {
    this.handleStatusCodesFallback(...failure);
  }

  /** Handles an uncaught error. */
  handleUnhandledError(message: unknown, address?: string, line?: number): void {
    app.logger.fatal(`${message} at ${address} on line ${line}`);
  }

  /** Removes other messages, because invalid fields show their own. */
  handleValidationError(_error?: unknown): void {
    app.alert.dismissAll();
  }

  handleRenderError(component: FailedComponent, kind: string, field?: { name?: string }): void {
    showRenderError(component, kind, field);
  }

  /** The message for a value that a validator refuses. The context fills the message's placeholders. */
  getErrorString(validator: string, context: LabelContext & { module?: string }): string {
    return app.lang.get(VALIDATOR_LABELS[validator] ?? validator, context.module, context);
  }

  /** Installs the handler for uncaught errors, once. Returns false if it's already installed. */
  enableOnError(handler?: () => void, receiver?: unknown): boolean {
    if (this.#isCatching) return false;
    this.#isCatching = true;
    const report = (message: unknown, address?: string, line?: number) => {
      if (handler) handler.call(receiver);
      else this.handleUnhandledError(message, address, line);
    };
    const previous = window.onerror;
    window.onerror = (message, address, line, ...rest) => {
      if (!RESIZE_NOTICE.test(String(message))) report(message, address, line);
      return previous?.call(window, message, address, line, ...rest);
    };
    window.addEventListener('unhandledrejection', ({ reason }) => {
      // A failed request has already been reported, even if no code waits for its promise.
      if (!(reason instanceof HttpError)) report(reason);
    });
    return true;
  }

  /** Throws an error with the call stack in its message, or returns it if asked to. */
  throwErrorWithCallStack(cause: Error | string, isReturned = false): Error {
    app.logger.warn(
      'The function `Core.Error#throwErrorWithCallStack` is deprecated in 7.10. Please do not use it.',
    );
    const error = cause instanceof Error ? cause : new Error(cause);
    error.message += `; ${error.stack}`;
    if (isReturned) return error;
    throw error;
  }

  #handleNoAnswer(...failure: HttpFailure): void {
    if (failure[0].textStatus === 'timeout') this.handleTimeoutError(...failure);
    else this.handleStatusCodesFallback(...failure);
  }

  #handleByCode(failure: HttpFailure, otherwise: HttpErrorHandler): void {
    const { code = '' } = failure[0];
    const name = code.split(/[_-]/).map(upperFirst).join('');
    const handler = this.errorCodes.get(code) ?? this.#findAdded(`handle${name}Error`) ?? otherwise;
    handler.apply(this, failure);
  }

  #getDefaultHandler(status: number): HttpErrorHandler {
    return this.#findAdded(ADDED_HANDLERS[status] ?? '') ?? this.handleStatusCodesFallback;
  }

  /**
   * Finds a handler that an extension has added to this object. A server's code must not reach the methods of the app.
   */
  #findAdded(name: string): HttpErrorHandler | undefined {
    const isAdded = Object.hasOwn(this, name) && !(name in Object.getPrototypeOf(this));
    const handler: unknown = isAdded && Reflect.get(this, name);
    return typeof handler === 'function' ? (...failure) => handler.apply(this, failure) : undefined;
  }

  // For extensions

  /** Called by older extensions to set up the service. */
  initialize({ statusCodes, disableOnError }: OldErrorOptions = {}): void {
    app.logger.warn(
      'The function `Core.Error#initialize` is deprecated in 7.10. Please do not use it. ' +
        'The function initializing the component is `Core.Error#init`',
    );
    Object.assign(this.statusCodes, statusCodes);
    if (!disableOnError) this.enableOnError();
  }

  /** Read by older extensions. */
  get remoteLogging(): boolean {
    app.logger.warn('`Core.Error#remoteLogging` property has been deprecated since 7.10.');
    return false;
  }
}
