import { beforeAll, expect, test } from 'vitest';
import { HttpError } from '../../framework/api/http-error';
import type { Failure } from '../../framework/api/http-layer';
import { startApp } from '../../test-app';
import { OfflineError } from '../storage/offline-error';
import { judgeRefusal } from './judge-answer';

beforeAll(() => startApp());

function fail(status: number, body: object = {}, textStatus: Failure = 'error'): HttpError {
  const getResponseHeader = () => 'application/json';
  return new HttpError(
    { xhr: { status, responseText: JSON.stringify(body), getResponseHeader } },
    textStatus,
  );
}

const record = { id: 'a1', date_modified: '2026-03-02T08:00:00Z', name: 'Theirs' };

test.each<[what: string, error: unknown, kind: string, detail?: object]>([
  ['a lost connection', fail(0), 'later'],
  ['an answer that is cut off', fail(200, {}, 'parsererror'), 'later'],
  ['an ended sign-in', fail(401), 'later'],
  ['an expired token', fail(400, { error: 'invalid_grant' }), 'later'],
  ['a server that is busy or maintained', fail(503), 'later'],
  ['a client that is too old', fail(433), 'later'],
  ['a failure of the device', OfflineError.OutOfSpaceError, 'later'],
  ['a record that is gone', fail(404), 'gone'],
  ['a newer record', fail(409, { record }), 'conflict', { record }],
  ['a conflict with nothing', fail(409), 'refused', { status: 500 }],
  [
    'a conflict with another record',
    fail(409, { record: { ...record, id: 'a2' } }),
    'refused',
    { status: 500 },
  ],
  [
    'a wrong value',
    fail(422, { error_message: 'Too long' }),
    'refused',
    { status: 422, message: 'Too long' },
  ],
  ['other metadata', fail(412), 'refused', { status: 412 }],
])('%s', (_what, error, kind, detail = {}) => {
  expect(judgeRefusal(error, 'a1')).toEqual({ kind, ...detail });
});
