/*
 * Runs the real metadata manager, reader, cache and reduction against a fake server. The object
 * `server` holds the next responses, `beforeEach` rebuilds it together with the services on `app`,
 * and the tests change it before they call `sync`. A sync takes the metadata from there, then the
 * labels through `readLabels`, and hands both to `set`, which reduces, merges and caches them.
 * Other tests call `set` directly, as an extension would. A restart is played by putting a new
 * manager on `app` and calling `init`, so that only what is in `app.cache` survives.
 */
import { omit } from 'lodash-es';
import { beforeEach, expect, test, vi } from 'vitest';
import { MetadataSource } from '../../../server/metadata/metadata-source';
import { createConfig } from '../../app/config/config';
import { MemoryBucket } from '../../app/stores/bucket';
import { createBucket, NO_ROWS } from '../../app/stores/test-bucket';
import { SupportedFeaturesDetector } from '../../app/supported-features';
import { OfflineMode } from '../../offline/offline-mode';
import { Acl } from '../access/acl';
import { User, type UserCallback } from '../access/user';
import { HttpError } from '../api/http-error';
import type { RequestCallbacks } from '../api/record-requests';
import { app } from '../app';
import { Cache } from '../cache/cache';
import { Language } from '../language/language';
import { Bean } from '../records/bean';
import { MetadataManager, type MetadataSyncOptions } from './metadata-manager';
import type { LabelFile, Metadata } from './metadata-types';
import newMetadata from './reduction';
import { surroundings } from './reduction/test-reduction';

/** The server's responses: its metadata, and the labels per language. A language without labels is missing. */
const server = {
  metadata: {} as Metadata,
  labels: {} as Record<string, LabelFile>,
};

/**
 * The file name from `ordered_labels` serves as the URL, so 'de.json' finds the German labels. The
 * clone keeps changes that the app makes to its labels out of `server`.
 */
const readLabels = vi.fn(async (_method: string, url: string) => {
  const labels = server.labels[url];
  if (!labels) throw new HttpError({ xhr: { status: 404 } });
  return structuredClone(labels);
});

const handleHttpError = vi.fn();

// `clearAllMocks` resets the call counts of the mocks that live outside the tests. Without it, an
// expectation such as "called once" would also count the calls of earlier tests.
beforeEach(() => {
  vi.clearAllMocks();
  server.metadata = {
    _hash: 'first',
    server_info: { version: '13.0', flavor: 'RASK' },
    ordered_labels: { default: 'en_us', en_us: 'en.json', de_DE: 'de.json' },
    modules_info: { Accounts: { visible: true } },
    modules: { Accounts: { fields: { name: { name: 'name', type: 'name' } } } },
  };
  server.labels = {
    'en.json': { app_strings: { LBL_OK: 'Fine' } },
    'de.json': { app_strings: { LBL_OK: 'Gut' } },
  };
  // The whole literal is evaluated before anything is assigned, so these constructors run while
  // `app` still has the services of the previous test. They must not depend on each other through
  // `app`.
  Object.assign(app, {
    config: createConfig(),
    cache: new Cache(createBucket()),
    api: {
      // Answers synchronously and with a clone. `set` tidies and reduces the object it gets, which
      // would otherwise change what the server sends next time.
      getMetadata: ({ callbacks }: { callbacks: Required<RequestCallbacks> }) =>
        callbacks.success(structuredClone(server.metadata), { uid: 1, aborted: false, abort() {} }),
      callAsync: readLabels,
      isAuthenticated: () => false,
    },
    acl: new Acl(),
    user: new User({ preferences: { language: 'en_us' } }),
    lang: new Language(),
    date: { locale: vi.fn() },
    error: { handleHttpError },
    logger: { debug: vi.fn(), warn: vi.fn(), error: vi.fn() },
    platform: { version: '' },
    supportedFeaturesDetector: new SupportedFeaturesDetector(),
    metadata: new MetadataManager(),
    baseMetadata: {},
    _app_strings: [],
    _app_list_strings: [],
    _mod_strings: [],
    ...surroundings,
  });
  // Has to follow the assignment, because it is the manager now on `app` that needs a reducer:
  // `set` throws without one, and many tests call it without `prepare`.
  newMetadata.start();
});

