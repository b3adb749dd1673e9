/*
 * Runs uploads, downloads, replacements and removals of files against a real server over HTTP.
 * Before each test a new server starts with one note that holds a small text file, and the client
 * signs in there. Plain fetch calls serve where headers or raw bytes of a download matter.
 */
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest';
import { notes } from '../modules/notes.ts';
import { startServer, type TestClient, type TestServer } from '../test-client.ts';

const data = {
  records: { Notes: [{ id: 'note', name: 'Visit' }] },
  links: {},
  files: [
    { module: 'Notes', id: 'note', field: 'filename', name: 'a.txt', type: 'text/plain', content: 'Old' },
  ],
};

let server: TestServer;
let sally: TestClient;

beforeEach(async () => {
  server = await startServer({ data });
  sally = await server.signIn('sally');
});
afterEach(() => server.close());

/**
 * The server looks up the part by the field name in the path, so `field` has to match it unless
 * the upload is meant to fail.
 */
function form(field: string, name: string, content: string): FormData {
  const data = new FormData();
  data.append(field, new File([content], name, { type: 'text/html' }));
  return data;
}

it('a file is listed, downloaded, replaced and removed', async () => {
  const list = await sally.send('GET Notes/note/file');
  expect(list.body).toMatchObject({
    filename: { name: 'a.txt', 'content-type': 'text/plain', 'content-length': 3 },
  });
  const { uri } = list.body.filename;
  // A function, because the same address is read before the replacement, after it and after the
  // removal.
  const download = async () =>
    fetch(`${server.url}${uri}?force_download=1&download_token=${sally.tokens.download_token}`);
  expect(await (await download()).text()).toBe('Old');

  const upload = await sally.send('POST Notes/note/file/filename', {
    body: form('filename', 'né w.html', '<p>'),
  });
  expect(upload.body).toMatchObject({
    filename: { name: 'né w.html' },
    record: { filename: 'né w.html', file_size: 3 },
  });
  const answer = await download();
  expect(await answer.text()).toBe('<p>');
  // The name is sent as percent-encoded UTF-8: é becomes the two bytes %C3%A9 and the space %20.
  expect(answer.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''n%C3%A9%20w.html");
  expect(answer.headers.get('content-security-policy')).toBe('sandbox');

  await sally.send('DELETE Notes/note/file/filename');
  expect((await download()).status).toBe(404);
  expect((await sally.send('GET Notes/note/file')).body).toEqual({});
});

it('a file that was uploaded first is added to the record that references it', async () => {
  // Under `temp` the file is kept by a new guid, which comes back as the record's id, until a
  // saved record names it in `filename_guid`.
  const ahead = await sally.send('POST Notes/temp/file/filename', { body: form('filename', 'b.txt', 'New') });
  const attachment = { name: 'b.txt', filename_guid: ahead.body.record.id };
  await sally.send('PUT Notes/note', { body: { attachments: { create: [attachment] } } });
  const [id] = await sally.ids('GET Notes/note/link/attachments');
  expect((await sally.send(`GET Notes/${id}/file/filename`)).body).toBe('New');

  const lost = { name: 'c.txt', filename_guid: 'never-sent' };
  expect((await sally.send('POST Notes', { body: lost })).status).toBe(422);
});

it('an attachment has the teams of its note, and nothing else that the company requires of notes', async () => {
  const required = [notes.fields.team_name ?? {}, notes.fields.tag ?? {}];
  // The flags are set on the imported definitions themselves, so later tests would inherit them
  // without the reset below.
  for (const field of required) Object.assign(field, { required: true });
  onTestFinished(() => {
    for (const field of required) Object.assign(field, { required: false });
  });
  const attachments = { create: [{ id: 'plan', name: 'plan.txt' }] };
  const body = { name: 'Plans', team_name: [{ id: 'team-sales', name: 'Sales' }], attachments };
  // The note has a team but no tag, so it is refused. With a tag it is saved, although the
  // attachment still has none.
  expect((await sally.send('POST Notes', { body })).body.error_message).toBe('Missing value for tag');
  expect((await sally.send('POST Notes', { body: { ...body, tag: ['New'] } })).status).toBe(200);
  expect((await sally.send('GET Notes/plan')).body.team_name).toMatchObject([{ name: 'Sales' }]);
});

it('all attachments are downloaded as one archive', async () => {
  for (const name of ['b.txt', '../b.txt', 'b.txt']) {
    const { body } = await sally.send('POST Notes/temp/file/filename', {
      body: form('filename', name, name),
    });
    const create = [{ name, filename_guid: body.record.id }];
    await sally.send('PUT Notes/note', { body: { attachments: { create } } });
  }
  const token = `download_token=${sally.tokens.download_token}`;
  const address = `${server.url}/rest/v10/Notes/note/file/filename?forceDownload=true&link_name=attachments&${token}`;
  const archive = Buffer.from(await (await fetch(address)).arrayBuffer()).toString('latin1');
  const directory = archive.split('PK\x01\x02').slice(1);
  // In a ZIP directory entry 46 fixed bytes precede the name. The split has removed the four of
  // the signature, which leaves 42. The last name ends where the closing record begins.
  const names = directory.map((entry) => entry.slice(42).split('PK\x05')[0]);
  expect(names).toEqual(['a.txt', 'b.txt', '__b.txt', '2 b.txt']);
});

it.each([
  ['stays', {}, 200],
  ['goes when the client wishes so', { delete_if_fails: true }, 404],
])('after a failed upload the record %s', async (_name, query, status) => {
  // The form has only the part `other`, so reading the upload throws once the record is found, and
  // `delete_if_fails` decides what becomes of that record.
  const upload = await sally.send('POST Notes/note/file/filename', {
    query,
    body: form('other', 'c.txt', ''),
  });
  expect(upload.status).toBe(422);
  expect((await sally.send('GET Notes/note')).status).toBe(status);
});
