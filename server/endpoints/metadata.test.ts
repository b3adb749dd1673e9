/*
 * Checks what clients learn about the server and the signed-in user: metadata, labels, profile,
 * preferences and stored data. It also covers the hashes by which a client notices that its copy
 * is out of date. Most tests share one server and the user sally. Those that need a different
 * server version start their own server and close it at the end.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

let server: TestServer;
let sally: TestClient;

beforeAll(async () => {
  server = await startServer();
  sally = await server.signIn('sally');
});
afterAll(() => server.close());

it('metadata only contains the requested parts', async () => {
  const { body } = await sally.send('GET metadata', {
    query: { type_filter: 'server_info,modules,ordered_labels' },
  });
  // The comparison is exact, so a part that wasn't requested would fail the test. The hash comes
  // along unrequested.
  expect(Object.keys(body).sort()).toEqual(['_hash', 'modules', 'ordered_labels', 'server_info']);
  expect(body.server_info).toMatchObject({ version: '13.1.0', flavor: 'GOLB', ftsEnabled: true });
  expect(body.modules.Contacts).toMatchObject({
    favoritesEnabled: true,
    fields: { last_name: { name: 'last_name', type: 'varchar', vname: 'LBL_LAST_NAME', required: true } },
    views: { list: { meta: { panels: [{}] } } },
    layouts: { subpanels: { meta: { components: expect.any(Array) } } },
  });
});

it('every label in the metadata has a text in each language', async () => {
  const { ordered_labels, modules } = (await sally.send('GET metadata')).body;
  for (const language of ['en_us', 'de_DE']) {
    // The metadata holds just the path of each label file, relative to the server, so the texts
    // take a second request.
    const answer = await fetch(`${server.url}/${ordered_labels[language]}`, {
      headers: { 'OAuth-Token': sally.tokens.access_token ?? '' },
    });
    const { mod_strings, app_strings } = await answer.json();
    for (const [name, module] of Object.entries<{ fields: object }>(modules)) {
      // The spread turns a module without fields into an empty object, which the loop then passes
      // over.
      for (const { vname } of Object.values<{ vname: string }>({ ...module.fields })) {
        expect(mod_strings[name], `${name} ${vname} in ${language}`).toHaveProperty(vname);
      }
    }
    expect(app_strings.LBL_SAVED).toBeTruthy();
  }
});

it('a new version changes the hash', async () => {
  // The version is the one setting that differs from the shared server, so it must be what changes
  // the hash.
  const other = await startServer({ serverVersion: '12.3.0' });
  const { body } = await (await other.signIn('sally')).send('GET metadata');
  expect(body.server_info.version).toBe('12.3.0');
  expect(body._hash).not.toBe((await sally.send('GET metadata')).body._hash);
  await other.close();
});

// The two versions lie on either side of the change: 11.3.0 has no distance filter for accounts,
// and 12.0.0 has one. Signing documents is enabled in both.
it.each([
  ['11.3.0', false],
  ['12.0.0', true],
])('version %s sends documents for signature, and has maps: %s', async (serverVersion, hasMaps) => {
  const older = await startServer({ serverVersion });
  const { body } = await (await older.signIn('sally')).send('GET metadata');
  expect(body.config.connectors.docusign.enabled).toBe(true);
  expect('$distance' in body.modules.Accounts.filters.default.meta.fields).toBe(hasMaps);
  await older.close();
});

describe('a client with old metadata or preferences', () => {
  it.each(['X-Metadata-Hash', 'X-Userpref-Hash'])(
    'is refused because of its %s, and can update',
    async (header) => {
      const headers = { [header]: 'old' };
      const list = await sally.send('GET Accounts', { headers });
      expect(list).toMatchObject({ status: 412, body: { error: 'metadata_out_of_date' } });
      // The same outdated header is accepted here and for the profile. Otherwise a client could
      // never fetch the new hash after the 412.
      expect((await sally.send('GET metadata', { headers })).status).toBe(200);
      expect((await sally.send('GET me', { headers })).status).toBe(200);
    },
  );

  it('continues with the new hash after its user has changed a preference', async () => {
    // Another user than sally, so that the changed preference doesn't affect the tests that use
    // her profile.
    const max = await server.signIn('max');
    const before = (await max.send('GET me')).body.current_user._hash;
    const { body } = await max.send('PUT me/preferences', { body: { timepref: 'h:ia' } });
    expect(body.timepref).toBe('h:ia');
    const status = async (hash: string) =>
      (await max.send('GET Accounts', { headers: { 'X-Userpref-Hash': hash } })).status;
    // The hash from before the change is refused with 412, and the one from the answer to the
    // change works at once, without reading the profile again.
    expect([await status(before), await status(body._hash)]).toEqual([412, 200]);
    expect((await max.send('GET me')).body.current_user.preferences.timepref).toBe('h:ia');
  });
});

it('the profile has modules, rights and preferences, but no password', async () => {
  const { current_user } = (await sally.send('GET me')).body;
  // Compares the named members only, so the profile may contain more.
  expect(current_user).toMatchObject({
    user_name: 'sally',
    type: 'user',
    module_list: expect.arrayContaining(['Accounts', 'Contacts']),
    acl: { Accounts: { delete: 'no' }, Contacts: { fields: {} } },
  });
  // Searches the whole profile as text, which finds the word at any depth, in names as well as
  // values.
  expect(JSON.stringify(current_user)).not.toContain('password');
  const lin = (await (await server.signIn('lin')).send('GET me')).body.current_user.preferences;
  expect(lin).toMatchObject({ language: 'de_DE', decimal_separator: ',', datepref: 'd.m.Y' });
});

it('data that a client stores is there on its next visit', async () => {
  const values = { 'Home:list': { open: true } };
  await sally.send('PUT me/last_states', { body: { values } });
  // Sending null stores nothing, but the answer still has the earlier values. A client can thus
  // read its data with the same request.
  expect((await sally.send('PUT me/last_states', { body: { values: null } })).body).toMatchObject(values);
  expect((await sally.send('GET me/last_states/base')).body).toMatchObject(values);
});
