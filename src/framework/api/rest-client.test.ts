import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../app';
import type { HttpError } from './http-error';
import type { FileUpload, RequestHandle } from './record-requests';
import { RestClient } from './rest-client';
import { ServerRequests } from './server-requests';
import { FakeNetwork } from './test-network';
import { createMemoryStore } from './tokens';

let network: FakeNetwork;
let api: RestClient;

beforeEach(() => {
  network = new FakeNetwork();
  const keyValueStore = createMemoryStore();
  for (const key of ['AuthAccessToken', 'DownloadToken', 'meta:hash', 'userpref:hash'])
    keyValueStore.set(key, key);
  api = new RestClient({ http: network.http, keyValueStore });
  app.offline = undefined;
});

const link = { id: '1', link: 'contacts' };
const filter = [{ $and: [{ name: { $starts: 'A&B' } }, { city: { $in: ['Bonn', 'Köln'] } }] }];

test.each<[request: string, (client: RestClient) => unknown, body?: unknown]>([
  [
    'GET /Accounts/1?fields=name',
    ($) => $.records('read', 'Accounts', { id: '1' }, { fields: 'name', offset: null }),
  ],
  ['GET /Accounts/..%2Fme%3F', ($) => $.records('read', 'Accounts', { id: '../me?' })],
  [
    'GET /Accounts?filter[0][$and][0][name][$starts]=A%26B&filter[0][$and][1][city][$in][]=Bonn&filter[0][$and][1][city][$in][]=K%C3%B6ln',
    ($) => $.records('read', 'Accounts', null, { filter }),
  ],
  [
    'GET /Contacts?filter[0][account_id][$in]=',
    ($) => $.records('read', 'Contacts', null, { filter: [{ account_id: { $in: [] } }], tagFilters: [] }),
  ],
  ['POST /Accounts', ($) => $.records('create', 'Accounts', { id: '1', name: 'A' }), { id: '1', name: 'A' }],
  ['GET /recent', ($) => $.records('read', 'Accounts', null, { recents: true })],
  [
    'POST /Accounts/1/link/contacts',
    ($) => $.relationships('create', 'Accounts', { ...link, related: {} }),
    {},
  ],
  [
    'DELETE /Accounts/1/link/contacts/2',
    ($) => $.relationships('delete', 'Accounts', { ...link, relatedId: '2' }),
  ],
  ['GET /Calls/1/collection/invitees', ($) => $.collection('Calls', { id: '1', field: 'invitees' })],
  [
    'PUT /Accounts/1/favorite?fields=my_favorite%2Cfollowing&viewed=1',
    ($) => $.favorite('Accounts', '1', true),
  ],
  ['PUT /Accounts/1/unfavorite?fields=my_favorite%2Cfollowing', ($) => $.favorite('Accounts', '1', false)],
  ['POST /Accounts/1/subscribe', ($) => $.follow('Accounts', '1', true)],
  ['DELETE /Accounts/1/unsubscribe', ($) => $.follow('Accounts', '1', false)],
  ['GET /Accounts/enum/industry', ($) => $.enumOptions('Accounts', 'industry')],
  ['GET /Accounts/1/link/contacts/count', ($) => $.count('Accounts', link)],
  ['GET /Notes/1/file', ($) => $.file('read', { module: 'Notes', id: '1' })],
  [
    'GET /Notes/1/file/a?format=korvel-html-json',
    ($) => $.file('read', { module: 'Notes', id: '1', field: 'a' }),
  ],
  [
    'GET /metadata/public?type_filter=modules%2Clabels&module_dependencies=1',
    ($) => $.getMetadata({ types: ['modules', 'labels'], public: true }),
  ],
  ['PUT /me/password', ($) => $.updatePassword('old', 'new'), { old_password: 'old', new_password: 'new' }],
  ['GET /ping/whattimeisit', ($) => $.ping('whattimeisit')],
  ['GET /elsewhere', ($) => $.call('browse', '/rest/v10/elsewhere?platform=mobile', { ignored: true })],
])('%s', (request, send, body) => {
  send(api);
  const [sent] = network.log.map((line) => decodeBrackets(line).replace('/rest/v10', ''));
  expect(sent).toBe(`${request}${request.includes('?') ? '&' : '?'}platform=mobile`);
  const sentBody = network.last().body;
  expect(sentBody && JSON.parse(String(sentBody))).toEqual(body);
});

