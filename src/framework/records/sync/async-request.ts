import { HttpError } from '../../api/http-error';
import type { RequestMethod, RequestOptions } from '../../api/record-requests';
import { app } from '../../app';

/** A request that is no load or save of a record, with the messages that tell the user about it. */
export interface AsyncRequest {
  loader: { url: string; data?: unknown; method?: RequestMethod; apiOptions?: RequestOptions };
  alerts?: {
    /** Shown while it runs; false for none. */
    loading?: string | false;
    success?: string | false | ((answer: unknown) => string | false);
    /** Key of a label, or what makes the text. */
    error?: string | ((error: unknown) => string);
    method?: string;
  };
  /** Resolves with nothing after a failure. */
  shouldSwallowPromiseError?: boolean;
}

/** Stands for a record in the events: the request never counts as one that the device could answer. */
const SUBSTITUTE = { offlineReadDisabled: true };

interface FetchState {
  requestFinished: boolean;
  message: string | null | undefined;
  /** The sender shows its own message. */
  hasCustomSuccessAlert: boolean;
}

declare module '../../event-hub' {
  interface AppEvents {
    'data:fetch:start': [method: string, model: typeof SUBSTITUTE, state: FetchState];
    'data:fetch:success': [method: string, model: typeof SUBSTITUTE, state: FetchState];
    'data:fetch:error': [method: string];
  }
}

/** Sends the request with the alerts of a load or save. */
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
  // The same object as at the start: by it listeners know which request has ended.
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