/** Resolves with the error of the sync, if any. */
function sync(options?: MetadataSyncOptions): Promise<unknown> {
  // The manager reports a failure as the argument of its callback, so this promise never rejects.
  // A successful sync resolves with undefined, a failed one with the error itself.
  return new Promise((resolve) => app.metadata.sync(resolve, options));
}

test('stores the first response, and later ones only if the server has new metadata', async () => {
  expect(await sync()).toBeUndefined();
  expect(app.lang.get('LBL_OK')).toBe('Fine');
  expect(app.metadata.getField({ module: 'Accounts', name: 'name' })).toMatchObject({ type: 'name' });
  expect(app.metadata.getModule('Calendar')).toBeDefined();
  expect(app.metadata.getHash()).toBe('first');

  // The hash is still 'first' and this manager has applied it, so the sync ends before it asks for
  // labels. That is why `readLabels` keeps its count of one.
  await sync();
  expect(readLabels).toHaveBeenCalledTimes(1);

  // A new hash along with modules makes the manager start again from the app's own metadata.
  // Accounts, which came from the server, disappears, while Calendar, which the app brings along,
  // stays.
  server.metadata = { ...server.metadata, _hash: 'second', modules: { Contacts: {} } };
  await sync();
  expect(app.metadata.getModule('Contacts')).toBeDefined();
  expect(app.metadata.getModule('Accounts')).toBeUndefined();
  expect(app.metadata.getModule('Calendar')).toBeDefined();
  expect(app.metadata.getHash()).toBe('second');
});

test('lists load the fields for offline mode from the first sync on, even if the user turns it on later', async () => {
  app.offline = new OfflineMode({ hasDatabase: true });
  // The user's choice must not influence what is stored. Turning offline mode on later doesn't
  // change the server's hash, so the next sync would skip the update and the field would still be
  // lacking.
  app.offline.userEnabled = false;
  server.metadata.config = { offlineEnabled: true };
  server.metadata.modules = {
    Calls: { fields: { parent_type: { name: 'parent_type', type: 'parent_type' } } },
  };
  await sync();
  expect(app.metadata.getModule('Calls', 'basicFields')).toContain('parent_type');
});

test('loads the labels of another language even if nothing else has changed', async () => {
  await sync();
  // The hash is the same as before, so without `forceRefresh` the sync would return before it
  // reads 'de.json'.
  await sync({ language: 'de_DE', forceRefresh: true });
  expect(app.lang.get('LBL_OK')).toBe('Gut');
  expect(app.lang.getLanguage()).toBe('de_DE');
});

test('reads labels that the server sends as text, and refuses a broken text', async () => {
  // The sync asks for the English file, but this one call gets the German labels as JSON text.
  // 'Gut' therefore proves that the text was parsed and used.
  readLabels.mockResolvedValueOnce(JSON.stringify(server.labels['de.json']) as LabelFile);
  expect(await sync()).toBeUndefined();
  expect(app.lang.get('LBL_OK')).toBe('Gut');
  // The labels are read before the language or the metadata changes, so a text that can't be
  // parsed leaves the earlier labels in place. `forceRefresh` is needed to get as far as the
  // labels at all.
  readLabels.mockResolvedValueOnce('{"app_strings":' as LabelFile);
  expect(await sync({ forceRefresh: true })).toMatchObject({ code: 'sync_failed' });
  expect(app.lang.get('LBL_OK')).toBe('Gut');
});

test('keeps its language if the server does not store the new one', async () => {
  await sync();
  const refusal = new HttpError({ xhr: { status: 500 } });
  // `beforeChange` runs when the labels are loaded but before `setCurrentLanguage` and `set`. Its
  // rejection must reach the callback as the same object, and both the language and its labels
  // must stay English.
  const beforeChange = () => Promise.reject(refusal);
  expect(await sync({ language: 'de_DE', forceRefresh: true, beforeChange })).toBe(refusal);
  expect([app.lang.getLanguage(), app.lang.get('LBL_OK')]).toEqual(['en_us', 'Fine']);
});

