import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createRefusal } from '../framework/api/http-error';
import type { FakeNetwork } from '../framework/api/test-network';
import { app } from '../framework/app';
import { membersOf } from '../framework/utils/members';
import { startScreens } from '../test-screens';
import type { OpenedDocument } from './documents';
import { downloadFile } from './download-file';
import { NativeDeviceServices } from './native-device-services';

const OWN = 'https://crm.example/site/rest/v11/Notes/n1/file/filename';
let network: FakeNetwork;
let calls: [action: string, details: OpenedDocument, options?: unknown][];

beforeEach(() => {
  window.nativeBridge = undefined;
  network = startScreens({ config: { siteUrl: 'https://crm.example/site' } });
  let token = 'expired';
  Object.assign(app.api, {
    getOAuthToken: () => token,
    renewExpiredTokens: async () => {
      token = 'secret';
    },
  });
  vi.restoreAllMocks();
});

/** A phone whose file viewer records its calls, and fails with the given error. */
function usePhone(error?: object): void {
  calls = [];
  app.augment('deviceServices', new NativeDeviceServices(), true);
  window.nativeBridge = {
    exec(success, failure, _service, action, [details, options] = []) {
      calls.push([action, membersOf(details), options]);
      if (error) failure(error);
      else success(undefined);
    },
  };
}

test.each([
  ['on the server', `${OWN}?t={oauth_token}`, `${OWN}?t=secret&__ts=`, 'secret'],
  [
    'on the same host outside of the site',
    'https://crm.example/other?t={oauth_token}',
    '{oauth_token}',
    undefined,
  ],
  ['on another server', 'https://other.example/site/?t={oauth_token}', '{oauth_token}', undefined],
  ['whose path leaves the site', `${OWN}/../../../../../../../x?t={oauth_token}`, '{oauth_token}', undefined],
])('a document %s only gets tokens if it is on the server', async (_whose, url, expected, oauthToken) => {
  usePhone();
  await app.deviceServices.openDoc([{ Plan: { url, oauth: true } }]);
  await expect.poll(() => calls.at(0)?.[0]).toBe('downloadFile');
  expect(calls[0]?.[1]).toMatchObject({ url: expect.stringContaining(expected) });
  expect(Reflect.get(calls[0]?.[1] ?? {}, 'oauthToken')).toBe(oauthToken);
});

test('a file that is too large for the page is downloaded without a token in its address, and a link is opened', async () => {
  usePhone();
  const url = `${OWN}?platform=mobile&download_token={download_token}`;
  await app.deviceServices.openDoc([{ Film: { url, openExternally: true } }]);
  const address = `${OWN}?platform=mobile`;
  expect(calls).toEqual([['xhrDownloadFile', { url: address, oauthToken: 'secret' }, undefined]]);
  for (const link of ['https://other.example/rest/v11/film', 'https://crm.example/site/#Notes/n1']) {
    await app.deviceServices.openDoc([{ Link: { url: link, openExternally: true, noCache: false } }]);
  }
  expect(calls.slice(1).map(([action]) => action)).toEqual(['browse', 'browse']);

  window.nativeBridge = undefined;
  const listNotices = () => [...app.alert.getAll().keys()];
  let notices: string[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async () => {
    notices = listNotices();
    return new Response('film');
  });
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await app.deviceServices.openDoc([{ Film: { url, openExternally: true } }]);
  // The user sees that it takes a while.
  expect([notices, listNotices()]).toEqual([['download_doc'], []]);
  const headers = { 'OAuth-Token': 'secret' };
  expect(fetch).toHaveBeenCalledWith(address, expect.objectContaining({ headers }));
});

