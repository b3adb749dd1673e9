/*
 * Follows sessions from signing in to signing out: which credentials open one, where a token is
 * accepted, how long it lasts and what ends it. Most tests share one server without records, while
 * the expiry test starts its own with short token lives.
 */
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { startServer, TestClient, type TestServer } from '../test-client.ts';

let server: TestServer;

beforeAll(async () => {
  server = await startServer({ data: { records: {}, links: {} } });
});
// Runs after failed tests too, so a clock moved by the expiry test cannot reach the next one.
afterEach(() => void vi.useRealTimers());
afterAll(() => server.close());

const client = (access_token: string) => new TestClient(`${server.url}/rest/v10`, { access_token });

// `__proto__` is a name that every plain object answers to, so it must be refused like any unknown
// user. A refresh token that was never issued gives a different error from a failed sign-in.
it.each([
  ['a wrong password', { grant_type: 'password', username: 'sally', password: 'max' }, 'need_login'],
  ['nobody', { grant_type: 'password', username: '__proto__', password: '' }, 'need_login'],
  ['a made-up token', { grant_type: 'refresh_token', refresh_token: 'x' }, 'invalid_grant'],
])('%s opens no session', async (_name, body, error) => {
  expect(await server.anyone.send('POST oauth2/token', { body })).toMatchObject({
    status: 401,
    body: { error },
  });
});

it('requests without a token are refused', async () => {
  expect(await server.anyone.send('GET ping')).toMatchObject({ status: 401, body: { error: 'need_login' } });
});

it('a token is accepted in the header and in the address', async () => {
  const { tokens } = await server.signIn('sally');
  expect((await client(tokens.access_token ?? '').send('GET ping')).status).toBe(200);
  const inQuery = (line: string, query: object) =>
    server.anyone.send(line, { query: { ...query }, body: undefined });
  expect((await inQuery('GET me', { oauth_token: tokens.access_token })).status).toBe(200);
  // A download token in the address is enough to read but not to change anything, and a refresh
  // token does not pass for an access token.
  expect((await inQuery('GET me', { download_token: tokens.download_token })).status).toBe(200);
  expect((await inQuery('PUT me', { download_token: tokens.download_token })).status).toBe(401);
  expect((await inQuery('GET me', { oauth_token: tokens.refresh_token })).status).toBe(401);
});

it('a refresh token renews an expired access token until it expires itself', async () => {
  // With a life of 0 the access token has expired as soon as it is issued, so the test needs no
  // waiting. Lives are in seconds.
  const hasty = await startServer({ accessTokenLife: 0, refreshTokenLife: 60 });
  const { tokens } = await hasty.signIn('sally');
  const expired = new TestClient(`${hasty.url}/rest/v10`, tokens);
  expect(await expired.send('GET me')).toMatchObject({ status: 401, body: { error: 'invalid_grant' } });

  const body = { grant_type: 'refresh_token', refresh_token: tokens.refresh_token };
  const renewed = await hasty.anyone.send('POST oauth2/token', { body });
  expect(renewed.status).toBe(200);
  expect(renewed.body.access_token).not.toBe(tokens.access_token);
  // Moves the clock a full 60 seconds on, the whole life of the refresh token. The same request
  // succeeded just before.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  expect((await hasty.anyone.send('POST oauth2/token', { body })).body.error).toBe('invalid_grant');
  await hasty.close();
});

it('signing out ends all tokens of the session, but no others', async () => {
  // Two sign-ins of the same user, so the test can tell ending a session from ending all sessions
  // of a user.
  const [phone, tablet] = [await server.signIn('sally'), await server.signIn('sally')];
  const { access_token: token, refresh_token } = phone.tokens;
  expect((await phone.send('POST oauth2/logout', { body: { token, refresh_token } })).status).toBe(200);
  expect((await phone.send('GET me')).status).toBe(401);
  // The refresh token has to end as well, or it could still fetch a new access token after signing
  // out.
  const refresh = { grant_type: 'refresh_token', refresh_token };
  expect((await server.anyone.send('POST oauth2/token', { body: refresh })).status).toBe(401);
  expect((await tablet.send('GET me')).status).toBe(200);
});

// The checks before and after the change use the same session, which stays open when the password
// changes. The new password remains on the shared server, so a later test could not sign lin in
// with the old one.
it('a password is checked and changed', async () => {
  const lin = await server.signIn('lin');
  const verify = async (password_to_verify: string) =>
    (await lin.send('POST me/password', { body: { password_to_verify } })).body.valid;
  expect([await verify('lin'), await verify('wrong')]).toEqual([true, false]);

  const change = (old_password: string) =>
    lin.send('PUT me/password', { body: { old_password, new_password: 'better' } });
  // A wrong old password is reported in the body and changes nothing; the next call still succeeds
  // with `lin`.
  expect((await change('wrong')).body).toEqual({ valid: false });
  expect((await change('lin')).body).toEqual({ valid: true });
  expect([await verify('lin'), await verify('better')]).toEqual([false, true]);
});