test('users whose language the server lacks get the default language of the server', async () => {
  app.user.set({ id: 'ann', preferences: { language: 'fr_FR' } });
  let finish: UserCallback | undefined;
  // Keeps the callback instead of calling it, which holds the sync at the point where it waits for
  // the server to store the language.
  const updateLanguage = vi.spyOn(app.user, 'updateLanguage').mockImplementation((_language, callback) => {
    finish = callback;
  });
  const end = sync();
  // The sync gets here only after some asynchronous steps, so the call has to be awaited by
  // polling. Awaiting `end` would block, as it can't resolve before `finish` is called.
  await expect.poll(() => updateLanguage).toHaveBeenCalledWith('en_us', expect.anything());
  // The sync must still be running: requests sent before the server has answered would carry the old hash.
  expect(app.metadata.isSyncing()).toBe(true);
  finish?.();
  expect(await end).toBeUndefined();
  expect(app.lang.getLanguage()).toBe('en_us');
});

test('treats an empty response as that of an old server', async () => {
  server.metadata = {};
  expect(await sync()).toMatchObject({ code: 'sync_failed' });
});

test.each([
  [{ version: '6.7.0', flavor: 'RASK' }, 'server_version_incompatible'],
  [{ version: '13.0', flavor: 'OTHER' }, 'server_flavor_incompatible'],
])('refuses a server of %o', async (server_info, code) => {
  // The server is checked before labels are requested and before `set`, so a refusal leaves the
  // manager with the empty object it was created with.
  server.metadata.server_info = server_info;
  expect(await sync()).toMatchObject({ code, server_info });
  expect(app.metadata.get()).toEqual({});
});

test('keeps its metadata when the labels are invalid, and accepts the next response', async () => {
  const { labels } = server;
  server.labels = {};
  const error = await sync();
  expect(error).toMatchObject({ status: 404, code: 'sync_failed', label: 'ERR_SYNC_FAILED' });
  expect(handleHttpError).toHaveBeenCalledWith(error);
  expect(app.metadata.get()).toEqual({});
  expect(app.metadata.isSyncing()).toBe(false);
  // The failed sync did not record its hash as applied. The same response, still with the hash
  // 'first', is therefore not taken for unchanged and needs no `forceRefresh`.
  server.labels = labels;
  expect(await sync()).toBeUndefined();
  expect(app.metadata.getModule('Accounts')).toBeDefined();
});

test('keeps its metadata, also for the next start, when the new metadata is broken', async () => {
  await sync();
  // `get` returns the stored object itself, so only a clone can show a later change.
  const before = structuredClone(app.metadata.get());
  server.metadata._hash = 'broken';
  const processConfig = () => {
    throw new TypeError('No such settings');
  };
  Object.assign(app, { localSecurityManager: { processConfig } });
  // Even an empty config is applied, which is what calls `processConfig`. By then the manager has
  // already dropped its old metadata to make room for the hash 'broken', so `set` has to put back
  // both the metadata and the hash.
  server.metadata.config = {};
  expect(await sync()).toBeInstanceOf(TypeError);
  expect(app.metadata.get()).toEqual(before);
  expect(app.metadata.getHash()).toBe('first');
  // `set` writes to the cache even when it fails, after it has restored the previous metadata. A
  // new manager must therefore find the old state there.
  app.metadata = new MetadataManager();
  app.metadata.init();
  expect(app.metadata.get()).toEqual(before);
});

const fields = { name: { name: 'name', type: 'name' }, city: { name: 'city', type: 'varchar' } };
const panel = { fields: ['name', 'city'] };
/**
 * Takes any value as panels, because the cases below also pass tables with numeric keys and panels
 * without fields.
 */
const edit = (panels: unknown) => ({ edit: { meta: { panels } } });

/** Accounts with one invalid or unusual part. */
const accounts = (odd: object) => ({ modules: { Accounts: { fields, views: edit([panel]), ...odd } } });

