/*
 * Runs the login screen in a real browser against a fake network, where a test holds each request
 * until it answers or fails it. A test opens the screen through `open` or `openWithServer`, which
 * set the shared `network` and `view`, then acts through page locators and checks both the screen
 * and the requests sent. The locators are looked up anew at each use, so they survive a render.
 * Tests of the fingerprint also replace the native bridge and play the app's pause and resume
 * events in a chosen order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInPhone } from '../../../phone/stand-in-phone';
import { SERVER_OF_PAGE } from '../../app/config/browser-config';
import type { ConfigChanges } from '../../app/config/config';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { secrets } from '../test-app';
import { setUpScreens, showScreen } from '../test-screen';
import { LoginSettingsScreenView } from './login-settings-screen-view';
import { LoginView } from './login-view';

const CRM = 'http://crm.example';
const TOKENS = { access_token: 'access', refresh_token: 'refresh' };

let network: FakeNetwork;
let view: LoginView;

// Disposes whatever `view` holds at the end, so a test that opens a second login screen must
// assign it to the same variable.
afterEach(() => {
  view.dispose();
});

function open(config?: ConfigChanges): void {
  network = setUpScreens(config);
  view = showScreen(LoginView, 'Login');
}

/** The user has confirmed the server, which has no identity service. */
function openWithServer(config: ConfigChanges = {}): void {
  // The spread comes last, so a test that passes its own `loginSettings` replaces this whole
  // object, including `useHttps: false`.
  open({ siteUrl: CRM, loginSettings: { useHttps: false }, ...config });
  // With `isIdm` set, the screen goes straight to user name and password. The tests that leave it
  // unset get the step that confirms the server first. The view is already open here, so it has to
  // render again.
  app.loginManager.setTempSetting({ isIdm: false });
  view.render();
}

const userName = page.getByRole('textbox', { name: 'Username' });
const password = page.getByLabelText('Password');
const logIn = page.getByRole('button', { name: 'Log In', exact: true });

/**
 * Reads the request at the moment of the call. Where a test has to wait for it, the call belongs
 * inside the function given to `expect.poll`, so that a retry sees a newer request.
 */
const getSentLogin = () => JSON.parse(String(network.last('oauth2/token').body));

test('allows signing in with the keyboard alone, and removes the password afterwards', async () => {
  openWithServer({ setupBuddyEnabled: false });
  await expect.element(logIn).toBeDisabled();
  await userName.click();
  // The Tab has to lead from the user name to the password, and Enter has to submit. The spaces
  // around the password are part of it and must reach the server, unlike those around a server
  // address, which are trimmed.
  await userEvent.keyboard('sally{Tab} s3cret {Enter}');
  expect(getSentLogin()).toMatchObject({ username: 'sally', password: ' s3cret ' });
  await network.last().answer(TOKENS);
  // Searches the model, the cache and the stored secrets as one text, so the password is found
  // wherever it is nested. `secrets` is spread so that its entries become part of that text.
  expect(JSON.stringify([view.model, app.cache.store.getAll(), [...secrets]])).not.toContain('s3cret');
  expect(app.localSecurityManager.getTempCredential()).toBeUndefined();
  await expect.element(password).toHaveValue('');
});

// `kept` is the password expected in the field afterwards, and also decides the button: '' after a
// 401 means disabled, 's3cret' after a 500 means that the user can send it again at once.
test.each([
  ['a wrong password', 401, ''],
  ['a server error', 500, 's3cret'],
])('lets the user try again after %s', async (_what, status, kept) => {
  openWithServer();
  await userName.fill('sally');
  await password.fill('s3cret');
  // The second click arrives while the first request is still open and must not send another one.
  await logIn.dblClick();
  expect(network.sent).toHaveLength(1);
  await expect.element(page.getByRole('button', { name: 'Loading...' })).toBeDisabled();
  await network.last().answer({ error: 'need_login' }, status);
  expect(app.error.handleHttpError).toHaveBeenCalledOnce();
  await expect.element(userName).toHaveValue('sally');
  await expect.element(password).toHaveValue(kept);
  await expect.element(logIn).toHaveProperty('disabled', !kept);
});

test('only sends a password to the server on the screen', async () => {
  openWithServer();
  await userName.fill('sally');
  await password.fill('s3cret');
  // Changes the server without rendering, so the screen still names crm.example when the user
  // clicks. The click must show the new server and drop the password instead of sending it there.
  app.loginManager.setTempSetting({ loginUrl: 'http://other.example', isIdm: false });
  await logIn.click();
  await expect.element(page.getByRole('button', { name: 'Login Settings, other.example' })).toBeVisible();
  await expect.element(password).toHaveValue('');
  expect(network.sent).toHaveLength(0);
});

