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

/** Formulas are calculated for a quote of the customer a1. */
const calculate = (formula: string) => {
  const source = create('Quotes').set({ billing_account_id: 'a1' });
  const entries = readEntries(source, [{ fieldName: 'description', isCalculated: true, formula }]);
  return resolveEntries(entries, { source, label: '' }).catch(() => {});
};

/** Changes of this record wait on the phone, and the server refuses them. */
function startWithUnsent({ module, id }: { module: string; id: string }): FakeNetwork {
  const network = startApp();
  const log = {
    findUnsent: async (ids: string[]) => new Set(ids.filter((each) => each === id)),
    hasUnsentParts: async () => false,
    list: async () => [{ _tx_bean_module: module, _tx_bean_id: id }],
  };
  const records = { read: async () => ({ name: 'Ovens' }), isKept: () => false };
  const overlayManager = { show() {}, hide() {} };
  const controller = { layoutManager: { watchShown: () => () => true } };
  const dialogs = { showConfirm: async () => true };
  const offline = { storage: { log, records } };
  Object.assign(app, { controller, dialogs, network: { type: 'wifi' }, offline, overlayManager });
  return network;
}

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
  ["a button's formula", () => calculate('concat($name, "!")')],
  ['an envelope', () => signDocuments({ parentModule: 'Accounts', documents: ['r1'] })],
])(
  'tells the user that the phone still has changes, instead of using the old version for %s',
  async (_what, use) => {
    const network = startWithUnsent({ module: 'Quotes', id: 'r1' });
    const fetch = vi.fn();
    vi.stubGlobal('fetch', fetch);
    await use(network);
    expect(vi.mocked(app.alert.show).mock.lastCall?.[1]?.messages).toContain('“Ovens”');
    expect(network.sent).toEqual([]);
    expect(fetch).not.toHaveBeenCalled();
  },
);

test.each<[what: string, use: () => Promise<unknown>, isAsked: boolean]>([
  ['an opportunity', () => convertToOpportunity(create('Quotes').set({ billing_account_id: 'a1' })), true],
  ["a formula with the record's own values", () => calculate('concat($name, "!")'), true],
  ["a formula with the customer's name", () => calculate('concat($billing_account_name, "!")'), false],
])('whether changes of the customer matter for %s', async (_what, use, isAsked) => {
  const network = startWithUnsent(owner);
  const using = use();
  if (isAsked) await expect.poll(() => network.sent).toHaveLength(1);
  else await using;
  expect(vi.mocked(app.alert.show).mock.calls).toHaveLength(isAsked ? 0 : 1);
});
