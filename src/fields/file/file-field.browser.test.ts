/*
 * Runs the file and image fields in real screens with a fake network, from choosing a file to
 * saving the record. Most tests open an edit form with openForm, choose a file with pick and then
 * poll the page, because files are read and converted asynchronously. They cover refused types and
 * sizes, changes of quality, choices that overlap with a redraw or with each other, and links that
 * have to wait for a choice. The form, not the field, keeps the prepared file, so some tests look
 * it up there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import photoUrl from '../../../tests/files/photo.heic?url';
import { setImageCompressionQuality } from '../../app/utils/image-quality';
import type { FakeNetwork } from '../../framework/api/test-network';
import { app } from '../../framework/app';
import { makeLargePhoto } from '../../test-photo';
import { startScreens } from '../../test-screens';
import { getEditForm } from '../../views/edit/edit-view';
import { FileField } from './file-field';

let network: FakeNetwork;

// Each test starts with new screens and a new network. Without the upload feature the field would
// cancel the click on its input.
beforeEach(() => {
  network = startScreens();
  app.supportedFeatures.fileUpload = true;
});

/**
 * The form gets its record only when the request is answered. The answer has both a name and a
 * last name, so the same helper serves Documents and Contacts.
 */
async function openForm(module: string, values: object): Promise<void> {
  app.controller.navigate(`${module}/a1/edit`);
  await network.answer(`${module}/a1`, { id: 'a1', name: 'Floor plan', last_name: 'Duarte', ...values });
}

function getInput(type: string): HTMLInputElement {
  const input = document.querySelector<HTMLInputElement>(`.field--${type} .input_upload`);
  if (!input) throw new Error('The form takes no file.');
  return input;
}