// The columns are the place, `isNative`, the changed login settings and the button texts in their
// order on the screen. A phone offers one way to sign in, a web page can offer two.
// `externalLoginOnly` wins even where `externalLoginVisible` is false.
test.each([
  ['a phone', true, {}, ['Log In']],
  [
    'a phone with nothing else than single sign-on',
    true,
    { externalLoginOnly: true, externalLoginVisible: false },
    ['Single Sign-On'],
  ],
  ['a web page', false, {}, ['Log In', 'Single Sign-On']],
  ['a web page without passwords', false, { externalLoginOnly: true }, ['Single Sign-On']],
  ['a web page without single sign-on', false, { externalLoginVisible: false }, ['Log In']],
])('offers the ways to sign in on %s', (_where, isNative, loginSettings, expected) => {
  openWithServer({ loginSettings });
  app.isNative = isNative;
  view.render();
  const buttons = Array.from(view.$('.login__submit, .login__second'), ({ textContent }) => textContent);
  expect(buttons).toEqual(expected);
});

test('a web page inside the CRM names the whole address of its server', async () => {
  open({ siteUrl: SERVER_OF_PAGE });
  app.isNative = false;
  view.render();
  await expect.element(page.getByText(location.host, { exact: true })).toBeVisible();
});

test('asks for a server first if none is set up', async () => {
  open();
  const address = page.getByRole('textbox', { name: 'Server URL' });
  const next = page.getByRole('button', { name: 'Continue' });
  // `query` looks once and returns null if there is no such element, whereas `expect.element`
  // would wait for one.
  expect(userName.query()).toBeNull();
  await expect.element(next).toBeDisabled();
  // A scheme without a host doesn't normalize to an address, so the form stays incomplete.
  await address.fill('http://');
  await expect.element(next).toBeDisabled();

  await address.fill('nowhere.example');
  await next.click();
  // An address typed without a scheme is tried over HTTPS. Both requests have to fail before the
  // check ends, and the user must then see one error, not two.
  await (await network.next('https://nowhere.example')).fail('error');
  await (await network.next('nowhere.example/rest/v10/ping')).fail('error');
  await expect.poll(() => app.error.handleHttpError).toHaveBeenCalledOnce();
  // The failed check has put the old settings back, so the device still counts as one without a
  // server.
  expect(app.loginManager.getTempSetting().siteUrl).toBe('');

  await address.clear();
  await address.click();
  // Enter in the address field must do the same as the button. The slash at the end must not show
  // up in the server's name later.
  await userEvent.keyboard('crm.example/{Enter}');
  await network.answer('crm.example/rest/v10/metadata/public', {});
  // A 401 with `need_login` is a good result here: the server has responded and wants a sign-in.
  await (await network.next('crm.example/rest/v10/ping')).answer({ error: 'need_login' }, 401);
  await expect.element(userName).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Login Settings, crm.example' })).toBeVisible();
});

test('keeps the server of a link that arrives while another one is checked', async () => {
  open();
  const address = page.getByRole('textbox', { name: 'Server URL' });
  await address.fill('slow.example');
  await page.getByRole('button', { name: 'Continue' }).click();
  const answer = await network.next('https://slow.example');
  // Plays a link that arrives during the check. `updateLoginSettings` compares the address it has
  // checked with the present one, finds slow.example replaced by linked.example, and returns
  // before it shows problems or restores the old settings.
  app.loginManager.setTempSetting({ loginUrl: 'linked.example', isIdm: undefined });
  view.render();
  await answer.fail('error');
  await expect.element(page.getByRole('button', { name: 'Continue' })).toBeEnabled();
  await expect.element(address).toHaveValue('linked.example');
  expect(app.loginManager.getTempSetting()).toMatchObject({ siteUrl: 'https://linked.example' });
  expect(app.loginManager.getTempSetting().isIdm).toBeUndefined();
  // The check of slow.example must also stop after its first failure, without going on to the
  // ping.
  expect(network.sent).toHaveLength(1);
});

// The same address reaches the app in three ways. In each of them the form must show it and wait
// for Continue, because the app doesn't know yet how users of that server sign in.
test.each([
  ['came with the app', {}, ''],
  ['is preset', { defaultServerUrl: CRM }, ''],
  ['is set by the company', {}, CRM],
])('first asks a server that %s how its users sign in', async (_whence, preset, loginUrl) => {
  open({ siteUrl: CRM, loginSettings: { ...preset, useHttps: false } });
  if (loginUrl) {
    app.loginManager.setTempSetting({ loginUrl });
    view.render();
  }
  expect(userName.query()).toBeNull();
  await expect.element(page.getByRole('textbox', { name: 'Server URL' })).toHaveValue(CRM);
  await page.getByRole('button', { name: 'Continue' }).click();
  await network.answer('metadata/public', {});
  await network.answer('ping', { error: 'need_login' }, 401);
  await expect.element(userName).toBeVisible();
});

