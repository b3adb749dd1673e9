/*
 * Checks `app.data.syncAsync` with a mocked `callAsync`, so each test decides what the request
 * returns. Listeners on the three fetch events add what they receive to the shared `heard`, which
 * is emptied together with the mocks' calls before each test, so the lists and call counts start
 * fresh.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HttpError } from '../../api/http-error';
import { app } from '../../app';
import { membersOf } from '../../utils/members';
import { setUpApp } from '../test-app';

const callAsync = vi.fn();
const show = vi.fn();
const heard: unknown[] = [];

beforeEach(() => {
  setUpApp();
  vi.clearAllMocks();
  heard.length = 0;
  Object.assign(app, { api: { callAsync }, alert: { show } });
  // Copy the state, because `syncAsync` changes this same object on success. Without the copy, the
  // first entry would already contain '3 made'.
  app.events.on('data:fetch:start', (method, _model, state) => heard.push(method, { ...state }));
  app.events.on('data:fetch:success', (_method, _model, state) => heard.push(state));
  app.events.on('data:fetch:error', () => heard.push('error'));
});

test('any request fires the same events as a load or save', async () => {
  callAsync.mockResolvedValueOnce({ count: 3 });
  const loader = { url: 'Quotes/convert', method: 'create' as const };
  const success = (answer: unknown) => `${membersOf(answer).count} made`;
  expect(await app.data.syncAsync({ loader, alerts: { loading: false, success } })).toEqual({ count: 3 });
  expect(heard).toEqual([
    'create',
    { requestFinished: false, message: null, hasCustomSuccessAlert: true },
    { requestFinished: true, message: '3 made', hasCustomSuccessAlert: false },
  ]);
});

test('a failure is shown with the text of the caller or as usual, and the rejection can be suppressed', async () => {
  const error = new HttpError({});
  callAsync.mockRejectedValue(error);
  const loader = { url: 'Quotes/convert' };
  await expect(app.data.syncAsync({ loader, alerts: { error: 'ERR_CONVERT' } })).rejects.toBe(error);
  expect(show).toHaveBeenCalledWith(
    'tarvo_data_manager',
    expect.objectContaining({ messages: 'ERR_CONVERT' }),
  );
  // Without an error text, an `HttpError` goes to the usual handler. The first call had its own
  // text, so the handler has run exactly once.
  expect(await app.data.syncAsync({ loader, shouldSwallowPromiseError: true })).toBeUndefined();
  expect(app.error.handleHttpError).toHaveBeenCalledExactlyOnceWith(error);
});
