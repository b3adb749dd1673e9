import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { app } from '../../framework/app';
import { startScreens } from '../../test-screens';
import { RecordCardView } from './record-card-view';

test('a photo that could not be saved can be sent again after its record has closed', async () => {
  const network = startScreens();
  const model = app.data.createBean('Contacts', { id: 'c1', picture: '' });
  const card = app.view.createView({ name: RecordCardView, module: 'Contacts', model });
  const fileData = { name: 'ada.jpg', binary: new Blob(['x']) };
  card._onFileFieldChange({ name: 'picture' }, { fileData }, 'prepared');
  await network.answer('Contacts/c1/file/picture', {}, 500);
  card.dispose();
  await page.getByRole('button', { name: 'Try again' }).click();
  await network.answer('Contacts/c1/file/picture', { picture: { name: 'ada' }, record: { id: 'c1' } });
  await expect.element(page.getByText('Uploading...')).not.toBeInTheDocument();
});