// The path is where the unreadable part sits in the server's data, as the warning names it. An
// empty path means that the part is accepted or ignored silently. The table with the keys 3 and 5
// is such a case: it has to be read as the list 'name', 'city'.
test.each<[what: string, odd: object, path: string]>([
  ['a hash among the currencies', { currencies: { _hash: 'x', eur: { rate: 2 } } }, ''],
  ['an empty currency', { currencies: { usd: null, eur: { rate: 2 } } }, 'currencies.usd'],
  ['a list of texts that is null', { app_list_strings: { moduleList: null } }, 'app_list_strings.moduleList'],
  ['a module that is null', { modules: { ...accounts({}).modules, Calls: null } }, 'modules.Calls'],
  ['an empty field', accounts({ fields: { ...fields, fax: '' } }), 'modules.Accounts.fields.fax'],
  [
    'panels and fields as a table',
    accounts({ views: edit({ 1: { fields: { 3: 'name', 5: 'city' } } }) }),
    '',
  ],
  [
    'an empty field in a panel',
    accounts({ views: edit([{ fields: [null, 'name', 'city'] }]) }),
    'modules.Accounts.views.edit.meta.panels.0.fields.0',
  ],
  [
    'a panel without fields in a dropdown view',
    accounts({ dropdownViews: { edit: { city: { Rome: edit([{}]).edit, Oslo: edit([panel]).edit } } } }),
    'modules.Accounts.dropdownViews.edit.city.Rome.meta.panels.0',
  ],
])('%s does not affect anything else', async (_what, odd, path) => {
  const currencies = { eur: { rate: 2 } };
  // `odd` comes last and replaces whole members. A case that changes `modules` therefore has to
  // bring a complete Accounts, while one that changes only the currencies keeps the usual module.
  Object.assign(server.metadata, structuredClone({ ...accounts({}), currencies, ...odd }));
  expect(await sync()).toBeUndefined();
  const { metadata, lang } = app;
  expect(metadata.getCurrencies()).toEqual({ eur: { rate: 2, conversion_rate: 2 } });
  expect(Object.keys(metadata.getField({ module: 'Accounts' }))).toEqual(['name', 'city']);
  // Reads the fields of the dropdown views as well as those of the usual panel, so the Oslo view
  // must survive when the Rome view beside it is left out.
  const shown = metadata.getViewFields({ module: 'Accounts', view: 'edit' });
  expect(Object.keys(shown)).toEqual(['name', 'city']);
  expect(lang.getModuleName('Accounts')).toBe('Accounts');
  // `String` turns the arguments of each call into one text. Comparing the whole list also catches
  // a second warning about the same part.
  const warnings = vi.mocked(app.logger.warn).mock.calls.map(String);
  expect(warnings).toEqual(path ? [`Left out metadata.${path}, which the app can't read`] : []);
});

test('flags and labels mean the same when the server writes them as text and as numbers', async () => {
  const list = { meta: { panels: [{ fields: [{ name: 'city', default: '0', readonly: '1' }] }] } };
  // The text '0' is truthy, so flags must become booleans. The same name can mean different
  // things: `default` is a value in a field's definition and stays '0', but it is a flag in a list
  // view and becomes false. `len` stays text, too.
  const city = { ...fields.city, required: '0', readonly: 'false', default: '0', len: '1' };
  Object.assign(server.metadata, {
    ...accounts({ fields: { ...fields, city }, views: { list }, favoritesEnabled: '0' }),
    modules_info: { Accounts: { enabled: '1', visible: '0' } },
    app_list_strings: { moduleList: { Accounts: 2027 } },
    mod_strings: { Accounts: { LBL_YEAR: 2026 } },
  });
  expect(await sync()).toBeUndefined();
  const { metadata, lang } = app;
  expect(metadata.getModule('Accounts')).toMatchObject({
    favoritesEnabled: false,
    fields: { city: { required: false, readonly: false, default: '0', len: '1' } },
    views: { list: { meta: { panels: [{ fields: [{ default: false, readonly: true }] }] } } },
  });
  expect(metadata.getModuleNames({ filter: 'visible' })).not.toContain('Accounts');
  expect([lang.getModuleName('Accounts'), lang.get('LBL_YEAR', 'Accounts')]).toEqual(['2027', '2026']);
});

test('notices when another tab has stored newer metadata', async () => {
  await sync();
  expect(app.metadata.isOutdated()).toBe(false);
  // Plays the other tab: the shared cache now says 'second', while this manager's own metadata
  // still has the hash 'first'.
  app.cache.set('meta:hash', 'second');
  expect(app.metadata.isOutdated()).toBe(true);
  // `getHash` prefers the cache, so 'second' is compared with the server's 'first'. They differ,
  // so the response is applied without `forceRefresh`, and the cache gets 'first' again.
  await sync();
  expect(app.metadata.isOutdated()).toBe(false);
});