test('the older arguments of a metadata request still work, with a warning', async () => {
  const warn = vi.fn();
  Object.assign(app, { logger: { warn } });
  const success = vi.fn();
  api.getMetadata('', ['labels'], ['Accounts'], { success }, { getPublic: true });
  expect(network.log[0]).toContain('/metadata/public?type_filter=labels&module_filter=Accounts&');
  await network.last().answer({ modules: {} });
  expect(success).toHaveBeenCalledOnce();
  expect(warn).toHaveBeenCalledOnce();
});

function decodeBrackets(url: string): string {
  return url.replace(/%5B|%5D|%24/g, decodeURIComponent);
}

test.each([
  ['keeps a mark that the user sets while the record is being read', 200, true],
  ['removes a mark that the server refuses', 500, false],
])('%s', async (_what, status, following) => {
  const success = vi.fn();
  api.records('read', 'Accounts', { id: '1' }, {}, { success });
  const reading = network.last();
  api.follow('Accounts', '1', true);
  await network.last().answer({}, status);
  await reading.answer({ id: '1', following: false });
  expect(success).toHaveBeenCalledWith({ id: '1', following }, expect.anything());
});

test('a file URL carries the token that an image needs, and platform: false leaves out the platform', () => {
  const path = { module: 'Notes', id: '1', field: 'filename', fileId: '2' };
  const options = { htmlJsonFormat: false, passDownloadToken: true, forceDownload: false };
  const url = api.buildFileURL(path, options);
  expect(url).toBe(
    '/rest/v10/Notes/1/file/filename/2?download_token=DownloadToken&force_download=0&platform=mobile',
  );
  expect(api.buildURL('Notes', 'read', { id: '1' }, { platform: false })).toBe('/rest/v10/Notes/1');
});

test('requests tell the server what the app already has, except where that is of no use', () => {
  const headers = (send: () => unknown) => {
    send();
    return Object.keys(network.last().headers).filter((name) => name !== 'Content-Type');
  };
  expect(headers(() => api.me('read'))).toEqual(['OAuth-Token', 'X-Metadata-Hash', 'X-Userpref-Hash']);
  expect(headers(() => api.ping())).toEqual(['OAuth-Token']);
  expect(headers(() => api.login({ username: 'mia', password: 's3' }))).toEqual([]);
});

test('a request gets the state properties that are set when it is sent', () => {
  api.setStateProperty('isReload', true);
  api.setStateProperty('screen', 'list');
  api.clearStateProperty('screen');
  const reload = api.ping();
  api.resetState();
  expect([reload.state, api.ping().state]).toEqual([{ isReload: true }, {}]);
});

test('a request completes even when its success callback throws', () => {
  const complete = vi.fn();
  const success = () => {
    throw new Error('unexpected answer');
  };
  const { uid } = api.call('read', '/a', null, { success, complete });
  expect(() => network.last().answer({})).toThrow('unexpected answer');
  expect(complete).toHaveBeenCalledOnce();
  expect(api.getRequest(uid)).toBeUndefined();
});

test('the list of recent records has no next page', async () => {
  const success = vi.fn();
  api.records('read', 'Accounts', null, { recents: true }, { success });
  await network.last().answer({ next_offset: 20, records: [] });
  expect(success).toHaveBeenCalledWith({ next_offset: -1, records: [] }, expect.anything());
});

test('a search asks for its facets and returns names and highlights', async () => {
  const fields = { name: { vname: 'LBL_NAME' }, email: { vname: 'LBL_EMAIL' }, secret: {} };
  Object.assign(app, {
    metadata: {
      getModule: (module: string, part?: string) =>
        module === 'Contacts' && (part ? { f: 'first_name' } : {}),
      getField: () => fields,
    },
    user: { getPreference: () => 'f' },
  });
  const success = vi.fn();
  const params = { q: 'ann', my_items: true };
  api.search(params, { success });
  expect(network.log).toEqual([
    'POST /rest/v10/globalsearch?xmod_aggs=true&q=ann&my_items=true&platform=mobile',
  ]);
  const flags = { favorite_link: false, modified_user_id: false, assigned_user_id: true, created_by: false };
  expect(JSON.parse(String(network.last().body))).toEqual({
    agg_filters: { ...flags, modules: [] },
    tag_filters: [],
  });

  const _highlights = { name: 'Ann', email: { primary: ['ann@a'], other: ['ann@b'] }, secret: 'ann' };
  const unknown = { _module: 'Unknown', _highlights };
  await network
    .last()
    .answer({ total: 2, records: [{ _module: 'Contacts', first_name: 'Ann', _highlights }, unknown] });
  const highlighted = {
    name: { module: 'Contacts', text: 'Ann', label: 'LBL_NAME' },
    email: { module: 'Contacts', text: ['ann@a', 'ann@b'], label: 'LBL_EMAIL' },
  };
  const found = { _module: 'Contacts', first_name: 'Ann', name: 'Ann', _search: { highlighted } };
  expect(success).toHaveBeenCalledWith({ total: 2, records: [found, unknown] }, expect.anything());
});

