/*
 * Checks how failed requests, render failures and uncaught errors travel through the error service
 * to a handler or an alert. Request tests pass an error to `handleHttpError` and read which
 * handler answered, either from a recording subclass or from a mock placed on the instance. Render
 * tests call the service and inspect the arguments of the alert. The language stub returns its
 * key, module and context as text, so expected messages show which label was chosen and what fills
 * it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../api/http-error';
import type { Failure } from '../api/http-layer';
import { app } from '../app';
import { ErrorService, type HttpFailure } from './error-service';

/** An error service that records which of its handlers were called. */
class NotingErrorService extends ErrorService {
  answers: string[] = [];
  override handleStatusCodesFallback(): void {
    this.answers.push('fallback');
  }
  override handleTimeoutError(): void {
    this.answers.push('timeout');
  }
  override handleInvalidGrantError(): void {
    this.answers.push('session expired');
  }
  /**
   * `handleNeedLoginError` isn't overridden here, so the code `need_login` also ends up in this
   * method through the base class.
   */
  override handleUnauthorizedError(): void {
    this.answers.push('unauthorized');
  }
  /**
   * Noting the record and options shows that they arrive along with the error.
   */
  override handleNotFoundError(...[, record, options]: HttpFailure): void {
    this.answers.push(`not found: ${record} ${options?.limit}`);
  }
}

beforeEach(() => {
  // Fresh mocks for each test keep the first recorded call of `alert.show` that of the current
  // test.
  Object.assign(app, {
    alert: { show: vi.fn() },
    lang: {
      get: (key: string, module = '', context = {}) => `${key} ${module} ${JSON.stringify(context)}`,
      getModuleName: (module: string) => module,
    },
    logger: { error: vi.fn(), warn: vi.fn() },
  });
});

// Status 0 and 200 are told apart by the text status, 400 and 401 by the code. For 400 with
// `bad_filter`, no `handleBadFilterError` exists and no default for 400 has been added, so the
// fallback answers.
test.each<[number, Failure, string | undefined, string]>([
  [0, 'timeout', undefined, 'timeout'],
  [0, 'error', undefined, 'fallback'],
  [200, 'timeout', undefined, 'timeout'],
  [400, 'error', 'invalid_grant', 'session expired'],
  [400, 'error', 'bad_filter', 'fallback'],
  [401, 'error', 'need_login', 'unauthorized'],
  [401, 'error', undefined, 'unauthorized'],
  [404, 'error', undefined, 'not found: record 20'],
  [422, 'error', undefined, 'fallback'],
  [503, 'error', undefined, 'fallback'],
])('status %i (%s, code %s) is handled by: %s', (status, textStatus, code, answer) => {
  const service = new NotingErrorService();
  const error = Object.assign(new HttpError({ xhr: { status } }, textStatus), { code });
  service.handleHttpError(error, 'record', { limit: 20 });
  expect(service.answers).toEqual([answer]);
});

// The code is split at underscores and hyphens, so both `too_many_seats` and `too-many-seats` give
// `handleTooManySeatsError`. Only 400 and 401 look at the code: 503 with the same code goes to
// `handleServerError`.
test.each([
  [400, 'too_many_seats', 'handleTooManySeatsError'],
  [401, 'too-many-seats', 'handleTooManySeatsError'],
  [400, undefined, 'handleUnspecified400Error'],
  [412, undefined, 'handleHeaderPreconditionFailed'],
  [503, 'too_many_seats', 'handleServerError'],
])('status %i with the code %s reaches the handler that an extension adds as %s', (status, code, name) => {
  const service = new NotingErrorService();
  const handler = vi.fn();
  // The handler has to be the object's own property under a name that its prototypes lack, or the
  // service doesn't find it.
  Object.assign(service, { [name]: handler });
  const error = Object.assign(new HttpError({ xhr: { status } }), { code });
  service.handleHttpError(error, 'record', { limit: 20 });
  expect(handler).toHaveBeenCalledWith(error, 'record', { limit: 20 });
  expect(service.answers).toEqual([]);
});

