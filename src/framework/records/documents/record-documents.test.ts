/*
 * Runs `getDocuments` on records of several modules against stubbed services, and answers or fails
 * the requests by hand to choose the path taken. The list of files is requested first and the
 * attachments only once that has ended, so the answers have to be given in this order. Reports and
 * e-mails build their entries from the record alone, so their tests answer no request. Labels in
 * the results join a name or field label with the file's size, if that is known.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { app } from '../../app';
import { lastRequest, setUpApp } from '../test-app';

beforeEach(() => {
  setUpApp();
  const modules = app.metadata.getModules();
  modules.Documents = { fields: { doc_url: { name: 'doc_url', type: 'url', vname: 'LBL_URL' } } };
  // The `group` of `attachment_list` names the link `attachments`, which leads to `NoteFiles`. An
  // attachment without a URI therefore gets a URL in that module, not in Notes.
  modules.Notes = {
    fields: {
      filename: { name: 'filename', type: 'file', vname: 'LBL_FILE' },
      attachments: { name: 'attachments', type: 'link', module: 'NoteFiles' },
      attachment_list: { name: 'attachment_list', type: 'file', group: 'attachments' },
    },
  };
  app.data.declareModels();
  Object.assign(app.api, {
    getDownloadToken: vi.fn(() => 'secret'),
    buildFileURL: ({ module, id }: { module: string; id: string }) => `https://crm.example/${module}/${id}`,
  });
  Object.assign(app, {
    contextMetaManager: { getContextMeta: () => undefined },
    tarvo: {
      utils: {
        fileUtils: { buildMimeTypeFromType: () => 'application/pdf', isImage: () => false },
        // A plain string is enough here, because its `toString` ignores the argument that the
        // caller passes.
        humanFileSize: (size: number) => `${size} B`,
        isOnline: () => true,
        sanitizeFileName: (name: string) => name.replace('/', '_'),
      },
    },
  });
});

const filename = { name: 'filename', type: 'file', vname: 'LBL_FILE' };

// The size is one byte above the limit, 100 * 1024 * 1024 = 104857600, so another app has to open
// the file. `secret` is dropped because the passed fields don't define it, while `revisions` is a
// list, and lists skip that check.
test('finds the files and attachments of a record, with a placeholder for the token in their URLs', async () => {
  const note = app.data.createBean('Notes', { id: 'n1' });
  const ready = vi.fn();
  note.on('docs:ready', ready);
  const documents = note.getDocuments([filename]);
  expect(lastRequest().line).toBe('read Notes/n1/file');
  lastRequest().answer({
    record: {},
    filename: {
      name: 'a/b.pdf',
      uri: 'http://inside/rest/v10/Notes/n1/file/filename',
      'content-length': 104857601,
    },
    secret: { name: 'hidden.pdf', uri: 'rest/v10/Notes/n1/file/secret' },
    revisions: [{ document_revision_filename: 'old.pdf', uri: 'rest/v10/Revisions/r1/file/filename' }],
  });
  // The attachments are requested asynchronously after the list has been answered, so the test has
  // to wait before it answers again.
  await expect.poll(() => lastRequest().line).toBe('read Notes/n1');
  lastRequest().answer({ attachment_list: [{ id: 'f1', name: 'plan.pdf' }] });
  expect(await documents).toEqual([
    {
      'LBL_FILE (104857601 B)': expect.objectContaining({
        url: 'https://crm.example/rest/v11_20/Notes/n1/file/filename?platform=mobile&download_token={download_token}',
        filename: 'a_b.pdf',
        openExternally: true,
      }),
    },
    { 'old.pdf': expect.objectContaining({ url: expect.stringContaining('download_token=') }) },
    {
      'plan.pdf': expect.objectContaining({
        url: 'https://crm.example/NoteFiles/f1',
        id: 'f1',
        fieldName: 0,
      }),
    },
  ]);
  expect(ready).toHaveBeenCalledWith(await documents);
  expect(note.docsLoading).toBe(false);
});

// The URL in the record yields a document without the list, and one document is enough to keep the
// promise from rejecting.
test('finds an external document even when the list of files fails to load', async () => {
  const record = app.data.createBean('Documents', {
    id: 'd1',
    doc_url: 'https://files.example/1',
    filename: 'Plan',
  });
  const documents = record.getDocuments();
  lastRequest().fail(500);
  expect(await documents).toEqual([
    { LBL_URL: expect.objectContaining({ url: 'https://files.example/1', openExternally: true }) },
  ]);
});

// The second answer holds only `record`, which doesn't count as a file. The result is empty
// instead of an error because the list did arrive.
test('a record whose files fail to load is not taken for one without files', async () => {
  const record = app.data.createBean('Documents', { id: 'd1' });
  const failed = record.getDocuments();
  lastRequest().fail(503);
  await expect(failed).rejects.toThrow();
  const documents = record.getDocuments();
  lastRequest().answer({ record: {} });
  expect(await documents).toEqual([]);
});

test('a report is a single document, and its download sends the token unless the URL needs one', async () => {
  const report = app.data.createBean('Reports', { _module: 'Reports', id: 'r1', name: 'Sales' });
  const pdf = {
    filename: 'Sales.pdf',
    oauth: true,
    url: expect.stringMatching(/Reports\/r1\/pdf\?platform=mobile$/),
  };
  expect(await report.getDocuments()).toEqual([{ 'Reports.pdf': expect.objectContaining(pdf) }]);
  // Without a download token, the URL gets a placeholder even though `oauth` is set.
  vi.mocked(app.api.getDownloadToken).mockReturnValue(null);
  const url = expect.stringMatching(/&oauth_token={oauth_token}$/);
  expect(await report.getDocuments()).toEqual([{ 'Reports.pdf': expect.objectContaining({ url }) }]);
});

test('tells the user when a record has no documents', async () => {
  const email = app.data.createBean('Emails', { _module: 'Emails', id: 'e1' });
  const ready = vi.fn();
  email.on('docs:ready', ready);
  expect(await email.getDocuments()).toEqual([]);
  expect(ready).toHaveBeenCalledWith([]);
  expect(email.docsLoading).toBe(false);
});