/** Selects a file in a form field of this type. */
function pick(type: string, file: File, input = getInput(type)): void {
  // The files of an input can only be set to a FileList, which a script obtains through a
  // DataTransfer.
  const transfer = new DataTransfer();
  transfer.items.add(file);
  input.files = transfer.files;
  // Setting the files from a script fires no event, so the change has to be sent by hand.
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

const getText = (selector: string) => document.querySelector(selector)?.textContent?.trim();
const isHidden = (selector: string) => document.querySelector(selector)?.classList.contains('hide');

test('shows the name of a selected file, whatever it is, and lets the user remove it', async () => {
  await openForm('Documents', {});
  // The name contains markup to prove that it is shown as text and not inserted as HTML. A text
  // file has no quality to choose, so that button stays hidden.
  pick('file', new File(['Plan'], '<b>plan</b>.txt', { type: 'text/plain' }));
  await expect.poll(() => getText('.field--file .value')).toBe('<b>plan</b>.txt');
  expect(isHidden('.btn--image_quality')).toBe(true);
  document.querySelector<HTMLElement>('.field--file .file-remove')?.click();
  expect([getText('.field--file .value'), isHidden('.file-remove')]).toEqual(['', true]);
});

// The first file fails because of its type. The second has an accepted type but no content, so it
// fails only when it is loaded as an image.
test.each([
  ['image', new File(['x'], 'a.bmp', { type: 'image/bmp' }), 'This type of file is not supported'],
  ['image', new File([], 'a.png', { type: 'image/png' }), 'Failed to load file as image'],
])('a field of the type %s refuses %o', async (type, file, message) => {
  await openForm('Contacts', {});
  document.querySelector<HTMLElement>('[name=last_name]')?.focus();
  pick(type, file);
  await expect.poll(() => getText('#alerts')).toContain(message);
  expect(isHidden('.field--image .avatar__picture')).toBe(true);
});

test('refuses a file of 11 MB and names the limit', async () => {
  await openForm('Documents', {});
  // This makes 11 × 1,048,576 = 11,534,336 bytes, which is over the limit.
  pick('file', new File([new Uint8Array(11 * 2 ** 20)], 'film.mp4', { type: 'video/mp4' }));
  await expect.poll(() => getText('#alerts')).toContain('Maximum allowed size is 10 MB');
});

// The size is checked after compression, so the photo is accepted at first. Choosing the original
// size then exceeds the limit, and the field has to return to the former quality and keep the file
// it already had.
test('takes a photo of 11 MB if it is small enough when it is sent, and does not let it grow again', async () => {
  await openForm('Documents', {});
  pick('file', await makeLargePhoto());
  await expect.poll(() => getText('.field--file .value')).toBe('shop.jpg');
  await page.getByText('Compression: Good quality').click();
  await page.getByText('Original size').click();
  document.querySelector<HTMLElement>('.header__btn--save')?.click();
  await expect.poll(() => getText('#alerts')).toContain('Maximum allowed size is 10 MB');
  await expect.element(page.getByText('Compression: Good quality')).toBeVisible();
  // The error must not replace the form's file either. Under 1000 bytes, it can only be the scaled
  // version.
  const { binary = '' } = getFileField().form?.getChosenFile('filename')?.fileData ?? {};
  expect(new Blob([binary]).size).toBeLessThan(1000);
});

test('a photo that is too large in its original size can be taken in another quality', async () => {
  // With the original size as the setting, the first attempt fails. The field still keeps the
  // photo as its source, which is what makes the quality button available for a second attempt.
  setImageCompressionQuality(1);
  await openForm('Documents', {});
  pick('file', await makeLargePhoto());
  await page.getByText('Compression: Original size').click();
  await page.getByText('Good quality').click();
  document.querySelector<HTMLElement>('.header__btn--save')?.click();
  await expect.poll(() => getText('.field--file .value')).toBe('shop.jpg');
});

test('stores a photo that cannot be scaled as it is, because it is a document', async () => {
  await openForm('Documents', {});
  // One letter isn't a picture that can be decoded. The failed conversion falls back to the
  // original content, so no error is shown.
  pick('file', new File(['x'], 'plan.heic', { type: 'image/heic' }));
  await expect.poll(() => getText('.field--file .value')).toBe('plan.heic');
});

// The click on the input holds back links, and each row ends that wait in another way. After a
// real choice, the field extends the wait until it has taken the file, so the link already finds
// "plan.txt".
test.each<[string, (input: HTMLInputElement) => unknown, string]>([
  ['has its file', () => pick('file', new File(['Plan'], 'plan.txt', { type: 'text/plain' })), 'plan.txt'],
  ['hears that the user has canceled', (input) => input.dispatchEvent(new Event('cancel')), ''],
  ['is tapped again', () => document.body.click(), ''],
])('links wait while the user chooses a file, until the form %s', async (_case, end, name) => {
  await openForm('Documents', {});
  const input = getInput('file');
  // Only the field hears the click, not the browser.
  input.addEventListener('click', (event) => event.preventDefault());
  input.click();
  // Records the displayed name at the moment the link runs, which shows whether it ran too early.
  const onLink = vi.fn(() => getText('.field--file .value'));
  app.interruptions.admit(onLink);
  // Gives a link that isn't held back the time to run, so that the next check can fail.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(onLink).not.toHaveBeenCalled();
  end(input);
  await expect.poll(() => onLink.mock.results).toMatchObject([{ value: name }]);
});

/**
 * Looks the field up anew on each call, because a redraw of the form can replace it. The type
 * check also gives the tests access to the methods of FileField.
 */
function getFileField() {
  const form = getEditForm(app.controller.layoutManager.getRecordLayout()?.getMainView());
  const field = form?.getField('filename');
  if (!(field instanceof FileField)) throw new Error('The form takes no file.');
  return { form, field };
}

test.each<[string, (field: FileField) => unknown]>([
  ['field', (field) => field.render()],
  ['form', ({ view }) => view.render()],
])('takes the chosen file if the %s was drawn again meanwhile', async (_part, draw) => {
  await openForm('Documents', {});
  // Keeps the input from before the redraw. Its listener is attached to the element itself and
  // passes the file to the current field, so a choice that arrives at the old input isn't lost.
  const input = getInput('file');
  draw(getFileField().field);
  pick('file', new File(['Plan'], 'plan.txt', { type: 'text/plain' }), input);
  await expect.poll(() => getText('.field--file .value')).toBe('plan.txt');
  // This time the file goes to the new input, which must work as well.
  pick('file', new File(['Plan'], 'newer plan.txt', { type: 'text/plain' }));
  await expect.poll(() => getText('.field--file .value')).toBe('newer plan.txt');
});

test('extensions can prepare a file of another app, and learn why it fails', async () => {
  await openForm('Documents', {});
  const { form, field } = getFileField();
  // Turns the callback into a promise. It resolves with the error, or with undefined if the file
  // was prepared.
  const prepare = (options = {}) =>
    new Promise((callback) => void field.prepareFile({ ...options, callback }));
  expect(await prepare()).toEqual(new Error('No file selected.'));
  const fileUrl = URL.createObjectURL(new Blob(['Plan']));
  expect(await prepare({ nativeFileInfo: { fileUrl, fileName: 'plan.txt' } })).toBeUndefined();
  expect(form?.getChosenFile('filename')?.fileData.name).toBe('plan.txt');
});

// Each row does something while the first file is still being read. A redraw must not lose that
// file, whereas a later choice or a removal must win over it.
test.each<[string, (field: FileField) => unknown, string]>([
  ['nothing else is done', () => {}, 'large.txt'],
  ['the form is drawn again', ({ view }) => view.render(), 'large.txt'],
  ['another one is chosen', (field) => field.takeFile(new File(['b'], 'small.txt')), 'small.txt'],
  ['it is removed', (field) => field.onRemoveClick(), ''],
])('while a large file is read, %s', async (_case, act, name) => {
  await openForm('Documents', {});
  const { form, field } = getFileField();
  // Replaced by the promise's resolve function below, so that the test decides when reading ends.
  let finish = (_content: ArrayBuffer) => {};
  const reading = new Promise<ArrayBuffer>((resolve) => {
    finish = resolve;
  });
  // The file's own arrayBuffer hides the built-in one and stays pending until finish is called.
  const taking = field.takeFile(Object.assign(new File(['a'], 'large.txt'), { arrayBuffer: () => reading }));
  await act(field);
  // The first file finishes last. If the field simply took each result as it arrived, "large.txt"
  // would overwrite the newer choice or come back after its removal.
  finish(new ArrayBuffer(1));
  await taking;
  expect([getText('.field--file .value'), form?.getChosenFile('filename')?.fileData.name ?? '']).toEqual([
    name,
    name,
  ]);
  // A result that is dropped is not an error, so there must be no message, and no overlay may stay
  // behind to block the screen.
  expect([getText('#alerts'), app.overlayManager.isActiveGlobal()]).toEqual(['', false]);
});

// The empty type stands for a device that doesn't know the format. The photo must then be
// recognized by other means.
test.each(['image/heif', ''])(
  'sends an iPhone photo of the type "%s" as JPEG, even after the form was redrawn',
  async (type) => {
    await openForm('Contacts', { picture: 'old' });
    const content = await (await fetch(photoUrl)).blob();
    pick('image', new File([content], 'IMG_1.heic', { type }));
    // The decoder is large and loads with the first photo.
    await expect.poll(() => isHidden('.btn--image_quality'), { timeout: 25_000 }).toBe(false);
    // Redrawing the form must keep the converted photo, although the record still has its old
    // picture.
    const form = app.controller.layoutManager.getRecordLayout()?.getMainView();
    form?.render();
    const picture = document.querySelector<HTMLImageElement>('.field--image .avatar__picture');
    await picture?.decode();
    // A blob address shows that the preview comes from the chosen file and not from the server.
    expect([picture?.naturalWidth, picture?.src.startsWith('blob:')]).toEqual([560, true]);
    // Forgets the requests made so far, so that the checks below concern only the save.
    network.sent.length = 0;
    document.querySelector<HTMLElement>('.header__btn--save')?.click();
    // A colleague may have replaced the picture meanwhile.
    await network.answer('Contacts/a1', { id: 'a1', last_name: 'Duarte', picture: 'old' });
    // The picture follows in its own request after the record. Its name has to change along with
    // its content, from "IMG_1.heic" to "IMG_1.jpg".
    const { body } = await network.next('a1/file/picture');
    const sent = body instanceof FormData && body.get('picture');
    expect(sent).toMatchObject({ name: 'IMG_1.jpg', type: 'image/jpeg' });
  },
);

test('a record looks again for a picture that could not be loaded', async () => {
  app.controller.navigate('Contacts/a1');
  await network.answer('Contacts/a1', { id: 'a1', last_name: 'Duarte', picture: 'p1' });
  const find = () => document.querySelector('.bizcard__avatar img');
  const missing = find();
  // Simulates the failed download. Leaving the record and coming back must then draw a new image
  // element, as the old one wouldn't load again.
  missing?.dispatchEvent(new Event('error'));
  app.controller.navigate('Accounts');
  app.controller.navigate('Contacts/a1');
  expect(find()).not.toBe(missing);
});
