import { HttpError } from '../../api/http-error';
import type { RequestMethod, RequestOptions } from '../../api/record-requests';
import { app } from '../../app';

/** A request other than loading or saving a record, with the messages for the user. */
export interface AsyncRequest {
  loader: { url: string; data?: unknown; method?: RequestMethod; apiOptions?: RequestOptions };
  alerts?: {
    /** Shown while the request is running. False for no message. */
    loading?: string | false;
    success?: string | false | ((answer: unknown) => string | false);
    /** Key of a label, or a function that returns the text. */
    error?: string | ((error: unknown) => string);
    method?: string;
  };
  /** Resolves with undefined after a failure, instead of rejecting. */
  shouldSwallowPromiseError?: boolean;
}

/** Takes the place of the record in the events. The device can't answer these requests. */
const SUBSTITUTE = { offlineReadDisabled: true };

interface FetchState {
  requestFinished: boolean;
  message: string | null | undefined;
  /** The caller shows its own message. */
  hasCustomSuccessAlert: boolean;
}

declare module '../../event-hub' {
  interface AppEvents {
    'data:fetch:start': [method: string, model: typeof SUBSTITUTE, state: FetchState];
    'data:fetch:success': [method: string, model: typeof SUBSTITUTE, state: FetchState];
    'data:fetch:error': [method: string];
  }
}

/** Sends the request, with the same alerts as a load or save. */
export async function syncAsync(request: AsyncRequest): Promise<unknown> {
  const { loader, alerts = {}, shouldSwallowPromiseError } = request;
  const method = alerts.method ?? loader.method ?? 'read';
  const state = toState(false, alerts.loading);
  app.events.trigger('data:fetch:start', method, SUBSTITUTE, state);
  const { method: verb = 'read', url, data, apiOptions } = loader;
  let answer: unknown;
  try {
    answer = await app.api.callAsync(verb, url, data, apiOptions);
  } catch (error) {
    app.events.trigger('data:fetch:error', method);
    reportFailure(error, alerts.error);
    if (shouldSwallowPromiseError) return undefined;
    throw error;
  }
  const text = typeof alerts.success === 'function' ? alerts.success(answer) : alerts.success;
  // Pass the same object as at the start, because listeners identify the request by it.
  app.events.trigger('data:fetch:success', method, SUBSTITUTE, Object.assign(state, toState(true, text)));
  return answer;
}

function toState(requestFinished: boolean, text: string | false | undefined): FetchState {
  return { requestFinished, message: text === false ? null : text, hasCustomSuccessAlert: text === false };
}

function reportFailure(error: unknown, message: string | ((error: unknown) => string) | undefined): void {
  if (!message) {
    if (error instanceof HttpError) app.error.handleHttpError(error);
    return;
  }
  const text = typeof message === 'function' ? message(error) : app.lang.get(message);
  if (text) app.alert.show('tarvo_data_manager', { level: 'error', messages: text, autoClose: true });
}
