/*
 * Tests both ways of signing in outside of the app, over HTTP and against running servers. The
 * first test plays browser and app through the whole flow: discovery, sign-in page, code, tokens
 * and renewal. The second one starts with a refused request, signs in at the address in the
 * answer, and signs out. The servers are started once, before the tests, and closed after them.
 */
import { afterAll, expect, it } from 'vitest';
import { loginSettings } from '../../src/app/config/login.ts';
import { startServer, TestClient } from '../test-client.ts';

/**
 * The tests pick their server by its position in this list.
 */
const servers = [await startServer({ signIn: 'identity' }), await startServer({ signIn: 'page' })] as const;
afterAll(() => Promise.all(servers.map((server) => server.close())));

/** A browser that stores cookies and follows every redirect except the last one, which leads to the app. */
function openBrowser() {
  // The cookies outlive a single call, because the identity service needs them to recognize a
  // sign-in that has begun.
  const cookies = new Map<string, string>();
  return async function load(url: string, body?: FormData): Promise<{ url: string; text: string }> {
    const cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    // Redirects are followed by hand. Otherwise `fetch` would skip the cookies of the answers in
    // between, and would try to load the app's own address.
    const response = await fetch(url, {
      method: body ? 'POST' : 'GET',
      body,
      headers: { cookie },
      redirect: 'manual',
    });
    for (const line of response.headers.getSetCookie()) {
      // Keeps only name and value: `a=b; path=/` is stored as a and b.
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      cookies.set(name, value);
    }
    const target = response.headers.get('location');
    if (!target) return { url, text: await response.text() };
    const next = new URL(target, url).href;
    // The next step is a GET without the form, even after a POST.
    return next.startsWith(loginSettings.idm.redirectUri) ? { url: next, text: '' } : load(next);
  };
}

it('the identity service signs users in, and the server accepts and renews its tokens', async () => {
  const [server] = servers;
  const { tenant, stsUrl } = (await server.anyone.send('GET metadata/public')).body.config;
  const { idm } = loginSettings;
  const discovery = await (await fetch(`${stsUrl}${idm.stsKnownConfigUrlSuffix}`)).json();
  // The tenant has the form `vtq:sample:iam:eu:1:tenant`, so its second part, "sample", goes into
  // the client id.
  const client = { client_id: idm.clientId.replace('{tenantVtq}', tenant.split(':')[1]), client_secret: '' };
  const query = new URLSearchParams({
    ...client,
    state: '42',
    response_type: 'code',
    redirect_uri: idm.redirectUri,
    scope: idm.scope.join(' '),
  });
  const load = openBrowser();
  const page = await load(`${discovery.authorization_endpoint}?${query}`);
  // Both attempts post to the same address, which shows that a wrong password doesn't end the
  // sign-in.
  const fill = (password: string) => {
    const form = new FormData();
    form.append('name', 'sally');
    form.append('password', password);
    return load(page.url, form);
  };
  expect((await fill('guess')).text).toContain('The name or the password is wrong.');
  const answer = new URL((await fill('sally')).url).searchParams;
  expect(answer.get('state')).toBe('42');

  const redeem = async (form: Record<string, string>) =>
    (
      await fetch(discovery.token_endpoint, {
        method: 'POST',
        body: new URLSearchParams({ ...client, ...form }),
      })
    ).json();
  const code = answer.get('code') ?? '';
  const tokens = await redeem({ grant_type: 'authorization_code', code, redirect_uri: idm.redirectUri });
  const renewed = await redeem({ grant_type: 'refresh_token', refresh_token: tokens.refresh_token });
  // The API accepts these tokens only if the identity service has reported them to the CRM's
  // sessions, the renewed one included.
  for (const { access_token } of [tokens, renewed]) {
    const { body } = await new TestClient(`${server.url}/rest/v10`, { access_token }).send('GET me');
    expect(body.current_user.user_name).toBe('sally');
  }
});

it('a server with its own sign-in page sends its address to clients that are not signed in', async () => {
  const [, server] = servers;
  const { status, body } = await server.anyone.send('GET ping');
  expect([status, body.platform]).toEqual([401, 'mobile']);
  const form = new FormData();
  // This sample user's password is the same as the name.
  for (const name of ['name', 'password']) form.append(name, 'sally');
  const text = await (await fetch(body.url, { method: 'POST', body: form })).text();
  // The tokens are in the page's script, not in a redirect. The pattern relies on `access_token`
  // being the first one behind "#".
  const [, access_token = ''] = /done#access_token=(\w+)/.exec(text) ?? [];
  const sally = new TestClient(`${server.url}/rest/v10`, { access_token });
  expect((await sally.send('GET ping')).status).toBe(200);
  expect((await sally.send('POST oauth2/logout', { body: {} })).body.url).toContain('/sign-on/off');
});
