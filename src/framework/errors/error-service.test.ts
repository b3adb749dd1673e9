import { beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../api/http-error';
import type { Failure } from '../api/http-layer';
import { app } from '../app';
import { ErrorService, type HttpFailure } from './error-service';

/** An error service that notes which of its answers ran. */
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
  override handleUnauthorizedError(): void {
    this.answers.push('unauthorized');
  }
  override handleNotFoundError(...[, record, options]: HttpFailure): void {
    this.answers.push(`not found: ${record} ${options?.limit}`);
  }
}

beforeEach(() => {
  Object.assign(app, {
    alert: { show: vi.fn() },
    lang: { get: (key: string, module = '', context = {}) => `${key} ${module} ${JSON.stringify(context)}` },
    logger: { error: vi.fn(), warn: vi.fn() },
  });
});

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
])('status %i (%s, code %s) is answered by: %s', (status, textStatus, code, answer) => {
  const service = new NotingErrorService();
  const error = Object.assign(new HttpError({ xhr: { status } }, textStatus), { code });
  service.handleHttpError(error, 'record', { limit: 20 });
  expect(service.answers).toEqual([answer]);
});

test('another room can answer a status of its own', () => {
  const service = new ErrorService();
  const answer = vi.fn();
  service.statusCodes[-100] = answer;
  const error = new HttpError({ xhr: { status: -100 } });
  service.handleHttpError(error, 'record');
  expect(answer).toHaveBeenCalledWith(error, 'record', undefined);
});

test('names the rule that a value breaks in the words of its module', () => {
  const context = { module: 'Accounts', max: 5 };
  expect(new ErrorService().getErrorString('maxValue', context)).toBe(
    'ERROR_MAXVALUE Accounts {"module":"Accounts","max":5}',
  );
});
