import { afterEach, expect, test, vi } from 'vitest';
import { copyDocuments } from '../../dashlets/drives/copy-documents';
import { signDocuments } from '../../dashlets/signatures/sign-documents';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startApp } from '../../test-app';
import { readEntries, resolveEntries } from '../action-buttons/field-values';
import { performDocMerge } from '../document-merges/merge-document';
import { convertToOpportunity } from '../quotes/conversions';
import { downloadPdf, mailPdf } from '../record-pdfs/record-pdf';

afterEach(() => {
  vi.unstubAllGlobals();
  Object.assign(app, { offline: undefined });
});

const create = (module: string) => app.data.createBean(module, { id: 'r1', name: 'Ovens' });
const owner = { module: 'Accounts', id: 'a1' };

test.each<[what: string, use: (network: FakeNetwork) => Promise<unknown>]>([
  ['a PDF', () => downloadPdf(create('Quotes'), 'standard')],
  ['a PDF in an email', () => mailPdf(create('Quotes'), 'standard')],
  ['a letter', () => performDocMerge(create('Quotes'), 'merge', { file_ext: 'docx' })],
  ['a document on a drive', () => copyDocuments('google', owner, create('Documents'))],
  [
    'documents on a drive that the list has not loaded',
    async (network) => {
      const copying = copyDocuments('google', owner, app.data.createBeanCollection('Documents'));
      await network.answer('Accounts/a1/link/documents', { records: [{ id: 'r1' }], next_offset: -1 });
      await copying;
    },
  ],
  ['an opportunity', () => convertToOpportunity(create('Quotes'))],
  [
    "a button's formula",
    () =>
      resolveEntries(
        readEntries(create('Quotes'), [
          { fieldName: 'description', isCalculated: true, formula: 'concat($name, "!")' },
        ]),
        { source: create('Quotes'), label: '' },
      ).catch(() => {}),
  ],
  ['an envelope', () => signDocuments({ parentModule: 'Accounts', documents: ['r1'] })],
])(
  'tells the user that the phone still has changes, instead of using the old version for %s',
  async (_what, use) => {
    const network = startApp();
    const fetch = vi.fn();
    vi.stubGlobal('fetch', fetch);
    const log = {
      findUnsent: async () => new Set(['r1']),
      hasUnsentParts: async () => false,
      list: async () => [],
    };
    const storage = { log, records: { read: async () => ({ name: 'Ovens' }) } };
    const overlayManager = { show() {}, hide() {} };
    const controller = { layoutManager: { watchShown: () => () => true } };
    const dialogs = { showConfirm: async () => true };
    const services = { controller, dialogs, network: { type: 'wifi' }, offline: { storage }, overlayManager };
    Object.assign(app, services);
    await use(network);
    expect(vi.mocked(app.alert.show).mock.lastCall?.[1]?.messages).toContain('“Ovens”');
    expect(network.sent).toEqual([]);
    expect(fetch).not.toHaveBeenCalled();
  },
);