test('replaces the members that the server names and merges the others', () => {
  const { metadata } = app;
  metadata.set({ _hash: '_base_', currencies: { a: {}, b: {} }, labels: { a: 'a', b: 'b' } });
  // Currencies are merged by key, so b stays although only a is sent. The labels are named in
  // `_override_values`, so the empty object replaces them. A name without a matching member, such
  // as 'gone', has no effect, and the list itself isn't stored.
  metadata.set({
    _hash: '_base_',
    currencies: { a: { name: 'A' } },
    labels: {},
    _override_values: ['labels', 'gone'],
  });
  expect(metadata.get()).toMatchObject({ currencies: { a: { name: 'A' }, b: {} }, labels: {} });
  expect(metadata.get()).not.toHaveProperty('_override_values');
});

test('starts with the metadata of the last run, unchanged', () => {
  const source = new MetadataSource({ serverVersion: '13.0', edition: 'RASK' });
  app.metadata.set({
    ...structuredClone(source.select([])),
    ...structuredClone(source.labels('en_us')),
  });
  const before = structuredClone(app.metadata.get());
  // Makes sure that the comparison below covers real content, as two empty objects would be equal
  // as well.
  expect(Object.keys(before.modules ?? {}).length).toBeGreaterThan(15);
  app.metadata = new MetadataManager();
  app.metadata.init();
  expect(app.metadata.get()).toEqual(before);
});

test('keeps a module hidden when an extension adds another one, but stores both', () => {
  app.metadata.set({ _hash: 'first', modules: { Accounts: {}, Contacts: {} } });
  app.metadata.hideModule('Contacts');
  // `set` shows the hidden modules again before it merges and stores, then hides them. The equal
  // hash makes it merge into the present modules instead of starting over.
  app.metadata.set({ _hash: 'first', modules: { Own: {} } });
  expect(app.metadata.getModules()).not.toHaveProperty('Contacts');
  // The list of hidden modules lives only in the manager, so after a restart Contacts is visible
  // until someone hides it again.
  app.metadata = new MetadataManager();
  app.metadata.init();
  expect(app.metadata.getModules()).toMatchObject({ Contacts: {}, Own: {} });
});

test("replaces the app's own module with the server's, which stays when an extension adds another one", () => {
  const name = 'DocuSignEnvelopes';
  const server_info = { version: '12.4' };
  // Returns the module's hash, which tells whose copy is stored, and whether its flags are there.
  // Both have to come and go together.
  const read = () => [app.metadata.getModule(name)?._hash, name in (app.metadata.get().modules_info ?? {})];
  app.metadata.set(structuredClone(app.baseMetadata), false, true);
  const [own] = read();
  app.metadata.set({ _hash: 'first', server_info, modules: { Accounts: {} } });
  expect([own, ...read()]).toEqual([expect.any(String), undefined, false]);
  const modules = { [name]: { _hash: 'a' } };
  app.metadata.set({ _hash: 'second', server_info, modules, modules_info: { [name]: {} } });
  // Any `set` without `reset` and with a server's hash takes the same path as a server's response,
  // including the step that drops the app's own modules. That step must recognise the copy with
  // the hash 'a' as the server's and leave it.
  app.metadata.set({ _hash: 'second', modules: { Own: {} } });
  expect(read()).toEqual(['a', true]);
});

test('needs a sync if a part of the stored metadata is missing', () => {
  app.metadata.set({ _hash: 'first', modules: { Accounts: { color: 'red' }, Contacts: {} } });
  expect(app.metadata.isCached()).toBe(true);
  // Each module has its own cache entry. If one is gone, `init` must take over nothing at all
  // rather than start with some of the modules.
  app.cache.cut('meta:module:Contacts');
  app.metadata = new MetadataManager();
  app.metadata.init();
  expect(app.metadata.isCached()).toBe(false);
  expect(app.metadata.get()).toEqual({});
});

test('needs new metadata after the next start if the device had no space for a module', async () => {
  const isFull = (key: string) => key.endsWith(':Accounts');
  // Writing is asynchronous, so `set` succeeds and the manager has the hash 'first' at once. The
  // failure only shows later, when the stored data loses that hash, hence the polling below.
  const write = async (key: string) => (isFull(key) ? Promise.reject('full') : undefined);
  app.cache = new Cache(new MemoryBucket({ ...NO_ROWS, write }, []));
  app.metadata.set({ _hash: 'first', modules: { Accounts: {} } });
  expect(app.metadata.getHash()).toBe('first');
  await expect.poll(() => app.cache.get('meta:data')).not.toMatchObject({ _hash: 'first' });
  app.metadata = new MetadataManager();
  app.metadata.init();
  expect(app.metadata.getHash()).toBe('incomplete');
});

