import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { navigateFileImport } from '../../app/start-up/imported-files';
import { MultiAttachmentsField } from '../../fields/multi-attachments/multi-attachments-field';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { enterArea } from '../../ui/areas/area-loader';
import noteForm from '.';
import { NotesEditView } from './notes-edit-view';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
  enterArea(noteForm);
});

function getForm(): NotesEditView {
  const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
  if (!(form instanceof NotesEditView)) throw new Error('There is no form.');
  return form;
}

const getNames = () =>
  Array.from(document.querySelectorAll('.selectable-item bdi'), (item) => item.textContent);

test('attaches a file shared by another app to a new note, once', async () => {
  const removeCachedDoc = vi.spyOn(app.deviceServices, 'removeCachedDoc').mockImplementation(() => {});
  const fileUrl = URL.createObjectURL(new Blob(['Oven']));
  const data = { fileUrl, fileMimeType: 'text/plain', filename: 'plan.txt' };
  app.controller.navigate({ url: 'Notes/create', data });
  await expect.poll(getNames).toEqual(['plan.txt']);
  getForm().render();
  await expect.poll(() => removeCachedDoc.mock.calls).toEqual([[[{ filename: 'plan.txt' }]]]);
  expect(getNames()).toEqual(['plan.txt']);
});

test('asks the user before another shared file replaces a new note, but not if it is the same file', async () => {
  const showConfirm = vi.spyOn(app.dialogs, 'showConfirm').mockResolvedValue(true);
  const share = (filename: string, fileUrl = URL.createObjectURL(new Blob(['Oven']))) => {
    navigateFileImport({ fileUrl, fileMimeType: 'text/plain', filename });
    return fileUrl;
  };
  const fileUrl = share('plan.txt');
  await expect.poll(getNames).toEqual(['plan.txt']);
  share('plan.txt', fileUrl);
  share('offer.txt');
  await expect.poll(getNames).toEqual(['offer.txt']);
  expect(showConfirm).toHaveBeenCalledOnce();
});

test('offers a shared file again when the user has left the form that they wanted to finish first', async () => {
  const removeCachedDoc = vi.spyOn(app.deviceServices, 'removeCachedDoc').mockImplementation(() => {});
  const questions: string[] = [];
  const answers = [false, true, true];
  vi.spyOn(app.dialogs, 'showConfirm').mockImplementation(async (question) => {
    questions.push(question);
    return answers.shift() ?? false;
  });
  const share = (filename: string) => {
    const fileUrl = URL.createObjectURL(new Blob(['Oven']));
    navigateFileImport({ fileUrl, fileMimeType: 'text/plain', filename });
  };
  app.controller.navigate('About');
  share('plan.txt');
  await expect.poll(getNames).toEqual(['plan.txt']);
  share('offer.txt');
  await expect.poll(() => questions).toHaveLength(1);
  expect(getNames()).toEqual(['plan.txt']);
  app.controller.goBack();
  await expect.poll(getNames).toEqual(['offer.txt']);
  expect(questions[2]).toContain('offer.txt');

  // The next one isn't wanted any more.
  answers.push(false, true, false);
  removeCachedDoc.mockClear();
  share('old.txt');
  await expect.poll(() => questions).toHaveLength(4);
  app.controller.goBack();
  await expect.poll(() => removeCachedDoc.mock.calls).toEqual([[[{ filename: 'old.txt' }]]]);
});

test('offers each of several shared files once the open note is closed', async () => {
  // The user stays, and then leaves the note.
  const answers = [false, false, true];
  const questions: string[] = [];
  vi.spyOn(app.dialogs, 'showConfirm').mockImplementation(async (question) => {
    questions.push(question);
    return answers.shift() ?? false;
  });
  app.controller.navigate('About');
  for (const [index, filename] of ['plan.txt', 'offer.txt', 'prices.txt'].entries()) {
    const fileUrl = URL.createObjectURL(new Blob(['Oven']));
    navigateFileImport({ fileUrl, fileMimeType: 'text/plain', filename });
    await expect.poll(() => questions).toHaveLength(index);
    await expect.poll(getNames).toEqual(['plan.txt']);
  }
  app.controller.goBack();
  await expect.poll(() => questions).toHaveLength(5);
  expect(questions.slice(3).sort().join()).toMatch(/offer\.txt.*prices\.txt/);
});

test('tells the user that a file shared by another app could not be read', async () => {
  const fileUrl = URL.createObjectURL(new Blob(['Oven']));
  URL.revokeObjectURL(fileUrl);
  const data = { fileUrl, fileMimeType: 'text/plain', filename: 'plan.txt' };
  app.controller.navigate({ url: 'Notes/create', data });
  await expect
    .poll(() => document.querySelector('#alerts')?.textContent)
    .toContain('Failed to read the file');
});

test('asks for files if the form requires them', async () => {
  app.controller.navigate('Notes/create');
  await expect.poll(() => document.querySelector('.field--multi-attachments')).not.toBeNull();
  const { _multiAttachField: { name = '' } = {}, model } = getForm();
  Object.assign(getForm().getField(name)?.def ?? {}, { required: true });
  model?.set('name', 'Plan');
  const isValid = () => model?.doValidateAsync(getForm().getFieldsToValidate());
  expect(await isValid()).toBe(false);
  model?.set('filename', 'offer.txt');
  expect(await isValid()).toBe(true);
  model?.unset('filename');
  const field = getForm().getField(name);
  if (field instanceof MultiAttachmentsField) await field.addFiles([new File(['Oven'], 'plan.txt')]);
  expect(await isValid()).toBe(true);
});

