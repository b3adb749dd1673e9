/*
 * Tests bulk request addresses and the loading of PDF templates without a server. A FakeNetwork
 * receives the requests of a real RestClient, and a map takes the place of the app's cache. A test
 * starts the load without awaiting it, answers the requests, and awaits the load last, because it
 * can't end before its answers arrive.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { buildBulkRequest } from '../../framework/api/bulk-request';
import { RestClient } from '../../framework/api/rest-client';
import { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { preloadPdfTemplates } from './preloads';

let network: FakeNetwork;
const cache = new Map<string, unknown>();

beforeEach(() => {
  network = new FakeNetwork();
  cache.clear();
  Object.assign(app, {
    api: new RestClient({ serverUrl: 'https://crm.example/rest/v11_20', http: network.http }),
    cache: {
      set: (key: string, value: unknown) => cache.set(key, value),
      cut: (key: string) => cache.delete(key),
    },
    metadata: { getModules: () => ({ Quotes: {}, Accounts: {} }) },
    supportedFeatures: { pdfDownload: true },
  });
});

test('addresses the parts of a bulk request by REST version, without the server', () => {
  const request = buildBulkRequest({ module: 'Accounts', attributes: { id: 'a1', link: 'calls' }, limit: 5 });
  expect(request).toMatchObject({
    url: '/v11_20/Accounts/a1/link/calls?max_num=5&platform=mobile',
    method: 'GET',
  });
});

test('stores the published PDF templates of the requested modules', async () => {
  // Leads isn't among the modules of the metadata, so it is dropped and Quotes remains.
  const loading = preloadPdfTemplates(['Quotes', 'Leads']);
  const quote = { id: 't1', base_module: 'Quotes' };
  const account = { id: 't2', base_module: 'Accounts' };
  // The offset 2 is greater than 0, so a second page is requested. The -1 after it ends the
  // reading.
  await network.last('PdfManager').answer({ records: [quote, account], next_offset: 2 });
  const other = { ...quote, id: 't3' };
  await network.last('offset=2').answer({ records: [other], next_offset: -1 });
  await loading;
  // The Accounts template arrives too, but is left out because that module wasn't requested.
  expect(cache.get('modulePdfTemplates')).toEqual({ Quotes: [quote, other] });
});

test("removes the PDF templates if the server has none or doesn't respond", async () => {
  cache.set('modulePdfTemplates', {});
  app.supportedFeatures.pdfDownload = false;
  await preloadPdfTemplates(['Quotes']);
  // The old entry is cut before the feature is checked, so it goes even though no request is sent.
  expect([cache.size, network.log.length]).toEqual([0, 0]);

  app.supportedFeatures.pdfDownload = true;
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Without a list of modules, all known ones are candidates, so a request is sent and its failure
  // can be tested.
  const loading = preloadPdfTemplates();
  await network.last('PdfManager').answer({ error: 'not_found' }, 404);
  await loading;
  expect(cache.size).toBe(0);
});