test('a file is uploaded as a form, and an answer that contains an error counts as a failure', async () => {
  const files: FileUpload = {
    fieldName: 'filename',
    fileData: { type: 'text/plain', binary: 'hello' },
    formData: { description: 'A greeting' },
  };
  const error = vi.fn();
  api.file(
    'create',
    { module: 'Notes', id: '1', field: 'filename' },
    files,
    { error },
    { htmlJsonFormat: false },
  );
  const { method, url, headers, body } = network.last();
  expect([method, url]).toEqual(['POST', '/rest/v10/Notes/1/file/filename?platform=mobile']);
  expect(headers).toEqual({ 'OAuth-Token': 'AuthAccessToken' });
  const form = [...(body as FormData).values()];
  expect(form).toMatchObject([{ name: 'newfile', type: 'text/plain', size: 5 }, 'A greeting']);

  await network.last().answer({ error: 'too_large', error_message: 'The file is too large' });
  expect(error).toHaveBeenCalledWith(
    expect.objectContaining({ code: 'too_large', message: 'The file is too large' }),
  );
});

test('queued requests are sent as one and each gets its own answer', async () => {
  const outcomes: unknown[] = [];
  const callbacks = {
    success: (answer: unknown) => outcomes.push(answer),
    error: ({ status, code, textStatus }: HttpError) => outcomes.push([status, code, textStatus]),
  };
  const read = (id: string) => api.records('read', 'Accounts', { id }, {}, callbacks, { bulk: true });
  read('1');
  read('2');
  read('3').abort();
  read('4');
  expect(network.sent).toEqual([]);
  api.triggerBulkCall();
  expect(JSON.parse(String(network.last('/v10/bulk').body)).requests).toMatchObject([
    { url: '/v10/Accounts/1?platform=mobile', method: 'GET', headers: { 'OAuth-Token': 'AuthAccessToken' } },
    { url: '/v10/Accounts/2?platform=mobile' },
    { url: '/v10/Accounts/4?platform=mobile' },
  ]);
  const headers = { 'content-type': 'application/json' };
  await network
    .last()
    .answer([{ contents: { id: '1' } }, { status: 404, headers, contents: { error: 'not_found' } }]);
  expect(outcomes).toEqual([
    [0, undefined, 'abort'],
    { id: '1' },
    [404, 'not_found', 'error'],
    [0, undefined, 'error'],
  ]);
});

test.each([
  ['all comments of a record, even if the pages overlap', { status: 200 }, [1, 2]],
  ['an error if some comments cannot be loaded', { status: 500 }, undefined],
  ['the first comments if the server refuses the others', { status: 403 }, [1]],
])('returns %s', async (_what, { status }, numbers) => {
  const [success, error, complete] = [vi.fn(), vi.fn(), vi.fn()];
  api.records('read', 'Accounts', { id: '1' }, {}, { success, error, complete });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1, notes: -1 } };
  await network.answer('Accounts/1?', { id: '1', commentlog });
  expect([success, complete].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  const next = { records: [{ id: 'c1' }, { id: 'c2' }], next_offset: { comments: -1, notes: -1 } };
  const body = status === 200 ? next : { error: 'failed' };
  await network.answer('collection/commentlog?offset%5Bcomments%5D=1&', body, status);
  await expect.poll(() => complete.mock.calls.length).toBe(1);
  const answer = success.mock.lastCall?.[0];
  expect(answer?.commentlog.records).toEqual(numbers?.map((number) => ({ id: `c${number}` })));
  expect(error.mock.lastCall?.[0].status).toBe(numbers ? undefined : status);
});

test.each([
  ['a screen shows the first comments of a record without waiting', 'read', [{ id: 'c1' }]],
  ['a saved record keeps its comments if the answer only has the first ones', 'update', undefined],
] as const)('%s', async (_what, method, records) => {
  const success = vi.fn();
  api.records(method, 'Accounts', { id: '1' }, {}, { success }, { needsWholeCollections: false });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1 } };
  await network.answer('Accounts/1?', { id: '1', commentlog });
  expect(success.mock.lastCall?.[0].commentlog?.records).toEqual(records);
  expect(network.log).toEqual([]);
});