test('the user is told as usual if the handler of an extension fails', () => {
  const service = new NotingErrorService();
  Object.assign(service, {
    handleServerError() {
      throw new Error('faulty');
    },
  });
  service.handleHttpError(new HttpError({ xhr: { status: 500 } }));
  expect(service.answers).toEqual(['fallback']);
});

// `not_found` becomes `handleNotFoundError`, which is an own property here but also exists on the
// prototype, so it's passed over. `timeout` and `validation` likewise name methods of the class,
// and all three end in the fallback.
test("a server's code reaches no method of the app, even if an extension has replaced it", () => {
  const service = new NotingErrorService();
  const handleNotFoundError = vi.fn();
  Object.assign(service, { handleNotFoundError });
  for (const code of ['not_found', 'timeout', 'validation']) {
    service.handleHttpError(Object.assign(new HttpError({ xhr: { status: 400 } }), { code }));
  }
  expect(handleNotFoundError).not.toHaveBeenCalled();
  expect(service.answers).toEqual(['fallback', 'fallback', 'fallback']);
});

test('other modules can add a handler for a status', () => {
  const service = new ErrorService();
  const answer = vi.fn();
  // The table is read when a failure arrives, so an entry added after construction counts.
  service.statusCodes[-100] = answer;
  const error = new HttpError({ xhr: { status: -100 } });
  service.handleHttpError(error, 'record');
  expect(answer).toHaveBeenCalledWith(error, 'record', undefined);
});

test('names the broken validation rule with the labels of the module', () => {
  const context = { module: 'Accounts', max: 5 };
  expect(new ErrorService().getErrorString('maxValue', context)).toBe(
    'ERROR_MAXVALUE Accounts {"module":"Accounts","max":5}',
  );
});

// A field failure names the field, the other kinds name the module. The two spaces in the expected
// messages surround the empty module, since these labels are fetched without one.
test.each([
  ['_renderField', 'error', 'ERR_RENDER_FIELD_FAILED_TITLE', 'ERR_RENDER_FIELD_FAILED_MSG  ["phone"]'],
  ['view_render_denied', 'warning', 'ERR_NO_VIEW_ACCESS_TITLE', 'ERR_NO_VIEW_ACCESS_MSG  ["Accounts"]'],
  ['other', 'error', 'ERR_GENERIC_TITLE', 'ERR_INTERNAL_ERR_MSG  ["Accounts"]'],
])('shows the user a message for the render error %s', (kind, level, title, message) => {
  new ErrorService().handleRenderError({ module: 'Accounts', name: 'detail' }, kind, { name: 'phone' });
  const [key, options] = vi.mocked(app.alert.show).mock.calls[0] ?? [];
  expect([key, options?.level]).toEqual(['render_error_Accounts_detail', level]);
  expect(options?.title).toContain(title);
  expect(options?.messages?.[0]).toBe(message);
});

// With no module the name is empty, which swaps `ERR_RENDER_FAILED_MSG` for the label about the
// screen.
test('says that a part of the screen is missing if it belongs to no module', () => {
  new ErrorService().handleRenderError({ name: 'header' }, '_renderHtml');
  const [, options] = vi.mocked(app.alert.show).mock.calls[0] ?? [];
  expect(options?.messages?.[0]).toContain('ERR_RENDER_SCREEN_FAILED_MSG');
});

test("reports an uncaught error, but not the browser's notice about size observers", () => {
  // The stub must be in place before `enableOnError`, which reads and replaces `window.onerror`
  // and adds a listener for rejections.
  vi.stubGlobal('window', { addEventListener: vi.fn() });
  const service = new ErrorService();
  // The mocked return keeps the real method from running, which would call `logger.fatal`, absent
  // from the stubbed logger.
  const report = vi.spyOn(service, 'handleUnhandledError').mockReturnValue();
  service.enableOnError();
  window.onerror?.('ResizeObserver loop completed with undelivered notifications.');
  window.onerror?.('x is not defined', 'app.js', 7);
  expect(report.mock.calls).toEqual([['x is not defined', 'app.js', 7]]);
  vi.unstubAllGlobals();
});
