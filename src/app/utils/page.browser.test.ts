/*
 * Checks the page and address helpers in a real browser, since they depend on layout, script
 * loading and window events. The body is rebuilt before each test, but whatever a test adds to the
 * head, window or app stays for the tests after it.
 */
import { beforeEach, expect, test } from 'vitest';
import { app } from '../../framework/app';
import { _normalizeUrl, resolveUrl } from '../../framework/utils/urls';
import { toggleKeyboardOverlayFix } from './keyboard-overlay-fix';
import { isElVisible, loadScript } from './page';

beforeEach(() => {
  document.body.innerHTML = '<textarea style="height: 100%"></textarea><p hidden></p>';
});

test('loads a script once, and reports every failure', async () => {
  // The script counts its own runs. The second call finds a tag with the same src and resolves
  // without adding another, so the count stays 1.
  const src = 'data:text/javascript,window.runs=(window.runs||0)+1';
  await loadScript(src);
  await loadScript(src);
  expect(Reflect.get(window, 'runs')).toBe(1);
  const broken = 'data:text/javascript;base64,?';
  await expect(loadScript(broken)).rejects.toBeInstanceOf(Event);
  // The second attempt fails only because loadScript removes the broken tag. If the tag stayed,
  // this call would find it and resolve.
  await expect(loadScript(broken)).rejects.toBeInstanceOf(Event);
});

test('detects whether an element is visible', () => {
  expect(isElVisible(document.querySelector('textarea'))).toBe(true);
  // For a list, the first element decides. The hidden paragraph has no layout box, so its
  // offsetParent is null.
  expect(isElVisible(document.querySelectorAll('p'))).toBe(false);
  expect(isElVisible(undefined)).toBe(false);
});

test.each([
  ['www.example.com/a b', true, 'http://www.example.com/a%20b'],
  ['https://example.com/a%20b?50%', true, 'https://example.com/a%20b?50%25'],
  ['mailto:mia@example.com', false, 'mailto:mia@example.com'],
  ['javascript:alert(1)', false, 'http://javascript:alert(1)'],
])('completes the address %s', (url, isEncoded, completed) => {
  expect(_normalizeUrl(url, isEncoded)).toBe(completed);
});

test('resolves a relative address', () => {
  expect(resolveUrl('../b?c', 'https://crm.example/x/y/')).toBe('https://crm.example/x/b?c');
  // The test page's own path can vary, so only the scheme and the final slash are compared.
  expect(resolveUrl('..', location.href)).toMatch(/^http.*\/$/);
});

test("enlarges a text input to fill the space above an iPhone's keyboard", () => {
  Object.assign(app, { platform: { ios: true } });
  Object.assign(window, { nativeBridge: { exec() {} } });
  const viewport = document.createElement('meta');
  viewport.name = 'viewport';
  viewport.content = 'width=device-width, viewport-fit=cover, height=700';
  // Goes first in the head, so that a lookup of the first viewport tag finds this one even if the
  // page already has another.
  document.head.prepend(viewport);
  const input = document.querySelector('textarea');

  toggleKeyboardOverlayFix({ isEnabled: true, inputSelector: 'textarea' });
  window.dispatchEvent(new Event('keyboardWillShow'));
  expect(viewport.content).toBe('width=device-width');
  window.dispatchEvent(new Event('keyboardDidShow'));
  // parseInt reads the initial "100%" as 100, so a height that nobody changed fails this check.
  expect(Number.parseInt(input?.style.height ?? '', 10)).toBeGreaterThan(100);
  toggleKeyboardOverlayFix({ isEnabled: false });
  expect(viewport.content).toBe('width=device-width, viewport-fit=cover, height=700');
  expect(input?.style.height).toBe('100%');
  // Once disabled, the keyboard events must no longer touch the viewport.
  window.dispatchEvent(new Event('keyboardWillShow'));
  expect(viewport.content).toContain('viewport-fit=cover');
});