test.each([
  [{ errorCode: 4 }, "Can't reach the server.", ['downloadFile']],
  [{ errorCode: 5 }, 'Unable to download the file.', ['downloadFile', 'showWebPage']],
  [{ errorCode: 2 }, '', ['downloadFile']],
])('after the viewer error %o the user reads "%s"', async (error, text, actions) => {
  usePhone(error);
  await app.deviceServices.openDoc([{ Plan: { url: OWN } }]);
  await expect.poll(() => calls.map(([action]) => action)).toEqual(actions);
  expect(document.querySelector('#alerts')?.textContent).toContain(text);
});

test('a document that the viewer can not show opens in the browser over the app, with its token', async () => {
  usePhone({ errorCode: 3 });
  await app.deviceServices.openDoc([{ Plan: { url: OWN, filename: 'plan.dwg', oauth: true } }]);
  const options = { filename: 'plan.dwg', oauthToken: 'secret', showBtnSafari: false };
  await expect.poll(() => calls[1]).toEqual(['showWebPage', {}, expect.objectContaining(options)]);
});

test.each([
  ['text/html', 'saved', { download: 'plan', target: '' }],
  ['image/svg+xml', 'saved', { download: 'plan', target: '' }],
  ['application/pdf', 'shown in a new tab', { download: '', target: '_blank' }],
])('in a browser a document of the type %s is %s', async (type, _how, expected) => {
  vi.spyOn(window, 'fetch').mockResolvedValue(
    new Response('<script>', { headers: { 'content-type': type, 'content-disposition': 'attachment' } }),
  );
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await app.deviceServices.openDoc([{ Plan: { url: OWN, filename: 'plan' } }]);
  await expect.poll(() => click.mock.contexts[0]).toMatchObject(expected);
});

test.each([
  ['an error response', new Response('Not found', { status: 404 })],
  ['the sign-in page of a Wi-Fi', new Response('Sign in', { headers: { 'content-type': 'text/html' } })],
])('a failed download is reported, and %s is not shown as the document', async (_what, response) => {
  vi.spyOn(window, 'fetch').mockResolvedValue(response);
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await app.deviceServices.openDoc([{ Plan: { url: OWN, filename: 'plan' } }]);
  await expect.poll(() => document.querySelector('#alerts .alert')).not.toBeNull();
  expect(click).not.toHaveBeenCalled();
});

test.each<[reason: string, tap: () => Promise<void>]>([
  [
    'the sign-in could not be renewed',
    () => {
      vi.spyOn(app.api, 'renewExpiredTokens').mockRejectedValue(createRefusal(503));
      return downloadFile(OWN);
    },
  ],
  [
    'the phone reports it',
    () => {
      usePhone({ errorCode: 1, httpErrorCode: 503 });
      return downloadFile(OWN);
    },
  ],
  [
    "the record's files could not be listed",
    async () => {
      const loading = app.data.createBean('Documents', { id: 'd1' }).getDocuments();
      await (await network.next('Documents/d1/file')).answer('Down', 503);
      await expect(loading).rejects.toThrow();
    },
  ],
])('says with each tap that the server is busy if %s', async (_reason, tap) => {
  Object.assign(app, { offlineEnabled: true });
  onTestFinished(() => void Object.assign(app, { offlineEnabled: false }));
  for (const _tap of [1, 2]) {
    await tap();
    expect(document.querySelector('#alerts')?.textContent).toContain('The server is busy');
    app.alert.dismissAll();
  }
});

test.each([
  ['saves a file under the name from the server', 200, ['photos.zip'], ''],
  ['stays open and reports the error response', 404, [], 'This is gone'],
])('a download in a browser: the app %s', async (_what, status, saved, text) => {
  const headers = { 'content-disposition': 'attachment; filename="photos.zip"' };
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('{}', { status, headers }));
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  await downloadFile(() => `${OWN}?token=${app.api.getOAuthToken()}`);
  expect(fetch).toHaveBeenCalledWith(`${OWN}?token=secret`, expect.anything());
  expect(click.mock.contexts.map((link) => (link as HTMLAnchorElement).download)).toEqual(saved);
  expect(document.querySelector('#alerts')?.textContent).toContain(text);
});