// The form has no checkbox for single sign-on here, so `updateLoginSettings` leaves `isSSO` out.
// Reading an absent checkbox as false would turn single sign-on off.
test('keeps single sign-on when the user confirms the server, but has no say in it', async () => {
  open({
    siteUrl: CRM,
    loginSettings: { useHttps: false, externalLoginOnly: true, externalLoginVisible: false },
  });
  await page.getByRole('button', { name: 'Continue' }).click();
  await network.answer('metadata/public', {});
  const signInPage = { error: 'need_login', url: `${CRM}/sign-on`, platform: 'mobile' };
  await network.answer('ping', signInPage, 401);
  await expect.element(page.getByRole('button', { name: 'Single Sign-On' })).toBeVisible();
  expect(userName.query()).toBeNull();
});

test("keeps the user and all settings when a server doesn't respond", async () => {
  openWithServer();
  app.loginManager.setTempSetting({ loginName: 'sally' });
  app.loginManager.handleLoginSuccess();
  app.loginManager.setSetting('fontSize', 'large');
  const settings = showScreen(LoginSettingsScreenView, 'Login');
  // Setting a value by script fires no event, so the input event is triggered by hand.
  settings.$('#login_settings_server_url').val('nowhere.example').trigger('input');
  // Not awaited yet, because the check can't end before the two requests below have failed.
  const check = settings.updateLoginSettings();
  await (await network.next('nowhere.example')).fail('error');
  await (await network.next('nowhere.example/rest/v10/ping')).fail('error');
  expect(await check).toBe(false);

  view = showScreen(LoginView, 'Login');
  await password.fill('s3cret');
  // No user name is typed: the form clears it for another server, and the failed check must have
  // brought sally back. If she were taken for a new user, the font size would be lost.
  await logIn.click();
  app.loginManager.handleLoginSuccess();
  expect(app.loginManager.getSetting('fontSize')).toBe('large');
});

test('signs in without the password if the phone recognizes the user, but not for another user', async () => {
  const authenticate = vi.fn(() => 1);
  window.nativeBridge = standInPhone({ LocalSecurityPlugin: { authenticate } });
  openWithServer();
  app.localSecurityManager.storeCredentials('sally', 's3cret');
  view.render();
  const recognise = page.getByRole('button', { name: 'Log in with Face ID' });

  // The stored password belongs to sally, so for jdoe the phone isn't even asked. The counts below
  // would be 2 if it were.
  await userName.fill('jdoe');
  await recognise.click();
  await userName.fill('sally');
  await recognise.click();
  await expect.poll(() => getSentLogin()).toMatchObject({ username: 'sally', password: 's3cret' });
  expect(authenticate).toHaveBeenCalledOnce();
  expect(network.sent).toHaveLength(1);

  // The password has been changed elsewhere.
  await network.last().answer({ error: 'need_login' }, 401);
  await password.fill('n3w');
  await logIn.click();
  await network.last().answer(TOKENS);
  await expect.element(recognise).toBeEnabled();
  await recognise.click();
  // The three requests are the stored password, the typed one, and the stored one again, which is
  // now the new one.
  await expect.poll(() => network.sent.length).toBe(3);
  expect(getSentLogin()).toMatchObject({ username: 'sally', password: 'n3w' });
});

test('removes the overlays of the previous screen, but not those of the next one', async () => {
  openWithServer();
  const { hideAll } = app.overlayManager;
  await expect.poll(() => hideAll).toHaveBeenCalledOnce();
  view.onAfterShow();
  // Takes the screen away before its delayed clean-up runs. The wait leaves time for a late call,
  // which would remove the overlays of the next screen.
  view.$el.detach();
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(hideAll).toHaveBeenCalledOnce();
});

/** The phone's question for the fingerprint. `answer` is 1 if the phone recognizes the user. */
function askForFingerprint() {
  // Holds the open questions. `pop` answers the latest one, and does nothing if none is open.
  const answers: ((answer: number) => void)[] = [];
  const authenticate = vi.fn(() => new Promise<number>((resolve) => answers.push(resolve)));
  window.nativeBridge = standInPhone({ LocalSecurityPlugin: { authenticate } });
  openWithServer();
  app.localSecurityManager.storeCredentials('sally', 's3cret');
  app.loginManager.setTempSetting({ loginName: 'sally' });
  view.render();
  // Lets pending promise callbacks run before the next event, so that the order in the text is the
  // order the view sees.
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  const events = {
    pause: () => view.onAppPause(),
    resume: () => view.onAppResume(),
    refuse: () => answers.pop()?.(2),
    recognize: () => answers.pop()?.(1),
  };
  const play = async (order: string) => {
    for (const name of order.split(' ')) {
      events[name as keyof typeof events]();
      await settle();
    }
  };
  return { authenticate, play };
}

