import { beforeAll, expect, test } from 'vitest';
import { createRefusal, HttpError } from '../../framework/api/http-error';
import type { Failure } from '../../framework/api/http-layer';
import { startApp } from '../../test-app';
import { OfflineError } from '../storage/offline-error';
import { judgeError } from './judge-answer';

beforeAll(() => startApp());

/** An answer from a proxy or the like instead of the CRM. */
const failBefore = (status: number, textStatus?: Failure) =>
  new HttpError({ xhr: { status, responseText: '<h1>Welcome</h1>' } }, textStatus);

const record = { id: 'a1', date_modified: '2026-03-02T08:00:00Z', name: 'Theirs' };

test.each<[what: string, error: unknown, kind: string, detail?: object]>([
  ['a lost connection', failBefore(0), 'later'],
  ['an answer that is cut off', failBefore(200, 'parsererror'), 'later'],
  ['an expired sign-in', createRefusal(401), 'later', { isUnsent: true }],
  ['an expired token', createRefusal(400, { error: 'invalid_grant' }), 'later', { isUnsent: true }],
  ['a server that is busy or in maintenance', createRefusal(503), 'later', { isUnsent: true }],
  ['a client that is too old', createRefusal(433), 'later', { isUnsent: true }],
  ['a failure of the device', OfflineError.OutOfSpaceError, 'later'],
  ['a proxy that can not reach its server', failBefore(404), 'later', { isUnsent: true }],
  ['a Wi-Fi sign-in page', failBefore(403), 'later', { isUnsent: true }],
  ['a deleted record', createRefusal(404), 'gone'],
  ['a newer record', createRefusal(409, { record }), 'conflict', { record }],
  ['a conflict without a record', createRefusal(409), 'failed', { status: 500 }],
  [
    'a conflict with another record',
    createRefusal(409, { record: { ...record, id: 'a2' } }),
    'failed',
    { status: 500 },
  ],
  [
    'a wrong value',
    createRefusal(422, { error: 'invalid_parameter', error_message: 'Too long' }),
    'failed',
    { status: 422, message: 'Too long', code: 'invalid_parameter' },
  ],
  ['changed metadata', createRefusal(412), 'failed', { status: 412, code: 'refused' }],
])('%s', (_what, error, kind, detail = {}) => {
  expect(judgeError(error, 'a1')).toEqual({ kind, ...detail });
});