test('needs new metadata after the next start if the stored text of a module is damaged', () => {
  const restart = (texts: [string, string][]) => {
    app.cache = new Cache(new MemoryBucket(NO_ROWS, texts));
    app.metadata = new MetadataManager();
    app.metadata.init();
  };
  const listTexts = () =>
    Object.entries(app.cache.store.getAll()).map(([key, value]): [string, string] => [
      key,
      JSON.stringify(value),
    ]);
  app.metadata.set({ _hash: 'first', modules: { Accounts: { color: 'red' }, Contacts: {} } });
  // Without its first four characters, the stored text is no longer valid JSON. This start still
  // reports 'first' and merely lacks the module; the next one, made from what the cache holds
  // then, has to ask for everything again.
  restart(listTexts().map(([key, text]) => [key, key.endsWith(':Accounts') ? text.slice(4) : text]));
  expect([app.metadata.getHash(), app.metadata.getModule('Accounts')]).toEqual(['first', undefined]);
  restart(listTexts());
  expect(app.metadata.getHash()).toBe('incomplete');
});

test('renews what another version of the app has stored, and has the new texts at once', async () => {
  const restart = () => {
    app.metadata = new MetadataManager();
    newMetadata.start();
    app.metadata.init();
  };
  const readSettings = () => app.metadata.getView('Settings', 'settings')?.panels?.[0]?.fields;
  app.metadata.set(structuredClone(app.baseMetadata), false, true);
  await sync();
  const settings = readSettings();
  app.cache.set('meta:module:Settings', { views: {} });
  // Taking out `_version` makes the data look as if another version of the app had stored it. The
  // label is removed to show that the app's own texts are added at the start, before any sync.
  const { app_strings, _version, ...data } = app.cache.get('meta:data') as Metadata;
  app.cache.set('meta:data', { ...data, app_strings: omit(app_strings, 'LBL_CANCEL_BUTTON_LABEL') });

  restart();
  expect([app.metadata.isCached(), app.metadata.getHash(), readSettings()]).toEqual([
    true,
    'incomplete',
    undefined,
  ]);
  expect([app.lang.get('LBL_OK'), app.lang.get('LBL_CANCEL_BUTTON_LABEL')]).toEqual(['Fine', 'Cancel']);
  await sync();
  // Restarts once more to show that the sync has also renewed the cache, not just the metadata in
  // memory.
  restart();
  expect([app.metadata.getHash(), readSettings()]).toEqual(['first', settings]);

  // Before the first sync, there is nothing to ask the server for.
  app.metadata.set(structuredClone(app.baseMetadata), false, true);
  app.cache.set('meta:data', { ...(app.cache.get('meta:data') as Metadata), _version: 'older' });
  expect(app.metadata.isCached()).toBe(false);
});

test('copies metadata only for a record, which may change it', () => {
  // `copy` checks records against `app.Bean`, so the class has to be there. `Object.create` below
  // passes that check without running the constructor.
  app.Bean = Bean;
  const view = { panels: [] };
  expect(app.metadata.copy(view, { bean: 'a1' })).toBe(view);
  const copy = app.metadata.copy(view, { bean: Object.create(Bean.prototype) });
  expect([copy, copy === view]).toEqual([view, false]);
});

test('treats names such as "__proto__" as plain names', () => {
  // `JSON.parse` creates an own member named "__proto__", whereas an object literal would set the
  // prototype instead.
  const modules = JSON.parse('{"__proto__": {"fields": {}, "color": "red"}, "constructor": {"fields": {}}}');
  app.metadata.set({ _hash: 'odd', modules, modules_info: JSON.parse('{"__proto__": {"visible": true}}') });
  expect(app.metadata.getModule('toString')).toBeUndefined();
  expect(app.metadata.getView('__proto__', 'toString')).toBeUndefined();
  // If merging had written through "__proto__", the colour 'red' would appear on every object, and
  // so on Calendar, too.
  expect(app.metadata.getModule('Calendar', 'color')).toBeUndefined();
  expect(Object.getPrototypeOf(app.metadata.getModules())).toBe(Object.prototype);
  expect(({} as { color?: string }).color).toBeUndefined();
});
