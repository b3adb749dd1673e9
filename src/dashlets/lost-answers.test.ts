import { expect, test, vi } from 'vitest';
import type { FakeNetwork } from '../framework/api/test-network';
import { app } from '../framework/app';
import { startApp } from '../test-app';
import { CloudDrive } from './drives/cloud-drive';
import { copyDocuments } from './drives/copy-documents';
import { type DriveItemAction, getCloudDriveActions } from './drives/drive-item-actions';
import { envelopeActions } from './signatures/envelope-actions';
import { signDocuments } from './signatures/sign-documents';

const owner = { module: 'Accounts', id: 'a1' };
const path = [
  { name: 'My files', folderId: 'root' },
  { name: 'Mill', folderId: 'f1' },
];

interface Creation {
  start(): Promise<unknown>;
  /** Answers the requests before the one that creates something. */
  prepare?(network: FakeNetwork): Promise<void>;
  request: string;
  place: string;
}

test.each<[what: string, creation: Creation]>([
  [
    'a signed document',
    {
      start: () =>
        envelopeActions['fetch-completed']({}, app.data.createBean('DocuSignEnvelopes', { id: 'e1' })),
      request: 'getCompletedDocument',
      place: 'Documents',
    },
  ],
  [
    'an envelope',
    {
      start: () => signDocuments({ parentModule: 'Home', documents: ['d1'] }),
      request: 'DocuSign/send',
      place: 'Drafts',
    },
  ],
  [
    'a document from a drive',
    {
      start: async () => {
        const item = { id: 'f2', name: 'plan.pdf', path: [] };
        const isWanted = ({ label }: DriveItemAction) => label === 'LBL_CREATE_KORVEL_DOCUMENT';
        await getCloudDriveActions(item)
          .find(isWanted)
          ?.run({ drive: new CloudDrive('google'), item, owner });
      },
      request: 'createKorvelDocument',
      place: 'Documents',
    },
  ],
  [
    'copies on a drive',
    {
      start: () => copyDocuments('dropbox', owner, app.data.createBeanCollection('Documents')),
      prepare: async (network) => {
        await network.answer('link/documents', { records: [], next_offset: -1 });
        await network.answer('CloudDrive/path', { success: true, path: JSON.stringify(path) });
      },
      request: 'files/syncAll',
      place: 'My files / Mill',
    },
  ],
])('tells where to look for %s before another attempt if the answer is lost', async (_what, creation) => {
  const { start, prepare, request, place } = creation;
  const network = startApp();
  const nothing = () => {};
  const overlayManager = { show: nothing, hide: nothing };
  const syncAlertManager = { pause: nothing, resume: nothing };
  const docuSign = { isConnected: async () => true, readSettings: async () => ({}) };
  const controller = { layoutManager: { noteChange: nothing } };
  const kept = new Map<string, unknown>();
  const drafts = {
    getAll: () => kept,
    keep: (_userId: string, name: string, draft: unknown) => kept.set(name, draft),
    take: (_userId: string, name: string) => kept.delete(name),
    write: async () => {},
  };
  Object.assign(app, {
    controller,
    drafts,
    network: { type: 'wifi' },
    overlayManager,
    syncAlertManager,
    docuSign,
  });
  const readAlert = () => vi.mocked(app.alert.show).mock.lastCall?.[1];
  for (const isLost of [false, true]) {
    const end = start();
    await prepare?.(network);
    const sent = await network.next(request);
    network.sent.length = 0;
    await (isLost ? sent.fail('error') : sent.answer({ error: 'invalid_parameter' }, 422));
    await end;
    const text = [readAlert()?.messages].flat().join();
    expect(text.includes(`nevertheless. Look under “${place}” before you try again.`)).toBe(isLost);
    expect(readAlert()?.autoClose).toBe(!isLost);
  }
  // The phone closes the app before the answer.
  start();
  await prepare?.(network);
  await network.next(request);
  network.sent.length = 0;
  const next = start();
  await prepare?.(network);
  await next;
  expect(readAlert()?.messages).toContain('has not answered the last request');
  expect(network.log.join()).not.toContain(request);
});
