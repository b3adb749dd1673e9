import { expect, test } from 'vitest';

const PAGE = new URL('/error-not-supported-platform.html', location.href);

test.each([
  ['', new URL('../', PAGE).href],
  ['?desktop_url=https://crm.example/?mobile=0', 'https://crm.example/?mobile=0'],
  ['?desktop_url=itms-apps://store/app', 'itms-apps://store/app'],
  ['?desktop_url=crm.example/site', 'http://crm.example/site'],
  ['?desktop_url=../site?mobile=0', new URL('../site?mobile=0', PAGE).href],
  ['?desktop_url=javascript:alert(1)', 'http://javascript:alert(1)'],
])('the page for unsupported browsers, opened with "%s", links to %s', async (query, target) => {
  const frame = document.createElement('iframe');
  frame.src = PAGE.href + query;
  const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve));
  document.body.append(frame);
  await isLoaded;
  expect(frame.contentDocument?.querySelector('#desktop-link')).toHaveProperty('href', target);
});
