import { beforeEach, expect, test, vi } from 'vitest';
import { createConfig } from '../../app/config/config';
import { app } from '../../framework/app';
import { isChanged, type SettingsForm, settingSteps } from './setting-steps';

const settings: Record<string, unknown> = {};

beforeEach(() => {
  Object.assign(app, {
    isNative: true,
    dialogs: { showAlert: vi.fn() },
    lang: { get: (key: string) => key },
    localSecurityManager: {
      getTempCredential: vi.fn(),
      moveTempCredentialsToStorage: vi.fn(),
      resetCredentials: vi.fn(),
    },
    loginManager: {
      getSetting: (name: string) => settings[name],
      setSetting: (values: object) => Object.assign(settings, values),
    },
  });
});

async function save(form: SettingsForm): Promise<void> {
  for (const step of settingSteps.filter((each) => isChanged(each, form))) await step.apply(form);
}

test.each([
  ['left on', true, undefined, 0, 0],
  ['switched off', false, undefined, 0, 1],
  ['switched off and on again with a new password', true, 'new', 1, 0],
])('the stored password when Touch ID is %s', async (_what, touchId, password, stored, forgotten) => {
  const { localSecurityManager } = app;
  vi.mocked(localSecurityManager.getTempCredential).mockReturnValue(password);
  await save({ values: { touchId }, before: { touchId: true } });
  expect(localSecurityManager.moveTempCredentialsToStorage).toHaveBeenCalledTimes(stored);
  expect(localSecurityManager.resetCredentials).toHaveBeenCalledTimes(forgotten);
});

test('secure mode stays off when the phone refuses it, and the user sees an error', async () => {
  vi.stubGlobal('window', {});
  await save({ values: { secureMode: true }, before: { secureMode: false } });
  expect(settings.isSecureModeEnabled).toBe(false);
  expect(app.dialogs.showAlert).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});

test('the log level is the entry of the option that the server names', async () => {
  const options = { 0: 'dev', 1: 'prod', 2: 'error' };
  Object.assign(app, { api: {}, config: createConfig(), metadata: { getField: () => ({ options }) } });
  const step = settingSteps.find(({ names }) => Array.isArray(names) && names.includes('logging'));
  expect(step?.read()).toEqual({ logging: '1' });
  await save({ values: { logging: '2' }, before: { logging: '1' } });
  expect([app.config.logger.logLevel, step?.read()]).toEqual(['error', { logging: '2' }]);
});

test('the language is not changed without a connection, and the user is told why', async () => {
  const show = vi.fn();
  const setLanguage = vi.fn();
  Object.assign(app, { alert: { show }, network: { type: 'none' } });
  Object.assign(app.lang, { setLanguage });
  await expect(save({ values: { language: 'de_DE' }, before: { language: 'en_us' } })).rejects.toThrow();
  expect([show, setLanguage].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

test('changes wait while another language loads, until offline mode has followed the metadata that come with it', async () => {
  const calls: string[] = [];
  const note = (name: string) => () => void calls.push(name);
  const offlineProvider = { start: async () => note('follow')() };
  Object.assign(app, { controller: { clean() {} }, network: { type: 'wifi' }, offlineProvider });
  Object.assign(app, { offline: { syncManager: { hold: note('hold') } } });
  let error: unknown;
  const setLanguage = (_language: string, done: (error?: unknown) => void) => {
    note('load')();
    done(error);
  };
  Object.assign(app.lang, { setLanguage });
  const form = { values: { language: 'de_DE' }, before: { language: 'en_us' } };
  await save(form);
  expect(calls).toEqual(['hold', 'load', 'follow']);
  // The app asks again later, and lets the changes go then.
  error = new Error('failed');
  await expect(save(form)).rejects.toBe(error);
  expect(calls.slice(3)).toEqual(['hold', 'load']);
});