test('after a link, both records keep their comments if the answer only has the first ones', async () => {
  const success = vi.fn();
  api.relationships('create', 'Accounts', { id: '1', link: 'contacts', relatedId: '2' }, {}, { success });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1 } };
  const [record, related_record] = ['1', '2'].map((id) => ({ id, commentlog }));
  await network.answer('link/contacts/2', { record, related_record });
  expect(success.mock.lastCall?.[0]).toEqual({ record: { id: '1' }, related_record: { id: '2' } });
});

test.each([
  ['with all comments', 200, ['c1', 'c2']],
  ['without comments if some cannot be loaded', 500, undefined],
])('after a new comment, returns the record %s', async (_what, status, ids) => {
  const success = vi.fn();
  api.records('update', 'Accounts', { id: '1', comments: { create: [{ id: 'c2' }] } }, {}, { success });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1 } };
  await network.answer('Accounts/1?', { id: '1', commentlog });
  const next = { records: [{ id: 'c2' }], next_offset: { comments: -1 } };
  await network.answer('collection/commentlog?', next, status);
  await expect.poll(() => success.mock.calls.length).toBe(1);
  expect(success.mock.lastCall?.[0].commentlog?.records.map(({ id }: { id: string }) => id)).toEqual(ids);
});

test('a change that met a newer version of its record gets all comments of that version', async () => {
  const [error, complete] = [vi.fn(), vi.fn()];
  api.records('update', 'Accounts', { id: '1', name: 'Mill' }, {}, { error, complete });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1 } };
  await network.answer('Accounts/1?', { error: 'edit_conflict', record: { id: '1', commentlog } }, 409);
  expect([error, complete].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  const next = { records: [{ id: 'c2' }], next_offset: { comments: -1 } };
  await network.answer('collection/commentlog?', next);
  await expect.poll(() => complete.mock.calls.length).toBe(1);
  expect(error.mock.lastCall?.[0].newerRecord.commentlog.records).toEqual([{ id: 'c1' }, { id: 'c2' }]);
});

test.each([
  ['that is no longer wanted', (request: RequestHandle) => Object.assign(request, { aborted: true })],
  ['after its user has signed out', () => api.resetAuth()],
])('stops loading the comments of a record %s', async (_when, end) => {
  const [error, complete] = [vi.fn(), vi.fn()];
  const request = api.records('read', 'Accounts', { id: '1' }, {}, { error, complete });
  const getComments = (id: string, comments: number) => ({ records: [{ id }], next_offset: { comments } });
  await network.answer('Accounts/1?', { id: '1', commentlog: getComments('c1', 1) });
  end(request);
  await network.answer('collection/commentlog?', getComments('c2', 2));
  await expect.poll(() => complete.mock.calls.length).toBe(1);
  expect(error.mock.lastCall?.[0].textStatus).toBe('abort');
  expect(network.log).toEqual([]);
});

test('returns all line items of the quotes in a list to a download', async () => {
  const success = vi.fn();
  api.records('read', 'Quotes', {}, {}, { success }, { needsWholeCollections: true });
  const getQuote = (product_bundle_items: object) => {
    const group = { id: 'g1', _module: 'ProductBundles', product_bundle_items };
    return { id: 'q1', bundles: { records: [group], next_offset: { product_bundles: -1 } } };
  };
  const getItems = (ids: string[], products: number) => ({
    records: ids.map((id) => ({ id })),
    next_offset: { products },
  });
  await network.answer('Quotes?', { records: [getQuote(getItems(['i1'], 1))], next_offset: -1 });
  await network.answer('ProductBundles/g1/collection/product_bundle_items?', getItems(['i2'], -1));
  await expect.poll(() => success.mock.calls.length).toBe(1);
  expect(success.mock.lastCall?.[0].records).toEqual([getQuote(getItems(['i1', 'i2'], -1))]);
});

test('a download fails if the connection is lost before it has all comments', async () => {
  const [success, error] = [vi.fn(), vi.fn()];
  api.records('read', 'Accounts', {}, {}, { success, error }, { needsWholeCollections: true });
  const commentlog = { records: [{ id: 'c1' }], next_offset: { comments: 1 } };
  await network.answer('Accounts?', { records: [{ id: '1', commentlog }], next_offset: -1 });
  await (await network.next('collection/commentlog')).fail('error');
  await expect.poll(() => error.mock.calls.length).toBe(1);
  expect(success).not.toHaveBeenCalled();
});

test('another implementation can answer the record requests while the app runs', () => {
  const records = vi.fn();
  api.recordRequests = Object.assign(new ServerRequests(api), { records });
  const { records: read } = api;
  read('read', 'Accounts', { id: '1' });
  expect(records).toHaveBeenCalledWith('read', 'Accounts', { id: '1' });
});
