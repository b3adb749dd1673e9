import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { RecordCardView } from './record-card-view';

test.each([
  ['at once', []],
  ['only after the next tap', ['timeout']],
] as const)(
  'a photo that could not be saved can be sent again after its record has closed, and the server tells %s of a newer one',
  async (_when, failures) => {
    const network = startScreens();
    const model = app.data.createBean('Contacts', { id: 'c1', picture: '' });
    const card = app.view.createView({ name: RecordCardView, module: 'Contacts', model });
    const fileData = { name: 'ada.jpg', binary: new Blob(['x']) };
    card._onFileFieldChange({ name: 'picture' }, { fileData }, 'prepared');
    await network.answer('Contacts/c1/file/picture', {}, 500);
    card.dispose();
    const warning = page.getByText('A file has been saved there since');
    const tryAgain = () => page.getByRole('button', { name: 'Try again' }).click();
    for (const failure of failures) {
      const request = await network.next('Contacts/c1');
      network.sent.splice(0);
      await request.fail(failure);
      await tryAgain();
    }
    await network.answer('Contacts/c1', { id: 'c1', picture: 'colleague' });
    await expect.element(warning).toBeVisible();
    await tryAgain();
    await network.answer('Contacts/c1/file/picture', { picture: { name: 'ada' }, record: { id: 'c1' } });
    await expect.element(page.getByText('Uploading...')).not.toBeInTheDocument();
  },
);