// The phone's own dialog can pause the app, and its answer can come before or after the resume.
// Such a resume must not count as the user's return, or a refusal would lead straight to the next
// question.
test.each(['refuse', 'pause refuse resume', 'pause resume refuse', 'pause refuse resume resume'])(
  'asks each returning user once for the fingerprint if the phone reports "%s"',
  async (order) => {
    const { authenticate, play } = askForFingerprint();
    await page.getByRole('button', { name: 'Log in with Face ID' }).click();
    for (const count of [1, 2, 3]) {
      await expect.poll(() => authenticate).toHaveBeenCalledTimes(count);
      await play(order);
      expect(authenticate).toHaveBeenCalledTimes(count);
      // A pause and resume without an open question is a real return, and raises the count that
      // the next round expects. The click before the loop accounts for the first.
      await play('pause resume');
    }
  },
);

test('sends a stored password only until the server refuses it, and then asks for the new one', async () => {
  const { authenticate, play } = askForFingerprint();
  // One count serves for both checks, because each return here leads to one question and one
  // request.
  const returnAndSend = async (count: number) => {
    await play('pause resume');
    await expect.poll(() => authenticate).toHaveBeenCalledTimes(count);
    await play('recognize');
    await expect.poll(() => network.sent.length).toBe(count);
  };
  await returnAndSend(1);
  // The server refuses everybody.
  await network.last().answer({ error: 'license_expired' }, 403);
  // A 403 says nothing about the password, so it stays stored and the next return sends it again.
  // The 401 that follows ends that.
  await returnAndSend(2);
  vi.mocked(app.alert.show).mockClear();
  await network.last().answer({ error: 'need_login', error_message: 'Too many attempts' }, 401);
  const messages = ['Too many attempts', expect.stringContaining('Enter your new password')];
  expect(app.alert.show).toHaveBeenLastCalledWith('auth_error', expect.objectContaining({ messages }));

  await play('pause resume');
  await page.getByRole('button', { name: 'Log in with Face ID' }).click();
  // Neither the return nor the click may ask for the fingerprint or send the refused password
  // again, so both counts stay at 2.
  expect([authenticate.mock.calls.length, network.sent.length]).toEqual([2, 2]);
  await expect.poll(() => app.alert.show).toHaveBeenCalledTimes(3);

  await password.fill('n3w');
  await logIn.click();
  await network.last().answer(TOKENS);
  // Ends the session that the tokens have started, so that the same screen can sign in again with
  // the newly stored password.
  app.api.resetAuth();
  await expect.element(page.getByRole('button', { name: 'Log in with Face ID' })).toBeEnabled();
  await page.getByRole('button', { name: 'Log in with Face ID' }).click();
  await expect.poll(() => authenticate).toHaveBeenCalledTimes(3);
  await play('recognize');
  await expect.poll(() => getSentLogin()).toMatchObject({ password: 'n3w' });
});

test('asks nobody for the fingerprint who is signing in, or waits for the first sync', async () => {
  const { authenticate, play } = askForFingerprint();
  await play('pause resume');
  await expect.poll(() => authenticate).toHaveBeenCalledOnce();
  await play('pause recognize resume');
  await expect.poll(() => network.sent.length).toBe(1);
  // Returns once while the request is open, and below once more after the tokens have arrived.
  // Neither may ask again, so one question and one request remain.
  await play('pause resume');
  await network.last().answer(TOKENS);
  await expect.element(page.getByRole('button', { name: 'Log in with Face ID' })).toBeEnabled();
  await play('pause resume');
  expect([authenticate.mock.calls.length, network.sent.length]).toEqual([1, 1]);
});

test('asks again for the fingerprint when the phone has lost its question, but not after a double tap', async () => {
  const { authenticate, play } = askForFingerprint();
  const recognise = page.getByRole('button', { name: 'Log in with Face ID' });
  await recognise.dblClick();
  await expect.poll(() => authenticate).toHaveBeenCalledOnce();
  await play('pause resume');
  expect(authenticate).toHaveBeenCalledOnce();
  const now = performance.now();
  // Moves the clock 5 seconds ahead for one click, so that it counts as a new attempt and not as
  // part of the double tap. The first question is still unanswered then.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(now + 5000);
  await recognise.click();
  clock.mockRestore();
  await expect.poll(() => authenticate).toHaveBeenCalledTimes(2);
  await play('recognize');
  await expect.poll(() => getSentLogin()).toMatchObject({ username: 'sally', password: 's3cret' });
});
