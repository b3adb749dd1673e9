import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { setImageCompressionQuality } from '../../app/utils/image-quality';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { Context } from '../../framework/records/context';
import type { Attributes } from '../../framework/records/model';
import { makeLargePhoto } from '../../test-photo';
import { startScreens } from '../../test-screens';
import type { PromptOptions } from '../../ui/overlays/dialogs';
import { openDocuments } from '../../views/actions/open-documents';
import { EditView } from '../../views/edit/edit-view';
import { EmailAttachmentsField } from '../../views/emails/fields/email-attachments/email-attachments-field';
import { MultiAttachmentsField } from './multi-attachments-field';

let network: FakeNetwork;

beforeEach(() => {
  network = startScreens();
});

/** Opens a form with only the attachments of a record. */
function open(cmp: typeof MultiAttachmentsField, values: Attributes): MultiAttachmentsField {
  app.componentRegistry.registerComponent({ baseType: 'attachments', cmp });
  class Form extends EditView {
    override getDisplayFields() {
      return [{ name: 'files', type: 'attachments', label: 'Files' }];
    }
  }
  const context = new Context({ module: 'Notes', create: true }).prepare();
  context.get('model')?.set(values);
  const [form] = app.controller.loadScreen({ view: Form, context, module: 'Notes' });
  const field = form instanceof EditView && form.getField('files');
  if (!(field instanceof MultiAttachmentsField)) throw new Error('There are no attachments.');
  return field;
}

const getNames = () =>
  Array.from(document.querySelectorAll('.selectable-item bdi'), (item) => item.textContent);
const plan = { id: '1', name: 'plan.pdf', filename: 'plan.pdf' };

test('adds valid files at the end and reports those that are too large', () => {
  const field = open(MultiAttachmentsField, { files: [plan] });
  const film = new File([new Uint8Array(11 * 2 ** 20)], 'film.mp4');
  field.addFiles([new File(['a'], '<b>.txt'), film, new File(['b'], 'shop.jpg', { type: 'image/jpeg' })]);
  expect(getNames()).toEqual(['plan.pdf', '<b>.txt', 'shop.jpg']);
  expect(document.querySelector('#alerts')?.textContent).toContain('Maximum allowed size is 10 MB');
  expect(document.querySelector('.field--attachments')?.textContent).toMatch(
    /Attach.*Download all.*Compression/s,
  );
});

test('takes a photo of 11 MB if it is small enough when it is sent, and does not let it grow again', async () => {
  const field = open(MultiAttachmentsField, { files: [] });
  const photo = await makeLargePhoto();
  const adding = field.addFiles([photo]);
  // A link waits until the photo is in the form.
  const namesAtLink = new Promise((resolve) => app.interruptions.admit(() => resolve(getNames())));
  await adding;
  expect(await namesAtLink).toEqual(['shop.jpg']);
  await page.getByText('Compression: Good quality').click();
  await page.getByText('Original size').click();
  document.querySelector<HTMLElement>('.header__btn--save')?.click();
  await expect.element(page.getByText('Maximum allowed size is 10 MB')).toBeVisible();
  await expect.element(page.getByText('Compression: Good quality')).toBeVisible();
});

test('after a photo was too large in its original size, users can choose another quality for it', async () => {
  setImageCompressionQuality(1);
  const field = open(MultiAttachmentsField, { files: [] });
  const photo = await makeLargePhoto();
  await field.addFiles([photo]);
  expect(getNames()).toEqual([]);
  await page.getByText('Compression: Original size').click();
  await page.getByText('Good quality').click();
  document.querySelector<HTMLElement>('.header__btn--save')?.click();
  await expect.element(page.getByText('Compression: Good quality')).toBeVisible();
  await field.addFiles([photo]);
  expect(getNames()).toEqual(['shop.jpg']);
});

test('says that there is no file only if the record has none of its own either', () => {
  const { model } = open(MultiAttachmentsField, { files: [], filename: 'plan.pdf' });
  const getText = () => document.querySelector('.field--attachments')?.textContent;
  expect(getText()).not.toContain('No file selected.');
  model.set({ filename: '', files: [plan] });
  model.set('files', []);
  expect(getText()).toContain('No file selected.');
});

test('recognizes a picture whose type the system does not know', async () => {
  // The system's own dialog would be canceled at once.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {});
  const field = open(MultiAttachmentsField, { files: [] });
  await page.getByRole('button', { name: 'Attach' }).click();
  const input = document.querySelector<HTMLInputElement>('input[type="file"]');
  const transfer = new DataTransfer();
  transfer.items.add(new File(['GIF89a'], 'PLAN.GIF'));
  if (input) input.files = transfer.files;
  input?.dispatchEvent(new Event('change'));
  await expect
    .poll(() => field.items)
    .toMatchObject([{ name: 'PLAN.GIF', type: 'image/gif', isImage: true }]);
});

