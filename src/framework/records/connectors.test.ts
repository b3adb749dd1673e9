/*
 * Checks when the connectors manager answers from its cache and when it asks the server. The test
 * manager and the cache work together through a helper that records each callback in order, so a
 * check that calls back twice shows up as two entries.
 */
import { beforeEach, expect, test } from 'vitest';
import { ConnectorsManager } from './connectors';
import { lastRequest, requests, setUpApp } from './test-app';

beforeEach(setUpApp);

const manager = new ConnectorsManager();
const usable = { eapm_bean: true, testing_enabled: true, test_passed: true };

function check(name: string): string[] {
  const heard: string[] = [];
  manager.checkConnector({
    name,
    criteria: ['eapm_bean', 'test_passed'],
    success: () => heard.push('usable'),
    error: () => heard.push('not usable'),
  });
  return heard;
}

test('reads the connectors once, and again if the requested one can’t be used', () => {
  const heard = check('Maps');
  lastRequest().answer({
    _hash: 'h1',
    connectors: { _hash: 'h2', Maps: usable, Sign: { ...usable, test_passed: false } },
  });
  expect(heard).toEqual(['usable']);
  expect(check('Maps')).toEqual(['usable']);
  expect(requests).toHaveLength(1);

  // Sign was cached with test_passed false, so the first callback reports an error at once. The
  // new answer then passes the same criteria and adds the second callback.
  const signing = check('Sign');
  lastRequest().answer({ connectors: { Sign: usable } });
  expect(signing).toEqual(['not usable', 'usable']);
});

test('a connector can’t be used if the server doesn’t have it or doesn’t respond', () => {
  const unknown = check('Maps');
  lastRequest().answer({});
  const untold = check('Maps');
  lastRequest().fail(500);
  expect([unknown, untold]).toEqual([['not usable'], ['not usable']]);
});
