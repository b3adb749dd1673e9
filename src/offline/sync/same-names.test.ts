import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { app } from '../../framework/app';
import { settle, startServices, TestPhone } from '../simulation/test-phone';
import { TestServer } from '../simulation/test-server';
import type { StoredRecord } from '../storage/offline-storage';

let server: TestServer;
let phone: TestPhone;

beforeAll(() => {
  const end = startServices();
  const { offline } = app.config;
  offline.exclude = offline.exclude.filter((module) => module !== 'Documents');
  return end;
});

beforeEach(async () => {
  server = new TestServer();
  phone = await TestPhone.create(server);
});

/** A colleague uploads a file, or changes the description. */
async function letColleagueSave(
  path: string,
  { file, description }: Partial<Record<'file' | 'description', string>>,
  content = 'their file',
): Promise<void> {
  vi.setSystemTime(Date.now() + 60_000);
  if (description) await server.act(`PUT ${path}`, { description });
  if (!file) return;
  const form = new FormData();
  form.append('filename', new File([content], file));
  await server.act(`POST ${path}/file/filename`, form);
}

/** Replaces the file on the phone by one of the same size, or removes it. */
function change(module: string, name: string): Promise<unknown> {
  const { files } = phone.layers.storage;
  const place = { module, id: 'd1', field: 'filename' };
  return name ? files.save(place, { name, binary: new Blob(['owner']) }) : files.delete(place);
}

function readFile(module: string): string {
  const { records, files } = server.crm;
  return new TextDecoder().decode(files.get(records.get(module, 'd1'), 'filename')?.content);
}

async function prepare(module: string): Promise<void> {
  await server.act(`POST ${module}`, { id: 'd1', name: 'Prices' });
  await letColleagueSave(`${module}/d1`, { file: 'prices.pdf' }, 'first');
  const record = (await server.act(`GET ${module}/d1`)) as StoredRecord;
  await phone.layers.storage.copies.saveRecords({ module, records: [record], isWhole: true });
}

const description = 'For 2026';

// Only documents have revisions.
describe.each(['Documents', 'Notes'])('in %s', (module) => {
  test.each([
    ['prices.pdf', { file: 'prices.pdf' }],
    ['new.pdf', { file: 'prices.pdf' }],
    ['new.pdf', { file: 'new.pdf' }],
    ['', { file: 'prices.pdf' }],
    ['prices.pdf', { description }],
    ['new.pdf', { description }],
    ['', { description }],
  ])(
    'after the user has chosen "%s" for prices.pdf, and a colleague has saved %j, only another file leads to a question',
    async (name, theirs) => {
      await prepare(module);
      await change(module, name);
      await letColleagueSave(`${module}/d1`, theirs);
      await phone.exchange();
      expect(phone.questions).toHaveLength('file' in theirs ? 1 : 0);
      if ('file' in theirs) expect(readFile(module)).toBe('their file');
      phone.questions.pop()?.press(2);
      await settle();
      expect(phone.questions).toEqual([]);
      expect(await phone.readLog()).toEqual([]);
      expect(readFile(module)).toBe(name && 'owner');
    },
  );
});

test('a file whose upload got no answer is neither sent again nor asked about', async () => {
  await prepare('Documents');
  await change('Documents', 'prices.pdf');
  server.fault = { in: 1, fault: { cut: 'after' } };
  await phone.exchange();
  expect([readFile('Documents'), (await phone.readLog()).length]).toEqual(['owner', 1]);
  await letColleagueSave('Documents/d1', { description });
  await phone.exchange();
  expect([phone.questions, await phone.readLog()]).toEqual([[], []]);
  const uploads = server.done.filter(({ method, isByColleague }) => method === 'POST' && !isByColleague);
  expect(uploads).toHaveLength(1);
});
