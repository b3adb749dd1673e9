/*
 * Drives a real `RestClient` over a fake network whose answers the tests give by hand, in the
 * order in which the client sends its requests. A missing record makes the client ask at `PING`
 * before the caller hears anything. That second answer decides whether the record is gone, the
 * request merely failed, or the session has to end. What callers hear is gathered in `errors`.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { createConfig } from '../../app/config/config';
import { app } from '../app';
import type { HttpError } from './http-error';
import { RestClient } from './rest-client';
import { FakeNetwork } from './test-network';

const MISSING = { error: 'not_found' };
const PING = 'ping/whattimeisit';

let network: FakeNetwork;
let client: RestClient;
let errors: unknown[];

beforeEach(() => {
  app.config = createConfig();
  network = new FakeNetwork();
  network.isAddressKnown = false;
  client = new RestClient({ http: network.http });
  client.takeTokens({ access_token: 'access', refresh_token: 'refresh' });
  errors = [];
});

/**
 * Notes one value per failure: `gone` for a missing record, else the HTTP status, or the text
 * status where there is none, as with `abort`.
 */
function read(name: string) {
  const error = ({ status, textStatus, isGone }: HttpError) =>
    errors.push(isGone ? 'gone' : status || textStatus);
  return client.call('read', client.buildURL(name), undefined, { error });
}

// An answer or a refusal such as 401 proves that the address is known, so the 404 was about the
// record. A 503 or a page proves nothing, so the caller gets a plain error.
test.each<[what: string, answer: () => Promise<void>, heard: unknown]>([
  ['answers there', () => network.answer(PING, '"2026-05-04T08:00:00Z"'), 'gone'],
  ['refuses another request there', () => network.answer(PING, { error: 'need_login' }, 401), 'gone'],
  ['is busy', () => network.answer(PING, { error: 'busy' }, 503), 'error'],
  ['is hidden behind the page of a Wi-Fi', () => network.answer(PING, '<html>'), 'error'],
])('if a record is missing and the server %s, the caller hears: %s', async (_what, answer, heard) => {
  read('a');
  await network.answer('/a', MISSING, 404);
  // The caller must not hear of the 404 until the address has been checked.
  expect(errors).toEqual([]);
  await answer();
  expect(errors).toEqual([heard]);
  expect(client.isAuthenticated()).toBe(true);
});

test('if the server no longer knows the address, the session ends and no record counts as missing', async () => {
  const endSession = vi.fn();
  client.setRefreshTokenErrorCallback(endSession);
  for (const name of ['a', 'b']) read(name);
  // Both records fail before the ping is answered, so they share one. Its 404 leads to a single
  // attempt to renew the token, and when that fails too, both callers get 401.
  for (const name of ['/a', '/b', PING, '/oauth2/token']) await network.answer(name, MISSING, 404);
  expect(errors).toEqual([401, 401]);
  expect(endSession).toHaveBeenCalledOnce();
  expect(client.isAuthenticated()).toBe(false);
  expect(network.sent).toEqual([]);
});

describe('if the web server has a page instead of the address', () => {
  beforeEach(() => {
    client.serverUrl = '/rest/v11_16';
  });

  // Only an answer from the CRM at a different address would prove a move. Without a new URL, or
  // with the same one, no second ping is sent, so these rows have no answer.
  test.each<[what: string, newUrl?: string, answer?: unknown, status?: number]>([
    ['the CRM does not say where it is now'],
    ['the CRM still counts on this address', '/rest/v11_16'],
    ['the new address has a page as well', '/rest/v11_21', '<html>', 404],
    ['the CRM is in maintenance at the new address', '/rest/v11_21', { error: 'maintenance' }, 503],
  ])('the session continues when %s', async (_what, newUrl, answer, status) => {
    client.findServerUrl = async () => newUrl;
    read('a');
    for (const name of ['/a', PING]) await network.answer(name, '<html>', 404);
    if (answer) await network.answer(`v11_21/${PING}`, answer, status);
    // The last steps of the check run in promises that no awaited answer covers, hence the
    // polling.
    await expect.poll(() => errors).toEqual(['error']);
    expect(client.isAuthenticated()).toBe(true);
    expect(network.sent).toEqual([]);
  });

  test('the session ends when the CRM answers at a new one', async () => {
    client.findServerUrl = async () => '/rest/v11_21';
    read('a');
    await network.answer('/a', '<html>', 404);
    // The check runs twice: for the missing record, and again when the token request gets a page
    // as well. Each time the old address is asked first, then the new one, where `need_login` is
    // enough to show that the CRM is there.
    for (const name of [PING, 'oauth2/token', PING]) {
      await network.answer(`v11_16/${name}`, '<html>', 404);
      if (name === PING) await network.answer(`v11_21/${PING}`, { error: 'need_login' }, 401);
    }
    await expect.poll(() => errors).toEqual([401]);
    expect(client.isAuthenticated()).toBe(false);
  });
});

// A check is forgotten once it has its answer. So `a` and `b` share one ping, while `c` needs
// another.
test('one answer counts for records that are missing together, but not for later ones', async () => {
  for (const names of [['a', 'b'], ['c']]) {
    for (const name of names) read(name);
    for (const name of names) await network.answer(`/${name}`, MISSING, 404);
    await network.answer(PING, '"now"');
  }
  expect(errors).toEqual(['gone', 'gone', 'gone']);
  expect(network.sent).toEqual([]);
});

test('a request can be aborted while the server is asked', async () => {
  const request = read('a');
  await network.answer('/a', MISSING, 404);
  // The ping is still unanswered here, so the abort has to reach the caller without waiting for
  // it.
  request.abort();
  await expect.poll(() => errors).toEqual(['abort']);
});
