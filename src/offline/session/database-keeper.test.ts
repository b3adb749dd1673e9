import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import { DatabaseKeeper } from './database-keeper';

beforeAll(startServices);

interface Result {
  isIn: boolean;
  waiting: number;
  questions: RegExp[];
}

test.each<[what: string, siteId: string, answers: boolean[], result: Result]>([
  [
    'are taken along if the user says that it is the same',
    'sample-crm',
    [true],
    { isIn: true, waiting: 1, questions: [/crm\.example.*new\.example/] },
  ],
  [
    'stay while the user decides nothing',
    'sample-crm',
    [false, false],
    { isIn: false, waiting: 1, questions: [/new\.example/, /lost/] },
  ],
  ['are never offered to another one', 'other-crm', [true], { isIn: true, waiting: 0, questions: [/lost/] }],
])('changes for a server with a new address %s', async (_what, site_id, answers, result) => {
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  await phone.layers.storage.changes.create('Accounts', { id: 'a1', name: 'Bakery' });
  phone.layers.syncManager.stop();
  const questions: string[] = [];
  const showConfirm = async (question: string) => {
    questions.push(question);
    return answers.shift() ?? false;
  };
  Object.assign(app, { dialogs: { showConfirm } });
  const { siteUrl } = app.config;
  const info = vi.spyOn(app.metadata, 'getServerInfo').mockReturnValue({ site_id });
  onTestFinished(() => {
    app.config.siteUrl = siteUrl;
    info.mockRestore();
  });
  app.config.siteUrl = 'https://new.example';
  const takeOver = () => new DatabaseKeeper(phone.layers).takeOver();
  const isIn = await takeOver();
  const waiting = (await phone.readLog()).length;
  expect({ isIn, waiting, questions }).toEqual({
    ...result,
    questions: result.questions.map((text) => expect.stringMatching(text)),
  });
  // The next start asks nothing if this was settled.
  questions.length = 0;
  expect([await takeOver(), questions.length > 0]).toEqual([isIn, !isIn]);
});

test.each([true, false])('an unsaved form is taken along, too, if the user agrees (%s)', async (isAgreed) => {
  const phone = await TestPhone.create(new TestServer());
  const { siteUrl } = app.config;
  const info = vi.spyOn(app.metadata, 'getServerInfo').mockReturnValue({ site_id: 'sample-crm' });
  onTestFinished(() => {
    app.config.siteUrl = siteUrl;
    info.mockRestore();
  });
  const showConfirm = vi.fn(async () => isAgreed);
  const drafts = {
    hasAt: async (address: string) => siteUrl.endsWith(address),
    followServer: vi.fn(async () => {}),
  };
  const settingsStore = { getSetting: () => true };
  Object.assign(app, { dialogs: { showConfirm }, drafts, settingsStore, areas: { load: async () => {} } });
  onTestFinished(() => Object.assign(app, { drafts: undefined, settingsStore: undefined }));
  app.config.siteUrl = 'https://new.example';
  expect(await new DatabaseKeeper(phone.layers).takeOver()).toBe(true);
  expect(showConfirm).toHaveBeenCalledOnce();
  expect(drafts.followServer).toHaveBeenCalledTimes(isAgreed ? 1 : 0);
});

test('a user who signs out is only asked about changes that the server does not take', async () => {
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  const { changes } = phone.layers.storage;
  for (const id of ['a1', 'a2', 'a3']) await changes.create('Accounts', { id, name: id });
  server.fault = { in: 0, fault: { status: 403 } };
  const showConfirm = vi.fn(async () => true);
  Object.assign(app, { dialogs: { showConfirm } });
  await new DatabaseKeeper(phone.layers).confirmSignOut();
  expect((await phone.readLog()).map((row) => row._tx_bean_id)).toEqual(['a1']);
  expect(showConfirm).toHaveBeenCalledOnce();

  // A full phone can't note that the server has the others.
  await phone.layers.storage.log.deleteTransaction((await phone.readLog())[0]?._tx_uid ?? '');
  await changes.create('Accounts', { id: 'a4', name: 'a4' });
  phone.setFull(true);
  await new DatabaseKeeper(phone.layers).confirmSignOut();
  expect([server.crm.records.find('Accounts', 'a4')?.name, (await phone.readLog()).length]).toEqual([
    'a4',
    1,
  ]);
  expect(showConfirm).toHaveBeenCalledOnce();
});

test('a user who signs out while a sync is due sends nothing that is made for former metadata', async () => {
  const server = new TestServer();
  const phone = await TestPhone.create(server);
  await phone.layers.storage.changes.create('Accounts', { id: 'a1', name: 'Bakery' });
  const showConfirm = vi.fn(async () => true);
  Object.assign(app, { dialogs: { showConfirm } });
  phone.withholdHashes();
  for (const [hash, count] of [
    ['newer', 1],
    [app.metadata.getHash(), 0],
  ] as const) {
    server.metadataHash = hash;
    await new DatabaseKeeper(phone.layers).confirmSignOut();
    expect(await phone.readLog()).toHaveLength(count);
  }
  expect(showConfirm).toHaveBeenCalledOnce();
});