test('deletes the right attachment when the record has its own file before them', async () => {
  open(MultiAttachmentsField, {
    filename: 'own.txt',
    files: [plan, { ...plan, id: '2', name: 'second.pdf' }],
  });
  await page.getByRole('button', { name: 'Remove: plan.pdf' }).click();
  expect(getNames()).toEqual(['own.txt', 'second.pdf']);
  await page.getByRole('button', { name: 'Remove: own.txt' }).click();
  expect(getNames()).toEqual(['second.pdf']);
});

test.each([
  ['report.final.pdf', 'report.final', 'new', 'new.pdf'],
  ['.profile', '.profile', 'new', 'new'],
  ['plan.txt', 'plan', ' ', 'plan.txt'],
  ['plan.txt', 'plan', '.txt', 'plan.txt'],
  ['old.pdf', 'old', 'new.PDF', 'new.pdf'],
])('the new file %s is renamed from "%s"', (name, offered, entered, renamed) => {
  const showPrompt = vi
    .spyOn(app.dialogs, 'showPrompt')
    .mockImplementation(async (_message, { defaultText, callback }: PromptOptions = {}) => {
      expect(defaultText).toBe(offered);
      callback?.({ buttonIndex: 2, input1: entered });
    });
  open(MultiAttachmentsField, { files: [plan] }).addFiles([new File(['a'], name)]);
  const press = (item: Element | undefined) =>
    item?.dispatchEvent(new CustomEvent('longTap', { bubbles: true }));
  const [stored, added] = document.querySelectorAll('.selectable-item');
  press(stored);
  press(added);
  expect([getNames(), showPrompt.mock.calls.length]).toEqual([['plan.pdf', renamed], 1]);
});

test('opens the latest version of an attachment, also if the list of files could not be loaded before', async () => {
  const field = open(MultiAttachmentsField, { files: [plan] });
  const openDoc = vi.spyOn(app.deviceServices, 'openDoc').mockResolvedValue();
  const getDocuments = vi.spyOn(field.model, 'getDocuments').mockResolvedValue([]);
  await field.viewFile(plan);
  const [first, second] = ['plan.pdf', 'new.pdf'].map((filename) => ({
    Plan: { id: '1', filename, file_mime_type: '', fieldName: 0 },
  }));
  getDocuments.mockResolvedValue([first ?? {}]);
  await field.viewFile(plan);
  getDocuments.mockResolvedValue([second ?? {}]);
  field.model.trigger('sync', field.model, {});
  await field.viewFile(plan);
  expect(openDoc.mock.calls).toEqual([[[first]], [[second]]]);
});

test('files open only where the user has tapped them, not over the screen to which they have gone meanwhile', async () => {
  const field = open(MultiAttachmentsField, { files: [plan] });
  const { model } = field;
  const openDoc = vi.spyOn(app.deviceServices, 'openDoc').mockResolvedValue();
  const document = { Plan: { id: '1', filename: 'plan.pdf', file_mime_type: '', fieldName: 0 } };
  for (const tap of [() => field.viewFile(plan), () => openDocuments({}, model)]) {
    for (const isGone of [true, false]) {
      openDoc.mockClear();
      vi.spyOn(model, 'getDocuments').mockImplementation(async () => {
        await Promise.resolve();
        if (isGone) app.controller.loadScreen({ view: EditView, module: 'Notes', isDynamic: true });
        return [document];
      });
      await tap();
      expect(openDoc).toHaveBeenCalledTimes(isGone ? 0 : 1);
      if (isGone) app.controller.disposeDynamic();
    }
  }
});

test('selecting documents keeps the files, and the documents that the list has not loaded yet', async () => {
  const attached = { name: 'old.pdf', korvel_document_id: 'd1', upload_id: 'r1' };
  const field = open(EmailAttachmentsField, {
    files: [plan, attached, { name: 'gone.pdf', korvel_document_id: 'd2' }],
  });
  const choosing = (field as EmailAttachmentsField).onDocumentsSelected(
    ['d1', 'd3', 'd4'].map((id) => app.data.createBean('Documents', { id })),
  );
  await network.answer('Documents/d3', { id: 'd3', filename: 'new.pdf', latest_revision_file_size: '12' });
  await network.answer('Documents/d4', { error: 'not_found' }, 404);
  await choosing;
  expect(getNames()).toEqual(['plan.pdf', 'old.pdf', 'new.pdf']);
});
