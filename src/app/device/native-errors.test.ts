/*
 * Checks which label an error code gets, from the platform's plugin first, then the common codes,
 * then the generic label.
 */
import { expect, test } from 'vitest';
import { getErrorLabel } from './native-errors';

// Codes match as number or string; -1004 is listed for ios only.
test.each([
  ['ios', 'ChildBrowser', -1004, 'ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE'],
  ['ios', 'ChildBrowser', '204', '__IGNORE__'],
  ['android', 'ChildBrowser', -1004, 'ERR_MOBILE_GENERIC_NATIVE_ERROR'],
  ['android', 'FileViewer', 503, 'ERR_MOBILE_BROWSER_SERVICE_UNAVAILABLE'],
  ['', 'constructor', 'name', 'ERR_MOBILE_GENERIC_NATIVE_ERROR'],
])('on "%s" %s fails with %s: %s', (platform, pluginName, code, label) => {
  expect(getErrorLabel({ pluginName, code, description: '' }, platform)).toBe(label);
});