test('loads all fields of the form, whichever view of the server it uses', async () => {
  app.controller.navigate('Notes/n2/edit');
  const { url } = await network.next('Notes/n2');
  expect(new URL(url, location.href).searchParams.get('fields')?.split(',')).toContain('description');
});

test('finishes a save whose new file the server has already, because only the answer was lost', async () => {
  const toList = (...records: object[]) => ({ records, next_offset: { attachments: -1 } });
  const note = { id: 'n3', name: 'Plans', date_modified: '2026-01-01T00:00:00Z', attachment_list: toList() };
  app.controller.navigate('Notes/n3/edit');
  await network.answer('Notes/n3', note);
  const form = getForm();
  const file = { _module: 'Notes', _link: 'attachments', name: 'a.txt' };
  form.model?.getRecords('attachment_list')?.add({ ...file, blob: new File(['a'], 'a.txt') });
  const saving = form.save();
  const record = { id: 'f1', name: 'a.txt', filename: 'a.txt' };
  await network.answer('Notes/temp/file/filename', { record, filename: { guid: 'f1' } });
  const newer = {
    ...note,
    date_modified: '2026-01-02T00:00:00Z',
    attachment_list: toList({ ...file, id: 'f1' }),
  };
  await network.answer('Notes/n3', { error: 'edit_conflict', record: newer }, 409);
  expect((await saving).result).toBe('saved');
  // The form closes a moment later.
  await expect.poll(() => form.disposed).toBe(true);
});

test('names a file that has changed on the device since it was chosen, and saves the note without it', async () => {
  app.controller.navigate('Notes/n4/edit');
  await network.answer('Notes/n4', { id: 'n4', name: 'Plans' });
  const form = getForm();
  const list = form.model?.getRecords('attachment_list');
  const blob = new File(['a'], 'a.txt');
  vi.spyOn(blob, 'arrayBuffer').mockRejectedValue(new DOMException('', 'NotReadableError'));
  const file = list?.add({ _module: 'Notes', _link: 'attachments', name: 'a.txt', blob });
  form.model?.set('name', 'Ovens');
  expect(await form.save()).toEqual({ result: 'cancelled' });
  await expect.element(page.getByText('“a.txt” has changed or is no longer on this device.')).toBeVisible();

  if (file) list?.remove(file);
  const saving = form.save([], { skipResultHandling: true });
  await network.answer('Notes/n4', { id: 'n4', name: 'Ovens' });
  expect((await saving).result).toBe('saved');
});

function listAttachments(): void {
  const field = app.metadata.getModule('Notes', 'fields')?.attachment_list;
  Object.assign(field ?? {}, { type: 'multi-attachments', links: undefined });
}

test('a file in a list gets its note only once, also if the form was closed after the answer was lost', async () => {
  listAttachments();
  const open = async () => {
    app.controller.navigate('Notes/create');
    await expect.poll(() => document.querySelector('[name=name]')).not.toBeNull();
  };
  const save = async () => {
    const saving = getForm().save();
    const { body, fail } = await network.next('Notes');
    await fail('error');
    await saving;
    return JSON.parse(String(body)).id;
  };
  await open();
  getForm().unsaved?.begin();
  getForm().model?.set({ name: 'Plans', attachment_list: [new File(['a'], 'a.txt')] });
  const id = await save();
  app.controller.clean({ disposeAll: true });
  network.sent.length = 0;
  await open();
  expect(await save()).toBe(id);
});

test('creates a note per file where attachments are a list; saving again continues with the rejected file', async () => {
  listAttachments();
  app.controller.navigate('Notes/n1/edit');
  const stored = [{ id: 'old', name: 'old.txt', filename: 'old.txt' }];
  await network.answer('Notes/n1', { id: 'n1', name: 'Plans', attachment_list: stored });
  const form = getForm();
  const [first, second] = ['a.txt', 'b.txt'].map((name) => new File(['a'], name));
  form.model?.set('attachment_list', [first, second]);

  const saving = form.save();
  await network.answer('Notes/old', {});
  await network.answer('Notes', { id: 'a', name: 'a.txt' });
  await network.answer('Notes/a/file/filename', { filename: { name: 'a.txt' } });
  await network.answer('Notes', { id: 'b', name: 'b.txt' });
  await network.answer('Notes/b/file/filename', { error: 'too_large' }, 413);
  expect((await saving).result).toBe('error');
  await expect.element(page.getByText('b.txt: The file is too large for the server.')).toBeVisible();
  expect(form.model?.get('attachment_list')).toEqual([expect.objectContaining({ id: 'a' }), second]);

  form.model?.set('attachment_list', [{ id: 'a', name: 'a.txt' }]);
  const secondSave = form.save();
  await network.answer('Notes/b', {});
  expect((await network.next('Notes/n1')).url).toContain('view=edit');
  await network.answer('Notes/n1', { id: 'n1' });
  expect((await secondSave).result).toBe('saved');
});
