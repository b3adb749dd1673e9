import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RestClient } from './rest-client';
import { FakeNetwork } from './test-network';

const LOGIN_PAGE = { error: 'need_login', url: 'https://crm.example/login', platform: 'mobile' };

/** Stands in for the window that the client opens. */
const frame = document.createElement('iframe');
const open = vi.fn(() => frame.contentWindow);

let network: FakeNetwork;
let client: RestClient;

beforeEach(() => {
  document.body.append(frame);
  network = new FakeNetwork();
  client = new RestClient({ http: network.http });
  client.setExternalLogin(true);
  client.setExternalLoginUICallback(open);
});

afterEach(() => frame.remove());

const answerFrom = (sender: Window | null, answer: object) =>
  sender?.dispatchEvent.call(
    window,
    new MessageEvent('message', { origin: location.origin, source: sender, data: JSON.stringify(answer) }),
  );

test("requests that need a sign-in wait for the server's page, and messages from other origins are ignored", async () => {
  const answers = ['/a', '/b'].map((url) => client.callAsync('read', url));
  await network.last('/a').answer(LOGIN_PAGE, 401);
  await network.last('/b').answer(LOGIN_PAGE, 401);
  expect(open).toHaveBeenCalledExactlyOnceWith(LOGIN_PAGE.url, '_blank', expect.any(String));
  answerFrom(window, { access_token: 'foreign' });
  answerFrom(frame.contentWindow, { access_token: 'new' });
  await expect.poll(() => network.sent.length).toBe(4);
  expect(network.sent.slice(2).map(({ headers }) => headers['OAuth-Token'])).toEqual(['new', 'new']);
  for (const url of ['/a', '/b']) await network.last(url).answer({ url });
  expect(await Promise.all(answers)).toEqual([{ url: '/a' }, { url: '/b' }]);
});

test.each([
  ['closes it', 'https://crm.example/login'],
  ['never sees the page, because its URL would run a script', 'javascript:alert(1)'],
])('a request fails when the user %s', async (_what, url) => {
  const answer = client.callAsync('read', '/a');
  await network.last('/a').answer({ ...LOGIN_PAGE, url }, 401);
  frame.remove();
  await expect(answer).rejects.toMatchObject({ code: 'need_login' });
});
